#include "gui/ImSplashScreen.h"

#include <spdlog/spdlog.h>

#include <cmath>

#include "gui/DpiScale.h"
#include "gui/ImGui.h"
#include "gui/ImTextureCache.h"
#include "main_window/LoadingMessages.h"
#include "world/World.h"

namespace gui {

void ImSplashScreen::Draw(world::World& world, int message) {
  constexpr char kPicture[] = "resources/splash.png";
  constexpr ImGuiWindowFlags kFlags =
      ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoScrollbar |
      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoSavedSettings;

  auto& textures = world.ctx().get<ImTextureCache>();
  auto picture = textures.GetImage(kPicture);
  if (!picture) picture = textures.AddFromResource(kPicture);
  if (!picture) return spdlog::error("Failed to load splash image.");

  const float scale = world.ctx().get<DpiScale>().GetScale();
  const ImVec2 size(picture->GetSize().width * scale, picture->GetSize().height * scale);
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  ImGui::SetNextWindowPos({screen.WorkPos.x + std::abs(screen.WorkSize.x - size.x) / 2,
                           screen.WorkPos.y + std::abs(screen.WorkSize.y - size.y - ImGui::GetFrameHeight()) / 2});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_FrameRounding, 0);
  if (ImGui::Begin("Splash", nullptr, kFlags)) {
    ImGui::Image(picture->GetImTextureId(), size);
    ImGui::IndeterminateProgressBar({size.x, 0}, GetLoadingMessage(message));
  }
  ImGui::End();
  ImGui::PopStyleVar(4);
}

}  // namespace gui
