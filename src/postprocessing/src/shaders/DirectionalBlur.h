#pragma once

namespace postprocessing {

// One ray of a star: light smeared in one direction, denser and stronger near its source.
inline constexpr char kDirectionalBlurFragment[] = R"glsl(#version 450
uniform vec2 direction;
uniform float blur_length;
uniform float blur_falloff;
uniform vec2 resolution;
uniform sampler2D glare_input_texture;

in vec2 uv;
out vec4 FragColor;

void main() {
  vec4 sum = vec4(0);
  float total_weight = 0;
  for (int i = 0; i < 64; ++i) {
    float f = i * 0.015873017;
    float distance = f * f;
    float weight = exp(-distance * blur_falloff) * (1 - f) * (1 - f) * (1 - f);
    sum += texture(glare_input_texture, uv + direction / resolution * blur_length * distance) * weight;
    total_weight += weight;
  }
  FragColor = sum / max(total_weight, 0.0001);
}
)glsl";

}  // namespace postprocessing
