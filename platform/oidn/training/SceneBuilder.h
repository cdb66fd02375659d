#pragma once

#include <functional>
#include <vector>

#include "Texture.h"
#include "util/types.h"

namespace ccl {
class Scene;
class Shader;
}  // namespace ccl

namespace oidn::training {

struct Material {
  enum Kind { kSurface, kMetal, kGlass, kCloth };

  Texture texture;
  ccl::float3 emission;
  float roughness = 1;
  Kind kind = kSurface;
};

// Makes a scene of the renderer's out of simple shapes, in metres. Y is up.
class SceneBuilder {
 public:
  explicit SceneBuilder(ccl::Scene& scene) : scene_(scene) {}

  int AddMaterial(const Material& material);

  using Function = std::function<ccl::float3(ccl::float3)>;
  void AddQuad(ccl::float3 corner, ccl::float3 u, ccl::float3 v, int material);
  void AddSmoothQuad(ccl::float3 a, ccl::float3 b, ccl::float3 c, ccl::float3 d, const Function& normal, int material);
  void AddBox(ccl::float3 center, ccl::float3 size, const Function& turn, int material);
  void AddSphere(ccl::float3 center, ccl::float3 radius, int material, int steps = 40);

  // Once all shapes are there.
  void Finish();

  static void PointCamera(ccl::Scene& scene, ccl::float3 eye, ccl::float3 target, float fov);

 private:
  void AddVertex(ccl::float3 position, ccl::float3 normal, ccl::float2 uv);

  ccl::Scene& scene_;
  std::vector<ccl::Shader*> shaders_;
  std::vector<float> texture_scales_;  // repetitions in a metre; 0: one for each quad
  std::vector<ccl::float3> positions_, normals_;
  std::vector<ccl::float2> uv_;
  std::vector<int> materials_;  // of each triangle
};

}  // namespace oidn::training
