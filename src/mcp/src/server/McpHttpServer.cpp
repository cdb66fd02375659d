/*
 * Carries JSON-RPC messages over HTTP. Route runs on the listener's threads: for POST and DELETE
 * it checks host, origin and the user's consent, then a POST is parsed, tied to a session and
 * handed to the protocol. A tool call comes back through CallTool, which queues it and blocks that
 * thread until the result is there or the client is gone. Checks that fail throw HttpError, which
 * Route turns into a JSON-RPC error. The sessions are shared by these threads and the frame loop.
 */
#include "server/McpHttpServer.h"

#include <httplib.h>
#include <spdlog/spdlog.h>

#include <string_view>

#include "util/ParseJson.h"
#include "util/Text.h"

namespace mcp {
namespace {

constexpr const char* kPath = "/mcp";
constexpr const char* kSessionHeader = "Mcp-Session-Id";
constexpr const char* kAccessStopped =
    "The user stopped agent access in Lumentide. They can allow it again in the agent indicator of the render window.";
constexpr std::size_t kMaxClientNameBytes = 256;
// Bounds how long a tool call's thread goes on waiting after its client has hung up.
constexpr std::chrono::milliseconds kClientCheckInterval{200};

// Turns a request away before the protocol sees it.
struct HttpError {
  int status;
  std::string message;
  ErrorCode code = ErrorCode::kInvalidRequest;
};

void Answer(httplib::Response& response, int status, const json& body) {
  response.status = status;
  response.set_content(ToText(body), "application/json");
}

// Against DNS rebinding: a web page can reach the loopback interface, but not under one of these names.
bool IsAllowedHost(std::string_view host_and_port) {
  for (const std::string_view name : {"[::1]", "127.0.0.1", "localhost"}) {
    if (!host_and_port.starts_with(name)) continue;
    const std::string_view port = host_and_port.substr(name.size());
    // After the name there may be only a port or nothing: "localhost:47390" passes, while
    // "localhostile" leaves "ile" and is refused.
    return port.empty() || (port.front() == ':' && port.find_first_not_of("0123456789", 1) == port.npos);
  }
  return false;
}

// Only http and https origins can pass, so the "null" that browsers send for opaque origins is
// refused.
bool IsAllowedOrigin(std::string_view origin) {
  for (const std::string_view scheme : {"http://", "https://"}) {
    if (origin.starts_with(scheme)) return IsAllowedHost(origin.substr(scheme.size()));
  }
  return false;
}

json ParseMessage(const std::string& body) {
  json message;
  try {
    message = util::ParseJson(body);
  } catch (const std::exception& error) {
    throw HttpError{400, error.what(), ErrorCode::kParseError};
  }
  if (!message.is_object()) throw HttpError{400, "Expected a single JSON-RPC message, batches are not supported"};
  return message;
}

// Fit for the log and the window.
std::string GetClientName(const json& initialize) {
  const json& client = GetMember(GetMember(initialize, "params"), "clientInfo");
  const json& given = GetMember(client, GetMember(client, "title").is_string() ? "title" : "name");
  if (!given.is_string()) return {};

  std::string name = given;
  // Only ASCII control characters go; bytes from 0x80 up stay, so names in UTF-8 survive.
  std::erase_if(name, [](unsigned char c) { return c < ' ' || c == 0x7f; });
  return std::string(util::CutText(name, kMaxClientNameBytes));
}

}  // namespace

bool McpHttpServer::Start() {
  if (options_.base_port >= 1) {
    // The last port is included: base 47390 with 10 ports ends at 47399.
    const int last_port = options_.base_port + options_.port_count - 1;
    for (int port = options_.base_port; port <= last_port; ++port) {
      if (Listen(port)) return true;
    }
    spdlog::warn("MCP ports {}-{} are in use, using a random port", options_.base_port, last_port);
  }
  if (Listen(0)) return true;

  spdlog::error("The MCP server failed to bind to {}", options_.host);
  return false;
}

bool McpHttpServer::Listen(int port) {
  // A listener may listen only once, so each port gets a new one. Replacing a failed one doesn't
  // wait, since its thread was never started.
  listener_ = std::make_unique<HttpListener>(kPath, std::bind_front(&McpHttpServer::Route, this));
  if (!listener_->Listen(options_.host, port)) return false;
  spdlog::info("MCP server listening on {}", GetUrl());
  return true;
}

std::string McpHttpServer::GetUrl() const {
  return fmt::format("http://{}:{}{}", options_.host, listener_->GetPort(), kPath);
}

void McpHttpServer::Route(const httplib::Request& request, const std::string& body, httplib::Response& response) {
  try {
    if (request.method == "POST") {
      CheckAccess(request);
      HandlePost(request, body, response);
    } else if (request.method == "DELETE") {
      CheckAccess(request);
      response.status = sessions_.Close(request.get_header_value(kSessionHeader)) ? 200 : 404;
    } else if (request.method == "GET" || request.method == "HEAD") {
      response.status = 405;  // which tells a client that there is no event stream
      response.set_header("Allow", "POST, DELETE");
    } else {
      response.status = 404;
    }
  } catch (const HttpError& error) {
    // The id is null, as these errors arise before the protocol has looked at the message's own
    // id.
    Answer(response, error.status, McpProtocol::MakeError(nullptr, error.code, error.message));
  }
}

void McpHttpServer::CheckAccess(const httplib::Request& request) const {
  if (!IsAllowedHost(request.get_header_value("Host"))) throw HttpError{403, "Invalid host"};
  if (request.has_header("Origin") && !IsAllowedOrigin(request.get_header_value("Origin"))) {
    throw HttpError{403, "Invalid origin"};
  }
  if (sessions_.IsAccessStopped()) throw HttpError{403, kAccessStopped};
}

void McpHttpServer::HandlePost(const httplib::Request& request, const std::string& body, httplib::Response& response) {
  const json message = ParseMessage(body);
  // IsRequest has to come first, since reading a missing key of a const json is undefined. An
  // initialize without an id is no request, so it needs a session like any other message.
  const bool is_initialize = McpProtocol::IsRequest(message) && message["method"] == "initialize";
  const world::AgentSession session = is_initialize ? OpenSession(message) : BeginRequest(request);

  const auto answer = protocol_.Handle(
      message, [&](const Tool& tool, json arguments) { return CallTool(session, tool, std::move(arguments)); });
  // Pairs with BeginRequest, which initialize doesn't go through. Handle turns standard exceptions
  // into answers, so this line is reached after a failed tool too.
  if (!is_initialize) sessions_.EndRequest(session.session_id);

  response.set_header(kSessionHeader, session.session_id);
  if (answer) {
    Answer(response, 200, *answer);
  } else {
    response.status = 202;
  }
}

// The call goes on without its client, but nobody is to see an agent that has left.
ToolResult McpHttpServer::CallTool(const world::AgentSession& session, const Tool& tool, json arguments) {
  // Held for as long as this thread waits; returning drops this reference, whether the result came
  // or the client left.
  const auto client = std::make_shared<ToolCallClient>();
  auto result = queue_.Call({session.session_id, session.client_name, tool, std::move(arguments), client});
  while (result.wait_for(kClientCheckInterval) != std::future_status::ready) {
    if (HttpListener::HasClientGone()) return ToolResult::Error("The client has hung up.");
  }
  return result.get();
}

world::AgentSession McpHttpServer::OpenSession(const json& message) {
  const auto session = sessions_.Open(GetClientName(message));
  // CheckAccess has already passed, so this covers a stop by the user that came in between.
  if (!session) throw HttpError{403, kAccessStopped};
  spdlog::info("MCP client '{}' connected", session->client_name);
  return *session;
}

world::AgentSession McpHttpServer::BeginRequest(const httplib::Request& request) {
  const std::string id = request.get_header_value(kSessionHeader);
  if (id.empty()) throw HttpError{400, fmt::format("Missing {} header, initialize first", kSessionHeader)};
  const auto session = sessions_.BeginRequest(id);
  // By the MCP specification a client that gets 404 for its session starts over with initialize,
  // hence a different status from the 400 for a missing header.
  if (!session) throw HttpError{404, "Unknown or expired session"};
  return *session;
}

}  // namespace mcp
