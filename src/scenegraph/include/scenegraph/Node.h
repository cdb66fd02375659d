#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "scenegraph/Input.h"
#include "scenegraph/NodeInfo.h"
#include "scenegraph/Param.h"

namespace scenegraph {

class SceneGraph;

enum class UserAttributeId : std::int32_t {
  kResolvedImageFlag = 0,  // what the file resolver said of an image texture's file
};

// One vertex of a graph: parameters that it holds itself, and inputs that other nodes feed. It tells its graph of every
// change. A parameter or an input that its type doesn't have is a SceneGraphError, since a document can cause that.
//
// Accessors without an id, such as GetFloat and SetFloat, are those of a value node.
class Node : public TypedAccess<Node> {
 public:
  // The entry of a dynamic input; empty for a static one.
  using Index = std::optional<std::size_t>;

  // An input that this node feeds.
  struct OutputInfo {
    Node* node;
    InputId input_id;
    Index index;
  };

  enum class WalkBehavior { kStop = 0, kContinue = 1, kSkipInputs = 2 };

  using StaticOutputNodes = std::unordered_map<Node*, std::unordered_set<InputId>>;
  using DynamicOutputNodes = std::unordered_map<Node*, std::unordered_map<InputId, std::unordered_set<std::size_t>>>;

  // Nodes are made with SceneGraph::MakeNode.
  Node(SceneGraph& graph, const NodeInfo& info, std::uint32_t id, std::string name);
  Node(const Node&) = delete;
  ~Node();

  bool operator==(const Node& other) const { return this == &other; }

  SceneGraph& GetParent() const { return graph_; }
  std::uint32_t GetId() const { return id_; }
  const std::string& GetName() const { return name_; }
  void SetName(const std::string& name);
  // "name##id"
  std::string GetGuiLabel() const;

  const NodeInfo& GetInfo() const { return info_; }
  EntityType<NodeTypeId> GetType() const { return info_.GetType(); }
  NodeTypeId GetTypeId() const { return info_.type; }
  EntityType<InputTypeId> GetOutputType() const { return info_.GetOutputType(); }
  InputTypeId GetOutputTypeId() const { return info_.output; }
  // The type must have the input.
  const InputInfo& GetInputInfo(InputId id) const;

  bool IsLight() const { return info_.output == InputTypeId::kLight; }
  bool IsMaterial() const { return info_.output == InputTypeId::kMaterial; }
  bool IsNormalMap() const { return info_.output == InputTypeId::kNormalMap; }
  bool IsTexture() const { return info_.output == InputTypeId::kTexture || IsFloatTexture(); }
  bool IsFloatTexture() const { return info_.output == InputTypeId::kFloatTexture; }
  bool IsImageTexture() const;
  bool IsConstantTexture() const;
  bool IsValueNode() const { return info_.IsValueNode(); }

  // Parameters

  bool HasParam(ParamId id) const { return params_.contains(id) || array_params_.contains(id); }
  const Param& GetParam(ParamId id) const;
  Param& GetParam(ParamId id);
  const ArrayParam& GetArrayParam(ParamId id) const;
  ArrayParam& GetArrayParam(ParamId id);

  template <class T>
  void SetParam(ParamId id, const T& value) {
    GetParam(id).Set(value);
    OnParamChanged(id);
  }

  template <class T>
  void SetArrayParam(ParamId id, const SharedArray<T>& array) {
    GetArrayParam(id).Set(array);
    OnParamChanged(id);
  }

  template <class T>
  T Get() const {
    RequireValueNode();
    return GetParam(ParamId::kValue).Get<T>();
  }

  template <class T>
  void Set(const T& value) {
    RequireValueNode();
    SetParam(ParamId::kValue, value);
  }

  // Inputs

  bool HasInput(InputId id) const { return HasStaticInput(id) || HasDynamicInput(id); }
  bool HasStaticInput(InputId id) const { return static_inputs_.contains(id); }
  bool HasDynamicInput(InputId id) const { return dynamic_inputs_.contains(id); }
  std::size_t GetInputCount() const { return info_.inputs.size(); }

  const Input& GetStaticInput(InputId id) const;
  const std::vector<Input>& GetDynamicInputs(InputId id) const;
  const Input& GetDynamicInput(InputId id, std::size_t index) const;
  std::size_t GetDynamicInputCount(InputId id) const { return GetDynamicInputs(id).size(); }

  bool HasInputNode(InputId id, Index index = {}) const { return GetInputNode(id, index) != nullptr; }
  const Node* GetInputNode(InputId id, Index index = {}) const { return GetSlot(id, index).node; }
  Node* GetInputNode(InputId id, Index index = {}) { return GetSlot(id, index).node; }

  cgmath::Affine2d GetAffine2dInputValue(InputId id) const { return GetStaticInput(id).GetAffine2d(); }
  cgmath::Affine3d GetAffine3dInputValue(InputId id) const { return GetStaticInput(id).GetAffine3d(); }
  bool GetBoolInputValue(InputId id) const { return GetStaticInput(id).GetBool(); }
  cgmath::Tuple2<bool> GetBool2InputValue(InputId id) const { return GetStaticInput(id).GetBool2(); }
  cgmath::Tuple3<bool> GetBool3InputValue(InputId id) const { return GetStaticInput(id).GetBool3(); }
  float GetFloatInputValue(InputId id) const { return GetStaticInput(id).GetFloat(); }
  cgmath::Tuple2<float> GetFloat2InputValue(InputId id) const { return GetStaticInput(id).GetFloat2(); }
  cgmath::Tuple3<float> GetFloat3InputValue(InputId id) const { return GetStaticInput(id).GetFloat3(); }
  int GetIntInputValue(InputId id) const { return GetStaticInput(id).GetInt(); }
  cgmath::Tuple2<int> GetInt2InputValue(InputId id) const { return GetStaticInput(id).GetInt2(); }
  cgmath::Tuple3<int> GetInt3InputValue(InputId id) const { return GetStaticInput(id).GetInt3(); }
  std::string GetStringInputValue(InputId id) const { return GetStaticInput(id).GetString(); }

  // A dynamic input grows and shrinks at its end, so that no entry ever changes its index.
  void AddDynamicInput(InputId id);
  void AddDynamicInputs(InputId id, std::size_t count);
  void RemoveLastDynamicInput(InputId id);
  void RemoveAllDynamicInputs(InputId id);

  // Connections

  // Whether the types of a static input and the node fit.
  bool CanConnect(InputId id, const Node& node) const;
  // Takes the place of a node that is there. False, and nothing changes, when the types differ or when the connection
  // would close a cycle.
  bool Connect(InputId id, Node& node) { return Connect(id, std::nullopt, node); }
  bool Connect(InputId id, Index index, Node& node);
  void Disconnect(InputId id, Index index = {});
  void DisconnectAll();
  void DisconnectFromAllOutputNodes();

  bool HasOutputNode(const Node& node) const;
  // A consumer counts once for its static inputs and once for its dynamic ones.
  std::size_t GetOutputNodeCount() const { return static_output_nodes_.size() + dynamic_output_nodes_.size(); }
  std::unordered_set<Node*> GetOutputNodes() const;
  const StaticOutputNodes& GetStaticOutputNodes() const { return static_output_nodes_; }
  const DynamicOutputNodes& GetDynamicOutputNodes() const { return dynamic_output_nodes_; }
  std::vector<OutputInfo> GetOutputInfos() const;

  // In the order of the type's inputs. Open ones are visited too, with null.
  void ForEachInput(const std::function<void(InputId, Index, Node*)>& visit) const;
  void ForEachStaticInput(const std::function<void(InputId, Node*)>& visit) const;
  void ForEachDynamicInput(const std::function<void(InputId, std::size_t, Node*)>& visit) const;

  // Breadth first from this node towards those that feed it, and once for every path to a node: a visitor of a graph
  // from outside has to skip the inputs of nodes that it has seen.
  void WalkNodeTree(const std::function<WalkBehavior(Node&)>& visit);
  void WalkNodeTree(const std::function<WalkBehavior(const Node&)>& visit) const;

  // Gives every open input the default node of its record, and those nodes theirs.
  void CreateDefaultInputNodes();
  // For value nodes only.
  void SetDefaultValueForConstraint(const Constraint& constraint);

  // What users of the graph attach

  bool HasAttribute(UserAttributeId id) const { return user_attributes_.contains(id); }
  // The attribute must be set, and of that type.
  bool GetBoolAttribute(UserAttributeId id) const { return GetAttribute(id).GetBool(); }
  std::string GetStringAttribute(UserAttributeId id) const { return GetAttribute(id).GetString(); }
  void SetBoolAttribute(UserAttributeId id, bool value);
  void SetStringAttribute(UserAttributeId id, const std::string& value);
  void ClearAttribute(UserAttributeId id) { user_attributes_.erase(id); }

  // A pointer by which the graph finds the node again. Never followed.
  bool HasUserData() const { return user_data_ != nullptr; }
  void* GetUserData() const { return user_data_; }
  void SetUserData(void* data);
  void ClearUserData();

 private:
  friend class SceneGraph;  // copies the attributes

  void RequireValueNode() const;
  void OnParamChanged(ParamId id);
  const Value& GetAttribute(UserAttributeId id) const;

  const Input& GetSlot(InputId id, Index index) const;
  Input& GetSlot(InputId id, Index index);
  bool Feeds(const Node& node) const;
  void AddOutputNode(const OutputInfo& output);
  void RemoveOutputNode(const OutputInfo& output);

  SceneGraph& graph_;
  const NodeInfo& info_;
  std::uint32_t id_;
  std::string name_;
  std::unordered_map<ParamId, Param> params_;
  std::unordered_map<ParamId, ArrayParam> array_params_;
  std::unordered_map<InputId, Input> static_inputs_;
  std::unordered_map<InputId, std::vector<Input>> dynamic_inputs_;
  // The mirror of other nodes' inputs. No entry is ever empty.
  StaticOutputNodes static_output_nodes_;
  DynamicOutputNodes dynamic_output_nodes_;
  std::unordered_map<UserAttributeId, Value> user_attributes_;
  void* user_data_ = nullptr;
};

}  // namespace scenegraph
