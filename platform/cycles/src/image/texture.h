#pragma once

#include <cstddef>
#include <memory>

#include "scene/image.h"
#include "util/types.h"

namespace ccl {

// Pixels as the loader delivered them: nothing is widened or converted before it is looked at.
struct Texture {
  int width = 0;
  int height = 0;
  int channels = 4;  // 1: grey, 2: grey and alpha, 3: RGB, 4: RGB and alpha
  bool is_float = false;
  bool is_srgb = false;
  ExtensionType extension = EXTENSION_REPEAT;
  std::unique_ptr<std::byte[]> pixels;

  // Linear colour and alpha between the four nearest pixels. The whole image is 0 to 1, the first row at v = 0.
  float4 Sample(float u, float v) const;
  // The same for a picture of all directions, whatever the image's extension.
  float4 SampleDirection(float3 direction) const;
  // Linear colour and alpha.
  float4 Pixel(int x, int y) const;
};

// Where an equirectangular image shows a direction, which is of length 1, and back.
float2 DirectionToImagePlace(float3 direction);
float3 ImagePlaceToDirection(float2 place);

// What a missing image shows.
inline constexpr float4 kMissingImage{1, 0, 1, 1};

// Null if the image is empty or its loader failed.
std::shared_ptr<const Texture> GetTexture(const ImageHandle& handle);

}  // namespace ccl
