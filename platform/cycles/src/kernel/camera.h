#pragma once

#include "kernel/geometry/traced_geometry.h"
#include "kernel/sampling/warp.h"

namespace ccl {

// The ray through a place of the image, with (0, 0) at its lower left corner and (1, 1) at the upper right one. `lens`
// chooses a point of the aperture.
inline Ray CameraRay(const CameraData& camera, float2 place, float2 lens) {
  const float x = mix(camera.left, camera.right, place.x), y = mix(camera.bottom, camera.top, place.y);
  float3 origin{}, direction{0, 0, 1};
  switch (camera.type) {
    case CameraType::kPerspective: {
      const float reach = std::tan(0.5f * camera.fov);
      direction = {x * reach, y * reach, 1};
      if (camera.aperture_radius > 0 && camera.focal_distance > 0) {
        // Everything on the plane in focus stays where it is.
        const float2 disk = SquareToDisk(lens);
        origin = {disk.x * camera.aperture_radius, disk.y * camera.aperture_radius, 0};
        direction = direction * camera.focal_distance - origin;
      }
      break;
    }
    case CameraType::kOrthographic:
      origin = {x, y, 0};
      break;
    case CameraType::kEquirectangular: {
      const float azimuth = 2 * kPi * (0.5f - place.x), elevation = kPi * (place.y - 0.5f);
      direction = {std::cos(elevation) * std::cos(azimuth), std::cos(elevation) * std::sin(azimuth),
                   std::sin(elevation)};
      break;
    }
  }

  Ray ray;
  direction = normalize(direction);
  ray.origin = transform_point(camera.camera_to_world, origin);
  ray.direction = safe_normalize(transform_direction(camera.camera_to_world, direction), {0, 0, 1});
  // The clipping plane stands across the view, however oblique the ray is.
  ray.near_distance = camera.near_clip / (camera.type == CameraType::kEquirectangular ? 1 : direction.z);
  return ray;
}

// Width that a pixel covers at distance 1; for orthographic cameras at any distance.
inline float PixelFootprint(const CameraData& camera) {
  const float size = (camera.right - camera.left) / static_cast<float>(camera.width);
  switch (camera.type) {
    case CameraType::kPerspective:
      return size * std::tan(0.5f * camera.fov);
    case CameraType::kOrthographic:
      return size;
    case CameraType::kEquirectangular:
      return 2 * kPi / static_cast<float>(camera.width);
  }
  return size;
}

}  // namespace ccl
