/*
 * Takes assets that are dropped on the rendered image. An HDRI goes to the newest environment at
 * once, if there is one. A material must first learn what it was dropped on, which takes a pick:
 * Draw requests it during the drag and, at the drop, stores the asset and empties the selection.
 * FinishDrop has to be called afterwards until the request has left the context; then it
 * configures the material that got selected.
 */
#include "viewport/AssetDropTarget.h"

#include <utility>

#include "asset_manager/AssetDrag.h"
#include "assetlibrary/ConfigureTask.h"
#include "main_window/PanelRequests.h"
#include "style/ImGui.h"
#include "world/Find.h"
#include "world/app/ViewportCamera.h"
#include "world/materials/Material.h"
#include "world/rendering/Picking.h"
#include "world/scene/Environment.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {

void AssetDropTarget::Draw(world::World& world) {
  using asslib::AssetType;

  auto& context = world.ctx();
  const auto& camera = context.get<world::ViewportCamera>();
  const auto [x, y, width, height] = GetRenderResult(camera);
  if (!ImGui::BeginDragDropTargetCustom({x, y, x + width, y + height}, ImGui::GetID("AssetDropRegion"))) return;

  if (IsAssetDragged(AssetType::kHdri)) context.emplace<SelectEnvironmentTabRequest>();
  if (const asslib::AssetPtr hdri = AcceptAssetDrop(world, AssetType::kHdri)) {
    const auto environment = world::FindNewestEntity<world::EnvironmentData>(world);
    if (environment) asslib::SubmitAssetConfigureTask(world, *environment, hdri);
  }

  // Replaced at each call during the drag, so the pick uses the latest position of the mouse.
  if (IsAssetDragged(AssetType::kMaterial))
    context.insert_or_assign(world::MaterialPickRequest{GetPixelUnderMouse(camera)});
  if (asslib::AssetPtr material = AcceptAssetDrop(world, AssetType::kMaterial)) {
    // A pick that misses leaves the selection as it is, so only an empty one shows whether this one hits.
    dropped_material_ = std::move(material);
    selected_before_ = std::exchange(context.get<world::SelectedMaterial>().id, std::nullopt);
  }
  ImGui::EndDragDropTarget();
}

void AssetDropTarget::FinishDrop(world::World& world) {
  if (!dropped_material_ || world.ctx().contains<world::MaterialPickRequest>()) return;

  // Emptied on taking, so that one drop submits one task at most.
  const asslib::AssetPtr asset = std::exchange(dropped_material_, nullptr);
  std::optional<util::UUID>& selected = world.ctx().get<world::SelectedMaterial>().id;
  if (const auto material = selected ? world.GetByUUID(*selected) : std::nullopt) {
    asslib::SubmitAssetConfigureTask(world, *material, asset);
  } else {
    // Nothing was hit, or the id no longer leads to an entity: the user gets the earlier selection
    // back.
    selected = selected_before_;
  }
}

}  // namespace gui
