/*
 * Derives what rendering needs from a snapshot, reusing parts of the previous scene where they
 * still hold, and finds the shader program of a triangle.
 */
#include "kernel/render_scene.h"

#include <algorithm>

#include "kernel/camera.h"
#include "svm/program.h"

namespace ccl {

RenderScene::RenderScene(std::shared_ptr<const SceneData> scene, std::shared_ptr<const TracedGeometry> triangles,
                         std::shared_ptr<const EnvironmentLight> background, const RenderScene* previous)
    : data(std::move(scene)),
      geometry(std::move(triangles)),
      surfaces(*data),
      lights(*data, surfaces, std::move(background), previous ? &previous->lights : nullptr),
      has_transparency(std::any_of(data->shaders.begin(), data->shaders.end(),
                                   [](const auto& program) { return program && program->has_transparency; })),
      pixel_footprint(PixelFootprint(data->camera)) {
  // Done last, since FlushLights reads this very object and needs the other members in place. The
  // old ones serve again only for the same geometry object and the same emitters.
  const bool is_same = previous && previous->geometry == geometry && previous->lights.HasSameEmitters(lights);
  flush_lights = is_same ? previous->flush_lights : FlushLights(*this);
}

const ShaderProgram& RenderScene::ProgramOf(uint32_t instance, uint32_t triangle) const {
  const uint32_t shader = surfaces.FindShader(instance, triangle);
  // An index past the end falls back to program 0, so there must be at least one.
  return *data->shaders[shader < data->shaders.size() ? shader : 0];
}

}  // namespace ccl
