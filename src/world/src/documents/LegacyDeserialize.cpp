/*
 * Reads the node-based documents of the first versions into entities. The text is parsed and
 * sorted into a single material tree or a scene, and the matching function converts it inside
 * AddAllOrNothing, so a failure halfway takes its new entities back out. Only after a full
 * conversion are the materials brought up to date.
 */
#include "documents/LegacyDeserialize.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <nlohmann/json.hpp>

#include "documents/Document.h"
#include "documents/legacy/LegacyMaterialNode.h"
#include "documents/legacy/LegacyScene.h"

namespace world {

namespace {

// One tree whose root is a material, as the first material packs held it.
void DeserializeNodeTree(const nlohmann::json& document, LegacyConversion& conversion) {
  scenegraph::SceneGraph graph;
  scenegraph::SceneGraphDeserializer reader(graph, /*create_default_input_nodes=*/true, conversion.image_cache,
                                            conversion.files);
  const scenegraph::Node& root = *reader.CreateNodeTreeFromJson(document);

  const Entity entity = CreateMaterialEntity(conversion.world, root.GetName(), {});
  entity.EmplaceOrReplace<Material>(ConvertLegacyMaterialNode(root, conversion));
}

}  // namespace

bool LegacyDeserialize(const std::string& text, const util::Path& path, ImageScope scope,
                       const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world) {
  nlohmann::json document;
  try {
    document = nlohmann::json::parse(text);
  } catch (const nlohmann::json::exception& error) {
    spdlog::error("Failed to parse JSON data: {}", error.what());
    return false;
  }

  const bool is_tree = document.contains(scenegraph::detail::kNodesKey);
  // A version key marks the newer format. Such text is turned down without a line in the log, so
  // that the caller can hand it to ReadDocument.
  if (document.contains(kDocumentVersionKey) || (!is_tree && !IsLegacyScene(document))) return false;

  // Only a scene outside kFolder comes with the path of its file: "a/b.json" gives the folder "a".
  // Otherwise the path is the folder already.
  const util::Path folder = is_tree || scope == ImageScope::kFolder ? path : path.GetParent();
  LegacyConversion conversion = {.world = world, .image_cache = image_cache, .files = {folder, scope}};
  try {
    AddAllOrNothing(world, [&] { (is_tree ? DeserializeNodeTree : DeserializeLegacyScene)(document, conversion); });
  } catch (const std::exception& error) {
    if (is_tree) {
      spdlog::error("Failed to deserialize material pack: {}", error.what());
    } else {
      spdlog::error("Unexpected error during deserialization: {}", error.what());
    }
    return false;
  }

  UpdateMaterials(world);
  return true;
}

}  // namespace world
