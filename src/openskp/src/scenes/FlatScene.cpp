/*
 * Expands the tree of instances into nodes and, for each placement of a definition, writes out its
 * triangles again in world coordinates. The builder walks depth first: it fills a node, adds the
 * primitives of its definition, then enters, expands and leaves each instance in it. Transform,
 * layer and colour come down through the inherited state, while materials and textures gather in
 * the shared build and move to the scene at the end.
 */
#include "openskp/scenes/FlatScene.h"

#include <fmt/format.h>

#include "Texts.h"
#include "openskp/SkpFile.h"
#include "scenes/SceneBuild.h"

namespace openskp {
namespace {

constexpr std::string_view kSeparator = " / ";

// A path as part of a name: short, and without spaces.
std::string sanitize(std::string_view path) {
  constexpr std::size_t kMaxSize = 80;
  std::string text;
  // For example, "ROOT / My Door" becomes "ROOT__My_Door". The separator has to be tested before
  // the single space, or its slash would stay in the name.
  while (!path.empty() && text.size() < kMaxSize) {
    const bool is_separator = path.starts_with(kSeparator);
    text += is_separator ? "__" : path[0] == ' ' ? "_" : path.substr(0, 1);
    path.remove_prefix(is_separator ? kSeparator.size() : 1);
  }
  // A separator met at 79 bytes makes 81, hence the cut. The loop copies single bytes, so the
  // limit can fall inside a UTF-8 character, and the text is repaired last.
  return to_valid_utf8(text.substr(0, kMaxSize));
}

struct Builder {
  SceneBuild build;
  FlatScene& scene;

  void add_primitives(const Definition& definition, const SceneMesh& owner, const Inherited& inherited) {
    const FaceGroups groups = build.group_faces(definition.geometry, build.default_color(inherited));
    for (const auto& [look, group] : groups) {
      if (group.triangles.empty()) continue;
      // The running number keeps names apart when path and layer are the same. It grows with each
      // push below, so the name must be made before that.
      std::string name = fmt::format("mesh_{}_{}_{}", scene.primitives.size(), sanitize(owner.path), owner.layer);
      if (groups.size() > 1) name += fmt::format("_{}_{}", fmt::join(look.color, "_"), look.double_sided ? "ds" : "ss");
      scene.meshes[name] = owner;
      scene.primitives.push_back({build.assemble_sub_mesh(look, group, inherited.transform), name});
    }
  }

  // Fills in what a node holds.
  void expand_definition(const Definition& definition, const std::string& path, const Inherited& inherited,
                         InstanceNode& node) {
    node.definition_name = definition.name;
    add_primitives(definition, {node, path}, inherited);

    for (const Instance& instance : definition.geometry.instances) {
      const PlacedInstance placed = build.enter(instance, inherited);
      std::string base_name = placed.base_name;
      if (base_name.empty())
        base_name = "Component_" + (instance.definition_id ? std::to_string(*instance.definition_id) : "");

      // The reference stays valid during the recursion, which adds to the child's own list and not
      // to this one.
      InstanceNode& child = node.children.emplace_back();
      child.name = placed.attribute_name.empty() ? base_name : placed.attribute_name;
      child.layer = placed.inherited.layer;
      child.position = world_origin_mm(placed.inherited.transform);
      child.properties = instance.dynamic_attributes;
      child.attributes = placed.dictionaries;
      if (placed.definition) {
        // The path takes the base name even where the node shows a name from its attributes.
        expand_definition(*placed.definition, path + std::string(kSeparator) + base_name, placed.inherited, child);
      }
      // Leaving comes after the whole subtree, so that a definition inside itself is noticed.
      // Instances without a definition are left too, and counted.
      build.leave(placed);
    }
  }
};

}  // namespace

FlatScene build_scene_raw(const RawParsed& raw, const ParseOptions& options) {
  report_log(options, kLogDetail, fmt::format("Building scene: {} definitions available", raw.definitions.size()));
  FlatScene scene{.layer_hidden = raw.layer_hidden};
  scene.root.name = "ROOT";
  scene.root.layer = kDefaultLayer;
  Builder builder{SceneBuild(raw, options), scene};
  builder.expand_definition(raw.root, scene.root.name, {}, scene.root);

  scene.materials = std::move(builder.build.materials);
  scene.textures = std::move(builder.build.textures);
  report_log(options, kLogDetail,
             fmt::format("Scene build complete: {} instances, {} meshes, {} primitives", builder.build.instance_count(),
                         scene.meshes.size(), scene.primitives.size()));
  return scene;
}

FlatScene parse_skp_scene(Bytes file, const ParseOptions& options) {
  return build_scene_raw(parse_skp_buffer(file, options), options);
}

}  // namespace openskp
