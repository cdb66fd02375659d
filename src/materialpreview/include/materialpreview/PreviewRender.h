#pragma once

#include <chrono>
#include <memory>
#include <stop_token>

#include "cgmath/Size.h"
#include "config/AppSettings.h"
#include "imaging/Image.h"
#include "imaging/ImageCache.h"
#include "world/Forward.h"

namespace materialpreview {

// sRGB with straight alpha, the top row first. Null when there is none.
using PreviewImage = std::shared_ptr<const imaging::Image<unsigned char>>;

// How a preview is rendered. Nothing in it belongs to the user's world, so a job can take it along.
struct PreviewRenderOptions {
  cgmath::Size<int> size;
  int samples = 0;  // per pixel
  std::shared_ptr<imaging::AggregateImageCache> image_cache;
  config::AppSettings app_settings = {};                          // tell the devices and the number of threads
  std::chrono::milliseconds timeout = std::chrono::seconds(120);  // then the picture is taken as it is
  bool is_needed_when_stopped = false;                            // the same for a stop, which else discards it
};

// With the image cache and the settings of the user's world.
PreviewRenderOptions MakePreviewRenderOptions(const world::World& world, cgmath::Size<int> size, int samples);

}  // namespace materialpreview
