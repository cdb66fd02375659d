#pragma once

#include <cstdint>

#include "cgmath/LookAt.h"
#include "cgmath/Size.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

namespace world {

enum class ProjectionType : std::uint32_t { kOrthographic = 1, kPanoramic = 2, kPerspective = 3 };

constexpr auto GetEnumNames(ProjectionType) {
  using enum ProjectionType;
  return std::to_array<EnumName<ProjectionType>>(
      {{kOrthographic, "Orthographic"}, {kPanoramic, "Panoramic"}, {kPerspective, "Perspective"}});
}

enum class PixelFilterType : std::uint32_t { kBox = 1, kGaussian = 2, kNone = 3 };

constexpr auto GetEnumNames(PixelFilterType) {
  using enum PixelFilterType;
  return std::to_array<EnumName<PixelFilterType>>({{kBox, "Box"}, {kGaussian, "Gaussian"}, {kNone, "None"}});
}

// How the render is framed. Lengths are in metres; inside the host the camera follows the host's view, except for what
// the user chose to override.
struct Camera {
  ProjectionType projection_type = ProjectionType::kPerspective;
  float ortho_height = 1.0f;
  bool ortho_override_height = false;
  float perspective_horizontal_fov_deg = 45.0f;
  bool perspective_override_fov = false;
  bool perspective_enable_dof = false;
  float perspective_lens_radius = 0.0f;
  float perspective_focal_distance = 1.0f;
  bool perspective_auto_focus = false;
  float near_clip_depth = 0.0f;
  cgmath::Size<int> resolution{1920, 1080};
  PixelFilterType pixel_filter_type = PixelFilterType::kGaussian;
  float pixel_filter_size = 1.25f;  // pixels
  cgmath::LookAt look_at;

  friend bool operator==(const Camera&, const Camera&) = default;
};

Entity CreateCameraEntity(World& world, const Camera& camera);

// Back to the settings of a new model. What frames the view stays, or follows the host again if there is one.
void ResetCameraSettings(const World& world, Camera& camera);

}  // namespace world
