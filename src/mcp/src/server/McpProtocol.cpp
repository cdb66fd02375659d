/*
 * Answers JSON-RPC messages without knowing how they arrive or how tools run: Handle checks the
 * envelope, Dispatch picks the method, and tools/call finds the tool and leaves running it to the
 * caller's function. Errors in a request are thrown as JsonRpcError and become error answers in
 * Handle. The methods are const and keep nothing between messages.
 */
#include "server/McpProtocol.h"

#include <exception>

namespace mcp {
namespace {

// The preferred one first.
constexpr const char* kProtocolVersions[] = {"2025-11-25", "2025-06-18", "2025-03-26", "2024-11-05"};

struct JsonRpcError {
  ErrorCode code;
  std::string message;
};

// A version in the list is echoed, such as "2025-03-26"; an unknown or absent one gets the
// preferred "2025-11-25", and the client decides whether it can go on with that.
const char* NegotiateProtocolVersion(const json& params) {
  for (const char* version : kProtocolVersions) {
    if (GetMember(params, "protocolVersion") == version) return version;
  }
  return kProtocolVersions[0];
}

}  // namespace

// Null stands for a missing member. The library's find also yields the end for a value that is no
// object, so lookups can be nested without checks. The result may refer into `value`, which must
// then outlive it.
const json& GetMember(const json& value, std::string_view name) {
  static const json kNull;
  const auto member = value.find(name);
  return member == value.end() ? kNull : *member;
}

bool McpProtocol::IsRequest(const json& message) { return message.contains("method") && message.contains("id"); }

json McpProtocol::MakeError(const json& id, ErrorCode code, const std::string& message) {
  return {{"jsonrpc", "2.0"}, {"id", id}, {"error", {{"code", code}, {"message", message}}}};
}

std::optional<json> McpProtocol::Handle(const json& message, const CallTool& call_tool) const {
  if (GetMember(message, "jsonrpc") != "2.0") {
    return MakeError(nullptr, ErrorCode::kInvalidRequest, "Expected a JSON-RPC 2.0 message");
  }
  // A notification has no id and a response has no method; neither gets an answer.
  if (!IsRequest(message)) return std::nullopt;

  const json& id = message["id"];
  try {
    json result = Dispatch(message["method"], GetMember(message, "params"), call_tool);
    return json{{"jsonrpc", "2.0"}, {"id", id}, {"result", std::move(result)}};
  } catch (const JsonRpcError& error) {
    return MakeError(id, error.code, error.message);
  } catch (const std::exception& error) {
    return MakeError(id, ErrorCode::kInternalError, error.what());
  }
}

json McpProtocol::Dispatch(const json& method, const json& params, const CallTool& call_tool) const {
  if (!method.is_string()) throw JsonRpcError{ErrorCode::kInvalidRequest, "The method must be a string"};
  if (method == "initialize") return Initialize(params);
  if (method == "ping") return json::object();
  if (method == "tools/list") return {{"tools", registry_.ListToJson()}};
  if (method == "tools/call") return CallToolMethod(params, call_tool);
  throw JsonRpcError{ErrorCode::kMethodNotFound, "Method not found: " + method.get<std::string>()};
}

json McpProtocol::Initialize(const json& params) const {
  json result = {{"protocolVersion", NegotiateProtocolVersion(params)},
                 {"capabilities", {{"tools", {{"listChanged", false}}}}},
                 {"serverInfo", {{"name", info_.name}, {"title", info_.title}, {"version", info_.version}}}};
  if (!info_.instructions.empty()) result["instructions"] = info_.instructions;
  return result;
}

json McpProtocol::CallToolMethod(const json& params, const CallTool& call_tool) const {
  const json& name = GetMember(params, "name");
  if (!name.is_string()) throw JsonRpcError{ErrorCode::kInvalidParams, "tools/call needs the name of the tool"};
  const Tool* tool = registry_.Find(name.get_ref<const std::string&>());
  if (!tool) throw JsonRpcError{ErrorCode::kInvalidParams, "Unknown tool: " + name.get<std::string>()};

  const json& arguments = GetMember(params, "arguments");
  // Absent or null arguments become an empty object; others go on as they are. A failure that the
  // tool reports in its ToolResult is sent as a normal result, not as a JSON-RPC error.
  return call_tool(*tool, arguments.is_null() ? json::object() : arguments).ToJson();
}

}  // namespace mcp
