#pragma once

#include <optional>
#include <utility>

#include "world/World.h"

namespace world {

// Takes a request out of the context, if one waits there. Whoever handles it may then post the next one.
template <class Request>
[[nodiscard]] std::optional<Request> TakeRequest(World& world) {
  Request* waiting = world.ctx().find<Request>();
  if (!waiting) return std::nullopt;
  std::optional<Request> request = std::move(*waiting);
  world.ctx().erase<Request>();
  return request;
}

}  // namespace world
