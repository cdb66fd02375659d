#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "style/Scopes.h"

namespace gui {

// The list box at the top of a page, of the full width. Its rows are selectables of one line.
class NameList {
 public:
  explicit NameList(const char* id, float visible_rows = 5);
  NameList(const NameList&) = delete;
  ~NameList();

  // False when it is out of sight.
  explicit operator bool() const { return open_; }

  // Calls `draw_row` for those in sight, each under its own id.
  void DrawRows(std::size_t count, const std::function<void(std::size_t row)>& draw_row) const;
  void ScrollTo(std::size_t row) const;

  // For the selectable of a row: the name, as far as it fits.
  static std::string MakeRowLabel(std::string_view name);

 private:
  ScopedColors colors_;
  bool open_;
};

}  // namespace gui
