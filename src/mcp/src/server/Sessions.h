#pragma once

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
  // With a new id that can't be guessed. Empty while access is stopped.
  std::optional<world::AgentSession> Open(std::string client_name);
  std::optional<world::AgentSession> Find(const std::string& id) const;
  // False when there is none.
  bool Close(const std::string& id);

  // Ordered by id.
  std::vector<world::AgentSession> GetAll() const;

  // Stopping ends all sessions for good.
  void SetAccessStopped(bool stopped);
  bool IsAccessStopped() const;

 private:
  mutable std::mutex mutex_;
  std::map<std::string, std::string> client_names_;  // by session id
  bool access_stopped_ = false;
};

}  // namespace mcp
