/*
 * Adds bloom and glare, each scaled by its power, to the original picture. Texels are fetched by
 * pixel position, so all three textures must cover the target. Alpha stays that of the original.
 */
#pragma once

namespace postprocessing {

inline constexpr char kCompositeFragment[] = R"glsl(#version 450
uniform float bloom_power;
uniform float glare_power;
uniform sampler2D composite_original_texture;
uniform sampler2D composite_bloom_texture;
uniform sampler2D composite_glare_texture;

out vec4 FragColor;

void main() {
  ivec2 position = ivec2(gl_FragCoord.xy);
  FragColor = texelFetch(composite_original_texture, position, 0);
  FragColor.rgb += texelFetch(composite_bloom_texture, position, 0).rgb * bloom_power;
  FragColor.rgb += texelFetch(composite_glare_texture, position, 0).rgb * glare_power;
}
)glsl";

}  // namespace postprocessing
