#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kernel/instance_table.h"
#include "util/array.h"
#include "util/types.h"

namespace ccl {

struct ShaderProgram;

// A new snapshot that holds the same arrays as the last one says that nothing changed, and nothing is built again. Null
// stands for "absent".
struct MeshData {
  SharedArray<float3> positions;
  SharedArray<int> triangles;       // three vertices each; triangles with an index out of range are left out
  SharedArray<int> shader;          // per triangle, index into `shaders`; absent: 0 for all
  SharedArray<bool> smooth;         // per triangle; absent: all smooth
  SharedArray<float3> normals;      // per vertex
  SharedArray<float2> uv;           // per triangle corner
  SharedArray<float3> tangents;     // per triangle corner
  SharedArray<float> tangent_sign;  // per triangle corner

  std::vector<uint32_t> shaders;  // the mesh's used shaders, as indices into SceneData::shaders
};

enum class LightType : uint8_t { kPoint, kDistant, kBackground, kArea, kSpot };

struct LightData {
  LightType type = LightType::kPoint;
  Transform object_to_world;
  uint32_t shader = 0;  // its emission is multiplied by the strength
  float3 strength{1, 1, 1};
  uint32_t visibility = 0x7fe;
  float size = 0;   // radius of points and spots, metres
  float angle = 0;  // full diameter of distant lights, radians
  float size_u = 1, size_v = 1;
  bool ellipse = false;          // area lights: else a rectangle
  bool normalize = true;         // area lights: strength is power, not radiance
  float spread = 3.14159265f;    // area lights, full angle, radians
  float spot_angle = 0.785398f;  // full cone, radians
  float spot_smooth = 0;

  friend bool operator==(const LightData&, const LightData&) = default;
};

struct BackgroundData {
  uint32_t shader = 0;
  bool is_used = false;      // false: black
  bool transparent = false;  // camera rays that leave the scene have alpha 0
};

enum class CameraType : uint8_t { kPerspective, kOrthographic, kEquirectangular };

struct CameraData {
  CameraType type = CameraType::kPerspective;
  Transform camera_to_world;  // looks along its +z, y is up
  int width = 1, height = 1;
  float near_clip = 1e-5f;  // along the view axis
  float fov = 0.8f;         // radians, over the range -1 to 1 of the view plane
  float left = -1, right = 1, bottom = -1, top = 1;
  float aperture_radius = 0;  // metres
  float focal_distance = 10;  // of the plane in focus, along the view axis
};

enum class FilterType : uint8_t { kBox, kGaussian };

// What a frame shows. The values are those of the film's "display_pass" socket.
enum class PassType : int {
  kCombined = 1,
  kAmbientOcclusion = 4,
  kPosition = 33,
  kNormal = 34,
  kUv = 36,
  kAovColor = 42,
  kAlbedo = 51,
};

struct FilmData {
  FilterType filter = FilterType::kBox;
  float filter_width = 1;  // pixels
  PassType pass = PassType::kCombined;
};

// A limit of N bounces lets N + 1 scatterings count: 0 is direct light.
struct IntegratorData {
  int max_bounce = 7;
  int max_diffuse_bounce = 7;
  int max_glossy_bounce = 7;
  int max_transmission_bounce = 7;
  int max_transparent_bounce = 7;
  float clamp_direct = 0;  // 0: no limit
  float clamp_indirect = 0;
  float filter_glossy = 0;
  float ao_distance = 10;   // metres
  int planned_samples = 1;  // of each pixel
};

// All that the path tracer reads. Shader 0 is the default surface.
struct SceneData {
  std::vector<MeshData> meshes;
  InstanceTable instances;
  std::vector<LightData> lights;
  std::vector<std::shared_ptr<const ShaderProgram>> shaders;
  BackgroundData background;
  CameraData camera;
  FilmData film;
  IntegratorData integrator;
};

}  // namespace ccl
