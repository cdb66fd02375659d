/*
 * Draw first moves pending requests from the world into a queue, then draws the front of that
 * queue as boxes centred at the top of the viewport. DrawNotification measures its message before
 * it opens the box and hands back the height, which sets where the next box starts. Dismissing a
 * box erases its entry in the same pass, while a withdrawal request erases entries by their action
 * code. A click on an action leads to Act, which opens a link or leaves a request in the world and
 * leaves the queue alone.
 */
#include "viewport/ViewportNotifications.h"

#include <algorithm>
#include <utility>

#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "window/OpenLink.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/images/MissingImages.h"

namespace gui {
namespace {

// Later entries wait in the queue and move up when an earlier one is dismissed or withdrawn.
constexpr std::size_t kMaxShown = 3;

struct Look {
  const char* icon;
  ImU32 background;
  ImU32 border;
  ImU32 icon_color;
};

Look GetLook(world::NotificationSeverity severity) {
  switch (severity) {
    case world::NotificationSeverity::kInformation:
      return {"\uE0FB", IM_COL32(40, 55, 68, 242), IM_COL32(87, 167, 212, 255), IM_COL32(77, 179, 255, 255)};
    case world::NotificationSeverity::kWarning:
      return {"\uE191", IM_COL32(70, 57, 33, 242), IM_COL32(219, 166, 62, 255), IM_COL32(255, 200, 50, 255)};
    case world::NotificationSeverity::kError:
      return {"\uE078", IM_COL32(72, 39, 39, 242), IM_COL32(218, 92, 92, 255), IM_COL32(242, 105, 105, 255)};
  }
  // Reached only by a value outside the cases above, which then gets a neutral grey box.
  return {"\uE0FB", IM_COL32(40, 41, 42, 255), IM_COL32(76, 79, 82, 110), IM_COL32(235, 233, 230, 255)};
}

// A url wins over a code when both are set, and an action with neither does nothing.
void Act(world::World& world, const world::NotificationAction& action) {
  if (action.url) return OpenLink(*action.url);
  if (!action.code) return;
  switch (*action.code) {
    case world::NotificationActionCode::kReviewMissingFiles:
      world.ctx().emplace<world::ShowMissingFilesRequest>();
      break;
  }
}

// The invisible button supplies the click test and the rectangle, and the visible parts are
// painted over it. The draw list adds no items, so the tooltip at the end still belongs to the
// button. With a size of 24 and a glyph 14 wide, the cross starts (24 - 14) / 2 = 5 from the left.
bool DrawDismissButton(float size) {
  const bool clicked = ImGui::InvisibleButton("##DismissNotification", {size, size});
  const ImGuiCol color = ImGui::IsItemActive()    ? ImGuiCol_ButtonActive
                         : ImGui::IsItemHovered() ? ImGuiCol_ButtonHovered
                                                  : ImGuiCol_Button;
  const ImVec2 from = ImGui::GetItemRectMin();
  const ImVec2 to = ImGui::GetItemRectMax();
  const float rounding = ImGui::GetStyle().FrameRounding;
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  canvas.AddRectFilled(from, to, ImGui::GetColorU32(color), rounding);
  canvas.AddRect(from, to, ImGui::GetColorU32(ImGuiCol_Border), rounding);

  const char* cross = "\uE1B0";
  const ImVec2 glyph = ImGui::CalcTextSize(cross);
  canvas.AddText({from.x + (size - glyph.x) / 2, from.y + (size - glyph.y) / 2}, ImGui::GetColorU32(ImGuiCol_Text),
                 cross);
  ImGui::SetItemTooltip("Dismiss notification");
  return clicked;
}

struct Drawn {
  float height = 0;
  bool dismissed = false;
};

// The child window needs a fixed size up front, so the text is measured with the same wrap width
// that it is later drawn with. If the two differed, the message would no longer fit its box or sit
// in its middle.
Drawn DrawNotification(world::World& world, const world::Notification& notification, float width, float scale) {
  const float frame_height = ImGui::GetFrameHeight();
  const float gap = 8 * scale;
  const float message_start = 40 * scale;
  const float margin = 12 * scale;

  // The message has the room that the controls at the right leave.
  const world::NotificationAction* action = notification.action ? &*notification.action : nullptr;
  // An action without a label gets no button, and its width then goes to the message.
  if (action && action->label.empty()) action = nullptr;
  const float action_width =
      action ? ImGui::CalcTextSize(action->label.c_str()).x + 2 * ImGui::GetStyle().FramePadding.x : 0;
  const float controls_width = frame_height + gap + (action ? action_width + gap : 0);
  // At scale 1 with a width of 720, a frame height of 24 and no action, the controls take 24 + 8 =
  // 32 and the message gets 720 - 40 - 12 - 32 = 636. The lower bound keeps the wrap width
  // positive in a narrow viewport.
  const float message_width = std::max(width - message_start - margin - controls_width, 120 * scale);
  const char* message = notification.message.data();
  const char* message_end = message + notification.message.size();
  const float message_height = ImGui::CalcTextSize(message, message_end, false, message_width).y;
  const float height = std::max(frame_height, message_height) + 20 * scale;

  const Look look = GetLook(notification.severity);
  ImGui::PushStyleVar(ImGuiStyleVar_ChildRounding, 6 * scale);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {12 * scale, 10 * scale});
  ImGui::PushStyleColor(ImGuiCol_ChildBg, look.background);
  // This border colour stays pushed while the controls are drawn, so the dismiss button's outline
  // takes it too.
  ImGui::PushStyleColor(ImGuiCol_Border, look.border);
  Drawn drawn{height};
  if (ImGui::BeginChild("##ViewportNotification", {width, height}, ImGuiChildFlags_Borders,
                        ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse)) {
    ImGui::PushStyleColor(ImGuiCol_Text, look.icon_color);
    ImGui::SetCursorPos({margin, (height - ImGui::CalcTextSize(look.icon).y) / 2});
    ImGui::TextUnformatted(look.icon);
    ImGui::PopStyleColor();

    ImGui::SetCursorPos({message_start, (height - message_height) / 2});
    ImGui::PushTextWrapPos(message_start + message_width);
    ImGui::TextUnformatted(message, message_end);
    ImGui::PopTextWrapPos();

    const float button_y = (height - frame_height) / 2;
    if (action) {
      // Controls are placed from the right edge inwards. With a width of 720, a frame height of 24
      // and an action 80 wide at scale 1, the action starts at 720 - 12 - 24 - 8 - 80 = 596 and
      // the dismiss button at 684.
      ImGui::SetCursorPos({width - margin - frame_height - gap - action_width, button_y});
      // Using the action leaves `dismissed` false, so the message stays until it is dismissed or
      // withdrawn.
      if (ImGui::Button(MakeLabel(action->label, "Action").c_str())) Act(world, *action);
    }
    ImGui::SetCursorPos({width - margin - frame_height, button_y});
    drawn.dismissed = DrawDismissButton(frame_height);
  }
  // ImGui wants EndChild even when BeginChild returned false. The height is returned in that case
  // too, so the boxes below keep their places.
  ImGui::EndChild();
  ImGui::PopStyleColor(2);
  ImGui::PopStyleVar(2);
  return drawn;
}

}  // namespace

void ViewportNotifications::TakeRequests(world::World& world) {
  // Withdrawal comes before the new messages are added, so a message that arrives in the same
  // frame as a withdrawal survives it.
  if (world::TakeRequest<world::WithdrawMissingImageFilesNotifications>(world)) {
    std::erase_if(entries_, [](const Entry& entry) {
      const auto& action = entry.notification.action;
      return action && action->code == world::NotificationActionCode::kReviewMissingFiles;
    });
  }
  auto requests = world::TakeRequest<world::DisplayNotificationRequests>(world);
  if (!requests) return;
  for (world::Notification& notification : requests->notifications) {
    entries_.push_back({next_id_++, std::move(notification)});
  }
}

void ViewportNotifications::Draw(world::World& world, const cgmath::Rectangle<float>& viewport) {
  TakeRequests(world);

  const float scale = world.ctx().get<DpiScale>().GetScale();
  // Leaves 12 on either side, up to a limit: at scale 1 a viewport of 600 gives 576, one of 1000
  // gives 720.
  const float width = std::min(viewport.width - 24 * scale, 720 * scale);
  // Requests were already taken above, so messages that arrive while the viewport is too narrow
  // are kept for later.
  if (width <= 0) return;

  ImVec2 place(viewport.x + (viewport.width - width) / 2, viewport.y + 12 * scale);
  // The bound is worked out again on each pass because an erase shrinks the queue. After a
  // dismissal `i` stays, so a fourth entry can appear in the same frame.
  for (std::size_t i = 0; i < std::min(kMaxShown, entries_.size());) {
    ImGui::SetCursorScreenPos(place);
    // The id belongs to the entry and not to its position. With the index instead, the next
    // message would inherit the ImGui state of the one just dismissed.
    ImGui::PushID(reinterpret_cast<const void*>(entries_[i].id));
    const Drawn drawn = DrawNotification(world, entries_[i].notification, width, scale);
    ImGui::PopID();
    if (drawn.dismissed) {
      // The next one takes its place at once.
      entries_.erase(entries_.begin() + static_cast<std::ptrdiff_t>(i));
    } else {
      place.y += drawn.height + 8 * scale;
      ++i;
    }
  }
}

}  // namespace gui
