#pragma once

#include <map>
#include <unordered_set>

#include "scene/scene.h"

namespace engine {

// The renderer's node for each entity of one kind. The scene owns the nodes. An update asks for the nodes it needs and
// then sweeps out the others.
template <class Key, class Node>
class EntityMap {
 public:
  explicit EntityMap(ccl::Scene& scene) : scene_(scene) {}

  Node* GetOrCreate(const Key& key) {
    Node*& node = nodes_[key];
    if (!node) node = scene_.create_node<Node>();
    used_.insert(node);
    return node;
  }

  // Null if there is none.
  Node* Find(const Key& key) const {
    const auto found = nodes_.find(key);
    return found == nodes_.end() ? nullptr : found->second;
  }

  // Forgets which nodes were asked for and deletes, if it may, those that weren't.
  void Sweep(bool delete_unused) {
    if (delete_unused) {
      std::erase_if(nodes_, [this](const auto& entry) {
        if (used_.contains(entry.second)) return false;
        scene_.delete_node(entry.second);
        return true;
      });
    }
    used_.clear();
  }

 private:
  ccl::Scene& scene_;
  std::map<Key, Node*> nodes_;
  std::unordered_set<Node*> used_;
};

}  // namespace engine
