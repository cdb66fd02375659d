#pragma once

#include <memory>
#include <string>
#include <vector>

#include "server/HttpListener.h"
#include "server/McpProtocol.h"
#include "server/Sessions.h"
#include "server/ToolCallQueue.h"

namespace mcp {

struct McpHttpServerOptions {
  std::string host;
  int base_port = 0;  // below 1 the operating system chooses
  int port_count = 0;
};

// The Streamable HTTP transport in its simplest form: each message is a POST, whose response holds the answer. It never
// touches the world. The queue must be closed before the server is destroyed, or that waits for the calls.
class McpHttpServer {
 public:
  McpHttpServer(McpHttpServerOptions options, const McpProtocol& protocol, ToolCallQueue& queue)
      : options_(std::move(options)), protocol_(protocol), queue_(queue) {}

  // Listens on the first free port of the range, or else on any. False, with a line in the log, when there is none.
  bool Start();
  std::string GetUrl() const;

  void SetAccessStopped(bool stopped) { sessions_.SetAccessStopped(stopped); }
  std::vector<world::AgentSession> GetSessions(Sessions::Clock::time_point now = Sessions::Clock::now()) const {
    return sessions_.GetConnected(now);
  }

 private:
  bool Listen(int port);

  void Route(const httplib::Request& request, const std::string& body, httplib::Response& response);
  void CheckAccess(const httplib::Request& request) const;
  void HandlePost(const httplib::Request& request, const std::string& body, httplib::Response& response);
  ToolResult CallTool(const world::AgentSession& session, const Tool& tool, json arguments);
  world::AgentSession OpenSession(const json& message);
  world::AgentSession BeginRequest(const httplib::Request& request);

  McpHttpServerOptions options_;
  const McpProtocol& protocol_;
  ToolCallQueue& queue_;
  Sessions sessions_;
  std::unique_ptr<HttpListener> listener_;  // last, since its threads use all of the above
};

}  // namespace mcp
