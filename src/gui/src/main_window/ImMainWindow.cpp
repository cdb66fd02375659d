#include "gui/ImMainWindow.h"

#include <algorithm>

#include "world/PostProcessingResults.h"
#include "world/World.h"

namespace gui {

ImMainWindow::ImMainWindow(world::World& world, std::shared_ptr<imaging::AggregateImageCache> image_cache,
                           ImTextureCache& textures, bool standalone)
    : world_(world), image_cache_(std::move(image_cache)), textures_(textures), standalone_(standalone) {}

ImMainWindow::~ImMainWindow() = default;

void ImMainWindow::Draw() {
  const auto* result = world_.ctx().find<world::ToneMappedResult>();
  const world::ResultTexture output = result ? result->output : world::ResultTexture();
  if (output.texture != picture_source_) {
    textures_.KeepUntilDrawn(std::move(picture_));
    picture_source_ = output.texture;
    picture_ = output.texture ? std::make_shared<const ImGuiTexture>(output.texture, output.size) : nullptr;
  }
  if (!picture_) return;

  const ImGuiViewport& area = *ImGui::GetMainViewport();
  const ImVec2 size(static_cast<float>(output.size.width), static_cast<float>(output.size.height));
  const float zoom = std::min({area.Size.x / size.x, area.Size.y / size.y, 1.0f});
  const ImVec2 from((area.Size.x - size.x * zoom) / 2, (area.Size.y - size.y * zoom) / 2);
  const ImVec2 to(from.x + size.x * zoom, from.y + size.y * zoom);
  ImGui::GetBackgroundDrawList()->AddImage(picture_->GetImTextureId(), from, to, {0, 1}, {1, 0});
}

}  // namespace gui
