/*
 * Builds nodes in a given graph from a JSON document. The public methods all end in Deserialize,
 * which makes every node with its parameters first, remembers the wanted connections, and makes
 * them once all nodes exist. Ids of the document serve only as keys of id_to_node_, while the
 * graph numbers the nodes itself. That table outlives a call, so a second document read by the
 * same object may refer to nodes of the first but must not reuse their ids.
 */
#include "scenegraph/SceneGraphDeserializer.h"

#include <spdlog/spdlog.h>

#include <nlohmann/json.hpp>
#include <stdexcept>
#include <utility>

#include "ParamJson.h"
#include "scenegraph/NodeCreateUtils.h"
#include "scenegraph/SceneGraphError.h"
#include "util/Files.h"

namespace scenegraph {

using nlohmann::json;

SceneGraphDeserializer::SceneGraphDeserializer(SceneGraph& graph, bool create_default_input_nodes,
                                               std::shared_ptr<imaging::AggregateImageCache> image_cache,
                                               IFileResolver& file_resolver)
    : graph_(graph),
      create_default_input_nodes_(create_default_input_nodes),
      image_cache_(std::move(image_cache)),
      file_resolver_(file_resolver) {}

Node* SceneGraphDeserializer::CreateNodeTreeFromJson(const json& document) {
  Node* root = nullptr;
  for (Node* node : Deserialize(document)) {
    // Connections are made by now, so a node that feeds no other is a root. The first in document
    // order wins, and further ones stay in the graph with a warning.
    if (node->GetOutputNodeCount() > 0) continue;

    if (root) {
      spdlog::warn("Found additional root node of type {} with id {}.", node->GetInfo().name, node->GetId());
    } else {
      root = node;
    }
  }
  // Reached when the document has no nodes or when each of them feeds another.
  if (!root) throw SceneGraphError("Could not find a root node!");
  return root;
}

void SceneGraphDeserializer::FillSceneGraphFromJsonString(const std::string& text) {
  json document;
  try {
    document = json::parse(text);
  } catch (const std::exception& error) {
    // Hides the parser's exception type from callers. Deserialize stays outside the try block, so
    // its errors keep their own types.
    throw std::runtime_error(error.what());
  }
  Deserialize(document);
}

void SceneGraphDeserializer::FillSceneGraphFromJsonOnDisk(const util::Path& path) {
  try {
    FillSceneGraphFromJsonString(util::ReadFile(path).value_or(""));
  } catch (const std::exception& error) {
    // Here every failure, a SceneGraphError included, turns into a plain runtime_error with the
    // same text.
    throw std::runtime_error(error.what());
  }
}

// Returns the document's nodes, in its order.
std::vector<Node*> SceneGraphDeserializer::Deserialize(const json& document) {
  const auto entries = document.find(detail::kNodesKey);
  if (entries == document.end()) throw SceneGraphError("Could not find nodes.");

  // An input may name a node that comes later, so connections wait until all are there.
  std::vector<Node*> nodes;
  std::vector<Connection> connections;
  for (const json& entry : *entries) {
    Node& node = *nodes.emplace_back(&DeserializeNode(entry));
    if (entry.contains(detail::kInputsKey)) DeserializeInputs(entry[detail::kInputsKey], node, connections);
  }
  for (const Connection& connection : connections) MakeConnection(connection);

  if (create_default_input_nodes_) {
    // Has to wait for the connections of the document, so that the inputs it names are already
    // taken. Only nodes of this document are filled up.
    for (Node* node : nodes) node->CreateDefaultInputNodes();
  }
  return nodes;
}

Node& SceneGraphDeserializer::DeserializeNode(const json& entry) {
  const std::uint32_t id = ReadNodeId(entry.at(detail::kIdKey));
  const auto name = entry.at(detail::kNameKey).get<std::string>();
  // An unknown type name does not fail: ToNodeTypeId turns it into kFloat. A missing id, name or
  // type throws before a node is made.
  Node& node = *graph_.MakeNode(ToNodeTypeId(entry.at(detail::kTypeKey).get<std::string>()), name);
  // The node is already in the graph when a duplicate is found, so after the exception the graph
  // holds what was read so far.
  if (!id_to_node_.emplace(id, &node).second) throw SceneGraphError("Found node with duplicate id: {}", id);
  read_nodes_.insert(&node);

  const auto params = entry.find(detail::kParamsKey);
  if (params == entry.end()) return node;

  if (node.IsImageTexture()) {
    DeserializeImage(*params, node);
  } else {
    ReadParams(*params, node);
  }
  return node;
}

void SceneGraphDeserializer::DeserializeImage(const json& params, Node& node) {
  const util::Path path = util::ToPath(params.at(ToString(ParamId::kImagePath)).get<std::string>());
  const auto file = file_resolver_.Resolve(path, image_cache_);
  if (!file) {
    // Keeps the path as the document gave it, so an image that can't be found costs a warning and
    // not the whole document.
    node.SetParam(ParamId::kImagePath, path);
    spdlog::warn("Failed to load resolve image file '{}'.", path);
    return;
  }

  const auto update = node.IsFloatTexture() ? NodeCreateUtils::UpdateFloatImageTextureNode
                                            : NodeCreateUtils::UpdateColorImageTextureNode;
  if (!update(node, file->path, image_cache_, file->flag)) {
    spdlog::warn("Failed to create texture from file '{}'.", file->path);
  }
}

void SceneGraphDeserializer::DeserializeInputs(const json& inputs, Node& node, std::vector<Connection>& connections) {
  // Goes by the inputs of the node's type, so a name in the document that the type doesn't have is
  // passed over in silence.
  for (const InputInfo& input : node.GetInfo().inputs) {
    const auto value = inputs.find(ToString(input.id));
    if (value == inputs.end()) continue;

    // An id of 0 leaves the input open.
    const auto remember = [&](const json& source, Node::Index index) {
      if (const std::uint32_t id = ReadNodeId(source); id != 0) connections.push_back({&node, input.id, index, id});
    };
    if (!input.is_dynamic) {
      remember(*value, std::nullopt);
      continue;
    }
    // A static input holds a single id, a dynamic one an array of them. Anything but an array
    // throws here.
    const auto& sources = value->get_ref<const json::array_t&>();
    // Makes a slot for each entry, the zeros included, so that positions are kept: [5, 0, 7] gives
    // three slots, with connections at 0 and 2.
    node.AddDynamicInputs(input.id, sources.size());
    for (std::size_t index = 0; index < sources.size(); ++index) remember(sources[index], index);
  }
}

void SceneGraphDeserializer::MakeConnection(const Connection& connection) const {
  const auto& [destination, input_id, index, source_id] = connection;
  const auto found = id_to_node_.find(source_id);
  // An id that no node has means a broken document and throws. A connection that the destination
  // refuses is only logged, and reading goes on.
  if (found == id_to_node_.end()) throw SceneGraphError("Could not find source node with id: {}", source_id);

  Node& source = *found->second;
  if (destination->Connect(input_id, index, source)) return;

  if (index) {
    spdlog::error("Failed to connect node '{}' (src) to node '{}' (dst) via dynamic input '{}' at index {}.",
                  source.GetName(), destination->GetName(), ToString(input_id), *index);
  } else {
    spdlog::error("Failed to connect node '{}' (src) to node '{}' (dst) at input '{}'.", source.GetName(),
                  destination->GetName(), ToString(input_id));
  }
}

}  // namespace scenegraph
