#pragma once

#include <vector>

#include "kernel/bsdf/closure.h"
#include "kernel/geometry/shading_point.h"
#include "kernel/geometry/traced_geometry.h"

namespace ccl {

// Looks up what surfaces are made of: which shader a triangle has and what the shader sees there.
class Surfaces {
 public:
  Surfaces() = default;
  explicit Surfaces(const SceneData& scene);

  uint32_t FindShader(uint32_t instance, uint32_t triangle) const;

  // Corners in the world. The normal is not normalised: its length is twice the area; it points to the mesh's front.
  struct Triangle {
    float3 corners[3];
    float3 normal;
  };
  Triangle PlaceTriangle(uint32_t instance, uint32_t triangle) const;

  // Has what shading needs to know about several places brought from memory together, instead of one after the other.
  void Prefetch(const Hit* hits, int count) const;

  // `footprint` is the width that the ray covers at the hit, for bump maps.
  // Whoever only looks through the surface gets by without the interpolated normal, unless the program reads it.
  ShadingPoint Shade(const Ray& ray, const Hit& hit, const ShaderProgram& program, float footprint,
                     bool only_through = false) const;

  // From a point of a smooth triangle to above the curved surface that its normals describe; zero where that is hollow.
  float3 TerminatorOffset(const Hit& hit, const ShadingPoint& point) const;

  // Only what the surface lets straight through and sends out.
  void ShadeThrough(const Ray& ray, const Hit& hit, const ShaderProgram& program, uint32_t ray_kind, float ray_length,
                    ClosureList& result) const;

  // Radiance of a triangle, as a light source, towards the origin of the ray.
  float3 Emission(const Ray& ray, const Hit& hit, const ShaderProgram& program, ClosureList& scratch) const;

 private:
  // A mesh's arrays; null for those that are absent or don't fit its triangles.
  struct Mesh {
    const float3* positions;
    const int* triangles;
    const int* shader;
    const std::vector<bool>* smooth;
    const float3* normals;
    const float2* uv;
    const float3* tangents;
    const float* tangent_sign;
    const uint32_t* shaders;
    uint32_t shader_count;
  };

  static uint32_t FindOwnShader(const Mesh& mesh, uint32_t triangle);
  float2 ScaleUv(const Hit& hit, float2 uv) const;
  static float3 ObjectNormal(const Mesh& mesh, uint32_t triangle);
  void SetChanges(const Hit& hit, float footprint, ShadingPoint& point) const;

  std::vector<Mesh> meshes_;
  InstanceTable instances_;
  bool shows_uv_ = false;  // by itself, whatever the shaders read
};

}  // namespace ccl
