#pragma once

namespace gui {

// The slider for the scale of the interface, in a modal dialog that grows with that scale.
//
// A plain slider would move away under the pointer with each change, get another value for it, and never come to rest.
// This one takes the value at which its grab will be under the pointer once everything has the new size.
class ScaleSlider {
 public:
  // `dialog_width` is that given to BeginModal. Returns whether the user changed the scale.
  bool Draw(float& user_scale, float content_scale, float dialog_width);

 private:
  // Where the grab's way began and ended when it was taken, in widths of the dialog from its middle.
  float start_ = 0;
  float end_ = 0;
};

}  // namespace gui
