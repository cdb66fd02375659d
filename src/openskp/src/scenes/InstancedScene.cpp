/*
 * Builds a tree of nodes that refer to shared meshes, so a definition placed many times is stored
 * once for each default colour it is seen with. Expanding an instance enters it, finds or builds
 * its mesh, expands its children and leaves it again. Meshes stay in the definition's own
 * coordinates and nodes carry transforms relative to their parents; the world transform is only
 * needed for origins and for the bounds, which grow with each placed mesh.
 */
#include "openskp/scenes/InstancedScene.h"

#include <fmt/format.h>

#include "Find.h"
#include "openskp/SkpFile.h"
#include "scenes/SceneBuild.h"

namespace openskp {
namespace {

// Gives a matrix column by column, with the change of axes applied on both sides. The second
// column, for example, is where the scene's Y, the file's z, goes: (t[2], t[5], t[8]) turns into
// (t[2], t[8], -t[5]). Only the origin is scaled to metres, because the vertices that the matrix
// is applied to are in metres already.
std::array<double, 16> convert_instance_transform(const Transform& transform) {
  const Transform t = apply_divisor(transform);
  const Point origin = to_scene_axes(transform_point(t, {}) * kMetresPerInch);
  // clang-format off
  return {t[0],     t[6],     -t[3],    0,
          t[2],     t[8],     -t[5],    0,
          -t[1],    -t[7],    t[4],     0,
          origin.x, origin.y, origin.z, 1};
  // clang-format on
}

struct Builder {
  SceneBuild build;
  std::vector<MeshResource> meshes = {};
  // Runs parallel to the meshes: both must be pushed together, as one index serves for both.
  std::vector<Box> mesh_boxes = {};  // in the file's axes and units
  std::map<std::string, std::size_t> mesh_indices = {};
  Box bounds = {};

  // Nothing for a definition without triangles.
  std::optional<std::size_t> find_or_build_mesh(const Definition& definition, std::optional<Id> id, const Rgba& color) {
    // The colour is part of the key because it is baked into faces without a material. One
    // definition under a red and a blue parent thus gives two meshes.
    const std::string key = fmt::format("{}|{}", id ? std::to_string(*id) : "ROOT", fmt::join(color, ","));
    if (const std::size_t* index = find(mesh_indices, key)) return *index;

    MeshResource mesh{"mesh_" + std::to_string(meshes.size()), id, definition.name, key};
    Box box;
    for (const auto& [look, group] : build.group_faces(definition.geometry, color)) {
      // The empty transform leaves the vertices where the definition has them; only axes and units
      // change.
      if (!group.triangles.empty()) mesh.sub_meshes.push_back(build.assemble_sub_mesh(look, group, {}));
      for (const FaceGroup::Corner& corner : group.corners) box.grow(corner.position);
    }
    if (mesh.sub_meshes.empty()) return std::nullopt;
    meshes.push_back(std::move(mesh));
    mesh_boxes.push_back(box);
    return mesh_indices[key] = meshes.size() - 1;
  }

  std::optional<std::string> place_mesh(const Definition& definition, std::optional<Id> id,
                                        const Inherited& inherited) {
    const auto index = find_or_build_mesh(definition, id, build.default_color(inherited));
    if (!index) return std::nullopt;
    // Transforming the corners of the box is cheaper than transforming all vertices, but the
    // result can be too large. A disc of radius 1 turned by 45 degrees has a box corner at (1, 1),
    // which lands 1.41 from the centre along an axis.
    for (const Point& corner : mesh_boxes[*index].corners()) {
      bounds.grow(to_scene_axes(transform_point(inherited.transform, corner) * kMetresPerInch));
    }
    return meshes[*index].id;
  }

  std::vector<InstancedNode> expand_instances(const Definition& definition, const Inherited& inherited) {
    std::vector<InstancedNode> nodes;
    for (const Instance& instance : definition.geometry.instances) {
      const PlacedInstance placed = build.enter(instance, inherited);
      InstancedNode& node = nodes.emplace_back();
      node.name = placed.attribute_name.empty() ? placed.base_name : placed.attribute_name;
      node.name_is_generated = node.name.empty();
      if (node.name_is_generated) node.name = "Component_" + std::to_string(instance.definition_id.value_or(0));
      node.layer = placed.inherited.layer;
      node.guid = instance.guid;
      // This is the instance's own transform, as the parents' nodes bring theirs. The origin below
      // is in the world and so uses the composed one.
      node.transform = convert_instance_transform(instance.transform);
      node.world_origin_mm = world_origin_mm(placed.inherited.transform);
      node.dynamic_attributes = instance.dynamic_attributes;
      node.attribute_dictionaries = placed.dictionaries;
      if (placed.definition) {
        node.definition_name = placed.definition->name;
        node.mesh_id = place_mesh(*placed.definition, instance.definition_id, placed.inherited);
        node.children = expand_instances(*placed.definition, placed.inherited);
      }
      build.leave(placed);
    }
    return nodes;
  }
};

}  // namespace

InstancedScene build_instanced_scene_raw(const RawParsed& raw, const ParseOptions& options) {
  report_log(options, kLogDetail,
             fmt::format("Building instanced scene: {} definitions available", raw.definitions.size()));
  Builder builder{SceneBuild(raw, options)};
  InstancedScene scene{.root = {.name = "ROOT", .definition_name = raw.root.name, .layer = kDefaultLayer},
                       .layer_flags = raw.layer_hidden};
  scene.root.children = builder.expand_instances(raw.root, {});
  // Loose geometry of the model has no definition id and gets the key "ROOT". It must be placed
  // before the bounds are read, since it makes them grow as well.
  scene.root.mesh_id = builder.place_mesh(raw.root, std::nullopt, {});

  // Without any triangles the box is empty and the scene keeps its default bounds. Otherwise a box
  // from (-1, 0, 0) to (3, 2, 0) gives the size (4, 2, 0) and the centre (1, 1, 0).
  if (const Box& box = builder.bounds; !box.empty()) {
    scene.bounds = {box.min, box.max, box.max - box.min, (box.min + box.max) * 0.5};
  }
  scene.meshes = std::move(builder.meshes);
  scene.materials = std::move(builder.build.materials);
  scene.textures = std::move(builder.build.textures);
  report_log(options, kLogDetail,
             fmt::format("Instanced scene build complete: {} instances, {} mesh resources",
                         builder.build.instance_count(), scene.meshes.size()));
  return scene;
}

InstancedScene parse_skp_instanced_scene(Bytes file, const ParseOptions& options) {
  return build_instanced_scene_raw(parse_skp_buffer(file, options), options);
}

}  // namespace openskp
