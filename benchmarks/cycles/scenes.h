/*
 * Describes the scenes that are measured, each by a function that builds it from rectangles, boxes
 * and curved surfaces and writes it as a .glb file, apart from one that is copied ready-made.
 * kScenes ties a name to such a function and to the sky, which is not part of the file and is set
 * at rendering. The landscape stands outside the table because it serves for timing edits. Scenes
 * with random parts use a fixed seed, so that a repeated run of the program describes the same
 * scene.
 */
#pragma once

#include <optional>

#include "scene_file.h"

namespace benchmark_scenes {

// A white room of 6 by 5 m with a little furniture. All its light comes from the sky, through two windows.
inline void WriteWindows(const std::filesystem::path& path) {
  SceneFile file;
  const int white = file.Add({.color = {0.8f, 0.8f, 0.8f}}), wood = file.Add({.color = {0.5f, 0.38f, 0.25f}});
  Mesh walls, furniture;
  // Takes two opposite corners, where AddBox wants the middle and half the size.
  const auto add = [](Mesh& mesh, float3 low, float3 high) { mesh.AddBox((low + high) / 2, (high - low) / 2); };
  add(walls, {-3.2f, -0.2f, -2.7f}, {3.2f, 0, 2.7f});
  add(walls, {-3.2f, 2.7f, -2.7f}, {3.2f, 2.9f, 2.7f});
  add(walls, {-3, 0, -2.7f}, {3, 2.7f, -2.5f});
  add(walls, {-3, 0, 2.5f}, {3, 2.7f, 2.7f});
  add(walls, {3, 0, -2.7f}, {3.2f, 2.7f, 2.7f});
  add(walls, {-3.2f, 0, -2.7f}, {-3, 0.9f, 2.7f});
  add(walls, {-3.2f, 2.2f, -2.7f}, {-3, 2.7f, 2.7f});
  // The boxes before this loop close the wall up to 0.9 and from 2.2 on. The three piers leave
  // gaps at z from -1.7 to -0.5 and from 0.5 to 1.7: two windows, 1.2 wide and 1.3 high.
  for (const float2 pier : {float2{-2.7f, -1.7f}, float2{-0.5f, 0.5f}, float2{1.7f, 2.7f}}) {
    add(walls, {-3.2f, 0.9f, pier.x}, {-3, 2.2f, pier.y});
  }
  add(furniture, {-1.4f, 0.7f, -1.2f}, {0.2f, 0.75f, -0.3f});
  for (const float x : {-1.35f, 0.1f}) add(furniture, {x, 0, -1.1f}, {x + 0.05f, 0.7f, -0.4f});
  add(furniture, {0.6f, 0, -2.5f}, {1.8f, 1.9f, -2});
  file.Place(file.Add(walls, white));
  file.Place(file.Add(furniture, wood));
  // The table top ends at 0.75, so a radius of 0.2 and a middle at 0.95 let the sphere rest on it.
  file.Place(file.Add(Sphere(32), white), {-0.5f, 0.95f, -0.7f}, 0.2f);
  file.SetCamera({2.6f, 1.5f, 2.2f}, {-1, 1.2f, -1.5f}, 1.1f);
  file.Write(path);
}

// A closed room with coloured walls, lit by a panel in the ceiling: light bounces many times.
inline void WriteRoom(const std::filesystem::path& path) {
  SceneFile file;
  const int white = file.Add({.color = {0.75f, 0.75f, 0.75f}});
  const int red = file.Add({.color = {0.65f, 0.06f, 0.05f}}), green = file.Add({.color = {0.12f, 0.45f, 0.15f}});
  const int plastic = file.Add({.color = {0.1f, 0.25f, 0.6f}, .roughness = 0.3f, .ior = 1.5f});
  const int gold = file.Add({.color = {1, 0.77f, 0.34f}, .metallic = 1, .roughness = 0.25f});
  const int panel = file.Add({.color = {0, 0, 0}, .emission = {14, 12, 9}});

  Mesh walls, left, right, light, block;
  // The order and sign of the two edges turn each normal into the room; for the floor, cross(x,
  // -z) is +y.
  walls.AddRectangle({0, 0, 0}, {2, 0, 0}, {0, 0, -2});
  walls.AddRectangle({0, 3, 0}, {2, 0, 0}, {0, 0, 2});
  walls.AddRectangle({0, 1.5f, -2}, {2, 0, 0}, {0, 1.5f, 0});
  walls.AddRectangle({0, 1.5f, 2}, {-2, 0, 0}, {0, 1.5f, 0});
  left.AddRectangle({-2, 1.5f, 0}, {0, 0, -2}, {0, 1.5f, 0});
  right.AddRectangle({2, 1.5f, 0}, {0, 0, 2}, {0, 1.5f, 0});
  // A centimetre below the ceiling: at the same height the two surfaces would coincide and rays
  // could hit either.
  light.AddRectangle({0, 2.99f, 0}, {0.5f, 0, 0}, {0, 0, 0.5f});
  block.AddBox({0, 0, 0}, {0.45f, 0.9f, 0.45f});
  file.Place(file.Add(walls, white));
  file.Place(file.Add(left, red));
  file.Place(file.Add(right, green));
  file.Place(file.Add(light, panel));
  file.Place(file.Add(block, white), {-0.8f, 0.9f, -1}, 1, 0.3f);
  file.Place(file.Add(Sphere(64), plastic), {0.9f, 0.5f, -0.8f}, 0.5f);
  file.Place(file.Add(Sphere(64), gold), {0, 0.35f, -0.2f}, 0.35f);
  file.SetCamera({0, 1.5f, 1.95f}, {0, 1.3f, -2}, 1.2f);
  file.Write(path);
}

// Hundreds of instances of plastic and metal under an even sky.
inline void WriteObjects(const std::filesystem::path& path) {
  SceneFile file;
  std::mt19937 random(1);
  std::uniform_real_distribution<float> unit;
  Mesh ground;
  ground.AddRectangle({0, 0, 0}, {30, 0, 0}, {0, 0, -30});
  file.Place(file.Add(ground, file.Add({.color = {0.5f, 0.5f, 0.5f}})));

  std::vector<int> meshes;
  for (int i = 0; i < 12; ++i) {
    // Of the 12 kinds, 0, 3, 6 and 9 are metal. Even numbers are spheres and odd ones knots, so
    // both shapes occur in both materials.
    const bool is_metal = i % 3 == 0;
    const int material =
        file.Add({.color = {0.2f + 0.7f * unit(random), 0.2f + 0.7f * unit(random), 0.2f + 0.7f * unit(random)},
                  .metallic = is_metal ? 1.0f : 0.0f,
                  .roughness = 0.1f + 0.5f * unit(random),
                  .ior = is_metal ? 1 : 1.5f});
    if (i % 2 == 0) {
      meshes.push_back(file.Add(Sphere(48), material));
      continue;
    }
    Mesh knot;  // a torus wound three times around itself
    knot.AddSurface(256, 24, [](float u, float v) {
      // Over the length of the tube, a goes round twice and b three times. Both end on whole
      // turns, so the two ends meet. c runs round the tube itself.
      const float a = 4 * ccl::kPi * u, b = 6 * ccl::kPi * u, c = 2 * ccl::kPi * v;
      const float ring = 0.55f + 0.25f * std::cos(b) + 0.14f * std::cos(c);
      return float3{ring * std::cos(a), 0.25f * std::sin(b) + 0.14f * std::sin(c), ring * std::sin(a)};
    });
    meshes.push_back(file.Add(knot, material));
  }
  for (int z = 0; z < 24; ++z) {
    for (int x = 0; x < 24; ++x) {
      // Also used as the height of the middle, so that a sphere of radius 1 before scaling touches
      // the ground.
      const float scale = 0.3f + 0.2f * unit(random);
      file.Place(meshes[random() % meshes.size()], {x - 11.5f + 0.3f * unit(random), scale, -z + 0.3f * unit(random)},
                 scale, 6 * unit(random));
    }
  }
  file.SetCamera({0, 4, 6}, {0, 0, -6}, 0.8f);
  file.Write(path);
}

// 2,000 matte shrubs of 1,000 triangles that grow into each other.
inline void WriteInstances(const std::filesystem::path& path) {
  SceneFile file;
  std::mt19937 random(4);
  std::uniform_real_distribution<float> unit;
  Mesh ground, shrub;
  ground.AddRectangle({0, 0, 0}, {40, 0, 0}, {0, 0, -40});
  file.Place(file.Add(ground, file.Add({.color = {0.4f, 0.35f, 0.3f}})));
  shrub.AddSurface(25, 20, [](float u, float v) {
    const float azimuth = -2 * ccl::kPi * u, polar = ccl::kPi * v;
    // The radius runs from 0.7 to 1.3. Whole multiples of the angles keep the surface closed: the
    // seam at u = 0 and 1 agrees, and at both poles sin(6 * polar) is zero.
    const float radius = 1 + 0.3f * std::sin(5 * azimuth) * std::sin(6 * polar);
    return float3{std::sin(polar) * std::cos(azimuth), std::cos(polar), std::sin(polar) * std::sin(azimuth)} * radius;
  });
  const int mesh = file.Add(shrub, file.Add({.color = {0.4f, 0.6f, 0.3f}}));
  // One mesh of 25 * 20 * 2 = 1,000 triangles is stored, and 2,000 nodes refer to it.
  for (int i = 0; i < 2000; ++i) {
    const float scale = 0.2f + 0.25f * unit(random);
    file.Place(mesh, {30 * unit(random) - 15, scale, 2 - 30 * unit(random)}, scale, 6 * unit(random));
  }
  file.SetCamera({0, 5, 6}, {0, 0, -5}, 0.8f);
  file.Write(path);
}

// Leaves cut out of rectangles by the opacity of their texture: rays pass many surfaces before they end.
inline void WriteLeaves(const std::filesystem::path& path) {
  constexpr int kSize = 128;
  std::vector<uint8_t> pixels;
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      const float u = 2.0f * x / kSize - 1, v = static_cast<float>(y) / kSize;
      // Half the leaf's width at this height, with u running from -1 to 1. At v = 0.5 it is 0.8 *
      // 1 * 0.8 = 0.64, so the pixels with |u| below 0.64 are opaque there.
      const float width = 0.8f * std::sin(ccl::kPi * v) * (1 - 0.4f * v);
      const bool is_vein = std::abs(u) < 0.04f || std::abs(std::fmod(std::abs(u) * 0.7f + v, 0.18f)) < 0.02f;
      pixels.insert(pixels.end(), {static_cast<uint8_t>(is_vein ? 150 : 70), static_cast<uint8_t>(is_vein ? 190 : 140),
                                   static_cast<uint8_t>(50), static_cast<uint8_t>(std::abs(u) < width ? 255 : 0)});
    }
  }
  // The picture takes a detour through a file that is removed again; what goes into the scene are
  // the bytes of the finished PNG.
  const std::string name = path.string() + ".leaf.png";
  auto output = OIIO::ImageOutput::create(name);
  output->open(name, OIIO::ImageSpec(kSize, kSize, 4, OIIO::TypeDesc::UINT8));
  output->write_image(OIIO::TypeDesc::UINT8, pixels.data());
  output->close();
  std::ifstream png(name, std::ios::binary);
  const std::vector<uint8_t> bytes{std::istreambuf_iterator<char>(png), {}};
  std::filesystem::remove(name);

  SceneFile file;
  std::mt19937 random(2);
  std::uniform_real_distribution<float> unit;
  Mesh ground, leaves;
  ground.AddRectangle({0, 0, 0}, {20, 0, 0}, {0, 0, -20});
  file.Place(file.Add(ground, file.Add({.color = {0.35f, 0.3f, 0.25f}})));
  for (int i = 0; i < 3000; ++i) {
    // Spreads the leaves evenly through a ball of radius 1. Height and azimuth give an even
    // direction, and the cube root makes up for the outer shells having more room; without it the
    // leaves would crowd in the middle.
    const float azimuth = 2 * ccl::kPi * unit(random), height = 2 * unit(random) - 1, reach = std::cbrt(unit(random));
    const float ring = std::sqrt(1 - height * height) * reach;
    const float3 place{ring * std::cos(azimuth), 1.5f + height * reach, ring * std::sin(azimuth)};
    const float3 y = ccl::normalize(float3{unit(random) - 0.5f, unit(random) - 0.2f, unit(random) - 0.5f});
    const float3 x = ccl::normalize(cross(y, {unit(random) - 0.5f, 0.1f, unit(random) - 0.5f}));
    // Half sizes again, so a leaf is 0.14 wide and 0.2 long.
    leaves.AddRectangle(place, x * 0.07f, y * 0.1f);
  }
  const int bush = file.Add(leaves, file.Add({.color = {1, 1, 1}, .png = bytes}));
  // Four rows of four, as i / 4 is a whole number: bush 6 stands at x = 1.2, z = -2.6. The
  // different turns hide that it is the same bush.
  for (int i = 0; i < 16; ++i) file.Place(bush, {2.6f * (i % 4) - 4, 0, -2.6f * (i / 4)}, 1, i * 1.3f);
  file.SetCamera({0.5f, 3, 6}, {0, 1.2f, -2}, 0.8f);
  file.Write(path);
}

// A hall with a thousand small coloured lamps.
inline void WriteLamps(const std::filesystem::path& path) {
  SceneFile file;
  std::mt19937 random(3);
  std::uniform_real_distribution<float> unit;
  Mesh hall, pillar;
  // The floor, ceiling and side walls span z from -30 to 10. The ends stay open, so the faint sky
  // of kScenes gets in.
  hall.AddRectangle({0, 0, -10}, {10, 0, 0}, {0, 0, -20});
  hall.AddRectangle({0, 5, -10}, {10, 0, 0}, {0, 0, 20});
  hall.AddRectangle({-10, 2.5f, -10}, {0, 0, -20}, {0, 2.5f, 0});
  hall.AddRectangle({10, 2.5f, -10}, {0, 0, 20}, {0, 2.5f, 0});
  pillar.AddBox({0, 2.5f, 0}, {0.3f, 2.5f, 0.3f});
  const int stone = file.Add({.color = {0.6f, 0.58f, 0.55f}, .roughness = 0.4f, .ior = 1.45f});
  file.Place(file.Add(hall, stone));
  const int column = file.Add(pillar, stone);
  // Pairs at x = 4 and -4, with 3 between the pairs: i / 2 drops the remainder, so z goes 2, 2,
  // -1, -1 and on to -22.
  for (int i = 0; i < 18; ++i) file.Place(column, {i % 2 ? 4.0f : -4.0f, 0, 2.0f - 2 * (i / 2 * 1.5f)});

  std::vector<int> bulbs;
  for (int i = 0; i < 8; ++i) {
    const float3 color{unit(random), unit(random), unit(random)};
    Mesh bulb;
    bulb.AddBox({0, 0, 0}, {0.03f, 0.03f, 0.03f});
    // Scaled until the strongest channel is 12, so the lamps differ in hue more than in
    // brightness: {0.5, 0.25, 1} becomes {6, 3, 12}.
    bulbs.push_back(file.Add(bulb, file.Add({.color = {0, 0, 0}, .emission = color * (12 / reduce_max(color))})));
  }
  for (int i = 0; i < 1000; ++i) {
    file.Place(bulbs[random() % bulbs.size()],
               {19 * unit(random) - 9.5f, 0.5f + 4.2f * unit(random), 4 - 32 * unit(random)});
  }
  file.SetCamera({0, 1.8f, 6}, {0, 1.6f, -10}, 1.0f);
  file.Write(path);
}

// A landscape of a million triangles in one mesh.
inline void WriteLandscape(const std::filesystem::path& path) {
  SceneFile file;
  Mesh land;
  // 1000 * 500 cells of two triangles make the million. v runs towards -z, which makes the normals
  // from AddSurface point up.
  land.AddSurface(1000, 500, [](float u, float v) {
    const float x = 60 * (u - 0.5f), z = -40 * v + 4;
    float height = 0, size = 1;
    // Each octave halves both the height and the length of the waves, from 1 down to 1/64. The
    // heights add up to less than 2 either way.
    for (int octave = 0; octave < 7; ++octave, size *= 0.5f) {
      height += size * std::sin(x / size * 0.7f + octave) * std::cos(z / size * 0.6f + 2 * octave);
    }
    return float3{x, height, z};
  });
  file.Place(file.Add(land, file.Add({.color = {0.45f, 0.42f, 0.36f}})));
  file.SetCamera({0, 6, 6}, {0, 0, -12}, 0.9f);
  file.Write(path);
}

inline void CopyReadingRoom(const std::filesystem::path& path) {
  // SAMPLES_FOLDER has to be defined by the build as a string literal, as it is joined to the next
  // one. copy_file throws if the target exists; MeasureEfficiency calls this just when it doesn't.
  std::filesystem::copy_file(SAMPLES_FOLDER "/reading-room.glb", path);
}

struct BenchmarkScene {
  const char* name;
  void (*write)(const std::filesystem::path&);
  std::optional<float3> sky;  // of one colour; without it a clear sky with the sun
};

// The name selects a scene on the command line and also forms its file names, so it must be unique
// and fit for a path. main keeps "edits" for itself.
inline constexpr BenchmarkScene kScenes[] = {
    {"windows", WriteWindows, float3{4, 4, 4}},      {"room", WriteRoom, float3{0, 0, 0}},
    {"objects", WriteObjects, float3{1, 1, 1}},      {"instances", WriteInstances, float3{1, 1, 1}},
    {"leaves", WriteLeaves, float3{1, 1, 1}},        {"lamps", WriteLamps, float3{0.02f, 0.02f, 0.02f}},
    {"reading-room", CopyReadingRoom, std::nullopt},
};

}  // namespace benchmark_scenes
