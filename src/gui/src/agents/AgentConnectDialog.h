#pragma once

#include <string>
#include <vector>

#include "world/Forward.h"

namespace gui {

inline constexpr char kAgentConnectDialogTitle[] = "Connect an AI Agent";

// What the user gives an agent app so that it finds the server.
struct AgentConnectConfig {
  std::string app_name;
  std::string instruction;
  std::string snippet;
};

std::vector<AgentConnectConfig> MakeAgentConnectConfigs(const std::string& url);

// Only while ShowAgentConnectDialog is set.
void DrawAgentConnectDialog(world::World& world);

}  // namespace gui
