/*
 * Draws the window with the render result and turns mouse presses in it into pick requests. Draw
 * first takes over the tone-mapped result of the frame, then stores the place and size of its
 * region in the shared ViewportCamera, from which the picture's rectangle and the pixel under the
 * mouse are computed. Picks leave as requests in the world's context, and the answer to an info
 * pick comes back through the same context into a popup. Light buttons, the drop target and
 * messages are drawn after the picture, the status line below it.
 */
#include "viewport/ImViewport.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "agents/AgentConnectDialog.h"
#include "agents/AgentIndicator.h"
#include "config/HostAppDescriptor.h"
#include "main_window/PanelRequests.h"
#include "main_window/Toggles.h"
#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "thumbnails/ImTextureCache.h"
#include "viewport/LightButtons.h"
#include "viewport/RenderStatus.h"
#include "viewport/ViewportDebugWindow.h"
#include "world/Find.h"
#include "world/app/ViewportCamera.h"
#include "world/rendering/Picking.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"

namespace gui {
namespace {

constexpr float kSmallestViewport = 32;  // pixels

constexpr ImU32 kBackground = IM_COL32(33, 34, 35, 255);
constexpr ImU32 kOutline = IM_COL32(20, 21, 22, 255);

// Without an environment the background counts as opaque.
bool HasTransparentBackground(const world::World& world) {
  const auto* environment = world::FindNewest<world::EnvironmentData>(world);
  return environment && environment->transparent;
}

// Inside the host the model comes by itself.
void DrawHintWithoutScene(const world::World& world) {
  constexpr char kHint[] = "Choose File > Open\u2026 to render a scene.";
  const auto* host = world.ctx().find<config::HostAppDescriptor>();
  // A missing descriptor is treated like a foreign host: no hint.
  if (!host || host->GetType() != config::HostAppDescriptor::Type::kStandalone) return;
  // A camera is taken as the sign of a scene, so the hint goes away even before the first picture
  // arrives.
  if (world::FindNewest<world::Camera>(world)) return;

  const ImVec2 size = ImGui::CalcTextSize(kHint);
  ImGui::SetCursorPos({(ImGui::GetWindowWidth() - size.x) / 2, (ImGui::GetWindowHeight() - size.y) / 2});
  ImGui::TextDisabled(kHint);
}

}  // namespace

ImViewport::ImViewport(world::World& world) : world_(world) {}

void ImViewport::Draw() {
  constexpr ImGuiWindowFlags kWindowFlags = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize |
                                            ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoScrollbar |
                                            ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoBringToFrontOnFocus;
  constexpr ImGuiWindowFlags kRegionFlags = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize |
                                            ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse |
                                            ImGuiWindowFlags_NoCollapse;

  // Comes first, so that the picture, the status line and the debug window all show the same
  // result in this frame.
  UpdateResult();
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  ImGui::PushStyleColor(ImGuiCol_WindowBg, kBackground);
  if (ImGui::Begin("Render Viewport", nullptr, kWindowFlags)) {
    // One line remains for the status.
    const ImVec2 size(0, -ImGui::GetFrameHeightWithSpacing());
    if (ImGui::BeginChild("Viewport", size, ImGuiChildFlags_None, kRegionFlags)) {
      auto& camera = world_.ctx().get<world::ViewportCamera>();
      const ImVec2 offset = ImGui::GetCursorScreenPos();
      const ImVec2 region = ImGui::GetContentRegionAvail();
      // Written before GetViewport and GetRenderResult are asked below, so that the picture, the
      // picks and the overlays follow the layout of this frame and not the last one.
      camera.viewport_offset = {offset.x, offset.y};
      camera.viewport_size = {region.x, region.y};
      // NoPopupHierarchy keeps a popup that was opened from here from counting as part of the
      // viewport while the mouse is over it.
      camera.is_hovered = ImGui::IsWindowHovered(ImGuiHoveredFlags_ChildWindows | ImGuiHoveredFlags_NoPopupHierarchy);
      if (camera.is_panning) ImGui::SetMouseCursor(ImGuiMouseCursor_Hand);

      // The shorter side decides: a region of 800 x 30 shows no picture. A render size of zero
      // width, too, leaves nothing to place.
      if (picture_ && std::min(region.x, region.y) > kSmallestViewport && camera.render_result_size.width > 0) {
        DrawResult();
      } else {
        DrawHintWithoutScene(world_);
      }
      // Messages begin below the badge, which would hide their buttons.
      cgmath::Rectangle<float> free_area = GetViewport(camera);
      free_area.y += DrawAgentIndicator(world_, free_area);
      notifications_.Draw(world_, free_area);
    }
    // ImGui wants EndChild and End even when their Begin calls return false, so both stand outside
    // the conditions.
    ImGui::EndChild();
    DrawRenderStatus(world_, result_);
  }
  ImGui::End();
  ImGui::PopStyleColor();
  ImGui::PopStyleVar();

  // Drawn after the styles are popped, or these windows would inherit the zero padding and the
  // dark background.
  DrawAgentConnectDialog(world_);
  DrawWhileSet<ShowViewportDebugWindow>(world_, [&](bool& open) { DrawViewportDebugWindow(world_, result_, open); });
}

// Copies the result in each frame, since its statistics change too, but wraps the texture for
// ImGui anew only when it is a different one.
void ImViewport::UpdateResult() {
  const auto* newest = world_.ctx().find<world::ToneMappedResult>();
  // A copy, because the next line overwrites result_: a reference would compare the new texture
  // with itself.
  const std::shared_ptr<const graphics::Texture> shown = result_.output.texture;
  result_ = newest ? *newest : world::ToneMappedResult();
  const world::ResultTexture& output = result_.output;
  if (output.texture == shown) return;

  // ImGui's draw lists hold only the id of a texture and don't keep it alive, so the old picture
  // is handed to the cache instead of being released here.
  if (picture_) world_.ctx().get<thumbnails::ImTextureCache>().KeepUntilDrawn(std::move(picture_));
  picture_ = output.texture ? std::make_shared<const thumbnails::ImGuiTexture>(output.texture, output.size) : nullptr;
}

void ImViewport::DrawResult() {
  constexpr float kFrame = 2;  // pixels between the picture and its outline

  HandlePick();
  // A draw list paints in the order of its calls, so the checkerboard must come before the picture
  // that lets it shine through.
  if (HasTransparentBackground(world_)) DrawCheckerboard();

  const cgmath::Rectangle<float> area = GetRenderResult(world_.ctx().get<world::ViewportCamera>());
  // Between two pixels it would be blurred.
  const ImVec2 from(std::floor(area.x), std::floor(area.y));
  // Only the corner is rounded down, the size stays: a picture 300 wide at 10.6 reaches from 10 to
  // 310.
  const ImVec2 to(from.x + area.width, from.y + area.height);
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  // Renders hold their bottom row first.
  canvas.AddImage(picture_->GetImTextureId(), from, to, {0, 1}, {1, 0});
  canvas.AddRect({from.x - kFrame, from.y - kFrame}, {to.x + kFrame, to.y + kFrame}, kOutline);

  DrawLightButtons(world_);
  drop_target_.Draw(world_);
  DrawInfoPickPopup();
}

void ImViewport::DrawCheckerboard() const {
  const float cell_size = std::round(Scaled(12));
  const ImU32 dark = ImGui::GetColorU32({0.3f, 0.3f, 0.3f, 1.0f});
  const ImU32 light = ImGui::GetColorU32({0.4f, 0.4f, 0.4f, 1.0f});

  const cgmath::Rectangle<float> area = GetRenderResult(world_.ctx().get<world::ViewportCamera>());
  const ImVec2 to(area.x + area.width, area.y + area.height);
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  // One dark rectangle lies under everything, so the loops add only the light cells, half of those
  // in sight.
  canvas.AddRectFilled({area.x, area.y}, to, dark);

  // Only the cells in sight: an enlarged picture would have hundreds of thousands.
  const ImVec2 clip_from = canvas.GetClipRectMin();
  const ImVec2 clip_to = canvas.GetClipRectMax();
  // Index of the cell that contains the clip edge. With the picture at 100, the edge at 250 and
  // cells of 12, 150 / 12 = 12.5 gives cell 12, which begins at 244. An edge before the picture
  // would give a negative index and is raised to 0.
  const auto first_cell = [cell_size](float start, float clip) {
    return std::max(static_cast<int>(std::floor((clip - start) / cell_size)), 0);
  };
  for (int row = first_cell(area.y, clip_from.y); area.y + row * cell_size < std::min(to.y, clip_to.y); ++row) {
    for (int column = first_cell(area.x, clip_from.x); area.x + column * cell_size < std::min(to.x, clip_to.x);
         ++column) {
      // Indices count from the picture's corner and not from the clip edge, so the pattern moves
      // along with the picture when it is panned.
      if ((row + column) % 2 == 0) continue;
      const ImVec2 cell(area.x + column * cell_size, area.y + row * cell_size);
      // The last row and column are cut off at the picture's edge.
      canvas.AddRectFilled(cell, {std::min(cell.x + cell_size, to.x), std::min(cell.y + cell_size, to.y)}, light);
    }
  }
}

// Shows the picker cursor over the picture and sends the request that belongs to the mode. The
// work of the pick is done elsewhere; only the pixel is passed on.
void ImViewport::HandlePick() {
  auto& context = world_.ctx();
  const auto mode = context.get<world::PickMode>();
  const auto& camera = context.get<world::ViewportCamera>();
  if (mode == world::PickMode::None || !ImGui::IsWindowHovered()) return;
  // With Ctrl the mouse pans.
  if (ImGui::GetIO().KeyCtrl || !Contains(GetRenderResult(camera), camera.mouse_position)) return;

  // Without the image the usual cursor stays, and picking works all the same.
  if (const auto cursor = context.get<thumbnails::ImTextureCache>().GetImage("resources/cursors/picker.png")) {
    const ImVec2 mouse = ImGui::GetMousePos();
    const float scale = context.get<DpiScale>().GetScale();
    // Half the size on each side puts the image's centre on the mouse: 32 pixels at scale 1.5
    // reach 24 to either side.
    const ImVec2 half(cursor->GetSize().width * scale / 2, cursor->GetSize().height * scale / 2);
    ImGui::SetMouseCursor(ImGuiMouseCursor_None);
    ImGui::GetForegroundDrawList()->AddImage(cursor->GetImTextureId(), {mouse.x - half.x, mouse.y - half.y},
                                             {mouse.x + half.x, mouse.y + half.y});
  }
  // Tests for down, not clicked: this point is passed in each frame while the button is held.
  if (!ImGui::IsMouseDown(ImGuiMouseButton_Left)) return;

  const cgmath::Tuple2<int> pixel = GetPixelUnderMouse(camera);
  switch (mode) {
    case world::PickMode::None:
      return;
    // This mode and NearClip also ask for the camera tab, the other two leave the tabs alone.
    case world::PickMode::Dof:
      context.emplace<world::DofPickRequest>(pixel);
      context.emplace<SelectCameraTabRequest>();
      return;
    case world::PickMode::Info:
      context.emplace<world::InfoPickRequest>(pixel);
      return;
    case world::PickMode::Material:
      context.emplace<world::MaterialPickRequest>(pixel);
      return;
    case world::PickMode::NearClip:
      context.emplace<world::NearClipPickRequest>(pixel);
      context.emplace<SelectCameraTabRequest>();
      return;
  }
}

void ImViewport::DrawInfoPickPopup() {
  // Results are taken only in Info mode. The popup below is drawn in any mode, so it can stay open
  // after the mode has changed.
  if (world_.ctx().get<world::PickMode>() == world::PickMode::Info) {
    if (const auto result = world::TakeRequest<world::PickingResult>(world_)) {
      // Added before the popup opens, since Draw shows nothing while the list is empty.
      info_pick_display_.AddPickResult(*result);
      info_pick_display_.Show();
    }
  }
  info_pick_display_.Draw(world_);
}

}  // namespace gui
