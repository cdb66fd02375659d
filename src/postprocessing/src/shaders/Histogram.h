/*
 * Two compute shaders for a histogram of brightness: one zeroes the bins, the other adds the
 * pixels to them. The clearing has to come first, since counting only adds to what is there.
 */
#pragma once

namespace postprocessing {

// One group covers 128 bins, so the dispatch needs the number of bins divided by 128, rounded up:
// 300 bins take three groups. The comparison keeps the surplus invocations from writing.
inline constexpr char kHistogramClearCompute[] = R"glsl(#version 450
layout(local_size_x = 128) in;
uniform int clear_num_bins;
layout(std430, binding = 0) buffer clear_histogram_buf { uint count[]; };

void main() {
  if (gl_GlobalInvocationID.x < clear_num_bins) count[gl_GlobalInvocationID.x] = 0;
}
)glsl";

// Counts the pixels of each brightness on a logarithmic scale.
inline constexpr char kHistogramCompute[] = R"glsl(#version 450
layout(local_size_x = 16, local_size_y = 16) in;
uniform int width;
uniform int height;
uniform float log_lum_min;
uniform float log_lum_max;
uniform int num_bins;
uniform sampler2D input_texture;
layout(std430, binding = 0) buffer histogram_buf { uint count[]; };

void main() {
  ivec2 position = ivec2(gl_GlobalInvocationID.xy);
  if (position.x >= width || position.y >= height) return;

  float luminance = dot(texelFetch(input_texture, position, 0).rgb, vec3(0.2126, 0.7152, 0.0722));
  if (isnan(luminance)) return;

  float bin_width = (log_lum_max - log_lum_min) / num_bins;
  float bin = (log(max(luminance, 0) + 0.0001) - log_lum_min) / bin_width;
  atomicAdd(count[int(clamp(bin, 0, num_bins - 1))], 1);
}
)glsl";

}  // namespace postprocessing
