#include "asset_manager/AssetDrag.h"

#include "assetlibrary/ConfigureTask.h"
#include "style/ImGui.h"
#include "world/World.h"

namespace gui {
namespace {

// Context value. A payload is copied as raw bytes and could not keep the asset alive through a reload of the library.
struct DraggedAsset {
  asslib::AssetPtr asset;
};

const char* GetPayloadType(asslib::AssetType type) {
  return type == asslib::AssetType::kHdri ? "HdriDnD" : "MaterialDnD";
}

}  // namespace

void SetDraggedAsset(world::World& world, const asslib::AssetPtr& asset) {
  world.ctx().insert_or_assign(DraggedAsset{asset});
  ImGui::SetDragDropPayload(GetPayloadType(asset->GetType()), nullptr, 0);
}

bool IsAssetDragged(asslib::AssetType type) {
  const ImGuiPayload* payload = ImGui::GetDragDropPayload();
  return payload && payload->IsDataType(GetPayloadType(type));
}

asslib::AssetPtr AcceptAssetDrop(const world::World& world, asslib::AssetType type) {
  return ImGui::AcceptDragDropPayload(GetPayloadType(type)) ? world.ctx().get<DraggedAsset>().asset : nullptr;
}

void ApplyDroppedAsset(world::World& world, world::Entity entity, asslib::AssetType type) {
  if (!ImGui::BeginDragDropTarget()) return;
  if (const auto asset = AcceptAssetDrop(world, type)) asslib::SubmitAssetConfigureTask(world, entity, asset);
  ImGui::EndDragDropTarget();
}

}  // namespace gui
