#pragma once

namespace gui {

struct InputButtonsParams {
  bool open = false;                  // the nested panel
  const char* clear_label = nullptr;  // in the context menu
  const char* load_tooltip = nullptr;
};

// What the user asked for.
struct InputButtonsResult {
  bool open = false;
  bool clear = false;
  bool load = false;
};

// The two small buttons before a texture: one opens its panel and has a context menu, one loads an image.
InputButtonsResult DrawInputButtons(const InputButtonsParams& params);

}  // namespace gui
