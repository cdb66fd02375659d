#pragma once

namespace postprocessing {

// Row r of the target gets the texture coordinates of row r: the picture never turns over.
inline constexpr char kFullScreenVertex[] = R"glsl(#version 450
layout(location = 0) in vec3 position;
layout(location = 1) in vec2 texture_position;
out vec2 uv;

void main() {
  gl_Position = vec4(position.xy, 0, 1);
  uv = texture_position;
}
)glsl";

// What every fragment shader begins with.
inline constexpr char kFullScreenFragmentHead[] = R"glsl(#version 450
in vec2 uv;
out vec4 FragColor;
)glsl";

}  // namespace postprocessing
