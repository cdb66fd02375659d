/*
 * Copies the input texel by texel, without filtering or scaling.
 */
#pragma once

namespace postprocessing {

inline constexpr char kCopyFragment[] = R"glsl(
uniform sampler2D input_texture;

void main() { FragColor = texelFetch(input_texture, ivec2(gl_FragCoord.xy), 0); }
)glsl";

}  // namespace postprocessing
