#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <utility>

#include "tools/Tool.h"
#include "world/sketchup/SketchUpRequests.h"

// Asking SketchUp for a change that only it can make.
namespace mcp {

inline constexpr std::chrono::seconds kSketchUpTimeout{15};

// Returns the id under which the answer comes.
template <class Request, class Answer>
std::uint64_t AddRequest(world::SketchUpRequests<Request, Answer>& host, Request request) {
  request.id = host.next_id++;
  return host.requests.emplace_back(std::move(request)).id;
}

// Empty until SketchUp has answered. Fails the call when that takes too long.
template <class Request, class Answer>
std::optional<Answer> TakeAnswer(world::SketchUpRequests<Request, Answer>& host, std::uint64_t id,
                                 const ToolProgress& progress) {
  if (auto answer = host.answers.extract(id)) return std::move(answer.mapped());
  if (progress.elapsed > kSketchUpTimeout) Fail("SketchUp didn't answer the request.");
  return std::nullopt;
}

}  // namespace mcp
