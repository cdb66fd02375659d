#pragma once

#include <embree3/rtcore.h>

#include <functional>
#include <memory>
#include <vector>

#include "Random.h"
#include "Texture.h"
#include "Vec.h"

namespace oidn::training {

struct Material {
  Texture texture;
  Vec emission;
  float roughness = 1;
  float reflectance = 0;  // of a clear coat, seen from the front
  bool is_metal = false;
  bool is_glass = false;
};

struct Triangle {
  Vec a, b, c;     // corners
  Vec na, nb, nc;  // their normals
  int material = 0;
};

struct ReleaseScene {
  void operator()(RTCScene scene) const { rtcReleaseScene(scene); }
};

struct Scene {
  std::vector<Triangle> triangles;
  std::vector<Material> materials;

  std::vector<int> lights;       // triangles that shine
  std::vector<float> light_cdf;  // by power
  float light_power = 0;
  Vec sky_top, sky_bottom;
  Vec sun_color, sun_direction;
  float sun_cosine = 1;  // of its radius

  Vec eye, forward;
  Vec right, up;              // to the edges of the picture
  float filter_sigma = 0.3f;  // pixels

  std::unique_ptr<std::remove_pointer_t<RTCScene>, ReleaseScene> index;

  int AddMaterial(const Material& material);
  void AddQuad(Vec corner, Vec u, Vec v, int material);
  void AddBox(Vec center, Vec size, const std::function<Vec(Vec)>& turn, int material);
  void AddSphere(Vec center, Vec radius, int material, int steps = 40);
  // For when all triangles are there.
  void BuildIndex(RTCDevice device);
};

// A room or a place in the open with lamps and things, seen as closely as a piece of a large picture.
Scene MakeRandomScene(Random& random, RTCDevice device);

}  // namespace oidn::training
