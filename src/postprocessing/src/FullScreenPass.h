// Passes that compute every pixel of a target from the pixels of other textures.
#pragma once

#include <initializer_list>

#include "graphics/sokol/Scoped.h"
#include "shaders/FullScreen.h"

namespace postprocessing {

struct FullScreenShader {
  const char* label;
  const char* vertex_source = kFullScreenVertex;
  const char* fragment_source;                       // from `uv`, the place in the picture, to `FragColor`
  sg_shader_uniform_block uniforms{};                // without their stage
  const char* textures[SG_MAX_VIEW_BINDSLOTS] = {};  // in the order in which views are bound
  sg_pixel_format target_format;
  bool adds_to_target = false;
};

struct FullScreenPipeline {
  graphics::sokol::ScopedShader shader;
  graphics::sokol::ScopedPipeline pipeline;

  explicit FullScreenPipeline(const FullScreenShader& description);
};

// The geometry of such a pass.
class FullScreenQuad {
 public:
  FullScreenQuad();

  // Within a pass: what the next draws read.
  void Bind(const FullScreenPipeline& pipeline, std::initializer_list<sg_view> textures, sg_sampler sampler) const;

  static void Draw(int instances = 1) { sg_draw(0, 6, instances); }
  template <class Uniforms>
  static void Draw(const Uniforms& uniforms, int instances = 1) {
    sg_apply_uniforms(0, SG_RANGE(uniforms));
    Draw(instances);
  }

 private:
  graphics::sokol::ScopedBuffer vertices_;
  graphics::sokol::ScopedBuffer indices_;
};

}  // namespace postprocessing
