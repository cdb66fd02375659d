/*
 * Draws the asset manager's window. Draw picks by load state between a progress bar, a hint, an
 * error with a retry button, and the tabs. DrawTabs settles the asset type, DrawAssetsOfType
 * offers categories, tags and favorites for it, and DrawFiltered sets the lists beside the grid of
 * what they let through. The lists change the AssetSelection of that type in place, within the
 * world's context, so the grid follows in the same frame.
 */
#include "asset_manager/ImAssetManager.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "asset_manager/AssetGrid.h"
#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/AssetSelection.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "style/Scopes.h"
#include "widgets/Text.h"
#include "world/World.h"

namespace gui {
namespace {

using asslib::AssetIndex;
using asslib::AssetSelection;
using asslib::AssetType;
using LoadState = asslib::AssetLibraryLoadState;

// Categories and tags filter alike.
struct Filter {
  const char* tab;
  // Pointers to members let the same functions serve both filters: selection.*filter.all is
  // all_tags for one and all_categories for the other.
  bool AssetSelection::*all;
  std::optional<std::string> AssetSelection::*chosen;
  // The type comes from the methods for tags. Those for categories need the same signature to fit
  // into the table.
  decltype(&AssetIndex::GetTags) get_names;
  decltype(&AssetIndex::GetAssetsForTag) get_assets;
};

constexpr Filter kFilters[] = {
    {"Categories", &AssetSelection::all_categories, &AssetSelection::category, &AssetIndex::GetCategories,
     &AssetIndex::GetAssetsForCategory},
    {"Tags", &AssetSelection::all_tags, &AssetSelection::tag, &AssetIndex::GetTags, &AssetIndex::GetAssetsForTag},
};

// Until the user changes it.
float GetListWidth() { return std::floor(std::clamp(ImGui::GetWindowWidth() / 3, Scaled(130), Scaled(250))); }

// A row that stands for nothing chosen, then one for each name.
void DrawChoices(const char* none, const AssetIndex::Names& names, std::optional<std::string>& chosen) {
  // An empty optional stands for this row, so choosing it resets the value.
  if (ImGui::Selectable(none, !chosen)) chosen.reset();
  ImGuiListClipper clipper;
  clipper.Begin(static_cast<int>(names.size()));
  while (clipper.Step()) {
    // The clipper may start far down the list, so the iterator has to be moved to the first row in
    // sight.
    auto name = std::next(names.begin(), clipper.DisplayStart);
    for (int i = clipper.DisplayStart; i < clipper.DisplayEnd; ++i, ++name) {
      // The index serves as ID for the row.
      if (ImGui::Selectable(MakeLabel(*name, std::to_string(i)).c_str(), chosen == *name)) chosen = *name;
    }
  }
}

void DrawSources(const AssetIndex& index, AssetType type, AssetSelection& selection) {
  constexpr char kAll[] = "All Sources";
  // With fewer than two sources there is nothing to choose between.
  if (index.GetSources(type).size() < 2) return;

  ImGui::SetNextItemWidth(-FLT_MIN);
  if (!ImGui::BeginCombo("##Source", MakeLabel(selection.source.value_or(kAll), "").c_str())) return;
  DrawChoices(kAll, index.GetSources(type), selection.source);
  ImGui::EndCombo();
  // The chosen category or tag may not exist in the source just picked. So the selection is
  // checked again before the filter list and the grid use it.
  asslib::ValidateAssetSelection(index, type, selection);
}

void DrawFilterList(const AssetIndex& index, AssetType type, const Filter& filter, AssetSelection& selection) {
  ImGui::PushStyleColor(ImGuiCol_Header, IM_COL32(74, 77, 80, 255));
  ImGui::PushStyleColor(ImGuiCol_HeaderHovered, IM_COL32(55, 58, 61, 255));
  if (ImGui::BeginListBox("##Filter", {-FLT_MIN, -FLT_MIN})) {
    DrawChoices("All", (index.*filter.get_names)(type, selection.source), selection.*filter.chosen);
    // Keeps the flag in step with the optional, which DrawFiltered dereferences whenever the flag
    // is false.
    selection.*filter.all = !(selection.*filter.chosen);
    ImGui::EndListBox();
  }
  ImGui::PopStyleColor(2);
}

void DrawFiltered(world::World& world, const AssetIndex& index, AssetType type, const Filter& filter) {
  AssetSelection& selection = world.ctx().emplace<asslib::AssetSelections>()[type];
  // The selection stays from earlier frames, while the index may have changed since.
  asslib::ValidateAssetSelection(index, type, selection);

  if (ImGui::BeginChild("AssetLists", {GetListWidth(), 0}, ImGuiChildFlags_ResizeX)) {
    DrawSources(index, type, selection);
    DrawFilterList(index, type, filter, selection);
  }
  // Unlike EndCombo and EndListBox, EndChild is due whatever its Begin returned.
  ImGui::EndChild();
  ImGui::SameLine();
  DrawAssetGrid(world, type,
                selection.*filter.all
                    ? index.GetAssets(type, selection.source)
                    : (index.*filter.get_assets)(type, *(selection.*filter.chosen), selection.source));
}

void CenterNextItem(const ImVec2& size) {
  ImGui::SetCursorPos({(ImGui::GetWindowWidth() - size.x) / 2, (ImGui::GetWindowHeight() - size.y) / 2});
}

void DrawCenteredText(const char* text) {
  CenterNextItem(ImGui::CalcTextSize(text));
  ImGui::TextUnformatted(text);
}

void DrawEmpty(const char* text, const char* hint) {
  DrawCenteredText(text);
  const float room = ImGui::GetContentRegionAvail().x;
  // A hint that fits is centred. A longer one counts as wide as the room and starts at the left:
  // in a window of 300 with a room of 284, that is at (300 - 284) / 2 = 8. From there it wraps.
  ImGui::SetCursorPosX((ImGui::GetWindowWidth() - std::min(ImGui::CalcTextSize(hint).x, room)) / 2);
  DrawWrappedText(hint, ImGui::GetColorU32(ImGuiCol_TextDisabled));
}

constexpr char kMaterialHint[] = "Save a material of the scene, or import a material pack.";

void DrawAssetsOfType(world::World& world, AssetType type) {
  const auto& library = world.ctx().get<const asslib::AssetLibrary>();
  if (library.index.GetAssetCount(type) == 0) {
    return type == AssetType::kHdri
               ? DrawEmpty("No HDRIs available.",
                           "They come from the web service. A file of your own lights the scene from the editor: "
                           "Environment > HDRI.")
               : DrawEmpty("No materials available.", kMaterialHint);
  }

  if (!ImGui::BeginTabBar("AssetTabs")) return;
  for (const Filter& filter : kFilters) {
    // True for the open tab alone, so just one filter and one grid are drawn in a frame.
    if (!ImGui::BeginTabItem(filter.tab)) continue;
    DrawFiltered(world, library.index, type, filter);
    ImGui::EndTabItem();
  }
  if (ImGui::BeginTabItem("\uE0F2 Favorites")) {
    const asslib::AssetSet& favorites = library.favorites.GetFavorites(type);
    if (favorites.empty()) {
      ImGui::TextDisabled("Assets with a star appear here.");
    } else {
      DrawAssetGrid(world, type, favorites);
    }
    ImGui::EndTabItem();
  }
  ImGui::EndTabBar();
}

void DrawLoading() {
  const ImVec2 size(Scaled(250), ImGui::GetFrameHeight());
  CenterNextItem(size);
  ImGui::IndeterminateProgressBar(size, "Loading Assets...");
}

constexpr char kFailure[] = "Failed to load assets";

void DrawRetry(world::World& world) {
  if (ImGui::Button("Retry", {Scaled(120), 0})) world.ctx().emplace<asslib::ReloadAssetLibraryRequest>();
}

void DrawFailure(world::World& world, const std::optional<std::string>& error) {
  DrawCenteredText(kFailure);
  if (error) ImGui::SetItemTooltip("%s", error->c_str());
  // The 120 is the width of the button in DrawRetry. Change both together.
  ImGui::SetCursorPosX((ImGui::GetWindowWidth() - Scaled(120)) / 2);
  DrawRetry(world);
}

// The same above what there is.
void DrawFailureLine(world::World& world, const std::optional<std::string>& error) {
  // Lowers the text to the height of the label in the button beside it.
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(kFailure);
  if (error) ImGui::SetItemTooltip("%s", error->c_str());
  ImGui::SameLine();
  DrawRetry(world);
}

void DrawTransfers(const world::World& world) {
  const auto* transfers = world.ctx().find<const asslib::PackTransfers>();
  if (!transfers) return;
  for (const auto& transfer : *transfers) ImGui::ProgressBar(transfer->done, {-FLT_MIN, 0}, transfer->name.c_str());
}

}  // namespace

void ImAssetManager::Draw(world::World& world, int window_flags) {
  if (ImGui::Begin("Asset Manager", nullptr, window_flags)) {
    // Before the switch, so that running transfers show in each load state.
    DrawTransfers(world);
    const auto* library = world.ctx().find<const asslib::AssetLibraryRuntimeState>();
    // Without a state the library counts as empty. The failed case can therefore use the pointer
    // without a check.
    switch (library ? library->state : LoadState::kEmpty) {
      case LoadState::kNotLoaded:
      case LoadState::kLoading:
        DrawLoading();
        break;
      case LoadState::kEmpty:
        DrawEmpty("No assets available.", kMaterialHint);
        break;
      case LoadState::kFailed:
        // After a failed load the index may still hold assets. Then the error shrinks to a line
        // and the tabs stay usable.
        if (world.ctx().get<const asslib::AssetLibrary>().index.GetAssetCount() == 0) {
          DrawFailure(world, library->error);
          break;
        }
        DrawFailureLine(world, library->error);
        DrawTabs(world);
        break;
      case LoadState::kReady:
        DrawTabs(world);
        break;
    }
  }
  ImGui::End();
}

void ImAssetManager::DrawTabs(world::World& world) {
  // Whoever has only saved materials would look at an empty page.
  const AssetIndex& index = world.ctx().get<const asslib::AssetLibrary>().index;
  // The exchange comes first in the condition, so has_opened_ is set by the first call, whatever
  // the rest says. A tab that was asked for takes precedence over this choice.
  if (!std::exchange(has_opened_, true) && !requested_tab_ && index.GetAssetCount(AssetType::kHdri) == 0) {
    requested_tab_ = AssetType::kMaterial;
  }

  // Noted before the tab bar moves the cursor down, to return to this height below.
  const float top = ImGui::GetCursorPosY();
  if (!ImGui::BeginTabBar("AssetManagerTabs")) return;
  AssetType shown = AssetType::kHdri;
  for (const auto& [label, type] : {std::pair("HDRI", AssetType::kHdri), {"Material", AssetType::kMaterial}}) {
    if (!ImGui::BeginTabItem(label, nullptr,
                             requested_tab_ == type ? ImGuiTabItemFlags_SetSelected : ImGuiTabItemFlags_None))
      continue;
    // Just noted here and drawn after the bar has ended, since the content may have to move up
    // beside the tabs.
    shown = type;
    ImGui::EndTabItem();
  }
  ImGui::EndTabBar();
  // The early return above skips this, so a request waits until the tab bar is really drawn.
  requested_tab_.reset();

  // Where it fits, the second row of tabs stands beside the first: that leaves room for a whole row of thumbnails.
  const float grid_start = ImGui::GetStyle().WindowPadding.x + GetListWidth() + ImGui::GetStyle().ItemSpacing.x;
  // At scale 1, with 8 each for padding and spacing, a window of 700 has a list of 233 and a start
  // at 249. That leaves 451, enough to move up. A window of 400 starts at 149 and leaves 251, so
  // its second row stays below.
  if (ImGui::GetWindowWidth() - grid_start >= Scaled(260)) ImGui::SetCursorPos({grid_start, top});
  // Both types use the same labels for tabs and lists. The scope gives each type its own ImGui
  // state, such as the open tab.
  const ScopedId id(static_cast<int>(shown));
  DrawAssetsOfType(world, shown);
}

}  // namespace gui
