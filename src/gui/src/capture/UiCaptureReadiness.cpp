#include "capture/UiCaptureReadiness.h"

#include "assetlibrary/AssetLibrary.h"
#include "assetlibrary/AssetRequests.h"
#include "thumbnails/ImTextureCache.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/FinishedPicture.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Camera.h"
#include "world/scene/IesLightPreview.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

using Obstacle = std::optional<std::string>;

Obstacle CheckRender(const world::World& world, bool wait_for_render) {
  if (world.view<const world::Camera>().empty()) return std::nullopt;
  const auto* result = world.ctx().find<world::ToneMappedResult>();
  if (!result || !result->output.texture || result->output.size.width == 0 || result->output.size.height == 0) {
    return "render result is not ready";
  }
  if (!wait_for_render) return std::nullopt;

  // The engine's state alone may be that of the scene before this target changed it.
  const bool finished = world.ctx().get<world::EngineState>().state == world::RenderState::kFinished &&
                        world::FindFinishedPicture(world) && world::IsUpToDate(world, result->stats);
  return finished ? Obstacle() : "render has not finished";
}

Obstacle CheckAssets(const world::World& world, std::optional<asslib::AssetType> type) {
  const auto* state = world.ctx().find<const asslib::AssetLibraryRuntimeState>();
  const auto* library = world.ctx().find<const asslib::AssetLibrary>();
  if (!state || !library || state->IsLoading()) return "asset library is still loading";
  if (state->state != asslib::AssetLibraryLoadState::kReady || !type)
    return state->error.value_or("asset library has no usable assets");

  // The cells in sight ask for what they miss in every frame.
  const asslib::AssetSet& assets = library->index.GetAssets(*type);
  const bool complete = !assets.empty() &&
                        world.ctx().get<thumbnails::ImTextureCache>().GetImage((*assets.begin())->GetId()) &&
                        world.view<const asslib::DownloadAssetThumbnailRequest>().empty();
  return complete ? Obstacle() : "visible asset thumbnails are not ready";
}

Obstacle CheckSpotlight(const world::World& world, std::optional<util::UUID> selected) {
  if (!selected) return "IES spotlight is not selected";
  const auto light = world.GetByUUID(*selected);
  const auto* preview = light ? light->TryGet<world::IesLightPreviewState>() : nullptr;
  return preview && preview->status == world::IesLightPreviewStatus::kReady
             ? Obstacle()
             : "IES spotlight preview is still rendering";
}

}  // namespace

Obstacle FindUiCaptureObstacle(const world::World& world, const UiCaptureSession& session) {
  if (world::IsImporting(world)) return "scene import is still in progress";
  if (Obstacle render = CheckRender(world, session.GetOptions().wait_for_render)) return render;

  const UiCaptureScenario scenario = session.GetCurrentTarget()->scenario;
  const std::optional<util::UUID> light = world.ctx().get<world::SelectedLights>().primary;
  if (scenario == UiCaptureScenario::kAssets) return CheckAssets(world, session.selected_asset_type);
  if (scenario == UiCaptureScenario::kLights) return CheckSpotlight(world, light);
  if (scenario == UiCaptureScenario::kLightOverlays && !light) return "no light is selected";
  if (scenario == UiCaptureScenario::kScatter && world.view<const world::Scatter>().empty())
    return "the scene has no geometry to scatter";
  return std::nullopt;
}

}  // namespace gui
