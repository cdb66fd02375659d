#pragma once

namespace postprocessing {

// A soft blur of light under a tent: nine samples in a square, `spacing` apart, the middle ones weighing more.
inline constexpr char kTentFragment[] = R"glsl(
uniform vec2 spacing;
uniform float strength;
uniform sampler2D input_texture;

vec3 Light(float x, float y) { return texture(input_texture, uv + spacing * vec2(x, y)).rgb; }

void main() {
  vec3 sides = Light(-1, 0) + Light(1, 0) + Light(0, -1) + Light(0, 1);
  vec3 corners = Light(-1, -1) + Light(1, -1) + Light(-1, 1) + Light(1, 1);
  FragColor = vec4((Light(0, 0) * 0.25 + sides * 0.125 + corners * 0.0625) * strength, 0);
}
)glsl";

// The same from four samples, for a spacing of at most half a texel of the input. All nine then lie among 3 x 3 texels.
// In each direction, one sample between the first two texels and one on the third give each its weight.
inline constexpr char kNarrowTentFragment[] = R"glsl(
uniform vec2 spacing;
uniform float strength;
uniform sampler2D input_texture;

vec3 Light(float x, float y) { return texture(input_texture, vec2(x, y)).rgb; }

void main() {
  vec2 size = textureSize(input_texture, 0);
  vec2 radius = spacing * size;
  vec2 position = uv * size - 0.5;
  vec2 first = floor(position - radius);
  vec2 offset = position - first;

  vec2 weight1 = 0.25 * (1 - offset + radius) + 0.5 * max(1 - offset, 0) + 0.25 * max(1 - offset - radius, 0);
  vec2 weight3 = 0.25 * max(offset + radius - 1, 0) + 0.5 * max(offset - 1, 0);
  vec2 weight2 = 1 - weight1 - weight3;

  vec2 low = (first + 0.5 + weight2 / (weight1 + weight2)) / size;
  vec2 high = (first + 2.5) / size;
  vec3 light = mix(mix(Light(low.x, low.y), Light(high.x, low.y), weight3.x),
                   mix(Light(low.x, high.y), Light(high.x, high.y), weight3.x), weight3.y);
  FragColor = vec4(light * strength, 0);
}
)glsl";

}  // namespace postprocessing
