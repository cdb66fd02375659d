/*
 * Builds a node's params and input slots from its type info and gives checked access to them.
 * Changes of name, param and user data are passed on to the owning graph, which therefore has to
 * outlive the node. Asking for a param that the type lacks throws, while a missing input info or
 * attribute fails a check.
 */
#include "scenegraph/Node.h"

#include <utility>

#include "logging/Check.h"
#include "scenegraph/SceneGraph.h"
#include "scenegraph/SceneGraphError.h"

namespace scenegraph {

Node::Node(SceneGraph& graph, const NodeInfo& info, std::uint32_t id, std::string name)
    : graph_(graph), info_(info), id_(id), name_(std::move(name)) {
  for (const ParamInfo& param : info.params) {
    if (param.is_array) {
      array_params_.try_emplace(param.id, param);
    } else {
      params_.try_emplace(param.id, param);
    }
  }
  for (const InputInfo& input : info.inputs) {
    if (input.is_dynamic) {
      // A dynamic input starts as an empty list, a static one as a single empty slot.
      dynamic_inputs_.try_emplace(input.id);
    } else {
      static_inputs_.try_emplace(input.id, input);
    }
  }
}

Node::~Node() {
  // Both directions are cut, so that no neighbour keeps a pointer to this node in its slots or its
  // output records.
  DisconnectAll();
  DisconnectFromAllOutputNodes();
  ClearUserData();
}

void Node::SetName(const std::string& name) {
  // The node has its new name by the time the graph is told, so the old one must be passed along.
  const std::string old_name = std::exchange(name_, std::string(name));
  graph_.OnNameChanged(*this, old_name);
}

// The id keeps labels of equally named nodes apart, as in Wood##7 and Wood##8.
std::string Node::GetGuiLabel() const { return fmt::format("{}##{}", name_, id_); }

const InputInfo& Node::GetInputInfo(InputId id) const {
  const auto found = std::ranges::find(info_.inputs, id, &InputInfo::id);
  CHECK(found != info_.inputs.end(), "No info found for input '{}' on node of type '{}'", ToString(id),
        ToString(info_.type));
  return *found;
}

bool Node::IsImageTexture() const {
  return info_.type == NodeTypeId::kImageTexture || info_.type == NodeTypeId::kFloatImageTexture;
}

bool Node::IsConstantTexture() const {
  return info_.type == NodeTypeId::kConstantTexture || info_.type == NodeTypeId::kFloatConstantTexture;
}

const Param& Node::GetParam(ParamId id) const {
  if (const auto found = params_.find(id); found != params_.end()) return found->second;
  throw SceneGraphError("Node of type {} has no param with id {}.", ToString(info_.type), ToString(id));
}

// Without as_const this would pick itself again and never return.
Param& Node::GetParam(ParamId id) { return const_cast<Param&>(std::as_const(*this).GetParam(id)); }

const ArrayParam& Node::GetArrayParam(ParamId id) const {
  if (const auto found = array_params_.find(id); found != array_params_.end()) return found->second;
  throw SceneGraphError("Node of type {} has no array param with id {}.", ToString(info_.type), ToString(id));
}

ArrayParam& Node::GetArrayParam(ParamId id) { return const_cast<ArrayParam&>(std::as_const(*this).GetArrayParam(id)); }

void Node::RequireValueNode() const {
  if (!IsValueNode()) throw SceneGraphError("Node of type {} is not a value node.", ToString(info_.type));
}

void Node::OnParamChanged(ParamId id) { graph_.OnParamChanged(*this, id); }

const Value& Node::GetAttribute(UserAttributeId id) const {
  CHECK(user_attributes_.contains(id), "Id '{}' was not set as a user attribute.", static_cast<int>(id));
  return user_attributes_.at(id);
}

void Node::SetBoolAttribute(UserAttributeId id, bool value) {
  user_attributes_.insert_or_assign(id, Value::MakeBool(value));
}

void Node::SetStringAttribute(UserAttributeId id, const std::string& value) {
  user_attributes_.insert_or_assign(id, Value::MakeString(value));
}

void Node::SetUserData(void* data) {
  CHECK(data != nullptr, "User data cannot be null.");
  // The old data is deregistered first, while the pointer still refers to it.
  ClearUserData();
  user_data_ = data;
  graph_.AddUserData(*this);
}

void Node::ClearUserData() {
  if (!user_data_) return;

  // The graph is told before the pointer is cleared, the reverse of the order in SetUserData.
  graph_.RemoveUserData(*this);
  user_data_ = nullptr;
}

}  // namespace scenegraph
