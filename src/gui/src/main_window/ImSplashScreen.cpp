/*
 * Draws the splash picture with a progress bar and a loading message below it, centred in the main
 * viewport. The picture comes from the texture cache in the world's context, and a failure to load
 * it is logged and leaves the frame without a splash. Position and size are worked out anew in
 * each call, so the splash follows changes of window size and scale.
 */
#include "main_window/ImSplashScreen.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "agents/AgentIndicator.h"
#include "main_window/LoadingMessages.h"
#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "thumbnails/ImTextureCache.h"
#include "world/World.h"

namespace gui {

void ImSplashScreen::Draw(world::World& world, int message) {
  constexpr char kPicture[] = "resources/splash.png";
  constexpr ImGuiWindowFlags kFlags =
      ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoScrollbar |
      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoSavedSettings;

  auto& textures = world.ctx().get<thumbnails::ImTextureCache>();
  const auto picture = textures.GetResource(kPicture);
  if (!picture) return spdlog::error("Failed to load splash image.");

  // As large as the rest of the interface, if the window has room for that.
  constexpr float kLargestPart = 0.9f;
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  // One frame height is set aside for the progress bar under the picture.
  const ImVec2 room(screen.WorkSize.x, screen.WorkSize.y - ImGui::GetFrameHeight());
  const auto width = static_cast<float>(picture->GetSize().width);
  const auto height = static_cast<float>(picture->GetSize().height);
  // The smallest of three limits wins. For a picture of 800 x 500 in a room of 1280 x 700 at scale
  // 2 they are 2, 1.44 and 1.26, so it is drawn at 1008 x 630.
  const float scale =
      std::min({world.ctx().get<DpiScale>().GetScale(), kLargestPart * room.x / width, kLargestPart * room.y / height});
  const ImVec2 size(width * scale, height * scale);
  ImGui::SetNextWindowPos({screen.WorkPos.x + (room.x - size.x) / 2, screen.WorkPos.y + (room.y - size.y) / 2});
  // Without border, padding and spacing the picture fills the window to its edges and the bar
  // touches it.
  ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_FrameRounding, 0);
  ImGui::Begin("Splash", nullptr, kFlags);
  ImGui::Image(picture->GetImTextureId(), size);
  ImGui::IndeterminateProgressBar({size.x, 0}, GetLoadingMessage(message));
  // Must match the number of pushes above. Popped before the agent indicator, which is thus drawn
  // with the usual style.
  ImGui::PopStyleVar(4);
  DrawAgentIndicatorBesideWindow(world, {0, 0, screen.Size.x, screen.Size.y});
  ImGui::End();
}

}  // namespace gui
