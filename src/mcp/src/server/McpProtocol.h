#pragma once

#include <functional>
#include <optional>
#include <string>

#include "tools/ToolRegistry.h"

namespace mcp {

// The error codes of JSON-RPC 2.0.
enum class ErrorCode {
  kParseError = -32700,
  kInvalidRequest = -32600,
  kMethodNotFound = -32601,
  kInvalidParams = -32602,
  kInternalError = -32603,
};

struct ServerInfo {
  std::string name;
  std::string title;
  std::string version;
  std::string instructions;
};

// Answers the JSON-RPC messages of the Model Context Protocol. It knows neither sessions nor HTTP and has no state, so
// that many threads can use it at once.
class McpProtocol {
 public:
  using CallTool = std::function<ToolResult(const Tool& tool, json arguments)>;

  McpProtocol(const ToolRegistry& registry, ServerInfo info) : registry_(registry), info_(std::move(info)) {}

  // False for notifications and responses.
  static bool IsRequest(const json& message);
  static json MakeError(const json& id, ErrorCode code, const std::string& message);

  // Empty when the message needs no response.
  std::optional<json> Handle(const json& message, const CallTool& call_tool) const;

 private:
  json Dispatch(const json& method, const json& params, const CallTool& call_tool) const;
  json Initialize(const json& params) const;
  json CallToolMethod(const json& params, const CallTool& call_tool) const;

  const ToolRegistry& registry_;
  ServerInfo info_;
};

// The member of an object; null when the value is no object or has no such member.
const json& GetMember(const json& value, std::string_view name);

}  // namespace mcp
