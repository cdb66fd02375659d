#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "world/app/AgentActivity.h"

namespace mcp {

// The agents that are connected, and whether the user lets any in. Safe on any thread.
class Sessions {
 public:
  using Clock = std::chrono::steady_clock;

  // With a new id that can't be guessed. Empty while access is stopped.
  std::optional<world::AgentSession> Open(std::string client_name, Clock::time_point now = Clock::now());
  // False when there is none.
  bool Close(const std::string& id);

  // Around each request of a session. Begin is empty when there is none.
  std::optional<world::AgentSession> BeginRequest(const std::string& id);
  void EndRequest(const std::string& id, Clock::time_point now = Clock::now());

  // Ordered by id. Few clients say goodbye, so those that were silent for minutes are left out until they call again.
  std::vector<world::AgentSession> GetConnected(Clock::time_point now = Clock::now()) const;

  // Stopping ends all sessions for good.
  void SetAccessStopped(bool stopped);
  bool IsAccessStopped() const;

 private:
  struct Session {
    std::string client_name;
    Clock::time_point last_request;  // its end
    int open_requests = 0;
  };

  mutable std::mutex mutex_;
  std::map<std::string, Session> sessions_;  // by id
  bool access_stopped_ = false;
};

}  // namespace mcp
