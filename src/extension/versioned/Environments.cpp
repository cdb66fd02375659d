/*
 * Reads the host's environments where its API has them; otherwise stubs with the same signatures
 * take over, so callers need no switch of their own. Environments pass through here as plain
 * entity references, and each function turns them back into the specific type. The image is
 * written to disk separately from ConvertEnvironment, which just records the path it is given.
 */
#include "readers/Environments.h"

#include "SketchUpAPI/versioned.h"

#if SU_HAS_ENVIRONMENTS

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "readers/Entities.h"
#include "util/Files.h"

namespace api {
namespace {

// u runs once around, v from the nadir at -1 to the zenith at 1.
cgmath::Vector3f ToSunDirection(cgmath::Tuple2<float> position) {
  // For example, u = 0.25 and v = 0 give an azimuth of pi/2 and a zenith angle of pi/2, hence the
  // direction (0, 1, 0). With v = 1 the zenith angle is 0 and the direction is (0, 0, 1), whatever
  // u is.
  const auto azimuth = static_cast<float>(std::clamp(position.x, 0.0f, 1.0f) * 2 * std::numbers::pi);
  const auto zenith = static_cast<float>((1 - std::clamp(position.y, -1.0f, 1.0f)) * std::numbers::pi / 2);
  return {-std::sin(zenith) * std::cos(azimuth), std::sin(zenith) * std::sin(azimuth), std::cos(zenith)};
}

}  // namespace

bool HostHasEnvironments() { return true; }

// The way there and back is a filter: an entity of another type comes out as an invalid reference.
SUEntityRef AsEnvironment(SUEntityRef entity) { return SUEnvironmentToEntity(SUEnvironmentFromEntity(entity)); }

std::string GetEnvironmentName(SUEntityRef environment) {
  return GetText(SUEnvironmentGetName, SUEnvironmentFromEntity(environment));
}

util::Path ExtractEnvironmentHdrImage(SUEntityRef environment, const util::Path& folder) {
  // Without a folder nothing is written, and nothing is logged either.
  if (folder.IsEmpty()) return {};
  std::ignore = util::CreateDirectories(folder);  // writing reports it

  // Kept outside the lambda, so that a failed write can be logged below with its code instead of
  // ending in Check.
  SUResult result = SU_ERROR_NONE;
  const std::string path = GetStringFromSUApi([&](SUStringRef text) {
    result = SUEnvironmentWriteHDRImageToFile(SUEnvironmentFromEntity(environment), folder.ToString().c_str(), &text);
  });
  // The host picks the file's name and reports the path through the text, which counts only on
  // success.
  if (result == SU_ERROR_NONE) return util::ToPath(path);

  spdlog::warn("Failed to extract HDR image for environment '{}' (error code: {})", GetEnvironmentName(environment),
               static_cast<int>(result));
  return {};
}

world::SketchUpEnvironment ConvertEnvironment(SUEntityRef entity, const util::Path& image_path) {
  const SUEnvironmentRef environment = SUEnvironmentFromEntity(entity);
  const auto [u, v] = Get(SUEnvironmentGetLinkedSunPosition, environment);
  // The record keeps the position as the host gave it; only the direction is computed from clamped
  // values.
  const cgmath::Tuple2<float> sun_position{static_cast<float>(u), static_cast<float>(v)};
  return {.id = world::SketchUpEnvironmentId(GetId(entity)),
          .name = GetEnvironmentName(entity),
          .description = GetText(SUEnvironmentGetDescription, environment),
          .image_path = image_path,
          .linked_sun = Get(SUEnvironmentGetLinkedSun, environment),
          .sun_position = sun_position,
          .sun_direction = ToSunDirection(sun_position),
          .reflection_exposure = static_cast<float>(Get(SUEnvironmentGetReflectionExposure, environment)),
          .use_for_reflections = Get(SUEnvironmentGetUseForReflections, environment),
          .skydome_exposure = static_cast<float>(Get(SUEnvironmentGetSkydomeExposure, environment)),
          .use_as_skydome = Get(SUEnvironmentGetUseAsSkydome, environment),
          .rotation = static_cast<float>(Get(SUEnvironmentGetRotation, environment))};
}

}  // namespace api

#else

namespace api {

// These match an API without environments: no entity is one, and names, paths and records come out
// empty.
bool HostHasEnvironments() { return false; }
SUEntityRef AsEnvironment(SUEntityRef) { return {}; }
std::string GetEnvironmentName(SUEntityRef) { return {}; }
util::Path ExtractEnvironmentHdrImage(SUEntityRef, const util::Path&) { return {}; }
world::SketchUpEnvironment ConvertEnvironment(SUEntityRef, const util::Path&) { return {}; }

}  // namespace api

#endif
