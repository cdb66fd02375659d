#pragma once

#include <atomic>
#include <cstddef>

namespace entt::detail {

// Numbers the types of a family from 0 in the order of their first use, so that a type is found by position.
template <typename Family>
class type_index {
 public:
  template <typename Type>
  static std::size_t of() noexcept {
    static const std::size_t index = next_++;
    return index;
  }

 private:
  inline static std::atomic<std::size_t> next_ = 0;
};

}  // namespace entt::detail
