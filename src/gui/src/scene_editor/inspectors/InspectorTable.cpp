/*
 * Wraps an ImGui table in an object that ends it on destruction, along with functions that each
 * move to the next cell and fill it. Rows have no call of their own: after the last column, the
 * next cell begins a new row. Callers therefore have to fill as many cells per row as there are
 * columns.
 */
#include "scene_editor/inspectors/InspectorTable.h"

#include "style/ImGui.h"
#include "widgets/Text.h"
#include "world/World.h"

namespace gui {
namespace {

constexpr ImGuiTableFlags kFlags = ImGuiTableFlags_Resizable | ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersOuterH |
                                   ImGuiTableFlags_BordersV | ImGuiTableFlags_NoSavedSettings;

}  // namespace

// colors_ is declared before open_, so the row colours are set before BeginTable and outlive the
// EndTable in the destructor.
InspectorTable::InspectorTable(const char* id, std::initializer_list<Column> columns)
    : colors_(UseRowColors()), open_(ImGui::BeginTable(id, static_cast<int>(columns.size()), kFlags)) {
  if (!open_) return;
  for (const Column& column : columns) {
    // Widths are weights: of 60, 100, 100 and 80, the first column gets 60 / 340, about 18 % of
    // the table.
    ImGui::TableSetupColumn(column.header, ImGuiTableColumnFlags_WidthStretch, column.width);
  }
  ImGui::TableHeadersRow();
}

InspectorTable::~InspectorTable() {
  // Unlike EndChild, EndTable may be called only if BeginTable returned true.
  if (open_) ImGui::EndTable();
}

void DrawTextCell(std::string_view text) {
  if (!ImGui::TableNextColumn()) return;
  const std::string shown = Shorten(text, ImGui::GetContentRegionAvail().x);
  ImGui::TextUnformatted(shown.c_str());
  if (shown != text) SetTooltipIfAny(std::string(text).c_str());
}

void DrawDisabledCell(const char* text) {
  const ScopedColors grey{{ImGuiCol_Text, ImGui::GetColorU32(ImGuiCol_TextDisabled)}};
  DrawTextCell(text);
}

void DrawEyeCell(bool visible) { DrawTextCell(visible ? "\uE0BB" : "\uE0BC"); }

bool DrawSelectableCell(std::string_view text, bool selected) {
  // The result is ignored, as the selectable spans the whole row and has to work even when this
  // column is out of sight.
  ImGui::TableNextColumn();
  return ImGui::Selectable(NameList::MakeRowLabel(text).c_str(), selected,
                           ImGuiSelectableFlags_SpanAllColumns | ImGuiSelectableFlags_AllowItemOverlap);
}

void DrawEntityCell(world::ConstEntity entity, int host_id, util::UUID& selected) {
  const util::UUID uuid = entity.Get<util::UUID>();
  const ScopedId id(uuid);
  if (DrawSelectableCell(std::to_string(host_id), uuid == selected)) selected = uuid;
}

bool DrawNodeCell(std::string_view text, bool is_leaf) {
  constexpr ImGuiTreeNodeFlags kLeaf =
      ImGuiTreeNodeFlags_Leaf | ImGuiTreeNodeFlags_Bullet | ImGuiTreeNodeFlags_NoTreePushOnOpen;
  ImGui::TableNextColumn();
  const std::string shown = Shorten(text, ImGui::GetContentRegionAvail().x - ImGui::GetTreeNodeToLabelSpacing());
  return ImGui::TreeNodeEx(MakeLabel(shown, "Node").c_str(), is_leaf ? kLeaf : ImGuiTreeNodeFlags_None);
}

}  // namespace gui
