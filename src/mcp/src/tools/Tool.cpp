/*
 * Builds tool results as arrays of typed content items and drives a call across frames. Poll runs
 * the start function, then the continuation it left, and turns exceptions from either into error
 * results, so that they don't break the loop that polls.
 */
#include "tools/Tool.h"

#include <exception>

namespace mcp {

std::string ToText(const json& value) { return value.dump(-1, ' ', false, json::error_handler_t::replace); }

ToolResult ToolResult::Text(std::string text) {
  ToolResult result;
  result.AddText(std::move(text));
  return result;
}

ToolResult ToolResult::Json(const json& value) { return Text(ToText(value)); }

ToolResult ToolResult::Error(std::string message) {
  ToolResult result = Text(std::move(message));
  result.is_error = true;
  return result;
}

void ToolResult::AddText(std::string text) { content.push_back({{"type", "text"}, {"text", std::move(text)}}); }

void ToolResult::AddImage(std::string base64, std::string mime_type) {
  content.push_back({{"type", "image"}, {"data", std::move(base64)}, {"mimeType", std::move(mime_type)}});
}

json ToolResult::ToJson() const { return {{"content", content}, {"isError", is_error}}; }

std::optional<ToolResult> RunningCall::Poll(world::World& world, ToolProgress& progress) {
  try {
    // An empty continuation_ means that the call hasn't started. Once Poll has returned a result
    // it must not be called again, or a call that finished at once would start anew.
    if (!continuation_) {
      ToolOutcome outcome = start_(world);
      if (auto* result = std::get_if<ToolResult>(&outcome)) return std::move(*result);
      continuation_ = std::get<ToolContinuation>(std::move(outcome));
    }
    return continuation_(world, progress);
  } catch (const ToolError& error) {
    // ToolError doesn't derive from std::exception, so it needs a handler of its own to keep its
    // message.
    return ToolResult::Error(error.message);
  } catch (const std::exception& error) {
    return ToolResult::Error(error.what());
  } catch (...) {
    return ToolResult::Error("Unknown exception");
  }
}

}  // namespace mcp
