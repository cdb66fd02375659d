#include "Scene.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace oidn::training {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

struct Room {
  float width, height, depth;
};

Material MakeRandomMaterial(Random& random) {
  Material material;
  material.texture = MakeRandomTexture(random, 0.45f);
  const float kind = random.Uniform();
  if (kind < 0.5f) return material;  // diffuse

  material.roughness = random.Chance(0.3f) ? 0.01f : random.Range(0.05f, 0.7f);
  if (kind < 0.8f) {
    material.reflectance = 0.04f;
  } else if (kind < 0.94f) {
    material.is_metal = true;
  } else {
    material.is_glass = true;
    material.texture.pattern = Pattern::kPlain;
    material.texture.a = random.Color(0.8f, 1, 0.2f);
  }
  return material;
}

// The right wall, with a hole for the daylight.
void AddWindow(Scene& scene, Random& random, const Room& room, int wall) {
  const float low = random.Range(0.2f, 1), high = room.height - random.Range(0.1f, 0.6f);
  const float near = random.Range(0.2f, room.depth * 0.4f), far = random.Range(room.depth * 0.5f, room.depth - 0.2f);
  const float w = room.width;
  scene.AddQuad({w, 0, 0}, {0, 0, room.depth}, {0, low, 0}, wall);
  scene.AddQuad({w, high, 0}, {0, 0, room.depth}, {0, room.height - high, 0}, wall);
  scene.AddQuad({w, low, 0}, {0, 0, near}, {0, high - low, 0}, wall);
  scene.AddQuad({w, low, far}, {0, 0, room.depth - far}, {0, high - low, 0}, wall);
  if (!random.Chance(0.4f)) return;

  constexpr float kSlat = 0.09f;
  for (float y = low; y < high; y += kSlat) {
    scene.AddQuad({w - 0.02f, y, near}, {0, 0, far - near}, {-0.05f, 0.03f, 0}, wall);
  }
}

void AddWalls(Scene& scene, Random& random, const Room& room, int wall, int floor) {
  const auto [w, h, d] = room;
  const int left_wall = random.Chance(0.4f) ? scene.AddMaterial(MakeRandomMaterial(random)) : wall;
  scene.AddQuad({0, 0, d}, {w, 0, 0}, {0, 0, -d}, floor);
  scene.AddQuad({0, h, 0}, {w, 0, 0}, {0, 0, d}, wall);
  scene.AddQuad({0, 0, 0}, {w, 0, 0}, {0, h, 0}, wall);
  scene.AddQuad({w, 0, d}, {-w, 0, 0}, {0, h, 0}, wall);
  scene.AddQuad({0, 0, d}, {0, 0, -d}, {0, h, 0}, left_wall);
  if (random.Chance(0.45f)) {
    AddWindow(scene, random, room, wall);
  } else {
    scene.AddQuad({w, 0, 0}, {0, 0, d}, {0, h, 0}, wall);
  }
}

void AddDaylight(Scene& scene, Random& random, bool is_indoors) {
  const float brightness = is_indoors ? random.LogRange(0.5f, 8) : random.LogRange(0.2f, 2);
  scene.sky_top = random.Color(0.5f, 1, 0.5f) * brightness;
  scene.sky_bottom = random.Color(0.5f, 1, 0.3f) * brightness;
  if (!random.Chance(is_indoors ? 0.3f : 0.55f)) return;

  scene.sun_direction = Normalize({random.Range(-0.5f, 1.5f), random.Range(0.2f, 1.5f), random.Range(-0.5f, 1)});
  scene.sun_color = random.Color(0.8f, 1, 0.2f) * (brightness * random.LogRange(1, 15));
  scene.sun_cosine = std::cos(random.LogRange(0.004f, 0.05f));
}

// From large panels to small bulbs, of much the same power.
void AddLamp(Scene& scene, Random& random, const Room& room, float height) {
  const float size = random.LogRange(0.03f, 1);
  Material shine;
  shine.texture.a = {};
  shine.emission = random.Color(0.6f, 1, 0.4f) * (random.LogRange(3, 12) / (size * size));
  const int material = scene.AddMaterial(shine);

  const Vec at{random.Range(0.2f, 0.8f) * room.width, height, random.Range(0.2f, 0.8f) * room.depth};
  if (random.Chance(0.6f)) {
    scene.AddQuad(at - Vec{size / 2, 0.01f, size / 2}, {size, 0, 0}, {0, 0, size}, material);
  } else {
    scene.AddSphere(at - Vec{0, random.Range(0.3f, 1.4f), 0}, Vec{0.5f, 0.5f, 0.5f} * size, material, 8);
  }
}

Vec RandomDirection(Random& random) {
  return Normalize({random.Range(-1, 1), random.Range(-1, 1), random.Range(-1, 1)});
}

// Boxes, balls, shelves and fences, bars, or leaves.
void AddThing(Scene& scene, Random& random, Vec at, float size, const std::vector<int>& materials) {
  const float angle = random.Chance(0.3f) ? 0 : random.Range(0, kPi);
  const float tilt = random.Chance(0.7f) ? 0 : random.Range(0, kPi);
  const auto turn = [=](Vec v) {
    const Vec tilted{v.x, v.y * std::cos(tilt) - v.z * std::sin(tilt), v.y * std::sin(tilt) + v.z * std::cos(tilt)};
    return Vec{tilted.x * std::cos(angle) + tilted.z * std::sin(angle), tilted.y,
               tilted.z * std::cos(angle) - tilted.x * std::sin(angle)};
  };
  const auto any = [&] { return materials[random.Below(static_cast<int>(materials.size()))]; };

  const int kind = random.Below(10);
  if (kind < 3) {
    const Vec sides{random.Range(0.2f, 1.5f), random.Range(0.2f, 1.2f), random.Range(0.2f, 1.5f)};
    scene.AddBox(at, sides * size, turn, any());
  } else if (kind < 5) {
    scene.AddSphere(at, Vec{random.Range(0.4f, 0.6f), random.Range(0.3f, 0.7f), 0.5f} * size, any());
  } else if (kind < 7) {
    const int count = 5 + random.Below(12);
    const Vec step = turn({size * 0.15f, 0, 0});
    const float thickness = random.Range(0.2f, 0.9f) * 0.15f;
    for (int i = 0; i < count; ++i) {
      const Vec sides{thickness, random.Range(0.7f, 1), random.Range(0.1f, 0.6f)};
      scene.AddBox(at + step * static_cast<float>(i - count / 2), sides * size, turn, any());
    }
  } else if (kind < 8) {
    for (int i = 0; i < 6; ++i) {
      const Vec offset = turn(Vec{random.Range(-1, 1), 0, random.Range(-1, 1)} * size);
      scene.AddBox(at + offset, Vec{0.015f, 2, 0.015f} * size, turn, any());
    }
  } else {
    const int leaf = any();
    for (int i = 0; i < 250; ++i) {
      const Vec offset = Vec{random.Range(-1, 1), random.Range(-1, 1), random.Range(-1, 1)} * (size * 0.7f);
      scene.AddQuad(at + offset, RandomDirection(random) * (size * 0.12f), RandomDirection(random) * (size * 0.06f),
                    leaf);
    }
  }
}

void PointCamera(Scene& scene, Random& random, Vec eye, Vec target) {
  const float reach = std::tan(random.LogRange(0.1f, 0.9f) / 2);
  scene.eye = eye;
  scene.forward = Normalize(target - eye);
  const Vec right = Normalize(Cross(scene.forward, {0, 1, 0}));
  scene.right = right * reach;
  scene.up = Cross(right, scene.forward) * reach;
  scene.filter_sigma = random.Range(0.2f, 0.5f);
}

}  // namespace

int Scene::AddMaterial(const Material& material) {
  materials.push_back(material);
  return static_cast<int>(materials.size()) - 1;
}

void Scene::AddQuad(Vec corner, Vec u, Vec v, int material) {
  const Vec n = Normalize(Cross(u, v));
  triangles.push_back({corner, corner + u, corner + u + v, n, n, n, material});
  triangles.push_back({corner, corner + u + v, corner + v, n, n, n, material});
}

void Scene::AddBox(Vec center, Vec size, const std::function<Vec(Vec)>& turn, int material) {
  const Vec x = turn({size.x, 0, 0}), y = turn({0, size.y, 0}), z = turn({0, 0, size.z});
  const Vec corner = center - (x + y + z) * 0.5f;
  AddQuad(corner + z, x, y, material);
  AddQuad(corner, y, x, material);
  AddQuad(corner + x, y, z, material);
  AddQuad(corner, z, y, material);
  AddQuad(corner + y, z, x, material);
  AddQuad(corner, x, z, material);
}

void Scene::AddSphere(Vec center, Vec radius, int material, int steps) {
  const auto direction = [&](int i, int j) {
    const float theta = kPi * static_cast<float>(i) / static_cast<float>(steps);
    const float phi = 2 * kPi * static_cast<float>(j) / static_cast<float>(steps);
    return Vec{std::sin(theta) * std::cos(phi), std::cos(theta), std::sin(theta) * std::sin(phi)};
  };
  const auto normal = [&](Vec d) { return Normalize({d.x / radius.x, d.y / radius.y, d.z / radius.z}); };
  for (int i = 0; i < steps; ++i) {
    for (int j = 0; j < steps; ++j) {
      const Vec a = direction(i, j), b = direction(i, j + 1), c = direction(i + 1, j + 1), d = direction(i + 1, j);
      const Vec at_a = center + a * radius, at_c = center + c * radius;
      triangles.push_back({at_a, center + b * radius, at_c, normal(a), normal(b), normal(c), material});
      triangles.push_back({at_a, at_c, center + d * radius, normal(a), normal(c), normal(d), material});
    }
  }
}

void Scene::BuildIndex(RTCDevice device) {
  RTCGeometry geometry = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
  auto* corners = static_cast<Vec*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3,
                                                            sizeof(Vec), triangles.size() * 3));
  auto* indices = static_cast<unsigned*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3,
                                                                 3 * sizeof(unsigned), triangles.size()));
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    const Triangle& triangle = triangles[i];
    corners[3 * i] = triangle.a;
    corners[3 * i + 1] = triangle.b;
    corners[3 * i + 2] = triangle.c;
    for (unsigned k = 0; k < 3; ++k) indices[3 * i + k] = static_cast<unsigned>(3 * i + k);

    const float brightness = Luminance(materials[triangle.material].emission);
    if (brightness <= 0) continue;
    light_power += brightness * Length(Cross(triangle.b - triangle.a, triangle.c - triangle.a));
    lights.push_back(static_cast<int>(i));
    light_cdf.push_back(light_power);
  }
  for (float& value : light_cdf) value /= light_power;

  rtcCommitGeometry(geometry);
  index.reset(rtcNewScene(device));
  rtcAttachGeometry(index.get(), geometry);
  rtcReleaseGeometry(geometry);
  rtcCommitScene(index.get());
}

Scene MakeRandomScene(Random& random, RTCDevice device) {
  Scene scene;
  const bool is_indoors = random.Chance(0.65f);
  const Room room{random.Range(3, 7), random.Range(2.4f, 3.5f), random.Range(3, 8)};

  Material plain;
  plain.texture.a = random.Color(0.5f, 0.9f, 0.25f);
  const int wall = scene.AddMaterial(plain);
  const int floor = random.Chance(0.6f) ? scene.AddMaterial(MakeRandomMaterial(random)) : wall;
  if (is_indoors) {
    AddWalls(scene, random, room, wall, floor);
  } else {
    scene.AddQuad({-30, 0, 30}, {60, 0, 0}, {0, 0, -60}, floor);
    if (random.Chance(0.4f)) scene.AddQuad({0, 0, 0}, {room.width, 0, 0}, {0, room.height, 0}, wall);
  }
  AddDaylight(scene, random, is_indoors);
  const int num_lamps = is_indoors ? 1 + random.Below(3) : random.Below(3);
  for (int i = 0; i < num_lamps; ++i) AddLamp(scene, random, room, is_indoors ? room.height : random.Range(2, 5));

  std::vector<int> materials;
  for (int i = 0; i < 6; ++i) materials.push_back(scene.AddMaterial(MakeRandomMaterial(random)));
  std::vector<Vec> places(4 + random.Below(12));
  for (Vec& at : places) {
    const float size = random.LogRange(0.08f, 1);
    at = {random.Range(0.1f, 0.9f) * room.width, random.Chance(0.6f) ? size / 2 : random.Range(0, room.height * 0.8f),
          random.Range(0.1f, 0.7f) * room.depth};
    AddThing(scene, random, at, size, materials);
  }

  const Vec eye{random.Range(0.15f, 0.85f) * room.width, random.Range(0.5f, is_indoors ? room.height - 0.4f : 3),
                room.depth - 0.15f};
  const Vec offset{random.Range(-0.4f, 0.4f), random.Range(-0.3f, 0.3f), 0};
  PointCamera(scene, random, eye, places[random.Below(static_cast<int>(places.size()))] + offset);
  scene.BuildIndex(device);
  return scene;
}

}  // namespace oidn::training
