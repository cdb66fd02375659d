#pragma once

namespace postprocessing {

// A tent of 3 x 3 samples, one texel of the target apart.
inline constexpr char kDownsampleFragment[] = R"glsl(#version 450
uniform vec2 resolution;
uniform sampler2D input_texture;

in vec2 uv;
out vec4 FragColor;

void main() {
  vec2 d = 1 / resolution;
  FragColor = texture(input_texture, uv) * 0.25;
  FragColor += (texture(input_texture, uv + vec2(-d.x, 0)) + texture(input_texture, uv + vec2(d.x, 0)) +
                texture(input_texture, uv + vec2(0, -d.y)) + texture(input_texture, uv + vec2(0, d.y))) * 0.125;
  FragColor += (texture(input_texture, uv + vec2(-d.x, -d.y)) + texture(input_texture, uv + vec2(d.x, -d.y)) +
                texture(input_texture, uv + vec2(-d.x, d.y)) + texture(input_texture, uv + vec2(d.x, d.y))) * 0.0625;
}
)glsl";

}  // namespace postprocessing
