// What Dear ImGui pushes and pops, for the length of a block.
#pragma once

#include <imgui.h>

#include <initializer_list>
#include <utility>

#include "style/Colors.h"
#include "util/UUID.h"

namespace gui {

// Push and pop must pair up, so none of these classes can be copied: a copy would pop a second
// time. Give the object a name, as a temporary pops at the end of its statement.
class ScopedId {
 public:
  explicit ScopedId(const char* id) { ImGui::PushID(id); }
  explicit ScopedId(int id) { ImGui::PushID(id); }
  // The number only poses as a pointer: the library hashes it and doesn't follow it.
  explicit ScopedId(util::UUID id) { ImGui::PushID(reinterpret_cast<const void*>(id.Value())); }
  ScopedId(const ScopedId&) = delete;
  ~ScopedId() { ImGui::PopID(); }
};

class ScopedColors {
 public:
  ScopedColors(std::initializer_list<std::pair<ImGuiCol, ImU32>> colors) : count_(static_cast<int>(colors.size())) {
    for (const auto& [index, color] : colors) ImGui::PushStyleColor(index, color);
  }
  ScopedColors(const ScopedColors&) = delete;
  ~ScopedColors() { ImGui::PopStyleColor(count_); }

 private:
  int count_;
};

// Of lists and tables: the selected row stands out.
inline ScopedColors UseRowColors() {
  // Built directly in the caller's variable, which is why the deleted copy constructor is no
  // obstacle.
  return {{ImGuiCol_Header, colors::kSelectedRow}, {ImGuiCol_HeaderHovered, colors::kPressed}};
}

class ScopedStyle {
 public:
  ScopedStyle(ImGuiStyleVar index, float value) { ImGui::PushStyleVar(index, value); }
  ScopedStyle(ImGuiStyleVar index, const ImVec2& value) { ImGui::PushStyleVar(index, value); }
  ScopedStyle(const ScopedStyle&) = delete;
  ~ScopedStyle() { ImGui::PopStyleVar(); }
};

// BeginDisabled pushes even for false, so the destructor ends it in either case.
class ScopedDisabled {
 public:
  explicit ScopedDisabled(bool disabled = true) { ImGui::BeginDisabled(disabled); }
  ScopedDisabled(const ScopedDisabled&) = delete;
  ~ScopedDisabled() { ImGui::EndDisabled(); }
};

}  // namespace gui
