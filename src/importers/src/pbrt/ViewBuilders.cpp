/*
 * Creates the entities for camera, environment and render method of a pbrt scene. These functions
 * share no state but the world they write to. CreateDarkness depends on what is there already: it
 * must run after CreateEnvironment and after the materials have been made, or it would miss an
 * environment or a lamp. CreateCamera settles the resolution first, because the field of view is
 * derived from it.
 */
#include "pbrt/ViewBuilders.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

#include "logging/Check.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Lens.h"
#include "world/scene/PinholeCamera.h"

namespace pbrtimporter {
namespace {

cgmath::Vector3f ToVector(const pbrt::vec3f& v) { return {v.x, v.y, v.z}; }

// The triangle filter is mapped to the box. The size comes from the radius in x, so a filter with
// unequal radii loses the one in y.
void SetPixelFilter(const pbrt::PixelFilter& filter, world::Camera& camera) {
  switch (filter.type) {
    case pbrt::PixelFilter::Box:
    case pbrt::PixelFilter::Triangle:
      camera.pixel_filter_type = world::PixelFilterType::kBox;
      break;
    case pbrt::PixelFilter::Gaussian:
      camera.pixel_filter_type = world::PixelFilterType::kGaussian;
      break;
    default:
      CHECK(false, "Found an unknown pixel filter type");
  }
  camera.pixel_filter_size = filter.radius.x;
}

}  // namespace

float ConvertToHorizontalFov(float fov_degrees, int width, int height) {
  // In an upright or square picture the shorter side is the width, so the angle is horizontal
  // already. At 1920 x 1080 it belongs to the height and is scaled with the ratio 1.78.
  if (width <= height) return fov_degrees;
  return world::ScaleFov(fov_degrees, static_cast<float>(width) / static_cast<float>(height));
}

void CreateCamera(const pbrt::Scene& scene, world::World& world) {
  if (scene.cameras.empty()) {
    spdlog::warn("No camera found in PBRT scene.");
    return;
  }

  const pbrt::Camera& source = *scene.cameras[0];
  world::Camera camera;
  if (scene.film) {
    camera.resolution = {scene.film->resolution.x, scene.film->resolution.y};
    // Reads the film's resolution from the camera, so that has to be set before. Without a film
    // the camera's default stays.
    camera.resolution = GetRenderResolution(camera);
  }
  if (scene.pixelFilter) SetPixelFilter(*scene.pixelFilter, camera);
  // Refers to the final resolution, so the angle fits the picture that is rendered.
  const auto& [width, height] = camera.resolution;
  camera.perspective_horizontal_fov_deg = ConvertToHorizontalFov(source.fov, width, height);
  camera.perspective_lens_radius = source.lensRadius;
  camera.perspective_focal_distance = source.focalDistance;
  // A lens of radius 0 is a pinhole, which has everything in focus.
  camera.perspective_enable_dof = source.lensRadius > 0;

  const cgmath::Vector3f eye = ToVector(source.frame.p);
  // The target lies one unit ahead, whatever the scale of the frame. Eye (0, 0, 5) with vz (0, 0,
  // -2) looks at (0, 0, 4).
  const cgmath::Vector3f target = eye + cgmath::Normalize(ToVector(source.frame.l.vz));
  camera.look_at = {
      {eye.x, eye.y, eye.z}, {target.x, target.y, target.z}, cgmath::Normalize(ToVector(source.frame.l.vy))};
  world::CreateCameraEntity(world, camera).MarkDirty();
}

void CreateEnvironment(const pbrt::Scene& scene, const util::Path& folder, const imaging::ImageLoader& loader,
                       world::World& world) {
  if (!scene.world) return;
  for (const auto& light : scene.world->lightSources) {
    const auto* infinite = dynamic_cast<const pbrt::InfiniteLightSource*>(light.get());
    // Light sources of other kinds are passed over. The first infinite one ends the loop below.
    if (!infinite) continue;

    world::EnvironmentData environment;
    if (infinite->mapName.empty()) {
      const pbrt::vec3f& color = infinite->L;
      environment.type = world::EnvironmentType::kColor;
      // The scale's x serves as the power for all channels, here and with a map.
      environment.data = world::ColorEnvironment{{color.x, color.y, color.z}, infinite->scale.x};
    } else {
      const util::Path path = folder / infinite->mapName;
      world::ImageData image = world::MakeImageDataSource(path, world::ImageSource::kDisk);
      image.image = loader.LoadFromCacheOrDisk(path);
      world::TextureEnvironment texture;
      texture.image_id = world::CreateImageEntity(world, std::move(image)).Get<util::UUID>();
      texture.power = infinite->scale.x;
      environment.type = world::EnvironmentType::kTexture;
      environment.data = texture;
    }
    world::CreateEnvironmentEntity(world, environment);
    return;
  }
}

void CreateDarkness(world::World& world) {
  // An environment from the scene or one already in the world stays as it is.
  if (!world.view<world::EnvironmentData>().empty()) return;
  for (const auto& [entity, material] : world.view<world::Material>().each()) {
    // One glowing material is enough. When none is found, nothing is created.
    if (!material.emission.enabled) continue;
    world::CreateEnvironmentEntity(world, {.data = world::ColorEnvironment{.rgb = {0, 0, 0}}});
    return;
  }
}

void CreateRenderMethod(const pbrt::Scene& scene, world::World& world) {
  world::RenderMethodData method;
  // A sampler that gives 0 still leads to one sample. Without a sampler the default number stays.
  if (scene.sampler) method.samples_per_pixel = std::max(scene.sampler->samplesPerPixel, 1);
  world::CreateRenderMethodEntity(world, method);
}

}  // namespace pbrtimporter
