#pragma once

#include <memory>
#include <optional>

#include "cgmath/Size.h"
#include "world/rendering/PathTraceOutput.h"

namespace graphics {
class Texture;
}

// Context values through which a frame travels from the path tracer to the viewport. Each stage publishes its own and
// reads only those of earlier stages.
namespace world {

// The path-traced frame, denoised as soon as that pays.
struct DenoiseOutput {
  std::shared_ptr<const imaging::Image<unsigned short>> image;  // RGBA, half float, bottom row first
  PathTraceOutputStats stats;
  cgmath::Size<int> size;  // what was rendered; differs from the image's own size while a resize is in progress
  bool denoised = false;
};

// A picture on the GPU, bottom row first. Without a texture there is no result yet.
struct ResultTexture {
  std::shared_ptr<const graphics::Texture> texture;
  cgmath::Size<int> size;
};

struct PostProcessingResult {
  PathTraceOutputStats stats;
  ResultTexture output;
};

struct RawResult : PostProcessingResult {};         // linear, as rendered
struct BloomGlareResult : PostProcessingResult {};  // linear, with the effects of a lens
struct ToneMappedResult : PostProcessingResult {};  // 8 bits, ready for a display

struct AutoExposureResult {
  std::optional<float> exposure;  // stops; absent while the manual exposure counts
  bool metering = false;          // a measurement is under way, or the exposure is still following the last one
};

}  // namespace world
