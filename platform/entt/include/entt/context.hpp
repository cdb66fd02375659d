#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "entt/check.hpp"
#include "entt/make_value.hpp"
#include "entt/type_index.hpp"

namespace entt {

// At most one value of each type. A value stays where it is while others come and go.
class context {
 public:
  // Creates the value, or returns the present one and drops the arguments. `emplace<Type&>(object)` and
  // `emplace<const Type&>(object)` refer to an object that lives elsewhere; it is found as `Type` and `const Type`.
  template <typename Type, typename... Args>
  std::remove_reference_t<Type>& emplace(Args&&... args) {
    using Value = std::remove_reference_t<Type>;
    if (!contains<Value>()) put<Type>(std::forward<Args>(args)...);
    return get<Value>();
  }

  // Replaces a present value.
  template <typename Type>
  std::decay_t<Type>& insert_or_assign(Type&& value) {
    using Value = std::decay_t<Type>;
    put<Value>(std::forward<Type>(value));
    return get<Value>();
  }

  template <typename Type>
  bool contains() const noexcept {
    return find_entry<Type>() != nullptr;
  }

  // Null when there is none, and when a constant object is asked for as a changeable one.
  template <typename Type>
  Type* find() noexcept {
    const entry* found = find_entry<Type>();
    if (!found || (found->constant && !std::is_const_v<Type>)) return nullptr;
    return static_cast<Type*>(found->address);
  }
  template <typename Type>
  const Type* find() const noexcept {
    return const_cast<context*>(this)->find<const Type>();
  }

  template <typename Type>
  Type& get() noexcept {
    Type* found = find<Type>();
    detail::check<Type>(found, "no such value in the context");
    return *found;
  }
  template <typename Type>
  const Type& get() const noexcept {
    return const_cast<context*>(this)->get<const Type>();
  }

  // True when there was one.
  template <typename Type>
  bool erase() {
    // Its destructor may look into the context.
    return std::exchange(slot<Type>(), nullptr) != nullptr;
  }

 private:
  struct entry {
    void* address = nullptr;
    bool constant = false;
    virtual ~entry() = default;
  };

  template <typename Type>
  struct owned final : entry {
    Type value;

    template <typename... Args>
    explicit owned(std::in_place_t, Args&&... args) : value(detail::make_value<Type>(std::forward<Args>(args)...)) {
      address = &value;
    }
  };

  template <typename Type, typename... Args>
  void put(Args&&... args) {
    using Value = std::remove_const_t<std::remove_reference_t<Type>>;
    std::unique_ptr<entry> created;
    if constexpr (std::is_reference_v<Type>) {
      created = std::make_unique<entry>();
      created->address = address_of<Value>(args...);
      created->constant = std::is_const_v<std::remove_reference_t<Type>>;
    } else {
      created = std::make_unique<owned<Value>>(std::in_place, std::forward<Args>(args)...);
    }
    std::swap(slot<Value>(), created);
  }

  template <typename Type>
  static Type* address_of(const Type& object) noexcept {
    return const_cast<Type*>(&object);
  }

  template <typename Type>
  static std::size_t index_of() noexcept {
    return detail::type_index<context>::of<std::remove_const_t<Type>>();
  }
  template <typename Type>
  const entry* find_entry() const noexcept {
    const std::size_t index = index_of<Type>();
    return index < entries_.size() ? entries_[index].get() : nullptr;
  }
  template <typename Type>
  std::unique_ptr<entry>& slot() {
    const std::size_t index = index_of<Type>();
    if (index >= entries_.size()) entries_.resize(index + 1);
    return entries_[index];
  }

  std::vector<std::unique_ptr<entry>> entries_;
};

}  // namespace entt
