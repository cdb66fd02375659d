#pragma once

namespace postprocessing {

// The light that is brighter than white after the exposure, for a smaller picture. What exceeds white is compressed
// towards 2.
inline constexpr char kThresholdFragment[] = R"glsl(
uniform float exposure;
uniform sampler2D input_texture;

vec3 Excess(ivec2 position) {
  // One pixel that is infinite or no number would spread over the whole picture.
  vec3 light = texelFetch(input_texture, min(position, textureSize(input_texture, 0) - 1), 0).rgb;
  light = mix(min(light, 65504), vec3(0), isnan(light)) * exposure;

  float luminance = dot(light, vec3(0.2126, 0.7152, 0.0722));
  float excess = luminance - 1;
  return excess > 0 ? light * (excess * 2 / (excess + 2)) / luminance : vec3(0);
}

void main() {
  vec2 position = max(uv * textureSize(input_texture, 0) - 0.5, 0);
  ivec2 first = ivec2(position);
  vec2 part = position - first;
  vec3 light = mix(mix(Excess(first), Excess(first + ivec2(1, 0)), part.x),
                   mix(Excess(first + ivec2(0, 1)), Excess(first + ivec2(1, 1)), part.x), part.y);
  FragColor = vec4(light, 0);
}
)glsl";

}  // namespace postprocessing
