#pragma once

namespace openskp {

// The value of a key, or null.
template <typename Map, typename Key>
auto* find(Map& map, const Key& key) {
  const auto found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

}  // namespace openskp
