#pragma once

#include <cstdint>
#include <unordered_map>

#include "scene/scene.h"

namespace engine {

// The renderer's node for each entity of one kind. The scene owns the nodes. An update asks for the nodes it needs and
// then sweeps out the others.
template <class Key, class Node>
class EntityMap {
 public:
  explicit EntityMap(ccl::Scene& scene) : scene_(scene) {}

  Node* GetOrCreate(const Key& key) {
    Entry& entry = entries_[key];
    if (!entry.node) entry.node = scene_.create_node<Node>();
    entry.last_use = sweep_;
    return entry.node;
  }

  // Null if there is none.
  Node* Find(const Key& key) const {
    const auto found = entries_.find(key);
    return found == entries_.end() ? nullptr : found->second.node;
  }

  void Delete(const Key& key) {
    const auto found = entries_.find(key);
    if (found == entries_.end()) return;
    scene_.delete_node(found->second.node);
    entries_.erase(found);
  }

  // Forgets which nodes were asked for and deletes, if it may, those that weren't.
  void Sweep(bool delete_unused) {
    if (delete_unused) {
      std::erase_if(entries_, [this](const auto& item) {
        if (item.second.last_use == sweep_) return false;
        scene_.delete_node(item.second.node);
        return true;
      });
    }
    ++sweep_;
  }

 private:
  struct Entry {
    Node* node = nullptr;
    std::uint64_t last_use = 0;  // the sweep that it was asked for last
  };

  ccl::Scene& scene_;
  std::unordered_map<Key, Entry> entries_;
  std::uint64_t sweep_ = 1;
};

}  // namespace engine
