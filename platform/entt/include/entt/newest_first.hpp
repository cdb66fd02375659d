#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "entt/entity.hpp"

namespace entt::detail {

// Walks a packed list from its last element to its first. It counts positions, so the list may grow during the walk
// and the visited element may be replaced by the last one, which was visited already.
template <typename List>
class newest_first {
 public:
  using value_type = entity;
  using reference = entity;
  using pointer = void;
  using difference_type = std::ptrdiff_t;
  using iterator_category = std::input_iterator_tag;
  using iterator_concept = std::forward_iterator_tag;

  newest_first() = default;
  newest_first(const List* list, std::size_t left) noexcept : list_(list), left_(left) {}

  entity operator*() const noexcept { return (*list_)[left_ - 1]; }
  std::size_t position() const noexcept { return left_ - 1; }

  newest_first& operator++() noexcept {
    // More than the visited element may have gone.
    left_ = std::min(left_ - 1, list_->size());
    return *this;
  }
  newest_first operator++(int) noexcept {
    newest_first before = *this;
    ++*this;
    return before;
  }

  bool operator==(const newest_first& other) const noexcept { return left_ == other.left_; }

 private:
  const List* list_ = nullptr;
  std::size_t left_ = 0;
};

}  // namespace entt::detail
