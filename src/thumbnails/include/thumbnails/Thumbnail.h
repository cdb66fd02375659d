#pragma once

#include <memory>

#include "thumbnails/ImGuiTexture.h"

namespace thumbnails {

// Component: a small picture of an image, a material or a light for the panels.
struct Thumbnail {
  std::shared_ptr<const ImGuiTexture> texture;
};

}  // namespace thumbnails
