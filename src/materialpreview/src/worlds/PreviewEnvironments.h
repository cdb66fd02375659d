#pragma once

#include <memory>

#include "imaging/Image.h"

// Equirectangular RGBA images that light the preview worlds. The top row looks up, the middle column along +X.
namespace materialpreview {

// A grey studio with four softboxes and a glow behind the sphere.
std::shared_ptr<const imaging::Image<float>> MakeStudioImage();

// A blue sky with clouds, and a sun 22 degrees above the horizon towards +Y.
std::shared_ptr<const imaging::Image<float>> MakeWaterSkyImage();

}  // namespace materialpreview
