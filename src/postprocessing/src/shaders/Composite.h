#pragma once

namespace postprocessing {

inline constexpr char kCompositeFragment[] = R"glsl(#version 450
uniform float bloom_power;
uniform float glare_power;
uniform sampler2D composite_original_texture;
uniform sampler2D composite_bloom_texture;
uniform sampler2D composite_glare_texture;

in vec2 uv;
out vec4 FragColor;

void main() {
  FragColor = texture(composite_original_texture, uv);
  FragColor.rgb += texture(composite_bloom_texture, uv).rgb * bloom_power;
  FragColor.rgb += texture(composite_glare_texture, uv).rgb * glare_power;
}
)glsl";

}  // namespace postprocessing
