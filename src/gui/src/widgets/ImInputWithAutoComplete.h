#pragma once

#include <cstddef>
#include <set>
#include <string>
#include <vector>

namespace gui {

// A line of text, as wide as the next item, with a list under it of the known values that begin with what is typed.
// The arrow keys move through the list, Enter or a click takes one.
class ImInputWithAutoComplete {
 public:
  // The label is the id, and must be a literal.
  explicit ImInputWithAutoComplete(const char* label, const std::set<std::string>& suggestions = {})
      : label_(label), suggestions_(suggestions) {}

  // Returns whether the user pressed Enter.
  bool Draw();

  std::string text;

 private:
  std::vector<std::string> FindMatches() const;
  void DrawPopup(bool input_active, const std::vector<std::string>& matches, bool highlight_moved);

  const char* label_;
  std::set<std::string> suggestions_;
  std::size_t highlighted_ = 0;
};

}  // namespace gui
