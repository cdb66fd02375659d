#pragma once

#include <cstdio>
#include <cstdlib>

namespace entt::detail {

// Going on after a wrong access would corrupt a storage and show up somewhere else much later.
template <typename Type>
[[noreturn, gnu::cold, gnu::noinline]] void fail(const char* message) {
  std::fprintf(stderr, "Entity registry: %s in %s\n", message, __PRETTY_FUNCTION__);
  std::abort();
}

template <typename Type>
void check(bool condition, const char* message) {
  if (!condition) [[unlikely]] {
    fail<Type>(message);
  }
}

}  // namespace entt::detail
