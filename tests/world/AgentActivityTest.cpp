/*
 * Checks how the name an agent reports becomes the one on display: known products are recognized
 * within longer text regardless of case, others stay as they are.
 */
#include "world/app/AgentActivity.h"

#include <gtest/gtest.h>

namespace world {
namespace {

TEST(AgentDisplayName, IsTheNameThatTheUserKnows) {
  EXPECT_EQ(GetAgentDisplayName("My CLAUDE helper"), "Claude");
  EXPECT_EQ(GetAgentDisplayName("OpenAI Codex"), "Codex");
  EXPECT_EQ(GetAgentDisplayName("visual studio code"), "VS Code");
  EXPECT_EQ(GetAgentDisplayName("Someone Else"), "Someone Else");
  EXPECT_EQ(GetAgentDisplayName(""), "Agent");
  std::string shortened(40, 'x');
  shortened += "\u2026";
  // An overlong name is cut to 40 characters and an ellipsis.
  EXPECT_EQ(GetAgentDisplayName(std::string(161, 'x')), shortened);
}

}  // namespace
}  // namespace world
