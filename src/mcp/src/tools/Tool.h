#pragma once

#include <fmt/format.h>

#include <chrono>
#include <functional>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "world/Forward.h"

namespace mcp {

using nlohmann::json;

// Compact, with invalid UTF-8 replaced: names from files can be any bytes.
std::string ToText(const json& value);

// What an agent gets for a call.
struct ToolResult {
  json content = json::array();
  bool is_error = false;

  static ToolResult Text(std::string text);
  static ToolResult Json(const json& value);
  static ToolResult Error(std::string message);

  void AddText(std::string text);
  void AddImage(std::string base64, std::string mime_type);

  json ToJson() const;
};

// How far a running call is.
struct ToolProgress {
  std::string text;  // for the user: completes "The agent is ..."
  std::optional<float> fraction;
  std::chrono::duration<double> elapsed{};  // since the call began; continuations measure their time-outs by it
};

// A call that has to wait. It is polled in the frame of the call and in each one after it, until it has a result.
using ToolContinuation = std::function<std::optional<ToolResult>(world::World&, ToolProgress&)>;
using ToolOutcome = std::variant<ToolResult, ToolContinuation>;

// Runs on the main thread and never blocks. The arguments fit the tool's schema.
using ToolHandler = std::function<ToolOutcome(world::World&, const json& arguments)>;

// Runs before the arguments are checked against the schema, and gets an object. It makes arguments of what the tool
// itself answered before, see tools/TakeBack.h, and may be all that the call needs: then it returns the outcome.
using ToolPreparation = std::function<std::optional<ToolOutcome>(world::World&, json& arguments)>;

struct Tool {
  std::string name;
  std::string title;
  std::string description;
  json input_schema;
  bool read_only = false;
  std::string progress_label;
  ToolPreparation prepare = nullptr;
  ToolHandler handler;
};

// Ends a call with an error result, from wherever in a handler or a continuation it is thrown.
struct ToolError {
  std::string message;
};

template <class... Args>
[[noreturn]] void Fail(fmt::format_string<Args...> message, Args&&... args) {
  throw ToolError{fmt::format(message, std::forward<Args>(args)...)};
}

// Fails a call that hasn't touched the scene yet, and says so.
template <class... Args>
[[noreturn]] void Refuse(fmt::format_string<Args...> message, Args&&... args) {
  Fail("{} Nothing was changed.", fmt::format(message, std::forward<Args>(args)...));
}

// A call from its start to its result. Whatever it throws becomes an error result.
class RunningCall {
 public:
  explicit RunningCall(std::function<ToolOutcome(world::World&)> start) : start_(std::move(start)) {}

  // The first poll starts it.
  std::optional<ToolResult> Poll(world::World& world, ToolProgress& progress);

 private:
  std::function<ToolOutcome(world::World&)> start_;
  ToolContinuation continuation_;
};

}  // namespace mcp
