#pragma once

#include <fmt/format.h>

#include <stdexcept>
#include <utility>

namespace scenegraph {

// What a faulty document can cause. Faults of the program are fatal checks instead.
class SceneGraphError : public std::runtime_error {
 public:
  template <class... Args>
  explicit SceneGraphError(fmt::format_string<Args...> message, Args&&... args)
      : std::runtime_error(fmt::format(message, std::forward<Args>(args)...)) {}
};

}  // namespace scenegraph
