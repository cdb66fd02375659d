/*
 * Keeps a tree of world entities in step with the host's instance records, with objects for
 * ordinary instances and lights for light instances. `Update` starts at a top instance and walks
 * down; at each level the records are filtered, cut to the room that is left and matched with the
 * entities that are already there. Parents are placed before their children, which take transform,
 * visibility and material from them. Entities are kept where possible, and a branch is skipped
 * when neither its object nor its definition has changed.
 */
#include "geometry/ObjectTreeBuilder.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstddef>
#include <unordered_map>

#include "materials/RenderMaterial.h"
#include "world/World.h"
#include "world/scene/Object.h"
#include "world/scene/Relationship.h"

namespace su {
namespace {

// A world holds 2^20 entities.
constexpr std::size_t kMaxEntitiesWithObjects = 1'000'000;
// Between the two limits, 40,000 entities are open to lights but not to objects.
constexpr std::size_t kMaxEntitiesWithLights = 1'040'000;

// Component of every entity of a tree: the record that it was made for.
struct MadeFor {
  world::SketchUpInstanceOrGroupId id;
};

}  // namespace

// An entity whose children may have to be placed. `depth` counts the steps from the root, and
// `has_changed` tells that the children may inherit something new.
struct ObjectTreeBuilder::Node {
  world::Entity entity;
  DefinitionId definition_id;
  std::size_t depth = 0;
  bool has_changed = false;
};

// Copies the linked siblings into a vector, so callers can delete or relink the children while
// they go through them.
std::vector<world::Entity> GetChildren(world::Entity parent) {
  std::vector<world::Entity> children;
  const auto* relationship = parent.TryGet<world::Relationship>();
  if (!relationship) return children;
  for (auto child = relationship->first_child; child; child = child->Get<world::Relationship>().next_sibling) {
    children.push_back(*child);
  }
  return children;
}

// Each parent comes before its children, which `DeleteTree` relies on when it goes through the
// list backwards.
std::vector<world::Entity> GetTree(world::Entity root) {
  std::vector<world::Entity> tree;
  for (std::vector waiting{root}; !waiting.empty();) {
    tree.push_back(waiting.back());
    waiting.pop_back();
    std::ranges::copy(GetChildren(tree.back()), std::back_inserter(waiting));
  }
  return tree;
}

bool HasRoomForObjects(const world::World& world, std::size_t entity_count) {
  return world.view<const util::UUID>().size() + entity_count <= kMaxEntitiesWithObjects;
}

bool HasRoomForLights(const world::World& world, std::size_t entity_count) {
  return world.view<const util::UUID>().size() + entity_count <= kMaxEntitiesWithLights;
}

bool ObjectTreeBuilder::Update(world::Entity instance, const DefinitionIds& changed_definitions) const {
  const auto old_root = FindRoot(instance);
  Records top{&instance.Get<world::SketchUpInstanceOrGroup>()};
  // An existing root is updated in place and needs no room. If a new one doesn't fit, `top` is now
  // empty and must not be read.
  if (!old_root && !MakeFit(top, 0)) return false;
  const Node root = Place(*top.front(), old_root, nullptr);
  // Set each time, since `Place` may have replaced the root by another entity.
  instance.EmplaceOrReplace<world::ObjectTreeRoot>(root.entity.Get<util::UUID>());

  // Depth first without recursion: a file may nest as deep as it likes.
  bool is_whole = true;
  std::vector<DefinitionId> path;
  for (std::vector waiting{root}; !waiting.empty();) {
    const Node node = waiting.back();
    waiting.pop_back();
    // This also decides about everything below. A change deep in the tree is only reached if each
    // node above it has changed or has its definition in `changed_definitions`.
    if (!node.has_changed && !changed_definitions.contains(node.definition_id)) continue;
    // Lights have no `Object`, so what their definitions contain is never placed.
    if (!node.entity.Has<world::Object>()) continue;

    // Cuts the path back to the node's ancestors. After A, B, C, a sibling of B has depth 1: the
    // path shrinks to A, then gets the sibling's definition.
    path.resize(node.depth);
    path.push_back(node.definition_id);
    Records records = GetShownRecords(path);
    // `&=` doesn't short-circuit, so the records are cut to fit even after an earlier level
    // didn't.
    is_whole &= MakeFit(records, world::GetChildCount(node.entity));
    const std::vector<Node> children = PlaceChildren(node, records);
    // Pushed in reverse, so that the first child is taken from the stack first.
    waiting.insert(waiting.end(), children.rbegin(), children.rend());
  }
  return is_whole;
}

void ObjectTreeBuilder::Delete(world::Entity instance) const {
  if (const auto root = FindRoot(instance)) DeleteTree(*root);
}

// Makes or updates the one entity of a record.
ObjectTreeBuilder::Node ObjectTreeBuilder::Place(const world::SketchUpInstanceOrGroup& record,
                                                 std::optional<world::Entity> entity, const Node* parent) const {
  world::Object object{.object_to_world = record.transform,
                       .local = cgmath::kIdentityTransform,
                       .visible = tables_.IsDrawn(record),
                       .material_id = tables_.GetMaterial(record, std::nullopt)};
  // Reads the parent's object as it is now, so the parent must be up to date. A hidden parent
  // hides the child too, and an unpainted child takes its material.
  if (parent) {
    const auto& around = parent->entity.Get<world::Object>();
    object.object_to_world = around.object_to_world * record.transform;
    object.local = record.transform;
    object.visible &= around.visible;
    object.material_id = tables_.GetMaterial(record, around.material_id);
  }
  // Must follow the inheritance above, since it depends on the material that was finally chosen.
  object.texture_scale = GetInheritedTextureScale(world_, object.material_id);
  if (const auto definition = tables_.FindDefinition(record.definition_id)) {
    object.mesh_id = definition->Get<world::SketchUpMeshRef>().mesh_id;
  }

  // A swap can turn a light into an object and back.
  if (entity && entity->Has<world::Light>() != IsLightInstance(record)) DeleteTree(*std::exchange(entity, {}));

  // After a swap `entity` is empty, so the record is treated like a new one.
  bool has_changed = !entity;
  if (!entity) {
    entity = IsLightInstance(record) ? CreateLight(record, object.object_to_world, object.visible)
                                     : world::CreateObjectEntity(world_, object);
    // Lights need it too: `PlaceChildren` reads it from each old child.
    entity->Emplace<MadeFor>(record.id);
    if (!IsLightInstance(record)) entity->Emplace<world::Relationship>();
  } else if (IsLightInstance(record)) {
    lights_.Update(*entity, record, object.object_to_world, object.visible);
  } else if (entity->Get<world::Object>() != object) {
    entity->Get<world::Object>() = object;
    entity->MarkDirty();
    // Makes `Update` go on to the children, even if their definition is the same as before.
    has_changed = true;
  }
  return {*entity, record.definition_id, parent ? parent->depth + 1 : 0, has_changed};
}

world::Entity ObjectTreeBuilder::CreateLight(const world::SketchUpInstanceOrGroup& record,
                                             const cgmath::Affine3d& to_world, bool visible) const {
  // Looked up for the warning only; the light is made from the record either way.
  if (const auto entity = tables_.FindDefinition(record.definition_id)) {
    const auto& definition = entity->Get<world::SketchUpComponentDefinition>();
    if (!definition.instances.empty()) {
      spdlog::warn(
          "Light component definition '{}' has {} child instance(s) which will be ignored. Light components should not "
          "contain nested geometry or instances.",
          definition.name, definition.instances.size());
    }
  }
  return lights_.Create(record, to_world, visible);
}

// Afterwards the parent has one child for each record, in their order.
std::vector<ObjectTreeBuilder::Node> ObjectTreeBuilder::PlaceChildren(const Node& parent,
                                                                      const Records& records) const {
  const std::vector<world::Entity> old_children = GetChildren(parent.entity);
  const auto get_id = [](world::Entity child) { return child.Get<MadeFor>().id; };
  std::vector<Node> children;
  children.reserve(records.size());

  // Mostly they are the same as before. Where they begin to differ, they are matched by id.
  std::size_t same = 0;
  // With old children A B C D and records A C D E, only A is handled here. C and D are then found
  // by id, E is created and B is deleted.
  for (; same < std::min(records.size(), old_children.size()); ++same) {
    if (get_id(old_children[same]) != records[same]->id) break;
    children.push_back(Place(*records[same], old_children[same], &parent));
  }
  // Entities with equal ids are all kept, and `extract` hands out one at a time, so none serves
  // two records.
  std::unordered_multimap<world::SketchUpInstanceOrGroupId, world::Entity> unmatched;
  for (std::size_t i = same; i < old_children.size(); ++i) unmatched.emplace(get_id(old_children[i]), old_children[i]);
  for (std::size_t i = same; i < records.size(); ++i) {
    const auto match = unmatched.extract(records[i]->id);
    children.push_back(Place(*records[i], match ? std::optional(match.mapped()) : std::nullopt, &parent));
  }
  for (const auto& [id, child] : unmatched) DeleteTree(child);

  if (!std::ranges::equal(children, old_children, {}, &Node::entity)) {
    // Each goes in front of its siblings.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
      // For A C D E the order of linking is E, D, C, A. When nothing was added, removed or moved,
      // the links aren't touched at all.
      world::DeleteChild(child->entity);
      world::AddChild({parent.entity, child->entity});
    }
  }
  return children;
}

// Of the last definition of a path from the root. A definition that contains itself ends at the repeat.
ObjectTreeBuilder::Records ObjectTreeBuilder::GetShownRecords(const std::vector<DefinitionId>& path) const {
  Records records;
  const auto definition = tables_.FindDefinition(path.back());
  if (!definition) return records;
  for (const auto& record : definition->Get<world::SketchUpComponentDefinition>().instances) {
    const DefinitionId id = record.definition_id;
    // A light is kept even if its definition is unknown. Any other record needs a known definition
    // that isn't on the path; the same definition may still occur twice side by side. Hidden
    // records stay in, as `Place` stores their visibility.
    if (IsLightInstance(record) || (tables_.definitions.contains(id) && std::ranges::find(path, id) == path.end())) {
      // Points into the definition's own list, which must not change while the records are in use.
      records.push_back(&record);
    }
  }
  return records;
}

std::optional<world::Entity> ObjectTreeBuilder::FindRoot(world::Entity instance) const {
  const auto* root = instance.TryGet<world::ObjectTreeRoot>();
  return root ? world_.GetByUUID(root->id) : std::nullopt;
}

// Takes away what the world has no room for beside the entities that are present. False when that is anything.
bool ObjectTreeBuilder::MakeFit(Records& records, std::size_t present) const {
  // The first test also keeps the unsigned subtraction from wrapping around.
  if (records.size() <= present || HasRoomForObjects(world_, records.size() - present)) return true;
  const std::size_t wanted = records.size();
  const auto is_object = [](const auto* record) { return !IsLightInstance(*record); };
  // With 10 records and 6 present, only the last 4 are at stake. If these are 3 objects and a
  // light, all 3 objects go and 7 records remain; if the light doesn't fit either, 6 do.
  records.erase(std::remove_if(records.begin() + static_cast<std::ptrdiff_t>(present), records.end(), is_object),
                records.end());
  if (!HasRoomForLights(world_, records.size() - present)) records.resize(present);
  return records.size() == wanted;
}

void ObjectTreeBuilder::DeleteTree(world::Entity root) const {
  const std::vector<world::Entity> tree = GetTree(root);
  for (auto entity = tree.rbegin(); entity != tree.rend(); ++entity) {
    if (entity->Has<world::Light>()) {
      // Goes through `lights_`, which remembers settings and place in case the light comes back.
      lights_.Delete(*entity);
    } else {
      world_.DeleteEntity(*entity);
      world_.ctx().emplace<world::ObjectDeleted>();
    }
  }
}

}  // namespace su
