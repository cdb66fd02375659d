/*
 * Keeps the connected agents in one table, with the switch that bars new ones under the same
 * mutex. Open adds an entry, and BeginRequest and EndRequest count each request in and out and
 * note when it ended. GetConnected judges by that count and that time who still shows as
 * connected; silence hides an entry but doesn't erase it.
 */
#include "server/Sessions.h"

#include <fmt/format.h>

#include <random>
#include <utility>

namespace mcp {
namespace {

constexpr std::chrono::minutes kLongestSilence{5};

std::string GenerateRandomHex(std::size_t byte_count) {
  std::random_device device("/dev/urandom");
  std::string hex;
  // The mask keeps the low byte of each draw, written as two digits: 16 bytes make an id of 32
  // characters.
  for (std::size_t i = 0; i < byte_count; ++i) hex += fmt::format("{:02x}", device() & 0xff);
  return hex;
}

}  // namespace

std::optional<world::AgentSession> Sessions::Open(std::string client_name, Clock::time_point now) {
  world::AgentSession session{GenerateRandomHex(16), std::move(client_name)};
  const std::lock_guard lock(mutex_);
  // Checked under the same lock as the insertion, or SetAccessStopped could clear the table in
  // between and a session would outlive the stop.
  if (access_stopped_) return std::nullopt;
  sessions_.emplace(session.session_id, Session{session.client_name, now});
  return session;
}

bool Sessions::Close(const std::string& id) {
  const std::lock_guard lock(mutex_);
  return sessions_.erase(id) > 0;
}

std::optional<world::AgentSession> Sessions::BeginRequest(const std::string& id) {
  const std::lock_guard lock(mutex_);
  const auto found = sessions_.find(id);
  if (found == sessions_.end()) return std::nullopt;
  ++found->second.open_requests;
  return world::AgentSession{id, found->second.client_name};
}

void Sessions::EndRequest(const std::string& id, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const auto found = sessions_.find(id);
  if (found == sessions_.end()) return;  // the user or the agent ended it meanwhile
  --found->second.open_requests;
  found->second.last_request = now;
}

std::vector<world::AgentSession> Sessions::GetConnected(Clock::time_point now) const {
  const std::lock_guard lock(mutex_);
  std::vector<world::AgentSession> connected;
  for (const auto& [id, session] : sessions_) {
    // The count keeps a session listed while a request runs for longer than the limit, since
    // last_request isn't updated before the end.
    if (session.open_requests > 0 || now - session.last_request < kLongestSilence) {
      connected.push_back({id, session.client_name});
    }
  }
  return connected;
}

void Sessions::SetAccessStopped(bool stopped) {
  const std::lock_guard lock(mutex_);
  access_stopped_ = stopped;
  if (stopped) sessions_.clear();
}

bool Sessions::IsAccessStopped() const {
  const std::lock_guard lock(mutex_);
  return access_stopped_;
}

}  // namespace mcp
