/*
 * Turns an agent's name into one fit for display: a lower-case copy is searched for known
 * substrings, and a name without a match is kept, shortened when it is long.
 */
#include "world/app/AgentActivity.h"

#include <string_view>

#include "util/Text.h"

namespace world {

namespace {

struct KnownAgent {
  std::string_view needle;  // in lower case
  std::string_view display_name;
};

constexpr std::size_t kMaxNameBytes = 40;

// The first match counts.
constexpr KnownAgent kKnownAgents[] = {
    {"claude", "Claude"},   {"codex", "Codex"},
    {"chatgpt", "ChatGPT"}, {"openai", "ChatGPT"},
    {"cursor", "Cursor"},   {"gemini", "Gemini"},
    {"copilot", "Copilot"}, {"windsurf", "Windsurf"},
    {"vscode", "VS Code"},  {"visual studio code", "VS Code"},
};

}  // namespace

std::string GetAgentDisplayName(const std::string& name) {
  const std::string lower = util::ToLowerCase(name);
  for (const auto& [needle, display_name] : kKnownAgents) {
    // A substring is enough: "my-claude-cli" gives "Claude", and a name with both "codex" and
    // "openai" gives "Codex", which stands earlier.
    if (lower.find(needle) != std::string::npos) return std::string(display_name);
  }
  if (name.empty()) return "Agent";
  // The limit counts bytes, not characters, and the ellipsis comes on top of it.
  return name.size() <= kMaxNameBytes ? name : std::string(util::CutText(name, kMaxNameBytes)) + "\u2026";
}

}  // namespace world
