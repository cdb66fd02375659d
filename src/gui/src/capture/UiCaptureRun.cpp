#include "capture/UiCaptureRun.h"

#include <imgui_internal.h>
#include <spdlog/spdlog.h>

#include <filesystem>
#include <utility>

#include "capture/UiCapturePreparation.h"
#include "capture/UiCaptureReadiness.h"
#include "imaging/ImageOutput.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/rendering/FinishedPicture.h"

namespace gui {
namespace {

constexpr int kNoFileExitCode = 3;

}  // namespace

UiCaptureRun::UiCaptureRun(UiCaptureOptions options) : session_(std::move(options)) {
  const util::Path& folder = session_.GetOptions().output_folder;
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (!error) return;
  spdlog::error("Failed to create UI capture directory '{}': {}", folder, error.message());
  exit_code_ = kNoFileExitCode;
}

void UiCaptureRun::Prepare(world::World& world, ImMainWindow& main_window) {
  if (picture_ && picture_->done) SavePicture();
  // Pictures without the scene would show another program.
  if (world.ctx().contains<world::SceneImportFailed>()) exit_code_ = world::kNoPictureExitCode;
  // Before the scene is there, a scenario has nothing to select.
  if (!picture_ && exit_code_ == 0 && !world::IsImporting(world)) PrepareUiCaptureTarget(world, session_, main_window);
}

void UiCaptureRun::Observe(world::World& world) {
  if (picture_ || !session_.IsTargetConfigured()) return;

  const std::optional<std::string> obstacle = FindUiCaptureObstacle(world, session_);
  const UiCaptureDecision decision = session_.ObserveReadiness(!HasLayoutMoved() && !obstacle);
  if (decision == UiCaptureDecision::kNotReady) return;

  entries_.push_back({*session_.GetCurrentTarget(), session_.selected_asset_type});
  if (decision == UiCaptureDecision::kPartial) {
    entries_.back().warning = obstacle.value_or("UI did not remain stable for two frames before timeout");
  }
  picture_ = std::make_shared<world::UiAutomationRequest>();
  picture_->capture_window = true;
  world.ctx().get<world::UiAutomation>().requests.push_back(picture_);
}

// Windows of automatic size, scrolling and the shade behind a dialog each take some frames.
bool UiCaptureRun::HasLayoutMoved() {
  std::vector<float> layout{ImGui::GetFontSize(), GImGui->DimBgRatio};
  for (const ImGuiWindow* window : GImGui->Windows) {
    if (!window->Active) continue;
    layout.insert(layout.end(), {window->Pos.x, window->Pos.y, window->Size.x, window->Size.y, window->Scroll.y,
                                 window->ContentSize.y, window->Hidden ? 1.0f : 0.0f});
  }
  return std::exchange(layout_, layout) != layout;
}

void UiCaptureRun::SavePicture() {
  const std::shared_ptr<const world::UiAutomationRequest> picture = std::exchange(picture_, nullptr);
  const UiCaptureManifestEntry& entry = entries_.back();
  const util::Path& folder = session_.GetOptions().output_folder;
  const util::Path path = folder / MakeUiCaptureFilename(entry.target);

  if (!picture->error.empty()) spdlog::error("{}", picture->error);
  const auto [width, height] = picture->framebuffer_size;
  if (!picture->error.empty() || !imaging::ImageOutput().SaveRgba8AsPng(path, picture->pixels, width, height)) {
    exit_code_ = kNoFileExitCode;
    return;
  }
  if (entry.warning) spdlog::warn("'{}' is only partial: {}", path, *entry.warning);

  session_.CompleteTarget();
  if (IsFinished() && !WriteUiCaptureManifest(folder, entries_)) exit_code_ = kNoFileExitCode;
}

}  // namespace gui
