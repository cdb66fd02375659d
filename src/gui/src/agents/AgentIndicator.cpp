#include "agents/AgentIndicator.h"

#include <algorithm>
#include <cmath>

#include "agents/AgentIndicatorState.h"
#include "main_window/PanelRequests.h"
#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "world/World.h"

namespace gui {
namespace {

using Kind = AgentIndicatorState::Kind;

constexpr char kPopup[] = "##AgentIndicatorPopup";
constexpr char kAgentIcon[] = "\uE1B9";
constexpr char kStopIcon[] = "\uE1D5";

struct Look {
  const char* icon;
  ImU32 icon_color;
  ImU32 border;
  ImU32 detail_color;
};

ImU32 GetPulsingAccent() {
  constexpr double kSteps = 8;  // a second; each one draws the window anew, which costs much without a GPU
  const double time = std::floor(ImGui::GetTime() * kSteps) / kSteps;
  const auto alpha = static_cast<ImU32>((std::sin(5 * time) * 0.5 + 0.5) * 145 + 110);
  return (colors::kAccent & ~IM_COL32_A_MASK) | alpha << IM_COL32_A_SHIFT;
}

Look GetLook(Kind kind) {
  if (kind == Kind::kActive)
    return {kAgentIcon, colors::kAccent, GetPulsingAccent(), ImGui::GetColorU32(ImGuiCol_Text)};
  if (kind == Kind::kAccessStopped)
    return {kStopIcon, colors::kWarning, IM_COL32(219, 166, 62, 255), colors::kSecondaryText};
  return {kAgentIcon, colors::kSecondaryText, ImGui::GetColorU32(ImGuiCol_Border), colors::kSecondaryText};
}

void DrawProgress(const ImVec2& left, float progress) {
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  const ImVec2 from(left.x, left.y - Scaled(2));
  const float bottom = left.y + Scaled(2);
  canvas.AddRectFilled(from, {from.x + Scaled(60), bottom}, IM_COL32(56, 58, 61, 255));
  canvas.AddRectFilled(from, {from.x + std::clamp(progress, 0.0f, 1.0f) * Scaled(60), bottom}, colors::kAccent);
}

// Returns the distance of its lower edge from the top of the viewport, or 0 when there is no room for it.
float DrawBadge(const AgentIndicatorState& state, const cgmath::Rectangle<float>& viewport) {
  const float margin = Scaled(12);
  const Look look = GetLook(state.kind);
  const std::string name = state.title.empty() ? "" : state.title + (state.kind == Kind::kActive ? " is " : " ");
  const float name_x = ImGui::CalcTextSize(look.icon).x + Scaled(16);
  const float detail_x = name_x + ImGui::CalcTextSize(name.c_str()).x;
  const float detail_end = detail_x + ImGui::CalcTextSize(state.detail.c_str()).x;
  const ImVec2 size(detail_end + Scaled(state.progress ? 76 : 10), ImGui::GetTextLineHeight() + Scaled(12));
  if (size.x + 2 * margin > viewport.width) return 0;

  const ImVec2 corner(std::floor(viewport.x + viewport.width - size.x - margin), std::floor(viewport.y + margin));
  ImGui::SetCursorScreenPos(corner);
  if (ImGui::InvisibleButton("##OpenAgentPopup", size)) ImGui::OpenPopup(kPopup);
  const ImGuiCol background = ImGui::IsItemActive()    ? ImGuiCol_ButtonActive
                              : ImGui::IsItemHovered() ? ImGuiCol_ButtonHovered
                                                       : ImGuiCol_PopupBg;
  ImGui::SetItemTooltip("An AI agent uses Lumentide through MCP. Click for details or to stop it.");

  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  canvas.AddRectFilled(corner, ImGui::GetItemRectMax(), ImGui::GetColorU32(background), size.y / 2);
  canvas.AddRect(corner, ImGui::GetItemRectMax(), look.border, size.y / 2, ImDrawFlags_None,
                 std::max(std::floor(Scaled(1)), 1.0f));
  const float y = corner.y + Scaled(6);
  canvas.AddText({corner.x + Scaled(10), y}, look.icon_color, look.icon);
  canvas.AddText({corner.x + name_x, y}, ImGui::GetColorU32(ImGuiCol_Text), name.c_str());
  canvas.AddText({corner.x + detail_x, y}, look.detail_color, state.detail.c_str());
  if (state.progress) DrawProgress({corner.x + detail_end + Scaled(6), corner.y + size.y / 2}, *state.progress);
  return margin + size.y;
}

void DrawStoppedAccess(world::World& world) {
  ImGui::TextWrapped("You stopped agent access. Agents can't use Lumentide until you allow it again.");
  if (!ImGui::Button("Allow Agent Access")) return;
  world.ctx().emplace<world::AllowAgentAccessRequest>();
  ImGui::CloseCurrentPopup();
}

void DrawAgents(world::World& world, const world::AgentActivity& activity) {
  const std::set<std::string> names = GetConnectedAgentNames(activity);
  if (names.empty()) ImGui::TextDisabled("No agent connected.");
  for (const std::string& name : names) ImGui::TextWrapped("%s %s connected", kAgentIcon, name.c_str());

  ImGui::Spacing();
  ImGui::PushStyleColor(ImGuiCol_Button, IM_COL32(72, 39, 39, 242));
  ImGui::PushStyleColor(ImGuiCol_ButtonHovered, IM_COL32(218, 92, 92, 255));
  if (ImGui::Button((std::string(kStopIcon) + " Stop Agent Access").c_str())) {
    world.ctx().emplace<world::StopAgentAccessRequest>();
    ImGui::CloseCurrentPopup();
  }
  ImGui::PopStyleColor(2);
  ImGui::SetItemTooltip("Disconnects all agents and refuses new ones until you allow access again.");

  // Below the button, which would otherwise jump from under the pointer with every call.
  for (const world::AgentCall& call : activity.active_calls) {
    ImGui::TextWrapped("%s is %s", world::GetAgentDisplayName(call.client_name).c_str(), call.text.c_str());
    if (call.fraction) ImGui::ProgressBar(*call.fraction, {Scaled(220), 0});
  }
}

// Hangs below the badge.
void DrawPopup(world::World& world, const world::AgentActivity& activity, const cgmath::Rectangle<float>& viewport) {
  const float width = Scaled(280);
  ImGui::SetNextWindowPos(
      {std::max(viewport.x + viewport.width - Scaled(12) - width, viewport.x), viewport.y + Scaled(44)});
  ImGui::SetNextWindowSize({width, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {Scaled(12), Scaled(10)});
  if (ImGui::BeginPopup(kPopup)) {
    ImGui::TextUnformatted("AI Agents");
    ImGui::Separator();
    if (activity.access_stopped) {
      DrawStoppedAccess(world);
    } else {
      DrawAgents(world, activity);
    }
    ImGui::Separator();
    if (ImGui::Selectable("Connect an AI Agent...")) world.ctx().emplace<ShowAgentConnectDialog>();
    ImGui::EndPopup();
  }
  ImGui::PopStyleVar();
}

}  // namespace

float DrawAgentIndicator(world::World& world, const cgmath::Rectangle<float>& viewport) {
  const auto* activity = world.ctx().find<world::AgentActivity>();
  if (!activity) return 0;

  const AgentIndicatorState state = GetAgentIndicatorState(*activity, std::chrono::steady_clock::now());
  const float height = state.kind == Kind::kNone ? 0 : DrawBadge(state, viewport);
  DrawPopup(world, *activity, viewport);
  return height;
}

}  // namespace gui
