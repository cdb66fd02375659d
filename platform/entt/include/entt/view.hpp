/*
 * Walks the smallest of several storages and passes over the entities that the others lack. A view
 * is a tuple of pointers to storages; begin and each pick the storage to walk anew and hand it to
 * iterators, which keep a copy of the view. On arrival at an entity, skip notes where its
 * components stand, and the iterator behind each turns these positions into references without
 * another lookup. For all living entities there is a specialization that forwards to the entity
 * list instead.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <tuple>
#include <type_traits>
#include <utility>

#include "entt/entity.hpp"
#include "entt/storage.hpp"

namespace entt {

// The entities that have all of the given components, from the newest to the oldest of the smallest storage.
// A type can be const. A view is cheap to make and to copy.
template <typename... Types>
class view {
  // A const type leads to a const storage of the plain type, whose get and at give const
  // references.
  template <typename Type>
  using storage_of = std::conditional_t<std::is_const_v<Type>, const storage<std::remove_const_t<Type>>, storage<Type>>;

  using positions = std::array<std::uint32_t, sizeof...(Types)>;

 public:
  class iterator {
   public:
    using value_type = entity;
    using reference = entity;
    using pointer = void;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::input_iterator_tag;
    using iterator_concept = std::forward_iterator_tag;

    iterator() = default;
    // Copies the view, so an iterator may outlive it, though not the storages. The first entity
    // may lack a component, hence the skip.
    iterator(const view& owner, sparse_set::iterator position, sparse_set::iterator end) noexcept
        : view_(owner), position_(position), end_(end) {
      skip();
    }

    entity operator*() const noexcept { return *position_; }
    iterator& operator++() noexcept {
      ++position_;
      skip();
      return *this;
    }
    iterator operator++(int) noexcept {
      iterator before = *this;
      ++*this;
      return before;
    }
    bool operator==(const iterator& other) const noexcept { return position_ == other.position_; }

   protected:
    void skip() noexcept {
      if constexpr (sizeof...(Types) > 1) {
        while (position_ != end_ && !view_.locate(*position_, found_)) ++position_;
      } else {
        // The only storage is also the one being walked, so the place in the walk is the
        // component's place. At the end the number wraps around, but it isn't read there.
        found_ = {static_cast<std::uint32_t>(position_.position())};
      }
    }

    view view_;
    sparse_set::iterator position_;
    sparse_set::iterator end_;
    positions found_{};  // where the components of the visited entity stand
  };

  // Yields tuples of the entity and references to its components; tags are left out.
  class each_iterator : public iterator {
   public:
    using value_type = decltype(std::declval<const view&>().with_components(entity{}, positions{}));
    using reference = value_type;

    using iterator::iterator;

    // The positions are those found on arrival. Removing a component moves the newest one into its
    // place, so read the row before changing the storages.
    value_type operator*() const noexcept { return this->view_.with_components(*this->position_, this->found_); }
    each_iterator& operator++() noexcept {
      iterator::operator++();
      return *this;
    }
    each_iterator operator++(int) noexcept {
      each_iterator before = *this;
      ++*this;
      return before;
    }
  };

  struct each_range {
    each_iterator first, last;
    each_iterator begin() const noexcept { return first; }
    each_iterator end() const noexcept { return last; }
  };

  // Holds only null storages and is therefore empty. A default iterator needs such a view as its
  // member.
  view() = default;
  // A null storage has no elements.
  explicit view(storage_of<Types>*... storages) noexcept : storages_(storages...) {}

  iterator begin() const noexcept { return make<iterator>(false); }
  iterator end() const noexcept { return make<iterator>(true); }
  each_range each() const noexcept { return {make<each_iterator>(false), make<each_iterator>(true)}; }

  // Calls a function with the entity and its components, or with the components alone.
  template <typename Function>
  void each(Function function) const {
    // The entity is passed whenever the function accepts it: for A, a tag and B, (entity, A&, B&)
    // is tried first, then (A&, B&) is used. A generic function that takes any arguments thus gets
    // the entity too.
    const auto call = [&](entity value, auto&... components) {
      if constexpr (std::is_invocable_v<Function&, entity, decltype(components)...>) {
        function(value, components...);
      } else {
        function(components...);
      }
    };
    for (auto&& row : each()) std::apply(call, row);
  }

  bool contains(entity value) const noexcept {
    return (... &&
            (std::get<storage_of<Types>*>(storages_) && std::get<storage_of<Types>*>(storages_)->contains(value)));
  }
  // With several types this walks up to the first match. If three entities have one component,
  // five have another and none has both, size_hint gives 3 and the view is still empty.
  bool empty() const noexcept { return begin() == end(); }

  // The newest entity, null when there is none.
  entity front() const noexcept { return empty() ? null : *begin(); }

  std::size_t size() const noexcept requires(sizeof...(Types) == 1) { return size_hint(); }
  // No more entities than this.
  std::size_t size_hint() const noexcept {
    const sparse_set* smallest = driver();
    return smallest ? smallest->size() : 0;
  }

  // One component, or a tuple of references to several.
  template <typename... Wanted>
  decltype(auto) get(entity value) const noexcept {
    // Types are written as in the view, const included, and the entity must be in the view. Tags
    // can't be asked for, as their storage has no get.
    if constexpr (sizeof...(Wanted) == 1) {
      return (std::get<storage_of<Wanted>*>(storages_)->get(value), ...);
    } else {
      return std::tuple<Wanted&...>(std::get<storage_of<Wanted>*>(storages_)->get(value)...);
    }
  }

 private:
  // Null when a storage is missing, since no entity can have all components then. Of the sizes
  // 500, 20 and 20 the second is walked: the first among equals wins.
  const sparse_set* driver() const noexcept {
    const std::array<const sparse_set*, sizeof...(Types)> all{std::get<storage_of<Types>*>(storages_)...};
    if (std::ranges::find(all, nullptr) != all.end()) return nullptr;
    return *std::ranges::min_element(all, {}, &sparse_set::size);
  }

  template <typename Iterator>
  Iterator make(bool at_end) const noexcept {
    const sparse_set* list = driver();
    // Both ends are default iterators then, which compare equal.
    if (!list) return {};
    return Iterator(*this, at_end ? list->end() : list->begin(), list->end());
  }

  // Finds all components of an entity; false when one is missing.
  bool locate(entity value, positions& found) const noexcept {
    // Stops at the first missing component and leaves found partly filled, so it counts only after
    // true. The pointers need no test: an iterator gets a list only if driver found no null
    // storage.
    return [&]<std::size_t... I>(std::index_sequence<I...>) {
      return (... && ((found[I] = std::get<I>(storages_)->find(value)) != sparse_set::absent));
    }
    (std::index_sequence_for<Types...>());
  }

  auto with_components(entity value, const positions& found) const noexcept {
    return [&]<std::size_t... I>(std::index_sequence<I...>) {
      return std::tuple_cat(std::tuple<entity>(value), component<Types>(found[I])...);
    }
    (std::index_sequence_for<Types...>());
  }

  template <typename Type>
  auto component(std::size_t position) const noexcept {
    // A tag's storage has no at, and its empty tuple vanishes in tuple_cat. For the others the
    // tuple preserves the reference, which a plain auto return would turn into a copy.
    if constexpr (std::is_empty_v<Type>) {
      return std::tuple<>();
    } else {
      return std::tuple<Type&>(std::get<storage_of<Type>*>(storages_)->at(position));
    }
  }

  // Not owned. Mostly looked up by type, so the same type can't be listed twice.
  std::tuple<storage_of<Types>*...> storages_{};
};

// All living entities.
template <>
class view<entity> {
 public:
  using iterator = storage<entity>::iterator;

  explicit view(const storage<entity>& entities) noexcept : entities_(&entities) {}

  iterator begin() const noexcept { return entities_->begin(); }
  iterator end() const noexcept { return entities_->end(); }
  std::size_t size() const noexcept { return entities_->size(); }
  bool empty() const noexcept { return entities_->empty(); }
  bool contains(entity value) const noexcept { return entities_->contains(value); }
  entity front() const noexcept { return empty() ? null : *begin(); }

 private:
  // Registry::view passes a member of the registry, so after a move of the registry the view still
  // looks at the old object.
  const storage<entity>* entities_;
};

}  // namespace entt
