#pragma once

namespace postprocessing {

// The rays of a star are drawn in tiles of so many pixels a side.
inline constexpr int kTileSize = 32;

// The brightest light of each tile.
inline constexpr char kTilesFragment[] = R"glsl(
uniform int tile_size;
uniform sampler2D input_texture;

void main() {
  ivec2 first = ivec2(gl_FragCoord.xy) * tile_size;
  ivec2 end = min(first + tile_size, textureSize(input_texture, 0));
  FragColor = vec4(0);
  for (int y = first.y; y < end.y; ++y) {
    for (int x = first.x; x < end.x; ++x) FragColor = max(FragColor, texelFetch(input_texture, ivec2(x, y), 0));
  }
}
)glsl";

// Each instance is a tile. Most have no light in reach of a ray: those shrink to nothing, which saves most of the time.
inline constexpr char kDirectionalBlurVertex[] = R"glsl(#version 450
uniform vec2 ray;
uniform int tile_size;
uniform sampler2D input_texture;
uniform sampler2D tiles_texture;

layout(location = 1) in vec2 texture_position;
out vec2 uv;

// Whether there is light in a rectangle, given in tiles. Beyond the edge the outermost tiles go on.
bool HasLight(vec2 low, vec2 high) {
  ivec2 last = textureSize(tiles_texture, 0) - 1;
  ivec2 from = clamp(ivec2(floor(low)), ivec2(0), last);
  ivec2 to = clamp(ivec2(floor(high)), ivec2(0), last);
  for (int y = from.y; y <= to.y; ++y) {
    for (int x = from.x; x <= to.x; ++x) {
      if (texelFetch(tiles_texture, ivec2(x, y), 0).rgb != vec3(0)) return true;
    }
  }
  return false;
}

void main() {
  int tiles_in_row = textureSize(tiles_texture, 0).x;
  vec2 tile = vec2(gl_InstanceID % tiles_in_row, gl_InstanceID / tiles_in_row);
  vec2 picture_size = vec2(textureSize(input_texture, 0)) / tile_size;

  // The tile moves along the ray in steps of less than its size. The margin covers the way between two steps and the
  // neighbours that a sample blends in.
  vec2 path = ray * picture_size;
  int steps = int(length(path)) + 1;
  bool is_reached = false;
  for (int i = 0; i <= steps && !is_reached; ++i) {
    vec2 moved = tile + path * i / steps;
    is_reached = HasLight(moved - 0.6, moved + 1.6);
  }

  uv = min((tile + texture_position) / picture_size, 1);
  gl_Position = vec4(is_reached ? uv * 2 - 1 : vec2(2), 0, 1);
}
)glsl";

// One ray of a star: light smeared in one direction, denser and stronger near its source.
inline constexpr char kDirectionalBlurFragment[] = R"glsl(
uniform vec2 ray;
uniform float blur_falloff;
uniform sampler2D input_texture;

void main() {
  vec4 sum = vec4(0);
  float total_weight = 0;
  for (int i = 0; i < 64; ++i) {
    float f = i * 0.015873017;
    float distance = f * f;
    float weight = exp(-distance * blur_falloff) * (1 - f) * (1 - f) * (1 - f);
    sum += texture(input_texture, uv + ray * distance) * weight;
    total_weight += weight;
  }
  FragColor = sum / total_weight;
}
)glsl";

}  // namespace postprocessing
