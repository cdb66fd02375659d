#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

namespace world {

struct AgentSession {
  std::string session_id;
  std::string client_name;
};

// A tool call that is running.
struct AgentCall {
  std::string session_id;
  std::string client_name;
  std::string text;  // what the user reads about it
  std::optional<float> fraction;
  std::chrono::steady_clock::time_point started;
};

// Context value: what agents are doing. It is there while the agent server runs.
struct AgentActivity {
  std::string url;  // where agents connect; empty when the server isn't serving
  std::vector<AgentSession> sessions;
  std::vector<AgentCall> active_calls;  // oldest first
  std::optional<std::chrono::steady_clock::time_point> last_finished;
  std::string last_client;
  std::string last_label;
  bool access_stopped = false;
  bool awaiting_return = false;  // the user allowed access again, and no agent has come back yet
};

// Context requests of the user.
struct AllowAgentAccessRequest {};
struct StopAgentAccessRequest {};

// The name under which the user knows an agent that calls itself `name`. Never long.
std::string GetAgentDisplayName(const std::string& name);

}  // namespace world
