/*
 * Works out which parts of a SketchUp model can take part in a scatter. Both collecting functions
 * go through the same filtered top-level instances and measure them with a Surveyor, which walks
 * an instance's object tree and merges the bounds and materials of its meshes. Surfaces are placed
 * instances with geometry, while objects are definitions, found by where they are placed.
 * RequireSketchUpModel is the check that the tools make before they collect.
 */
#include "tools/scatters/ScatterCandidates.h"

#include <algorithm>
#include <unordered_map>

#include "cgmath/BoxCorners.h"
#include "tools/Entities.h"
#include "tools/Tool.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/Relationship.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpModel.h"

namespace mcp {
namespace {

using world::SketchUpComponentDefinition;
using world::SketchUpInstanceOrGroup;

// On a mesh's triangles this id stands for the material of the object that shows the mesh; Add
// replaces it.
constexpr util::UUID kObjectsMaterial{0};

// In mesh space inside the Surveyor's cache, in world space when Measure returns it.
struct Extent {
  cgmath::Bounds3f bounds;
  std::set<util::UUID> materials;
};

// Measures object trees. It goes through each mesh once, however many objects show it.
class Surveyor {
 public:
  explicit Surveyor(const world::World& world) : world_(world) {}

  // In world space.
  Extent Measure(world::ConstEntity instance) {
    Extent extent;
    std::vector<world::ConstEntity> stack;
    // Goes depth first with its own stack instead of recursion. Only children and their siblings
    // are pushed, so the walk stays below this root.
    if (const auto root = world_.GetByUUID(instance.Get<world::ObjectTreeRoot>().id)) stack.push_back(*root);
    while (!stack.empty()) {
      const world::ConstEntity node = stack.back();
      stack.pop_back();
      if (const auto* object = node.TryGet<world::Object>()) Add(*object, extent);

      const auto* relationship = node.TryGet<world::Relationship>();
      auto child = relationship ? relationship->first_child : std::nullopt;
      for (; child; child = child->Get<world::Relationship>().next_sibling) stack.push_back(*child);
    }
    return extent;
  }

 private:
  void Add(const world::Object& object, Extent& extent) {
    const Extent& mesh = MeasureMesh(object.mesh_id);
    if (IsEmpty(mesh.bounds)) return;
    // Transforms the corners of the mesh's box instead of each vertex. That is cheap, but a turned
    // object can measure too large: a disc 1 m wide, turned by 45° around the up axis, gets a box
    // about 1.41 m wide.
    for (const cgmath::Point3f& corner : GetCorners(mesh.bounds)) {
      Extend(extent.bounds, TransformPoint(object.object_to_world, corner));
    }
    for (const util::UUID material : mesh.materials) {
      // Triangles without their own material add nothing when the object has none either.
      const auto shown = material == kObjectsMaterial ? object.material_id : material;
      if (shown) extent.materials.insert(*shown);
    }
  }

  const Extent& MeasureMesh(util::UUID id) {
    // The entry is made before the mesh is looked up, so a missing mesh is remembered as an empty
    // extent and not searched again. The returned reference stays valid as the cache grows, since
    // unordered_map doesn't move its elements.
    const auto [entry, is_new] = meshes_.try_emplace(id);
    if (const auto* mesh = is_new ? world::FindComponent<world::Mesh>(world_, id) : nullptr) {
      for (const cgmath::Point3f& vertex : mesh->mesh->vertex) Extend(entry->second.bounds, vertex);
      entry->second.materials.insert(mesh->mesh->triangle_material.begin(), mesh->mesh->triangle_material.end());
    }
    return entry->second;
  }

  const world::World& world_;
  // By mesh id, in mesh space, so that objects with different transforms can share an entry.
  std::unordered_map<util::UUID, Extent> meshes_;
};

// What lies at the top of the model, without lights and the copies of the outside scatter plug-in.
std::vector<world::ConstEntity> GetTopLevelInstances(const world::World& world) {
  std::vector<world::ConstEntity> instances;
  for (const auto id : world.view<const SketchUpInstanceOrGroup, const world::ObjectTreeRoot>()) {
    const world::ConstEntity instance = world.GetEntity(id);
    // Applies to surfaces and to the count of instances_in_model alike.
    if (instance.Has<world::SkatterCompositionId>() || instance.Get<SketchUpInstanceOrGroup>().light) continue;
    instances.push_back(instance);
  }
  return instances;
}

// The area seen from above, without the height: a wall of 10 by 0.2 m counts as 2 m² however tall
// it is, and sorts after a 3 by 3 m slab with 9 m².
float GetFootprint(const ScatterSurfaceInfo& surface) {
  const cgmath::Vector3f size = surface.bounds.max - surface.bounds.min;
  return size.x * size.y;
}

}  // namespace

void RequireSketchUpModel(const world::World& world) {
  if (!world.ctx().contains<world::SketchUpModel>())
    Fail(
        "Scatters need a model that is open in SketchUp itself. This scene comes from a file, which has no groups and "
        "components to choose from.");
}

std::vector<ScatterSurfaceInfo> CollectScatterSurfaces(const world::World& world) {
  // Gathered once up front, so that each instance finds its definition's name by id without
  // another search.
  std::unordered_map<world::SketchUpComponentDefinitionId, std::string> definition_names;
  for (const auto id : world.view<const SketchUpComponentDefinition>()) {
    const auto& definition = world.get<SketchUpComponentDefinition>(id);
    definition_names[definition.id] = definition.name;
  }

  Surveyor surveyor(world);
  std::vector<ScatterSurfaceInfo> surfaces;
  for (const world::ConstEntity entity : GetTopLevelInstances(world)) {
    Extent extent = surveyor.Measure(entity);
    if (IsEmpty(extent.bounds)) continue;
    const auto& instance = entity.Get<SketchUpInstanceOrGroup>();
    surfaces.push_back({.ref = {world::ScatterRefType::kInstance, instance.persistent_id, instance.name},
                        .definition_name = definition_names[instance.definition_id],
                        .is_group = instance.id.IsGroup(),
                        .bounds = extent.bounds,
                        .materials = std::move(extent.materials)});
  }
  // Stable, so surfaces with equal footprints keep the order in which they were collected.
  std::ranges::stable_sort(surfaces, std::greater(), GetFootprint);
  return surfaces;
}

std::vector<ScatterObjectInfo> CollectScatterObjects(const world::World& world) {
  // A definition counts when it is placed as a component, in another one or at the top.
  std::unordered_map<world::SketchUpComponentDefinitionId, ScatterObjectInfo> placed;
  for (const auto id : world.view<const SketchUpComponentDefinition>()) {
    for (const SketchUpInstanceOrGroup& nested : world.get<SketchUpComponentDefinition>(id).instances) {
      // Leaves an entry with a count of 0 and empty bounds, which is what a definition keeps if it
      // is only nested.
      if (!nested.id.IsGroup() && !nested.light) placed.try_emplace(nested.definition_id);
    }
  }
  Surveyor surveyor(world);
  for (const world::ConstEntity entity : GetTopLevelInstances(world)) {
    const auto& instance = entity.Get<SketchUpInstanceOrGroup>();
    if (instance.id.IsGroup()) continue;
    // Adds the definition if the pass over nested instances didn't find it; otherwise it goes on
    // with that entry.
    ScatterObjectInfo& object = placed[instance.definition_id];
    ++object.instances_in_model;
    // Measures until one instance has geometry, then only counts. The bounds are those of that
    // instance in world space, so its own scale is part of them.
    if (IsEmpty(object.bounds)) object.bounds = surveyor.Measure(entity).bounds;
  }

  std::vector<ScatterObjectInfo> objects;
  // The refs are filled in here, and placed definitions that have no SketchUpMeshRef are dropped.
  for (const auto id : world.view<const SketchUpComponentDefinition, const world::SketchUpMeshRef>()) {
    const auto& definition = world.get<SketchUpComponentDefinition>(id);
    if (const auto object = placed.find(definition.id); object != placed.end()) {
      objects.emplace_back(object->second).ref = {world::ScatterRefType::kDefinition, definition.persistent_id,
                                                  definition.name};
    }
  }
  std::ranges::stable_sort(
      objects, {}, [](const ScatterObjectInfo& object) -> const auto& { return object.ref.name; });
  return objects;
}

}  // namespace mcp
