/*
 * Writes the options that were given into the newest component of each kind and leaves the others
 * as they are. Apply does this for a single option, and its result tells the caller whether to
 * mark the entity as changed. The camera and the render method have to exist already, while
 * settings of the environment, tone mapping and bloom are created when an option needs them. Auto
 * exposure is changed only where it is present and enabled.
 */
#include "command_line/ApplyCliOverrides.h"

#include <spdlog/spdlog.h>

#include <type_traits>
#include <utility>

#include "command_line/OverrideEntities.h"
#include "world/Find.h"
#include "world/rendering/PostProcessing.h"
#include "world/scene/VerticalFov.h"

namespace application {
namespace {

// Stores the value of an option, if it was given, and tells whether it was.
template <class Value, class Member>
bool Apply(const char* key, const std::optional<Value>& option, Member& member) {
  if (!option) return false;

  member = *option;
  // An enum is logged as its number, since a scoped enum has no text form for the logger by
  // itself.
  if constexpr (std::is_enum_v<Value>) {
    spdlog::info("CLI override: {} = {}", key, static_cast<std::underlying_type_t<Value>>(*option));
  } else {
    spdlog::info("CLI override: {} = {}", key, *option);
  }
  return true;
}

void ApplyToCamera(const CommandLineOptions& options, world::Entity entity) {
  auto& camera = entity.Get<world::Camera>();
  bool changed = false;
  if (Apply("camera.fov", options.camera_fov, camera.perspective_horizontal_fov_deg)) {
    // The given angle and the flag belong together: each is set only with the other.
    camera.perspective_override_fov = true;
    changed = true;
  }
  if (const auto& size = options.camera_resolution) {
    // The old size is kept because KeepVerticalFov compares it with the new one, which must
    // already be in the camera by then. An angle from the options has been written before this
    // too.
    const cgmath::Size<int> before = std::exchange(camera.resolution, *size);
    world::KeepVerticalFov(entity, before);
    spdlog::info("CLI override: camera.resolution = {}x{}", size->width, size->height);
    changed = true;
  }
  changed |= Apply("camera.projection", options.camera_projection, camera.projection_type);
  // Marked once, after all options, and not at all if none was given.
  if (changed) entity.MarkDirty();
}

void ApplyToRenderMethod(const CommandLineOptions& options, world::Entity entity) {
  auto& render = entity.Get<world::RenderMethodData>();
  bool changed = false;
  // With |= each call runs whatever came before. A short-circuiting || would skip the options
  // after the first one that was given.
  changed |= Apply("render.spp", options.render_spp, render.samples_per_pixel);
  changed |= Apply("render.method", options.render_method, render.method);
  changed |= Apply("render.max_diffuse_depth", options.render_max_diffuse_depth, render.gi_max_diffuse_depth);
  changed |= Apply("render.max_glossy_depth", options.render_max_glossy_depth, render.gi_max_glossy_depth);
  changed |=
      Apply("render.max_transmission_depth", options.render_max_transmission_depth, render.gi_max_transmission_depth);
  changed |= Apply("render.max_transparent_depth", options.render_max_transparent_depth, render.max_transparent_depth);
  changed |= Apply("render.highlight_clamp", options.render_highlight_clamp, render.highlight_clamp);
  if (changed) entity.MarkDirty();
}

// Data of the wanted kind stays as it is.
template <class Kind>
Kind& HoldKind(world::EnvironmentData& environment) {
  // Emplacing would reset the data, so asking for a sky where there is one keeps its sun and
  // power.
  if (auto* held = std::get_if<Kind>(&environment.data)) return *held;
  return environment.data.emplace<Kind>();
}

bool ApplyEnvironmentType(const std::optional<world::EnvironmentType>& type, world::EnvironmentData& environment) {
  if (!type) return false;

  // The data is switched first and the type after it, so that the two agree. An unknown type
  // returns before either is touched.
  switch (*type) {
    case world::EnvironmentType::kColor:
      HoldKind<world::ColorEnvironment>(environment);
      break;
    case world::EnvironmentType::kTexture:
      HoldKind<world::TextureEnvironment>(environment);
      break;
    case world::EnvironmentType::kProceduralSky:
      HoldKind<world::NishitaSky>(environment);
      break;
    default:
      spdlog::error("CLI override: env.type = {} is no environment type", static_cast<unsigned>(*type));
      return false;
  }
  return Apply("env.type", type, environment.type);
}

// In the order in which the options build on each other: the image wins over the type, and the sun needs a sky.
void ApplyToEnvironment(const CommandLineOptions& options, world::World& world) {
  const auto* present = world::FindNewest<world::EnvironmentData>(world);
  // The options work on a copy, so without any of them no settings are created and nothing is
  // marked as changed.
  auto environment = present ? *present : world::EnvironmentData();
  bool changed = ApplyEnvironmentType(options.env_type, environment);

  if (options.env_color) {
    // A colour sets the type as well, so it wins over env.type. If an image is also given, the
    // next block replaces the colour in turn.
    environment.type = world::EnvironmentType::kColor;
    HoldKind<world::ColorEnvironment>(environment).rgb = *options.env_color;
    spdlog::info("CLI override: env.color");
    changed = true;
  }
  if (options.env_hdri) {
    environment.type = world::EnvironmentType::kTexture;
    // Creates an image in the world right away and stores its id, which refers to that image.
    HoldKind<world::TextureEnvironment>(environment).image_id = CreateOverrideImage(world, *options.env_hdri);
    spdlog::info("CLI override: env.hdri = {}", *options.env_hdri);
    changed = true;
  }
  // Each kind has its own power. This comes after the choice of the kind, or the value would be
  // lost with the data that is replaced.
  std::visit([&](auto& kind) { changed |= Apply("env.power", options.env_power, kind.power); }, environment.data);
  changed |= Apply("env.transparent", options.env_transparent, environment.transparent);
  // Looks at the kind that came out of the steps above: with env.type as a sky and an image too,
  // the data is a texture and the sun options only cause the warning.
  if (auto* sky = std::get_if<world::NishitaSky>(&environment.data)) {
    changed |= Apply("env.sun_elevation", options.env_sun_elevation, sky->sun_elevation_degrees);
    changed |= Apply("env.sun_rotation", options.env_sun_rotation, sky->sun_rotation_degrees);
  } else if (options.env_sun_elevation || options.env_sun_rotation) {
    spdlog::warn("CLI override: only a sky has a sun; see env.type");
  }

  if (!changed) return;
  const world::Entity entity = world::FindOrCreateSettings<world::EnvironmentData>(world);
  // Taken back as a whole, into the newest settings or into ones made just now.
  entity.Get<world::EnvironmentData>() = environment;
  entity.MarkDirty();
}

void ApplyToToneMapping(const CommandLineOptions& options, world::World& world) {
  // Without this return a run with no such option would still create tone mapping settings.
  if (!options.post_denoise && !options.post_exposure && !options.post_tonemapper) return;

  const world::Entity entity = world::FindOrCreateSettings<world::ToneMappingData>(world);
  auto& tone_mapping = entity.Get<world::ToneMappingData>();
  Apply("post.denoise", options.post_denoise, tone_mapping.denoise);
  Apply("post.exposure", options.post_exposure, tone_mapping.exposure);
  Apply("post.tonemapper", options.post_tonemapper, tone_mapping.tonemap_operator_type);
  entity.MarkDirty();
}

// Auto exposure takes the place of the tone mapping's own, so there the option counts on top of what is metered.
void ApplyToAutoExposure(const CommandLineOptions& options, world::World& world) {
  const auto entity = world::FindNewestEntity<world::AutoExposureData>(world);
  // The option has also gone into the tone mapping's exposure. The compensation is written in
  // addition, and only while auto exposure is enabled; settings for it are never created here.
  if (!options.post_exposure || !entity || !entity->Get<world::AutoExposureData>().enabled) return;

  entity->Get<world::AutoExposureData>().compensation = *options.post_exposure;
  entity->MarkDirty();
}

void ApplyToBloom(const CommandLineOptions& options, world::World& world) {
  // Tests whether the option was given, not its value: turning bloom off also writes the settings.
  if (!options.post_bloom) return;

  const world::Entity entity = world::FindOrCreateSettings<world::BloomGlareData>(world);
  Apply("post.bloom", options.post_bloom, entity.Get<world::BloomGlareData>().enable);
  entity.MarkDirty();
}

}  // namespace

void ApplyCliOverrides(const CommandLineOptions& options, world::World& world) {
  // Relies on the caller for both dereferences: CommandLineOverrideSystem waits until a camera and
  // a render method exist.
  ApplyToCamera(options, *world::FindNewestEntity<world::Camera>(world));
  ApplyToRenderMethod(options, *world::FindNewestEntity<world::RenderMethodData>(world));
  ApplyToEnvironment(options, world);
  ApplyToToneMapping(options, world);
  ApplyToAutoExposure(options, world);
  ApplyToBloom(options, world);
}

}  // namespace application
