/*
 * Shows the lights as sorted rows of linked groups and turns ImGui's multi-select requests into
 * changes of world::SelectedLights. In each frame DrawLightList drops ids whose light is gone,
 * builds the rows, draws them, applies the requests and then picks the light to show. Row numbers
 * hold only for the entries of that frame, while the selection is kept as light ids and takes in
 * all members of a chosen row.
 */
#include "scene_editor/lights/LightList.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "scene_editor/NameList.h"
#include "scene_editor/lights/LightTypes.h"
#include "style/ImGui.h"
#include "world/Find.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

using Ids = std::vector<util::UUID>;
using IdSet = std::unordered_set<util::UUID>;

struct LightListEntry {
  world::Entity entity;  // the first of its members
  std::string label;
  Ids members;
};
using Entries = std::vector<LightListEntry>;

Entries ListLights(world::World& world) {
  Entries entries;
  for (Ids& members : world::GetLinkedLightGroups(world)) {
    const auto entity = world::FindWith<world::Light>(world, members.front());
    if (!entity) continue;
    const std::string& name = entity->Get<world::EntityName>().name;
    // Three linked lights whose first member is named Lamp give "Lamp (3x)".
    std::string label = members.size() > 1 ? fmt::format("{} ({}x)", name, members.size()) : name;
    entries.push_back({*entity, std::move(label), std::move(members)});
  }
  // Lights with equal labels keep the order in which their groups came.
  std::ranges::stable_sort(entries, {}, &LightListEntry::label);
  return entries;
}

// -1 when it is in none.
ImS64 FindRow(const Entries& entries, std::optional<util::UUID> id) {
  const auto row = std::ranges::find_if(
      entries, [&](const LightListEntry& entry) { return id && std::ranges::count(entry.members, *id) > 0; });
  return row == entries.end() ? -1 : row - entries.begin();
}

// Rows outside the list are ignored. The set answers lookups and keeps out duplicates, while the
// vector keeps the order in which ids were added. From a, b, c, deselecting the row of b leaves a,
// c; selecting it again gives a, c, b.
void SelectRows(const Entries& entries, ImS64 first, ImS64 last, bool select, Ids& selection) {
  IdSet selected(selection.begin(), selection.end());
  for (ImS64 row = std::max<ImS64>(first, 0); row <= last && row < std::ssize(entries); ++row) {
    for (const util::UUID id : entries[static_cast<std::size_t>(row)].members) {
      if (!select) selected.erase(id);
      if (select && selected.insert(id).second) selection.push_back(id);
    }
  }
  std::erase_if(selection, [&](util::UUID id) { return !selected.contains(id); });
}

void ApplySelectionRequests(const ImGuiMultiSelectIO& io, const Entries& entries, world::SelectedLights& selection) {
  if (io.Requests.empty()) return;
  // The order of the requests matters: a clear followed by a range leaves just that range
  // selected.
  for (const ImGuiSelectionRequest& request : io.Requests) {
    if (request.Type == ImGuiSelectionRequestType_SetAll) {
      selection.ids.clear();
      if (request.Selected) SelectRows(entries, 0, std::ssize(entries) - 1, true, selection.ids);
      continue;
    }
    // Puts the ends in order, so that a range given as 7 to 3 covers rows 3 to 7.
    const auto [first, last] = std::minmax(request.RangeFirstItem, request.RangeLastItem);
    SelectRows(entries, first, last, request.Selected, selection.ids);
    if (request.Selected && request.RangeLastItem >= 0 && request.RangeLastItem < std::ssize(entries)) {
      selection.primary = entries[static_cast<std::size_t>(request.RangeLastItem)].members.front();
    }
  }

  // Keeps the primary light among the selected ones: it is cleared when nothing is left, and
  // replaced by the last id in the selection when its own was deselected.
  if (selection.ids.empty()) {
    selection.primary.reset();
  } else if (selection.primary && std::ranges::count(selection.ids, *selection.primary) == 0) {
    selection.primary = selection.ids.back();
  }
}

void DrawRows(world::World& world, const Entries& entries, world::SelectedLights& selection) {
  const NameList list("##Lights");
  if (!list) return;
  const ImS64 active_row = FindRow(entries, selection.primary);
  if (world::TakeRequest<world::ScrollToLightSelectionRequest>(world) && active_row >= 0) {
    list.ScrollTo(static_cast<std::size_t>(active_row));
  }

  ImGui::BeginMultiSelect(ImGuiMultiSelectFlags_ClearOnEscape, active_row);
  const IdSet selected(selection.ids.begin(), selection.ids.end());
  list.DrawRows(entries.size(), [&](std::size_t row) {
    const LightListEntry& entry = entries[row];
    const char* glyph = GetLook(entry.entity.Get<world::Light>().type).glyph;
    ImGui::SelectableInMultiSelect(
        NameList::MakeRowLabel(fmt::format("{} {}", glyph, entry.label)).c_str(),
        std::ranges::any_of(entry.members, [&](util::UUID id) { return selected.contains(id); }),
        static_cast<ImS64>(row));
  });
  ApplySelectionRequests(ImGui::EndMultiSelect(), entries, selection);
}

}  // namespace

std::optional<world::Entity> DrawLightList(world::World& world) {
  auto& selection = world.ctx().get<world::SelectedLights>();
  std::erase_if(selection.ids, [&](util::UUID id) { return !world::FindWith<world::Light>(world, id); });
  const Entries entries = ListLights(world);
  DrawRows(world, entries, selection);

  if (const auto primary = selection.primary ? world::FindWith<world::Light>(world, *selection.primary) : std::nullopt)
    return primary;
  // The substitute is stored as the primary light, so the next frame shows the same one.
  if (!selection.ids.empty())
    return world::FindWith<world::Light>(world, selection.primary.emplace(selection.ids.front()));
  // The first row is shown without being selected; the selection stays empty.
  return entries.empty() ? std::nullopt : std::optional(entries.front().entity);
}

}  // namespace gui
