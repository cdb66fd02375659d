#pragma once

namespace postprocessing {

// Keeps the light above the cutoff. What exceeds it is compressed towards a largest excess.
inline constexpr char kThresholdFragment[] = R"glsl(#version 450
uniform float cutoff;
uniform float max_excess;
uniform sampler2D threshold_input_texture;

out vec4 FragColor;

void main() {
  // One pixel that is infinite or no number would spread over the whole picture.
  vec4 pixel = texelFetch(threshold_input_texture, ivec2(gl_FragCoord.xy), 0);
  pixel.rgb = mix(min(pixel.rgb, 65504), vec3(0), isnan(pixel.rgb));

  float luminance = dot(pixel.rgb, vec3(0.2126, 0.7152, 0.0722));
  FragColor = vec4(0);
  if (luminance > cutoff && luminance > 0) {
    float excess = luminance - cutoff;
    FragColor = vec4(pixel.rgb * (excess * max_excess / (excess + max_excess)) / luminance, pixel.a);
  }
}
)glsl";

}  // namespace postprocessing
