#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <utility>

#include "scenegraph/Vocabulary.h"

namespace scenegraph {

class Node;

// Hears of a graph's changes, inside the call that makes them. It must be removed before it is destroyed, or outlive
// the graph.
class ISceneGraphObserver {
 public:
  struct ConnectionEvent {
    Node* node;  // owns the input
    Node* input_node;
    InputId input_id;
    std::optional<std::size_t> index;  // the entry of a dynamic input
  };

  explicit ISceneGraphObserver(std::string name) : name_(std::move(name)) {}
  virtual ~ISceneGraphObserver() = default;

  const std::string& GetName() const { return name_; }

  // Around each change, or around all of them between StartChange and EndChange.
  virtual void OnStartChange() {}
  virtual void OnEndChange() {}

  virtual void OnNodeNameChanged(Node&) {}
  virtual void OnNodeCreated(Node&) {}
  // The node is disconnected, but still alive.
  virtual void OnNodeDestroyed(Node&) {}
  virtual void OnNodeReplaced(Node& /*old_node*/, Node& /*new_node*/) {}
  virtual void OnNodeConnected(const ConnectionEvent&) {}
  // Not for a node whose place another one takes.
  virtual void OnNodeDisconnected(const ConnectionEvent&) {}
  virtual void OnNodeParamChanged(Node&, ParamId) {}

 private:
  std::string name_;
};

}  // namespace scenegraph
