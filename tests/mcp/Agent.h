/*
 * Sends JSON-RPC requests to the server over HTTP and unpacks the answers. Connect comes first and
 * stores the session id, which Post then adds to the headers unless the caller gave one.
 * Afterwards the id is only read and each post has its own client, so threads share no connection.
 */
#pragma once

#include <httplib.h>

#include <string>

#include "tools/Tool.h"

namespace mcp {

// A client of the server. Safe on many threads once it is connected.
class Agent {
 public:
  // Cuts the url at its last slash, so it has to end in a path such as "/mcp", which Post adds
  // again.
  explicit Agent(const std::string& url) : address_(url.substr(0, url.rfind('/'))) {}

  httplib::Client MakeClient() const {
    httplib::Client client(address_);
    client.set_read_timeout(120);
    return client;
  }

  // The status is 0 when no answer came.
  httplib::Response Post(const std::string& body, httplib::Headers headers = {}) const {
    if (!session_id.empty() && !headers.contains("Mcp-Session-Id")) headers.emplace("Mcp-Session-Id", session_id);
    const auto result = MakeClient().Post("/mcp", headers, body, "application/json");
    httplib::Response lost;
    lost.status = 0;
    return result ? *result : lost;
  }

  httplib::Response Request(const std::string& method, const json& params = json::object()) const {
    return Post(json{{"jsonrpc", "2.0"}, {"id", 7}, {"method", method}, {"params", params}}.dump());
  }

  json Connect(const json& params = json::object()) {
    const httplib::Response response = Request("initialize", params);
    session_id = response.get_header_value("Mcp-Session-Id");
    return json::parse(response.body)["result"];
  }

  // Throws when the answer has no result, such as a JSON-RPC error.
  json Call(const std::string& tool, const json& arguments = nullptr) const {
    return json::parse(Request("tools/call", {{"name", tool}, {"arguments", arguments}}).body).at("result");
  }

  std::string session_id;

 private:
  std::string address_;
};

}  // namespace mcp
