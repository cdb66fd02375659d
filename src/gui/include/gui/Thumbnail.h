#pragma once

#include <memory>

#include "gui/ImGuiTexture.h"

namespace gui {

// Component: a small picture of an image, a material or a light for the panels.
struct Thumbnail {
  std::shared_ptr<const ImGuiTexture> texture;
};

}  // namespace gui
