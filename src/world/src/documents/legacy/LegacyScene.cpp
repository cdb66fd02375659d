/*
 * Turns an old scene document into entities. ReadTrees builds a temporary graph of nodes from the
 * sections, Migrate brings values of older versions up to date, and then settings, lights and
 * materials become entities, with the sun last. Migration has to come before the conversion, which
 * reads the values from the nodes. As all trees are read before the first entity is made, a
 * document that fails while being read leaves the world as it was.
 */
#include "documents/legacy/LegacyScene.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>
#include <optional>
#include <vector>

#include "documents/legacy/LegacyMaterialNode.h"
#include "documents/legacy/LegacySettings.h"
#include "scenegraph/NodeCreateUtils.h"
#include "util/JsonNumber.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpShadows.h"

namespace world {

namespace {

using nlohmann::json;
using scenegraph::InputId;
using scenegraph::Node;
using scenegraph::NodeCreateUtils;
using scenegraph::NodeTypeId;
using Reader = scenegraph::SceneGraphDeserializer;

struct Section {
  const char* key;
  InputId input;  // of the render node
};

// Each of these sections is a single tree that goes to one input of the render node. Lights and
// materials are lists and have functions of their own.
constexpr Section kSettings[] = {{"Camera", InputId::kCamera},
                                 {"Environment", InputId::kEnvironment},
                                 {"RenderMethod", InputId::kRenderMethod},
                                 {"ToneMapping", InputId::kTonemapping}};
constexpr const char* kLights = "Lights";
constexpr const char* kSun = "SketchUpShadowNode";
constexpr const char* kMaterials = "Materials";
constexpr const char* kVersion = "LumentideVersion";

// Both limits are inclusive. Version 9014 gets both migrations, 9015 and 9016 only the one for the
// color mode, and 9017 none.
constexpr int kLastWithLinearExposure = 9014;  // 0.9.14
constexpr int kLastWithoutColorMode = 9016;    // 0.9.16

// The root of a tree, and the persistent id of what it belongs to in the host.
struct HostTree {
  const Node* root;
  long long id;
};

// Refers to nodes of the graph, so it must not be used after the graph is gone. The ids are kept
// beside the roots because the entities need them later.
struct Trees {
  Node& render;
  std::vector<HostTree> lights, materials;
  const Node* sun = nullptr;
};

// Null, which has no members and no elements, for one that is missing.
const json& GetMember(const json& object, const char* key) {
  // Static because a reference to it is returned.
  static const json kNothing;
  return object.contains(key) ? object[key] : kNothing;
}

// Puts all lights below one group, which is connected to the render node, and remembers their
// roots for the conversion.
void ReadLights(const json& section, Reader& reader, Trees& trees) {
  Node& group = *trees.render.GetParent().MakeNode(NodeTypeId::kLightGroup, "");
  trees.render.Connect(InputId::kLight, group);
  const auto read_light = [&](const json& tree) {
    Node* light = reader.CreateNodeTreeFromJson(tree);
    group.AddDynamicInput(InputId::kLight);
    // The input that was just added is the last one: with a count of 3 after adding, the light
    // goes to index 2.
    group.Connect(InputId::kLight, group.GetDynamicInputCount(InputId::kLight) - 1, *light);
    return light;
  };

  for (const json& entry : GetMember(section, kLights)) {
    if (!entry.contains("LightData")) continue;
    // An entry without light data was skipped above, but one that has data and no id throws.
    trees.lights.push_back({read_light(entry["LightData"]), util::ReadJsonNumber<long long>(entry.at("LightId"))});
  }
  // The sun joins the same group but not the list, since it has no id and is converted by SetSun.
  if (section.contains(kSun)) trees.sun = read_light(section[kSun]);
}

void ReadMaterials(const json& section, Reader& reader, Trees& trees) {
  for (const json& entry : GetMember(section, kMaterials)) {
    const Node* root = reader.CreateNodeTreeFromJson(entry.at("MaterialData"));
    // The id is read only for a real material, so another kind of node costs a warning and not the
    // whole document.
    if (root->IsMaterial()) {
      trees.materials.push_back({root, util::ReadJsonNumber<long long>(entry.at("MaterialId"))});
    } else {
      spdlog::warn("Deserialized a node that was not a material node: {}", ToString(root->GetTypeId()));
    }
  }
}

Trees ReadTrees(const json& document, scenegraph::SceneGraph& graph, Reader& reader) {
  Trees trees = {.render = *graph.MakeNode(NodeTypeId::kRender, "")};
  for (const auto& [key, input] : kSettings) {
    if (!document.contains(key)) continue;

    Node& root = *reader.CreateNodeTreeFromJson(document[key]);
    // A tree of the wrong kind is not connected, so CreateSettings doesn't find it and the other
    // sections are still used.
    if (!trees.render.Connect(input, root)) {
      spdlog::warn("Skipped the section '{}', which holds a {}.", key, ToString(root.GetTypeId()));
    }
  }
  if (document.contains(kLights)) ReadLights(document[kLights], reader, trees);
  ReadMaterials(GetMember(document, kMaterials), reader, trees);
  return trees;
}

// Only what the document holds is migrated: defaults are today's already. A migrated value gets a node of its own,
// since the old one may feed other inputs too.
void Migrate(scenegraph::SceneGraph& graph, const Reader& reader, int version) {
  // The exposure was once a linear factor and is now in stops.
  if (version <= kLastWithLinearExposure) {
    for (Node* tone_mapping : graph.FindNodesByOutputTypeId(scenegraph::InputTypeId::kTonemapping)) {
      const Node* exposure = tone_mapping->GetInputNode(InputId::kExposure);
      if (!reader.WasRead(exposure)) continue;

      // A factor of 1 becomes 0 stops, 4 becomes 2 and 0.5 becomes -1. Zero and below have no
      // usable logarithm and become -10, which is a factor of about 0.001.
      const float stops = exposure->GetFloat() > 0.0f ? std::log2(exposure->GetFloat()) : -10.0f;
      NodeCreateUtils::CreateAndConnectValueNode(*tone_mapping, InputId::kExposure, stops);
    }
  }
  if (version <= kLastWithoutColorMode) {
    for (Node* light : graph.FindNodesByOutputTypeId(scenegraph::InputTypeId::kLight)) {
      // The search also finds nodes that have no color mode, such as the group may be, and these
      // are passed over.
      if (!light->HasInput(InputId::kColorMode) || !reader.WasRead(light->GetInputNode(InputId::kColor))) continue;

      // This is the string that ConvertLegacyLight compares with. Any other would turn the light
      // into one with a temperature, and the color from the document would not count.
      NodeCreateUtils::CreateAndConnectValueNode(*light, InputId::kColorMode, std::string("Color"));
    }
  }
}

// Makes an entity only for an input that holds a node. The render method is fetched first because
// the camera takes its resolution from it.
void CreateSettings(const Node& render, const Reader& reader, LegacyConversion& conversion) {
  World& world = conversion.world;
  const Node* method = render.GetInputNode(InputId::kRenderMethod);
  if (const Node* camera = render.GetInputNode(InputId::kCamera)) {
    Camera converted = ConvertLegacyCamera(*camera, method);
    // A default transformation is no view. Without one, the host's holds.
    if (!reader.WasRead(camera->GetInputNode(InputId::kTransformation))) converted.look_at = {};
    CreateCameraEntity(world, converted);
  }
  if (const Node* environment = render.GetInputNode(InputId::kEnvironment)) {
    CreateEnvironmentEntity(world, ConvertLegacyEnvironment(*environment, conversion));
  }
  if (method) CreateRenderMethodEntity(world, ConvertLegacyRenderMethod(*method));
  if (const Node* tone_mapping = render.GetInputNode(InputId::kTonemapping)) {
    CreateToneMappingEntity(world, ConvertLegacyToneMapping(*tone_mapping));
  }
}

// Reuses the newest sun of the world if there is one, so that loading an old scene doesn't add a
// second.
void SetSun(World& world, const Light& light) {
  std::optional<Entity> sun = FindNewestEntity<SketchUpSun>(world);
  if (!sun) {
    sun = CreateLightEntity(world, "SketchUp Sun", light, {});
    sun->Emplace<SketchUpSun>();
  }
  // Gives an existing sun the new light and leaves its other components alone. A sun that was just
  // made simply gets the same light again.
  sun->EmplaceOrReplace<Light>(light);
  sun->MarkDirty();

  auto& shadows = world.ctx().emplace<SketchUpShadows>();
  shadows.enabled = true;
  shadows.sun_direction = {};
}

}  // namespace

// One known key is enough. A document that is not an object contains none, so the answer is then
// false and not an error.
bool IsLegacyScene(const json& document) {
  return std::ranges::any_of(kSettings, [&](const Section& section) { return document.contains(section.key); }) ||
         document.contains(kLights) || document.contains(kMaterials) || document.contains(kVersion);
}

void DeserializeLegacyScene(const json& document, LegacyConversion& conversion) {
  scenegraph::SceneGraph graph;
  // The reader fills inputs that the document leaves out with default nodes. That is why later
  // steps ask WasRead before they take a value for one of the document's.
  Reader reader(graph, /*create_default_input_nodes=*/true, conversion.image_cache, conversion.files);
  const Trees trees = ReadTrees(document, graph, reader);
  // A document without a version counts as 0, older than both limits, and gets every migration.
  Migrate(graph, reader, document.contains(kVersion) ? util::ReadJsonNumber<int>(document[kVersion]) : 0);

  World& world = conversion.world;
  CreateSettings(trees.render, reader, conversion);
  // Where a light stands is the host's to say.
  for (const auto& [root, id] : trees.lights) {
    CreateLightEntity(world, root->GetName(), ConvertLegacyLight(*root), {}).Emplace<SketchUpPersistentInstanceId>(id);
  }
  for (const auto& [root, id] : trees.materials) {
    Material material = ConvertLegacyMaterialNode(*root, conversion);
    // Has to happen before the entity is made from this material.
    material.EnsureTexturesExist(world);
    CreateMaterialEntity(world, root->GetName(), material).Emplace<SketchUpPersistentMaterialId>(id);
  }
  // Last, as the one step that changes what was there before.
  if (trees.sun) SetSun(world, ConvertLegacyLight(*trees.sun));
}

}  // namespace world
