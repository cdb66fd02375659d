#pragma once

#include <cstddef>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "entt/check.hpp"
#include "entt/context.hpp"
#include "entt/entity.hpp"
#include "entt/signal.hpp"
#include "entt/storage.hpp"
#include "entt/type_index.hpp"
#include "entt/view.hpp"

namespace entt {

// Entities, the components that they carry, and a context of single values. Movable; listeners move along.
template <>
class basic_registry<entity> {
 public:
  using entity_type = entity;

  entity create() { return entities_.create(); }

  // Removes all components, then releases the entity's name.
  void destroy(entity value) {
    detail::check<entity>(valid(value), "destroying an entity that doesn't exist");
    // By position: a listener may bring the first component of a type.
    for (std::size_t i = storages_.size(); i > 0; --i) {
      if (storages_[i - 1]) remove_from(*storages_[i - 1], value);
    }
    entities_.release(value);
  }

  bool valid(entity value) const noexcept { return entities_.contains(value); }

  // The entity must not have the component yet. Returns the component, nothing for tags.
  template <typename Type, typename... Args>
  decltype(auto) emplace(entity value, Args&&... args) {
    detail::check<Type>(valid(value), "adding a component to an entity that doesn't exist");
    auto& target = storage<Type>();
    target.emplace(value, std::forward<Args>(args)...);
    target.constructed_.publish(*this, value);
    if constexpr (!std::is_empty_v<Type>) return target.get(value);
  }

  // Listeners hear of a construction or an update, whichever it was.
  template <typename Type, typename... Args>
  decltype(auto) emplace_or_replace(entity value, Args&&... args) {
    if (all_of<Type>(value)) return replace<Type>(value, std::forward<Args>(args)...);
    return emplace<Type>(value, std::forward<Args>(args)...);
  }

  template <typename Type, typename... Args>
  decltype(auto) get_or_emplace(entity value, Args&&... args) {
    if constexpr (std::is_empty_v<Type>) {
      if (!all_of<Type>(value)) emplace<Type>(value);
    } else {
      if (Type* present = try_get<Type>(value)) return *present;
      return emplace<Type>(value, std::forward<Args>(args)...);
    }
  }

  // The entity must have the component.
  template <typename Type, typename... Args>
  decltype(auto) replace(entity value, Args&&... args) {
    if constexpr (std::is_empty_v<Type>) {
      patch<Type>(value);
    } else {
      return patch<Type>(value,
                         [&](Type& present) { present = detail::make_value<Type>(std::forward<Args>(args)...); });
    }
  }

  // Lets functions change a component in place and tells the listeners that it was updated.
  template <typename Type, typename... Functions>
  decltype(auto) patch(entity value, Functions&&... functions) {
    auto& target = storage<Type>();
    if constexpr (std::is_empty_v<Type>) {
      detail::check<Type>(target.contains(value), "no such component on this entity");
      target.updated_.publish(*this, value);
    } else {
      (functions(target.get(value)), ...);
      target.updated_.publish(*this, value);
      return target.get(value);
    }
  }

  // One component, or a tuple of references to several. The entity must have them.
  template <typename... Types>
  decltype(auto) get(entity value) {
    if constexpr (sizeof...(Types) == 1) {
      return (component<Types>(value), ...);
    } else {
      return std::tuple<Types&...>(component<Types>(value)...);
    }
  }
  template <typename... Types>
  decltype(auto) get(entity value) const {
    return const_cast<basic_registry*>(this)->template get<const Types...>(value);
  }

  // Null when the entity doesn't have it.
  template <typename Type>
  Type* try_get(entity value) noexcept {
    static_assert(!std::is_empty_v<Type>, "a tag has no value: ask all_of");
    auto* source = find_storage<Type>();
    const std::uint32_t position = source ? source->find(value) : sparse_set::absent;
    return position == sparse_set::absent ? nullptr : &source->at(position);
  }
  template <typename Type>
  const Type* try_get(entity value) const noexcept {
    return const_cast<basic_registry*>(this)->template try_get<const Type>(value);
  }

  template <typename... Types>
  bool all_of(entity value) const noexcept {
    return (... && has<Types>(value));
  }
  template <typename... Types>
  bool any_of(entity value) const noexcept {
    return (... || has<Types>(value));
  }

  // Removes those of the components that are there and returns their number.
  template <typename... Types>
  std::size_t remove(entity value) {
    return (std::size_t{0} + ... + remove_one<Types>(value));
  }

  // Removes the components of the given types from all entities; without types, destroys all entities.
  template <typename... Types>
  void clear() {
    if constexpr (sizeof...(Types) == 0) {
      for (entity value : entities_) destroy(value);
    } else {
      (clear_one<Types>(), ...);
    }
  }

  template <typename... Types>
  auto view() {
    if constexpr (std::is_same_v<std::tuple<Types...>, std::tuple<entity>>) {
      return entt::view<entity>(entities_);
    } else {
      return entt::view<Types...>(&storage<std::remove_const_t<Types>>()...);
    }
  }
  template <typename... Types>
  auto view() const {
    if constexpr (std::is_same_v<std::tuple<Types...>, std::tuple<entity>>) {
      return entt::view<entity>(entities_);
    } else {
      return entt::view<const Types...>(storage<std::remove_const_t<Types>>()...);
    }
  }

  // The storage of a type, created by its first use. On a const registry a pointer, null when there is none yet.
  template <typename Type>
  entt::storage<Type>& storage() {
    const std::size_t index = detail::type_index<basic_registry>::of<Type>();
    if (index >= storages_.size()) storages_.resize(index + 1);
    if (!storages_[index]) storages_[index] = std::make_unique<entt::storage<Type>>();
    return static_cast<entt::storage<Type>&>(*storages_[index]);
  }
  template <typename Type>
  const entt::storage<Type>* storage() const noexcept {
    return find_storage<Type>();
  }

  template <typename Type>
  sink on_construct() {
    return sink(storage<Type>().constructed_);
  }
  template <typename Type>
  sink on_update() {
    return sink(storage<Type>().updated_);
  }
  // Called while the component is still there.
  template <typename Type>
  sink on_destroy() {
    return sink(storage<Type>().destroyed_);
  }

  context& ctx() noexcept { return context_; }
  const context& ctx() const noexcept { return context_; }

 private:
  template <typename Type>
  entt::storage<std::remove_const_t<Type>>* find_storage() const noexcept {
    using Found = entt::storage<std::remove_const_t<Type>>;
    const std::size_t index = detail::type_index<basic_registry>::of<std::remove_const_t<Type>>();
    return index < storages_.size() ? static_cast<Found*>(storages_[index].get()) : nullptr;
  }

  template <typename Type>
  bool has(entity value) const noexcept {
    const sparse_set* source = find_storage<Type>();
    return source && source->contains(value);
  }

  template <typename Type>
  Type& component(entity value) {
    Type* found = try_get<Type>(value);
    detail::check<Type>(found, "no such component on this entity");
    return *found;
  }

  bool remove_from(sparse_set& source, entity value) {
    if (!source.contains(value)) return false;
    source.destroyed_.publish(*this, value);
    if (source.contains(value)) source.erase(value);
    return true;
  }

  template <typename Type>
  std::size_t remove_one(entity value) {
    sparse_set* source = find_storage<Type>();
    return source && remove_from(*source, value);
  }

  template <typename Type>
  void clear_one() {
    sparse_set& source = storage<Type>();
    for (entity value : source) remove_from(source, value);
  }

  // Components may refer to values of the context, so they go first.
  context context_;
  std::vector<std::unique_ptr<sparse_set>> storages_;
  entt::storage<entity> entities_;
};

}  // namespace entt
