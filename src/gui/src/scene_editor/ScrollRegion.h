#pragma once

namespace gui {

// The part of a page that scrolls: what is left of the window, and the margin to its right for the scroll bar. Rows
// keep their width whether there is a bar or not, and their place while the user drags.
class ScrollRegion {
 public:
  explicit ScrollRegion(const char* id);
  ScrollRegion(const ScrollRegion&) = delete;
  ~ScrollRegion();

  // False when it is out of sight, and nothing needs to be drawn.
  explicit operator bool() const { return visible_; }

 private:
  bool visible_;
};

}  // namespace gui
