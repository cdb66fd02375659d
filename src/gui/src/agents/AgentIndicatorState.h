#pragma once

#include <chrono>
#include <optional>
#include <set>
#include <string>

#include "world/app/AgentActivity.h"

namespace gui {

// What the badge in the viewport says.
struct AgentIndicatorState {
  enum class Kind { kNone, kConnected, kActive, kAccessStopped };

  Kind kind = Kind::kNone;
  std::string title;  // an agent's name, or empty
  std::string detail;
  std::optional<float> progress;

  bool operator==(const AgentIndicatorState&) const = default;
};

AgentIndicatorState GetAgentIndicatorState(const world::AgentActivity& activity,
                                           std::chrono::steady_clock::time_point now);

// Several sessions of one app count as one agent.
std::set<std::string> GetConnectedAgentNames(const world::AgentActivity& activity);

}  // namespace gui
