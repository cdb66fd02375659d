/*
 * Draws a set of assets as a scrolling grid of thumbnails. DrawAssetGrid copies the set into a
 * vector, lets a clipper pick the rows in sight and calls DrawCell for each asset in them; range
 * selection works on positions in that same vector. The selection lives in the world's context and
 * outlasts the grid, so each drawing also notes which selected materials it contains, for
 * GetSelectionInGrid. Downloads and changes of favorites leave as requests.
 */
#include "asset_manager/AssetGrid.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "asset_manager/AssetDrag.h"
#include "asset_manager/DeletionQuestion.h"
#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/AssetSelection.h"
#include "config/AppSettings.h"
#include "dialogs/FileDialogs.h"
#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "thumbnails/ImTextureCache.h"
#include "world/World.h"

namespace gui {
namespace {

using asslib::AssetPtr;

// Context value.
struct SelectionInGrid {
  asslib::AssetSet materials;
  // ImGui's frame count at the last drawing, by which GetSelectionInGrid tells whether the note is
  // still fresh.
  int frame = 0;
};

// At scale 1.
ImVec2 GetThumbnailSize(int setting, asslib::AssetType type) {
  // Both types have the same height at each setting, HDRIs are just wider. A setting other than
  // the two below gets the smallest size.
  const bool is_hdri = type == asslib::AssetType::kHdri;
  if (setting == 1002) return {is_hdri ? 450.0f : 328.0f, 328};
  if (setting == 1001) return {is_hdri ? 266.0f : 196.0f, 196};
  return {is_hdri ? 196.0f : 144.0f, 144};
}

// A width of 600 with a step of 148 gives 4.05, rounded up to 5, less 1: 4 cells. An exact fit of
// 592 gives 3, so a row leaves some width over. The minimum of 1 also keeps the caller from
// dividing by zero.
int CalcNumThumbsPerRow(float width, float step) { return std::max(static_cast<int>(std::ceil(width / step)) - 1, 1); }

std::string Describe(const asslib::Asset& asset) {
  std::string text = fmt::format("{}\nSource: {}\n", asset.GetName(), asset.GetSource());
  const std::set<std::string>& authors = asset.GetAuthors();
  if (authors.size() == 1) return text + "Creator: " + *authors.begin();
  if (!authors.empty()) text += "Creators:\n";
  for (const std::string& author : authors) text += fmt::format("- {}\n", author);
  return text;
}

asslib::MaterialSelectMode GetSelectMode() {
  const ImGuiIO& io = ImGui::GetIO();
  // Shift wins when Ctrl is held as well.
  if (io.KeyShift) return asslib::MaterialSelectMode::kRange;
  return io.KeyCtrl || io.KeySuper ? asslib::MaterialSelectMode::kToggle : asslib::MaterialSelectMode::kReplace;
}

void DrawSelectionMenu(world::World& world, std::size_t count) {
  if (!ImGui::BeginPopupContextItem()) return;
  const auto describe = [](std::size_t n) { return n == 1 ? "Material" : fmt::format("{} Materials", n); };
  if (ImGui::MenuItem(fmt::format("Export {}...", describe(count)).c_str())) OpenDialog(DialogType::kSaveMaterialPack);
  ImGui::Separator();
  // Export counts the whole selection, deletion just the part in this grid. With five selected and
  // two of them filtered out, the menu offers to export 5 and to delete 3.
  const asslib::AssetSet in_grid = GetSelectionInGrid(world);
  if (ImGui::MenuItem(fmt::format("Delete {}", describe(in_grid.size())).c_str())) AskToDeleteMaterials(world, in_grid);
  ImGui::EndPopup();
}

// In the top left corner of a cell.
void DrawFavoriteStar(world::World& world, const AssetPtr& asset, const ImVec2& corner, bool cell_hovered) {
  const float scale = Scaled(1);
  const float size = std::round(Scaled(18));
  const ImVec2 from(corner.x + std::round(Scaled(6)), corner.y + std::round(Scaled(6)));
  const ImVec2 to(from.x + size, from.y + size);
  // A rectangle instead of a button, which would compete with the cell's button. Asking for the
  // hovered cell as well keeps the star quiet under a popup.
  const bool hovered = cell_hovered && ImGui::IsMouseHoveringRect(from, to);
  const bool favorite = world.ctx().get<const asslib::AssetLibrary>().favorites.IsFavorite(asset);

  const char* path = favorite ? "resources/icons/favorite_filled.png" : "resources/icons/favorite.png";
  if (const auto icon = world.ctx().get<thumbnails::ImTextureCache>().GetIcon(path, static_cast<int>(size))) {
    ImDrawList& canvas = *ImGui::GetWindowDrawList();
    // A dark copy, shifted by one scaled pixel, keeps the star visible on bright thumbnails. It
    // has to be drawn first.
    canvas.AddImage(icon->GetImTextureId(), {from.x + scale, from.y + scale}, {to.x + scale, to.y + scale}, {0, 0},
                    {1, 1}, IM_COL32(0, 0, 0, 110));
    canvas.AddImage(icon->GetImTextureId(), from, to, {0, 0}, {1, 1},
                    favorite ? colors::kAccent : IM_COL32(235, 233, 230, hovered ? 255 : 180));
  }

  if (!hovered || !ImGui::IsMouseClicked(ImGuiMouseButton_Left)) return;
  if (favorite) {
    world.ctx().emplace<asslib::RemoveFavoriteRequest>(asset);
  } else {
    world.ctx().emplace<asslib::AddFavoriteRequest>(asset);
  }
}

// Inside the cell, so that the edge of the list cuts nothing off.
void DrawOutline(ImU32 color) {
  const float thickness = std::floor(Scaled(2));
  // AddRect moves its path inwards by half a pixel and centres the stroke on it. A thickness of 3
  // needs an inset of 1: the path is at 1.5 and the stroke covers 0 to 3.
  const float inset = (thickness - 1) / 2;
  const ImVec2 from = ImGui::GetItemRectMin();
  const ImVec2 to = ImGui::GetItemRectMax();
  ImGui::GetWindowDrawList()->AddRect({from.x + inset, from.y + inset}, {to.x - inset, to.y - inset}, color, 0,
                                      ImDrawFlags_None, thickness);
}

void DrawCell(world::World& world, const std::vector<AssetPtr>& shown, std::size_t index, const ImVec2& size) {
  const AssetPtr& asset = shown[index];
  const auto thumbnail = world.ctx().get<thumbnails::ImTextureCache>().GetImage(asset->GetId());
  // Each request gets an entity of its own, as several cells may ask in one frame.
  if (!thumbnail) world.CreateEntity("").Emplace<asslib::DownloadAssetThumbnailRequest>(asset);

  // Returns the selection that is already there, or an empty one the first time.
  auto& selection = world.ctx().emplace<asslib::MaterialSelection>();
  // Read before the button, which moves the cursor on.
  const ImVec2 corner = ImGui::GetCursorScreenPos();
  const bool clicked = thumbnail ? ImGui::InvisibleButton(asset->GetId().c_str(), size)
                                 : ImGui::Button(MakeLabel(asset->GetName(), asset->GetId()).c_str(), size);
  if (clicked && asslib::IsSelectableMaterial(*asset)) {
    asslib::UpdateMaterialSelection(selection, shown, index, GetSelectMode());
  }
  const bool hovered = ImGui::IsItemHovered();
  // Asked after the click was handled, so the outline follows in the same frame.
  const bool selected = selection.assets.contains(asset);
  if (thumbnail) {
    ImGui::GetWindowDrawList()->AddImage(thumbnail->GetImTextureId(), corner, ImGui::GetItemRectMax());
  }
  if (selected || hovered) DrawOutline(selected ? colors::kAccent : IM_COL32(255, 147, 6, 90));
  DrawFavoriteStar(world, asset, corner, hovered);

  if (ImGui::BeginDragDropSource()) {
    SetDraggedAsset(world, asset);
    if (thumbnail) {
      ImGui::Image(thumbnail->GetImTextureId(), size);
    } else {
      ImGui::TextUnformatted(asset->GetName().c_str());
    }
    ImGui::EndDragDropSource();
  } else if (hovered) {
    ImGui::SetItemTooltip("%s", Describe(*asset).c_str());
  }
  if (selected) DrawSelectionMenu(world, selection.assets.size());
}

}  // namespace

asslib::AssetSet GetSelectionInGrid(const world::World& world) {
  const auto* selection = world.ctx().find<SelectionInGrid>();
  // A grid drawn in frame 100 counts in frames 100 and 101. From 102 on the result is empty, so a
  // hidden grid offers nothing.
  return selection && selection->frame + 1 >= ImGui::GetFrameCount() ? selection->materials : asslib::AssetSet();
}

void DrawAssetGrid(world::World& world, asslib::AssetType type, const asslib::AssetSet& assets) {
  SelectionInGrid in_grid{.materials = {}, .frame = ImGui::GetFrameCount()};
  for (const AssetPtr& asset : world.ctx().emplace<asslib::MaterialSelection>().assets) {
    if (assets.contains(asset)) in_grid.materials.insert(asset);
  }
  // Stored before the list is drawn, because the context menu of a cell reads it in this same
  // frame.
  world.ctx().insert_or_assign(std::move(in_grid));
  if (!ImGui::BeginListBox("##AssetList", {-FLT_MIN, -FLT_MIN})) return;

  const float scale = Scaled(1);
  const float gap = std::floor(Scaled(4));
  const ImVec2 unscaled = GetThumbnailSize(world.ctx().get<config::AppSettings>().asset_thumbnail_size, type);
  const ImVec2 size(std::floor(unscaled.x * scale), std::floor(unscaled.y * scale));
  const std::vector<AssetPtr> shown(assets.begin(), assets.end());
  const int count = static_cast<int>(shown.size());
  const int per_row = CalcNumThumbsPerRow(ImGui::GetContentRegionAvail().x, size.x + gap);

  ImGuiListClipper clipper;
  // Rounds up: 10 assets at 4 in a row make (10 + 3) / 4 = 3 rows. The row height has to match the
  // step used for the positions below.
  clipper.Begin((count + per_row - 1) / per_row, size.y + gap);
  while (clipper.Step()) {
    // If rows 1 and 2 are in sight, i runs from 4 and stops at the count of 10 instead of 12, as
    // the last row isn't full.
    for (int i = clipper.DisplayStart * per_row; i < std::min(clipper.DisplayEnd * per_row, count); ++i) {
      ImGui::SetCursorPos({ImGui::GetCursorStartPos().x + static_cast<float>(i % per_row) * (size.x + gap),
                           ImGui::GetStyle().FramePadding.y + static_cast<float>(i / per_row) * (size.y + gap)});
      DrawCell(world, shown, static_cast<std::size_t>(i), size);
    }
  }
  ImGui::EndListBox();
}

}  // namespace gui
