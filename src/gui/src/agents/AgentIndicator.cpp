/*
 * Draws the badge that tells what agents do, and the popup below it in which the user stops or
 * allows them. In each frame the state from GetAgentIndicatorState goes through LayOutBadge, which
 * settles texts and offsets, to DrawBadge, which paints them and opens the popup that DrawPopup
 * fills. Clicks in the popup become request values in the world's context. Without a modal dialog
 * the badge belongs to the current window; otherwise DrawAgentIndicatorOverDialogs reopens the
 * dialog's window and puts the badge into a child of it.
 */
#include "agents/AgentIndicator.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "agents/AgentIndicatorState.h"
#include "main_window/PanelRequests.h"
#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "util/Text.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/app/UiAutomation.h"
#include "world/app/ViewportCamera.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

using Kind = AgentIndicatorState::Kind;

constexpr float kMargin = 12;  // between the badge and the edges of the viewport
constexpr char kPopup[] = "##AgentIndicatorPopup";
constexpr char kAgentIcon[] = "\uE1B9";
constexpr char kStopIcon[] = "\uE1D5";

struct Look {
  const char* icon;
  ImU32 icon_color;
  ImU32 border;
  ImU32 detail_color;
};

// The time is rounded down to eighths of a second, so the colour holds still in between. The sine
// is mapped to an alpha from 110 to 255: at time 0 it is 0, which gives 0.5 * 145 + 110, cut to
// 182.
ImU32 GetPulsingAccent() {
  constexpr double kSteps = 8;  // a second; each one draws the window anew, which costs much without a GPU
  const double time = std::floor(ImGui::GetTime() * kSteps) / kSteps;
  const auto alpha = static_cast<ImU32>((std::sin(5 * time) * 0.5 + 0.5) * 145 + 110);
  // The accent's own alpha has to be cleared first, or the OR would mix its bits with the new
  // ones.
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
  // The clamp keeps the filled part within the track, whatever fraction a call reports.
  canvas.AddRectFilled(from, {from.x + std::clamp(progress, 0.0f, 1.0f) * Scaled(60), bottom}, colors::kAccent);
}

// What the badge says, and where.
struct Badge {
  Look look;
  std::string name, detail;
  std::optional<float> progress;
  float name_x = 0, detail_x = 0, detail_end = 0;  // from its left edge
  ImVec2 corner, size;
};

// Empty when there is nothing to say. Only here can the user stop agents, so the narrowest viewport has the icon: first
// the bar makes room, then the end of the text.
std::optional<Badge> LayOutBadge(const AgentIndicatorState& state, const cgmath::Rectangle<float>& viewport) {
  if (state.kind == Kind::kNone) return std::nullopt;

  // These repeat in DrawBadge and DrawProgress: the bar's area of 66 is a gap of 6 and a bar of
  // 60. Change them together.
  const float padding = Scaled(10), gap = Scaled(6), bar_area = Scaled(66);
  // The linking word belongs to the name, so it gets the name's colour: "X is " for an active
  // agent, "X " for a connected one. Without a title both fall away.
  const std::string name = state.title + (state.title.empty() ? "" : state.kind == Kind::kActive ? " is " : " ");
  std::string text = name + state.detail;

  Badge badge{.look = GetLook(state.kind)};
  badge.name_x = padding + ImGui::CalcTextSize(badge.look.icon).x + gap;
  // At scale 1, a viewport 300 wide with an icon of 14 has name_x = 10 + 14 + 6 = 30 and room =
  // 300 - 24 - 30 - 10 = 236. The bar then stays if the text is at most 170 wide.
  const float room = viewport.width - 2 * Scaled(kMargin) - badge.name_x - padding;
  if (ImGui::CalcTextSize(text.c_str()).x + bar_area <= room) badge.progress = state.progress;
  // Also covers a negative room: where not even the ellipsis fits, the text goes altogether.
  text = room < ImGui::CalcTextSize("\u2026").x ? "" : Shorten(text, room);
  // With the icon alone, the gap behind it goes too, so that both sides have the same padding.
  if (text.empty()) badge.name_x -= gap;

  // Split after shortening, as the cut may fall into the name. The detail starts at the length
  // that CutText really returned.
  badge.name = util::CutText(text, name.size());
  badge.detail = text.substr(badge.name.size());
  badge.detail_x = badge.name_x + ImGui::CalcTextSize(badge.name.c_str()).x;
  badge.detail_end = badge.detail_x + ImGui::CalcTextSize(badge.detail.c_str()).x;
  badge.size = {badge.detail_end + (badge.progress ? bar_area : 0) + padding, ImGui::GetTextLineHeight() + Scaled(12)};
  // A badge wider than the viewport starts at the viewport's left edge instead of left of it.
  badge.corner = {std::floor(std::max(viewport.x + viewport.width - badge.size.x - Scaled(kMargin), viewport.x)),
                  std::floor(viewport.y + Scaled(kMargin))};
  return badge;
}

// Context value while the popup is one that a person opened: an agent can click the badge, too.
struct PopupOpenedByHand {};

void DrawBadge(world::World& world, const Badge& badge) {
  // Binds by position, so this list has to follow the order of Badge's fields.
  const auto& [look, name, detail, progress, name_x, detail_x, detail_end, corner, size] = badge;
  ImGui::SetCursorScreenPos(corner);
  if (ImGui::InvisibleButton("##OpenAgentPopup", size)) ImGui::OpenPopup(kPopup);
  // The press decides who opens the popup. The button reports its click on release, so the mark is
  // already right when the popup opens. Erasing first drops the mark of an earlier opening by
  // hand.
  if (ImGui::IsItemActivated()) {
    const auto* automation = world.ctx().find<world::UiAutomation>();
    world.ctx().erase<PopupOpenedByHand>();
    if (!automation || !automation->applying_input) world.ctx().emplace<PopupOpenedByHand>();
  }
  const ImGuiCol background = ImGui::IsItemActive()    ? ImGuiCol_ButtonActive
                              : ImGui::IsItemHovered() ? ImGuiCol_ButtonHovered
                                                       : ImGuiCol_PopupBg;
  ImGui::SetItemTooltip("An AI agent uses Lumentide through MCP. Click for details or to stop it.");

  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  // The button is invisible, so its shape is painted here. A radius of half the height makes the
  // ends round.
  canvas.AddRectFilled(corner, ImGui::GetItemRectMax(), ImGui::GetColorU32(background), size.y / 2);
  canvas.AddRect(corner, ImGui::GetItemRectMax(), look.border, size.y / 2, ImDrawFlags_None,
                 std::max(std::floor(Scaled(1)), 1.0f));
  const float y = corner.y + Scaled(6);
  canvas.AddText({corner.x + Scaled(10), y}, look.icon_color, look.icon);
  canvas.AddText({corner.x + name_x, y}, ImGui::GetColorU32(ImGuiCol_Text), name.c_str());
  canvas.AddText({corner.x + detail_x, y}, look.detail_color, detail.c_str());
  // DrawProgress wants the left end of the bar at its middle height, not a corner.
  if (progress) DrawProgress({corner.x + detail_end + Scaled(6), corner.y + size.y / 2}, *progress);
}

void DrawStoppedAccess(world::World& world) {
  ImGui::TextWrapped("You stopped agent access. Agents can't use Lumentide until you allow it again.");
  // The popup stays, since it has more to say then.
  if (ImGui::Button("Allow Agent Access")) world.ctx().emplace<world::AllowAgentAccessRequest>();
}

void DrawAgents(world::World& world, const world::AgentActivity& activity) {
  const std::set<std::string> names = GetConnectedAgentNames(activity);
  if (names.empty()) ImGui::TextDisabled("No agent connected.");
  if (activity.awaiting_return) {
    ImGui::TextWrapped("Agents can use Lumentide again. You may have to connect an agent anew in its own app.");
  }
  for (const std::string& name : names) ImGui::TextWrapped("%s %s connected", kAgentIcon, name.c_str());

  ImGui::Spacing();
  ImGui::PushStyleColor(ImGuiCol_Button, IM_COL32(72, 39, 39, 242));
  ImGui::PushStyleColor(ImGuiCol_ButtonHovered, IM_COL32(218, 92, 92, 255));
  if (ImGui::Button("\uE1D5 Stop Agent Access")) {
    world.ctx().emplace<world::StopAgentAccessRequest>();
    ImGui::CloseCurrentPopup();
  }
  ImGui::PopStyleColor(2);
  // Still refers to the button, since popping colours submits no item.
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
  const ImVec2 corner(std::max(viewport.x + viewport.width - Scaled(kMargin) - width, viewport.x),
                      viewport.y + Scaled(44));
  // Position, size and constraints apply to the next window, so they have to come before
  // BeginPopup. If the popup is closed, BeginPopup drops them, and no other window inherits them.
  ImGui::SetNextWindowPos(corner);
  ImGui::SetNextWindowSize({width, 0});
  // In a low window, or with many agents, it scrolls.
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  ImGui::SetNextWindowSizeConstraints({0, 0}, {FLT_MAX, screen.Pos.y + screen.Size.y - corner.y});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {Scaled(12), Scaled(10)});
  if (ImGui::BeginPopup(kPopup)) {
    // A popup that an agent opened sets this to false, one that a person opened to true.
    if (auto* automation = world.ctx().find<world::UiAutomation>()) {
      automation->held_by_user = world.ctx().contains<PopupOpenedByHand>();
    }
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
  // Outside the if, because the padding was pushed whether or not the popup is open.
  ImGui::PopStyleVar();
}

}  // namespace

// The height counts the badge also while a modal dialog keeps it from being drawn here, so the
// caller's layout doesn't jump when a dialog opens. It is 0 without activity or without anything
// to say.
float DrawAgentIndicator(world::World& world, const cgmath::Rectangle<float>& viewport) {
  const auto* activity = world.ctx().find<world::AgentActivity>();
  if (!activity) return 0;

  const AgentIndicatorState state = GetAgentIndicatorState(*activity, std::chrono::steady_clock::now());
  const auto badge = LayOutBadge(state, viewport);
  // A dialog would lie over it and take its clicks.
  if (!ImGui::GetTopMostPopupModal()) {
    if (badge) DrawBadge(world, *badge);
    DrawPopup(world, *activity, viewport);
  }
  return badge ? Scaled(kMargin) + badge->size.y : 0;
}

void DrawAgentIndicatorBesideWindow(world::World& world, const cgmath::Rectangle<float>& viewport) {
  constexpr ImGuiWindowFlags kFlags = ImGuiWindowFlags_NoBackground | ImGuiWindowFlags_NoScrollbar |
                                      ImGuiWindowFlags_NoScrollWithMouse | ImGuiWindowFlags_NoNav;
  const auto* activity = world.ctx().find<world::AgentActivity>();
  if (!activity) return;

  const AgentIndicatorState state = GetAgentIndicatorState(*activity, std::chrono::steady_clock::now());
  const auto badge = LayOutBadge(state, viewport);

  // Fetched before BeginChild, after which the current window would be the child.
  ImGuiWindow& dialog = *ImGui::GetCurrentWindow();
  // The child lies outside the dialog's content. Without restoring these three, ImGui would count
  // it as content, and the dialog would grow or scroll to reach the badge.
  const ImVec2 cursor = dialog.DC.CursorPos, content_end = dialog.DC.CursorMaxPos, ideal_end = dialog.DC.IdealMaxPos;
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  // The false stops ImGui from intersecting this with the dialog's own clip rectangle, which would
  // cut the badge away.
  ImGui::PushClipRect(screen.Pos, {screen.Pos.x + screen.Size.x, screen.Pos.y + screen.Size.y}, false);
  ImGui::SetCursorScreenPos(badge ? badge->corner : ImVec2(viewport.x, viewport.y));
  // Opened even without a badge, at one pixel: the popup's ID depends on this child, so a popup
  // that is already open can still be drawn.
  ImGui::BeginChild("##Agents", badge ? badge->size : ImVec2(1, 1), ImGuiChildFlags_None, kFlags);
  if (badge) DrawBadge(world, *badge);
  DrawPopup(world, *activity, viewport);
  ImGui::EndChild();
  ImGui::PopClipRect();

  // The dialog itself has not become larger.
  dialog.DC.CursorPos = cursor;
  dialog.DC.CursorMaxPos = content_end;
  dialog.DC.IdealMaxPos = ideal_end;
}

void DrawAgentIndicatorOverDialogs(world::World& world) {
  const ImGuiWindow* dialog = ImGui::GetTopMostPopupModal();
  // ImGui marks a window active once it is drawn in the current frame. A dialog still on the stack
  // but no longer drawn is skipped.
  if (!dialog || !dialog->Active) return;

  // While a modal dialog is open, only its own parts can be clicked. So the badge becomes one of them.
  const ImVector<ImGuiPopupData> popups = ImGui::GetCurrentContext()->OpenPopupStack;
  int depth = 0;
  // Begin with the name of a window already drawn in this frame appends to it. The popups are
  // reopened from the bottom of the stack up to the dialog, each inside the one before. For a
  // dialog in second place, depth ends at 2, and two calls of End close both again.
  do {
    ImGui::Begin(popups[depth].Window->Name, nullptr, popups[depth].Window->Flags);
  } while (popups[depth++].Window != dialog);
  DrawAgentIndicatorBesideWindow(world, GetViewport(world.ctx().get<world::ViewportCamera>()));
  while (depth-- > 0) ImGui::End();
}

}  // namespace gui
