#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "kernel/geometry/shading_point.h"
#include "kernel/geometry/traced_geometry.h"

// How rays go on from the surfaces that they meet.
namespace ccl {

struct ShaderProgram;

inline float PositionError(const ShadingPoint& point) { return PositionError(point.position, point.ray_length); }

// A place next to a surface from which a ray doesn't meet it again.
inline float3 OffsetRayOrigin(const ShadingPoint& point, float3 direction) {
  const float gap = PositionError(point);
  return point.position + point.geometric_normal * (dot(point.geometric_normal, direction) < 0 ? -gap : gap);
}

// The faces that a ray came through. Behind them it searches from a little before the last one, or it would miss what
// lies in the same plane, like the floor under a glass box; so it has to know what to leave out.
class PassedFaces {
 public:
  // Sends the ray from what it hit in a new direction.
  void Leave(const Hit& hit, const ShaderProgram& program, const ShadingPoint& point, float3 direction, Ray& ray) {
    count_ = 0;
    const float cosine = dot(point.geometric_normal, direction);
    const bool goes_through = cosine < 0 && !point.is_curved;
    ray = {OffsetRayOrigin(point, point.geometric_normal), direction, 0, Ray().far_distance, ray.inside};
    if (!goes_through) return;
    ray.inside = hit.instance;
    Add({hit.instance, hit.triangle, &program, PositionError(point) / -cosine,
         point.back_facing ? -direction : direction});
  }

  // Lets the ray go straight on through what it hit.
  void GoThrough(const Hit& hit, const ShaderProgram& program, const ShadingPoint& point, Ray& ray) {
    ray.inside = hit.instance;
    Add({hit.instance, hit.triangle, &program, 0, {}});
    const float cosine = std::max(std::abs(dot(point.geometric_normal, ray.direction)), 0.01f);
    ray.near_distance = std::max(hit.distance - PositionError(point) / cosine, ray.near_distance);
  }

  bool IsEmpty() const { return count_ == 0; }

  bool Holds(const Hit& hit, const ShaderProgram& program) const {
    for (int i = std::min(count_, kMost) - 1; i >= 0; --i) {
      const Face& face = faces_[i];
      if (face.instance != hit.instance) continue;
      if (face.triangle == hit.triangle) return true;
      // Its neighbours are about as near. What faces the other way is the far side of a thin body, unless it is no
      // further.
      const bool is_neighbour = dot(hit.normal, face.inwards) < 0;
      if (face.program == &program && hit.distance < face.distance * (is_neighbour ? 3 : 1.25f)) return true;
    }
    return false;
  }

 private:
  struct Face {
    uint32_t instance, triangle;
    const ShaderProgram* program;
    float distance;  // along a ray that begins before it, else 0
    float3 inwards;  // the ray's direction or its opposite, whichever goes against the face's normal
  };

  void Add(const Face& face) { faces_[count_++ % kMost] = face; }

  static constexpr int kMost = 8;  // the last ones: no more lie in one plane
  std::array<Face, kMost> faces_;
  int count_ = 0;
};

}  // namespace ccl
