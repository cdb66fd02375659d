#pragma once

#include <fmt/format.h>

#include <initializer_list>
#include <string>
#include <string_view>

#include "scene_editor/NameList.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace gui {

// A table with a row of headers, as wide as the panel. A text that is cut short shows in full as its tooltip.
class InspectorTable {
 public:
  struct Column {
    const char* header;
    float width;  // in proportion to the others
  };

  InspectorTable(const char* id, std::initializer_list<Column> columns);
  InspectorTable(const InspectorTable&) = delete;
  ~InspectorTable();

  // False when it is out of sight.
  explicit operator bool() const { return open_; }

 private:
  ScopedColors colors_;
  bool open_;
};

// Each of these fills the next cell.
void DrawTextCell(std::string_view text);
void DrawDisabledCell(const char* text);
void DrawEyeCell(bool visible);
// A click anywhere in the row selects it. Returns whether there was one.
bool DrawSelectableCell(std::string_view text, bool selected);
// The same for the row of an entity, which begins with the host's id of it.
void DrawEntityCell(world::ConstEntity entity, int host_id, util::UUID& selected);
// Returns whether the node is open; if so, and it is no leaf, end it with ImGui::TreePop.
bool DrawNodeCell(std::string_view text, bool is_leaf = false);

template <class... Values>
void DrawCells(const Values&... values) {
  (DrawTextCell(fmt::format("{}", values)), ...);
}

}  // namespace gui
