#pragma once

#include <span>
#include <vector>

#include "cgmath/Size.h"
#include "cgmath/Tuple.h"
#include "imaging/ImageOutput.h"
#include "tools/Tool.h"

// Pictures for agents, from pixels as the GPU gives them: RGBA, bottom row first.
namespace mcp {

using Rgba8 = cgmath::Tuple4<unsigned char>;

struct Picture {
  std::vector<Rgba8> pixels;
  cgmath::Size<int> size;
};

// Fits the larger side into `max_side` with a box filter. Never scales up; with a `max_side` of 0 not at all.
Picture DownscaleRgba8(std::span<const Rgba8> pixels, cgmath::Size<int> size, int max_side);

// Appends it as an image item. False when it can't be encoded.
bool AddPicture(ToolResult& result, const Picture& picture, imaging::EncodedImageFormat format);

}  // namespace mcp
