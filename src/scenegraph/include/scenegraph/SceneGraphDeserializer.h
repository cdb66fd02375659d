#pragma once

#include <cstdint>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "scenegraph/SceneGraph.h"
#include "util/Path.h"

namespace imaging {
class AggregateImageCache;
}

namespace scenegraph {

namespace detail {

inline constexpr const char* kNodesKey = "Nodes";
inline constexpr const char* kIdKey = "Id";
inline constexpr const char* kNameKey = "Name";
inline constexpr const char* kTypeKey = "Type";
inline constexpr const char* kParamsKey = "Params";
inline constexpr const char* kInputsKey = "Inputs";

}  // namespace detail

// Finds the files of the images that a document names.
class IFileResolver {
 public:
  struct ResolvedFile {
    util::Path path;
    bool flag = false;  // kept with the node as kResolvedImageFlag
  };

  // Empty when there is no file to use.
  virtual std::optional<ResolvedFile> Resolve(const util::Path& path,
                                              const std::shared_ptr<imaging::AggregateImageCache>& cache) = 0;

 protected:
  ~IFileResolver() = default;
};

// Reads node documents into a graph:
//   {"Nodes": [{"Id": 1, "Type": "kReinhard", "Name": "", "Inputs": {"kWhitePoint": 2}},
//              {"Id": 2, "Type": "kFloat", "Name": "", "Params": {"kValue": {"x": 4, "y": 0, "z": 0}}}]}
// The ids are the documents' own, not the graph's. They hold across all that one reader reads, so a document may use
// the nodes of an earlier one. A faulty document throws and leaves its nodes so far in the graph; a missing image and a
// refused connection are only logged.
class SceneGraphDeserializer {
 public:
  SceneGraphDeserializer(SceneGraph& graph, bool create_default_input_nodes,
                         std::shared_ptr<imaging::AggregateImageCache> image_cache, IFileResolver& file_resolver);

  // Returns the first node of the document that feeds no other, never null.
  Node* CreateNodeTreeFromJson(const nlohmann::json& document);
  void FillSceneGraphFromJsonString(const std::string& text);
  void FillSceneGraphFromJsonOnDisk(const util::Path& path);

  // False for null and for default nodes.
  bool WasRead(const Node* node) const { return read_nodes_.contains(node); }

 private:
  struct Connection {
    Node* destination;
    InputId input_id;
    Node::Index index;
    std::uint32_t source_id;
  };

  std::vector<Node*> Deserialize(const nlohmann::json& document);
  Node& DeserializeNode(const nlohmann::json& entry);
  void DeserializeImage(const nlohmann::json& params, Node& node);
  static void DeserializeInputs(const nlohmann::json& inputs, Node& node, std::vector<Connection>& connections);
  void MakeConnection(const Connection& connection) const;

  SceneGraph& graph_;
  bool create_default_input_nodes_;
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
  IFileResolver& file_resolver_;
  std::unordered_map<std::uint32_t, Node*> id_to_node_;
  std::unordered_set<const Node*> read_nodes_;
};

}  // namespace scenegraph
