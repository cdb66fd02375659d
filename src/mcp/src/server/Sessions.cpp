#include "server/Sessions.h"

#include <fmt/format.h>

#include <random>
#include <utility>

namespace mcp {
namespace {

std::string GenerateRandomHex(std::size_t byte_count) {
  std::random_device device("/dev/urandom");
  std::string hex;
  for (std::size_t i = 0; i < byte_count; ++i) hex += fmt::format("{:02x}", device() & 0xff);
  return hex;
}

}  // namespace

std::optional<world::AgentSession> Sessions::Open(std::string client_name) {
  world::AgentSession session{GenerateRandomHex(16), std::move(client_name)};
  const std::lock_guard lock(mutex_);
  if (access_stopped_) return std::nullopt;
  client_names_.emplace(session.session_id, session.client_name);
  return session;
}

std::optional<world::AgentSession> Sessions::Find(const std::string& id) const {
  const std::lock_guard lock(mutex_);
  const auto found = client_names_.find(id);
  if (found == client_names_.end()) return std::nullopt;
  return world::AgentSession{id, found->second};
}

bool Sessions::Close(const std::string& id) {
  const std::lock_guard lock(mutex_);
  return client_names_.erase(id) > 0;
}

std::vector<world::AgentSession> Sessions::GetAll() const {
  const std::lock_guard lock(mutex_);
  std::vector<world::AgentSession> sessions;
  for (const auto& [id, client_name] : client_names_) sessions.push_back({id, client_name});
  return sessions;
}

void Sessions::SetAccessStopped(bool stopped) {
  const std::lock_guard lock(mutex_);
  access_stopped_ = stopped;
  if (stopped) client_names_.clear();
}

bool Sessions::IsAccessStopped() const {
  const std::lock_guard lock(mutex_);
  return access_stopped_;
}

}  // namespace mcp
