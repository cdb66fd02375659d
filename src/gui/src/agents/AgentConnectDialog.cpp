/*
 * Shows a window with ready-made snippets that let agent apps reach the MCP server. The window
 * lives as long as ShowAgentConnectDialog is in the world's context: DrawAgentConnectDialog looks
 * for it in each frame, draws, and erases it once the window is closed. The snippets are built
 * anew in each drawn frame from the URL in AgentActivity, so a changed URL shows up at once.
 */
#include "agents/AgentConnectDialog.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>

#include "dialogs/Modal.h"
#include "main_window/PanelRequests.h"
#include "style/Scaled.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/app/AgentActivity.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

// Takes its config by value, since the text field wants a mutable string even when it is
// read-only.
void DrawConfig(AgentConnectConfig config) {
  constexpr char kCopy[] = "\uE09F Copy";
  constexpr std::ptrdiff_t kMostLines = 12;

  // Keeps the text field and the copy button apart from those of the other apps, which have the
  // same labels.
  ImGui::PushID(config.app_name.c_str());
  ImGui::SeparatorText(config.app_name.c_str());
  DrawWrappedText(config.instruction, ImGui::GetColorU32(ImGuiCol_TextDisabled));

  const ImGuiStyle& style = ImGui::GetStyle();
  const float button_width = GetButtonWidth(kCopy);
  // The last line has no newline, hence the + 1: one newline gives two lines. A snippet of more
  // than 12 lines scrolls.
  const auto lines = static_cast<float>(std::min(std::ranges::count(config.snippet, '\n') + 1, kMostLines));
  // A negative width counts from the right edge, which leaves just enough for the button beside
  // the field.
  const ImVec2 size(-button_width - style.ItemSpacing.x, lines * ImGui::GetTextLineHeight() + 2 * style.FramePadding.y);
  ImGui::InputTextMultiline("##config", &config.snippet, size, ImGuiInputTextFlags_ReadOnly);
  ImGui::SameLine();
  if (ImGui::Button(kCopy)) ImGui::SetClipboardText(config.snippet.c_str());
  ImGui::PopID();
}

void DrawContent(const world::AgentActivity* activity) {
  if (!activity || activity->url.empty())
    return ImGui::TextWrapped("The MCP server isn't running, see the log for why.");

  ImGui::TextWrapped(
      "AI agents like Claude and Codex can look at and change your scene in Lumentide through MCP (Model Context "
      "Protocol). Add Lumentide to your agent app with the config below. The agent can only reach Lumentide while it "
      "is running.");
  ImGui::Spacing();
  for (AgentConnectConfig& config : MakeAgentConnectConfigs(activity->url)) DrawConfig(std::move(config));
}

}  // namespace

std::vector<AgentConnectConfig> MakeAgentConnectConfigs(const std::string& url) {
  nlohmann::json desktop;
  // In nlohmann's braces, pairs that start with a string become an object. The inner list of plain
  // strings stays an array, as args has to be.
  desktop["mcpServers"]["lumentide"] = {{"command", "npx"}, {"args", {"-y", "mcp-remote", url}}};
  return {
      {"Claude Code",
       "Run in a terminal:", fmt::format("claude mcp add --scope user --transport http lumentide {}", url)},
      {"Codex", "Add to ~/.codex/config.toml:", fmt::format("[mcp_servers.lumentide]\nurl = \"{}\"", url)},
      {"Claude Desktop",
       "Add to claude_desktop_config.json (Settings > Developer > Edit Config), needs Node.js:", desktop.dump(2)},
  };
}

void DrawAgentConnectDialog(world::World& world) {
  constexpr ImGuiWindowFlags kFlags =
      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoSavedSettings;
  if (!world.ctx().contains<ShowAgentConnectDialog>()) return;

  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  const float width = GetModalWidth(640, Scaled(1));
  // It finds its height by itself, a frame after its width. Until then it stays in the middle.
  ImGuiWindow* window = ImGui::FindWindowByName(kAgentConnectDialogTitle);
  const float tallest = screen.WorkSize.y - 32;
  // While the size is still settling, the position is forced to the middle. Afterwards it is set
  // just on appearing, so that the user can move the window. The tolerance of one pixel absorbs
  // rounding.
  const bool resizes =
      window && (window->Size.x != width ||
                 std::abs(window->Size.y - std::min(ImGui::CalcWindowNextAutoFitSize(window).y, tallest)) > 1);
  ImGui::SetNextWindowPos(screen.GetCenter(), resizes ? ImGuiCond_Always : ImGuiCond_Appearing, {0.5f, 0.5f});
  // A height of 0 lets ImGui fit it to the content, up to the constraint below.
  ImGui::SetNextWindowSize({width, 0});
  ImGui::SetNextWindowSizeConstraints({0, 0}, {width, tallest});
  bool open = true;
  if (BeginDialogWindow(kAgentConnectDialogTitle, open, kFlags)) DrawContent(world.ctx().find<world::AgentActivity>());
  ImGui::End();
  if (!open) world.ctx().erase<ShowAgentConnectDialog>();
}

}  // namespace gui
