/*
 * Boils the activity of all agents down to what one badge can say. The first match wins: stopped
 * access, a running call, a call that has just finished, then the connected agents. The time is
 * passed in, so the result depends on the arguments alone.
 */
#include "agents/AgentIndicatorState.h"

#include <fmt/format.h>

namespace gui {

AgentIndicatorState GetAgentIndicatorState(const world::AgentActivity& activity,
                                           std::chrono::steady_clock::time_point now) {
  using enum AgentIndicatorState::Kind;
  // Most calls are over before anybody could read about them.
  constexpr std::chrono::milliseconds kHold(2500);

  if (activity.access_stopped) return {kAccessStopped, "", "Agent access stopped"};
  if (!activity.active_calls.empty()) {
    const world::AgentCall& call = activity.active_calls.front();
    // Only the first call is spelled out. With three running, others is 2 and the detail ends in
    // "(+2)".
    const std::size_t others = activity.active_calls.size() - 1;
    return {kActive, world::GetAgentDisplayName(call.client_name),
            others > 0 ? fmt::format("{} (+{})", call.text, others) : call.text, call.fraction};
  }
  // A call that ended 2.4 s ago still shows as active, one that ended 2.5 s ago doesn't.
  if (activity.last_finished && now - *activity.last_finished < kHold) {
    return {kActive, world::GetAgentDisplayName(activity.last_client), activity.last_label};
  }

  const std::set<std::string> names = GetConnectedAgentNames(activity);
  if (names.empty()) return {};
  if (names.size() == 1) return {kConnected, *names.begin(), "connected"};
  return {kConnected, "", fmt::format("{} agents connected", names.size())};
}

std::set<std::string> GetConnectedAgentNames(const world::AgentActivity& activity) {
  std::set<std::string> names;
  for (const world::AgentSession& session : activity.sessions)
    names.insert(world::GetAgentDisplayName(session.client_name));
  return names;
}

}  // namespace gui
