/*
 * Each scene here is drawn from one stream of random numbers, so the seed and the order of the
 * draws decide everything in it, and one more draw anywhere changes all that follows. The room
 * spans x from 0 to width, y from 0 (the floor) to height and z from 0 to depth; the camera stands
 * near z = depth and looks toward z = 0. MakeRandomScene adds materials before the shapes that use
 * their indices, puts up walls, sky, lamps and things, then finishes the mesh and aims the camera.
 * The helpers that build walls also hand back a point worth looking at, which serves as the
 * camera's target unless a thing is picked instead.
 */
#include "Scene.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "SceneBuilder.h"
#include "scene/scene.h"
#include "scene/shader_nodes.h"
#include "util/math.h"

namespace oidn::training {
namespace {

using ccl::float3;
using ccl::kPi;

struct Room {
  float width, height, depth;
};

// A single draw picks the kind: 50% rough with the default roughness of 1, 30% glossy, 14% metal
// and 6% glass.
Material MakeRandomMaterial(Random& random) {
  Material material;
  material.texture = MakeRandomTexture(random, 0.4f);
  const float kind = random.Uniform();
  if (kind < 0.5f) return material;  // rough

  // Nearly a third are close to mirrors; the rest spread evenly over the rougher range.
  material.roughness = random.Chance(0.3f) ? 0.02f : random.Range(0.05f, 0.7f);
  if (kind < 0.8f) return material;
  if (kind < 0.94f) {
    material.kind = Material::kMetal;
  } else {
    material.kind = Material::kGlass;
    // This replaces the whole texture drawn above, so glass gets a bright color of its own.
    material.texture = {.a = random.Color(0.8f, 1, 0.2f)};
  }
  return material;
}

// A rectangle that stands upright, by what a person sees who faces it: across, up and toward the person.
struct Wall {
  // The vectors across and out have length 1 and lie along an axis, and across x up = out. A quad
  // spanned by across and up therefore faces the room.
  float3 corner, across, out;
  float width, height;

  float3 At(float x, float y, float distance = 0) const {
    return corner + across * x + out * distance + float3{0, y, 0};
  }
};

// Folds of a thin cloth in front of a wall.
void AddCurtain(SceneBuilder& scene, Random& random, const Wall& wall, float left, float right, float low, float high) {
  const int cloth = scene.AddMaterial({.texture = {.a = random.Color(0.5f, 0.95f, 0.3f)},
                                       .kind = random.Chance(0.7f) ? Material::kCloth : Material::kSurface});
  const float fold = random.Range(0.05f, 0.2f), depth = random.Range(0.01f, 0.05f),
              distance = random.Range(0.08f, 0.2f);
  // Two waves push the cloth out and in, by at most 1.3 * depth together. With the extremes, 0.08
  // - 1.3 * 0.05 = 0.015, so it stays in front of the wall's plane.
  const auto at = [&](float x, float y) {
    return wall.At(x, y, distance + depth * std::sin(2 * kPi * x / fold) + 0.3f * depth * std::sin(5 * x + 2));
  };
  // Twelve strips make one fold. The last strip may end up to one step past the right edge.
  const float step = fold / 12;
  for (float x = left; x < right; x += step) {
    scene.AddSmoothQuad(
        at(x, low), at(x + step, low), at(x + step, high), at(x, high),
        [&](float3 corner) {
          // The normal function is given only a point, so its place along the wall is recovered by
          // projection; out and up are perpendicular to across and drop out. A central difference
          // gives the tangent there, and its cross product with up points into the room.
          // Neighbouring strips get the same normal at their shared edge, which hides the seams.
          const float place = dot(corner - wall.corner, wall.across), e = 0.1f * step;
          return normalize(cross(at(place + e, low) - at(place - e, low), {0, 1, 0}));
        },
        cloth);
  }
}

// A wall with a hole for the daylight, bars in it, and sometimes slats or curtains before it. Returns a place on a bar.
float3 AddWallWithWindow(SceneBuilder& scene, Random& random, const Wall& wall, int material) {
  // The ranges can't cross: the hole is at least 0.15 of the wall's width, and at least 0.8 high
  // in the lowest room (2.4 - 0.6 - 1).
  const float left = wall.width * random.Range(0.05f, 0.4f), right = wall.width * random.Range(0.55f, 0.95f);
  const float low = random.Range(0.05f, 1), high = wall.height - random.Range(0.1f, 0.6f);
  // Strips below and above take the full width, and the two at the sides only the height of the
  // hole, so none overlap.
  const auto add = [&](float x0, float x1, float y0, float y1) {
    scene.AddQuad(wall.At(x0, y0), wall.across * (x1 - x0), {0, y1 - y0, 0}, material);
  };
  add(0, wall.width, 0, low);
  add(0, wall.width, high, wall.height);
  add(0, left, low, high);
  add(right, wall.width, low, high);

  const int paint = random.Chance(0.6f) ? scene.AddMaterial({.texture = {.a = random.Color(0.7f, 0.9f, 0.1f)}})
                                        : scene.AddMaterial(MakeRandomMaterial(random));
  const auto add_bar = [&](float x0, float x1, float y0, float y1, float depth) {
    // The signs are dropped because across and out can point along a negative axis, while a box
    // needs positive sides.
    const float3 size = wall.across * (x1 - x0) + wall.out * depth + float3{0, y1 - y0, 0};
    scene.AddBox(wall.At((x0 + x1) / 2, (y0 + y1) / 2), {std::abs(size.x), std::abs(size.y), std::abs(size.z)},
                 std::identity(), paint);
  };
  const float bar = random.LogRange(0.015f, 0.1f), depth = random.Range(0.03f, 0.15f);
  const int columns = 1 + random.Below(4), rows = 1 + random.Below(4);
  // One bar more than there are columns, as both edges get one: with columns = 1 there are just
  // the two of the frame. The rows work the same way.
  for (int i = 0; i <= columns; ++i) {
    const float x = ccl::mix(left, right, static_cast<float>(i) / static_cast<float>(columns));
    add_bar(x - bar / 2, x + bar / 2, low, high, depth);
  }
  for (int i = 0; i <= rows; ++i) {
    const float y = ccl::mix(low, high, static_cast<float>(i) / static_cast<float>(rows));
    add_bar(left, right, y - bar / 2, y + bar / 2, depth);
  }

  // 15% slats, 45% curtains, and the other 40% stay bare.
  const float dressing = random.Uniform();
  if (dressing < 0.15f) {
    for (float y = low; y < high; y += 0.05f) {
      // Slats start 0.08 from the wall's plane, just clear of the bars, which are centered on it
      // and reach out at most 0.15 / 2 = 0.075. Each rises by 0.025 over its depth of 0.04, so
      // light passes between them at a slant.
      scene.AddQuad(wall.At(left, y, 0.08f), wall.across * (right - left), wall.out * 0.04f + float3{0, 0.025f, 0},
                    paint);
    }
  } else if (dressing < 0.6f) {
    // Each curtain covers at most about half of the hole, so two can meet but hardly overlap.
    const float share = random.Range(0.1f, 0.5f) * (right - left);
    AddCurtain(scene, random, wall, left - 0.2f, left + share, 0.02f, high + 0.05f);
    if (random.Chance(0.6f)) AddCurtain(scene, random, wall, right - share, right + 0.2f, 0.02f, high + 0.05f);
  }
  return wall.At(random.Chance(0.5f) ? left : right, random.Range(low, high));
}

// Returns what is worth a look.
float3 AddWalls(SceneBuilder& scene, Random& random, const Room& room, int paint, int floor) {
  const auto [w, h, d] = room;
  const int other_paint = random.Chance(0.4f) ? scene.AddMaterial(MakeRandomMaterial(random)) : paint;
  // For all quads of the room, the order of the two sides makes their cross product point inward.
  // Swapping them would turn the normal away from the camera.
  scene.AddQuad({0, 0, d}, {w, 0, 0}, {0, 0, -d}, floor);
  scene.AddQuad({0, h, 0}, {w, 0, 0}, {0, 0, d}, paint);
  scene.AddQuad({w, 0, d}, {-w, 0, 0}, {0, h, 0}, paint);  // behind the camera
  // No window in 30% of rooms. Otherwise the wall opposite the camera is favoured: 0.7 * (1/2 +
  // 1/6), about 47%, against about 12% for each side wall.
  const int window = random.Chance(0.3f) ? -1 : random.Chance(0.5f) ? 0 : random.Below(3);
  const Wall walls[] = {{{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, w, h},
                        {{0, 0, d}, {0, 0, -1}, {1, 0, 0}, d, h},
                        {{w, 0, 0}, {0, 0, 1}, {-1, 0, 0}, d, h}};
  // A point on the far wall, kept only if no wall has a window.
  float3 sight{random.Range(0, w), random.Range(0, h), 0};
  for (int i = 0; i < 3; ++i) {
    const int material = i == 1 ? other_paint : paint;
    if (i == window) {
      sight = AddWallWithWindow(scene, random, walls[i], material);
    } else {
      scene.AddQuad(walls[i].corner, walls[i].across * walls[i].width, {0, h, 0}, material);
    }
  }
  return sight;
}

// The product's own sky with the sun somewhere, or an even one.
void AddSky(Random& random, ccl::Scene& scene) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* background = graph->create_node<ccl::BackgroundNode>();
  if (random.Chance(0.6f)) {
    auto* sky = graph->create_node<ccl::SkyTextureNode>();
    sky->set("sun_disc", random.Chance(0.7f));
    sky->set("sun_size", random.LogRange(0.01f, 0.1f));
    // In radians, so the sun stands between about 6 and 80 degrees above the horizon.
    sky->set("sun_elevation", random.Range(0.1f, 1.4f));
    sky->set("sun_rotation", random.Range(0, 2 * kPi));
    graph->connect(sky->output("Color"), background->input("Color"));
    background->set("strength", random.LogRange(0.03f, 0.3f));
  } else {
    background->set("color", random.Color(0.5f, 1, 0.5f));
    background->set("strength", random.LogRange(0.3f, 8));
  }
  graph->connect(background->output("Background"), graph->output()->input("Surface"));
  scene.default_background->set_graph(std::move(graph));
  scene.default_background->tag_update(&scene);
}

// From large panels to small bulbs, of much the same power.
void AddLamp(SceneBuilder& scene, Random& random, const Room& room, float height) {
  const float size = random.LogRange(0.03f, 1);
  // Emission falls with the square of the size as the area grows with it: a lamp of size 0.1 is
  // 100 times as bright as one of size 1, with a hundredth of its area.
  const int material =
      scene.AddMaterial({.emission = random.Color(0.6f, 1, 0.4f) * (random.LogRange(1, 12) / (size * size))});
  const float3 at{random.Range(0.1f, 0.9f) * room.width, height, random.Range(0.1f, 0.9f) * room.depth};
  if (random.Chance(0.5f)) {
    // The panel hangs 0.01 below the given height, as two surfaces in the ceiling's plane would
    // fight for the same hits. It faces down.
    scene.AddQuad(at - float3{size / 2, 0.01f, size / 2}, {size, 0, 0}, {0, 0, size}, material);
  } else {
    scene.AddSphere(at - float3{0, random.Range(0.3f, 1.6f), 0}, float3{0.5f, 0.5f, 0.5f} * size, material, 8);
  }
}

// Directions toward the corners of the cube are somewhat likelier than others. A draw of zero
// length gives straight up.
float3 RandomDirection(Random& random) {
  return ccl::safe_normalize({random.Range(-1, 1), random.Range(-1, 1), random.Range(-1, 1)}, {0, 1, 0});
}

// Boxes, balls, shelves and fences, bars, or leaves.
void AddThing(SceneBuilder& scene, Random& random, float3 at, float size, const std::vector<int>& materials) {
  const float angle = random.Chance(0.3f) ? 0 : random.Range(0, kPi);
  const float tilt = random.Chance(0.7f) ? 0 : random.Range(0, kPi);
  // Tilts about x first, then turns about the upright axis. With a tilt of 0, which is the most
  // common, things stay upright.
  const auto turn = [=](float3 v) {
    const float3 tilted{v.x, v.y * std::cos(tilt) - v.z * std::sin(tilt), v.y * std::sin(tilt) + v.z * std::cos(tilt)};
    return float3{tilted.x * std::cos(angle) + tilted.z * std::sin(angle), tilted.y,
                  tilted.z * std::cos(angle) - tilted.x * std::sin(angle)};
  };
  // The list must not be empty. Each call draws again, so the pieces of one thing can differ in
  // material.
  const auto any = [&] { return materials[random.Below(static_cast<int>(materials.size()))]; };

  const int kind = random.Below(10);
  if (kind < 3) {
    const float3 sides{random.Range(0.2f, 1.5f), random.Range(0.2f, 1.2f), random.Range(0.2f, 1.5f)};
    scene.AddBox(at, sides * size, turn, any());
  } else if (kind < 5) {
    scene.AddSphere(at, float3{random.Range(0.4f, 0.6f), random.Range(0.3f, 0.7f), 0.5f} * size, any());
  } else if (kind < 7) {
    // Between 5 and 16 pieces, 0.15 * size apart. Each is at most 0.9 of that distance thick, so
    // gaps remain. The whole division count / 2 centers the row: 5 pieces run from -2 to 2, 6 from
    // -3 to 2.
    const int count = 5 + random.Below(12);
    const float3 step = turn({size * 0.15f, 0, 0});
    const float thickness = random.Range(0.2f, 0.9f) * 0.15f;
    for (int i = 0; i < count; ++i) {
      const float3 sides{thickness, random.Range(0.7f, 1), random.Range(0.1f, 0.6f)};
      scene.AddBox(at + step * static_cast<float>(i - count / 2), sides * size, turn, any());
    }
  } else if (kind < 8) {
    // The bars are scattered in the plane across their length and share one turn, so they stay
    // parallel.
    for (int i = 0; i < 6; ++i) {
      const float3 offset = turn(float3{random.Range(-1, 1), 0, random.Range(-1, 1)} * size);
      scene.AddBox(at + offset, float3{0.015f, 2, 0.015f} * size, turn, any());
    }
  } else {
    // All 250 quads share this one material. Its scale of 0 fits the pattern once to each quad, so
    // each shows one leaf.
    const int leaf = random.Chance(0.4f) ? any()
                                         : scene.AddMaterial({.texture = {.pattern = Pattern::kLeaf,
                                                                          .a = random.Color(0.2f, 0.6f, 0.8f),
                                                                          .b = random.Color(0.3f, 0.9f, 0.5f),
                                                                          .scale = 0}});
    for (int i = 0; i < 250; ++i) {
      const float3 offset = float3{random.Range(-1, 1), random.Range(-1, 1), random.Range(-1, 1)} * (size * 0.7f);
      scene.AddQuad(at + offset, RandomDirection(random) * (size * 0.1f), RandomDirection(random) * (size * 0.2f),
                    leaf);
    }
  }
}

}  // namespace

void MakeRandomScene(Random& random, ccl::Scene& target) {
  SceneBuilder scene(target);
  const bool is_indoors = random.Chance(0.75f);
  // The sizes matter outdoors too, where they bound the places of things, lamps and camera.
  const Room room{random.Range(3, 7), random.Range(2.4f, 3.5f), random.Range(3, 8)};

  const int paint = scene.AddMaterial({.texture = {.a = random.Color(0.3f, 0.9f, 0.3f)}});
  const int floor = random.Chance(0.8f) ? scene.AddMaterial(MakeRandomMaterial(random)) : paint;
  float3 sight{room.width / 2, 1, 0};
  if (is_indoors) {
    sight = AddWalls(scene, random, room, paint, floor);
  } else {
    scene.AddQuad({-30, 0, 30}, {60, 0, 0}, {0, 0, -60}, floor);
    if (random.Chance(0.4f)) scene.AddQuad({0, 0, 0}, {room.width, 0, 0}, {0, room.height, 0}, paint);
  }
  AddSky(random, target);
  const int num_lamps = random.Below(is_indoors ? 4 : 2);
  for (int i = 0; i < num_lamps; ++i) AddLamp(scene, random, room, is_indoors ? room.height : random.Range(2, 5));

  std::vector<int> materials;
  for (int i = 0; i < 8; ++i) materials.push_back(scene.AddMaterial(MakeRandomMaterial(random)));
  std::vector<float3> places;
  for (int group = 5 + random.Below(12); group > 0; --group) {
    // Smaller things lie around large ones, and on them.
    const float size = random.LogRange(0.15f, 1);
    const float3 at{random.Range(0.1f, 0.9f) * room.width,
                    random.Chance(0.7f) ? size / 2 : random.Range(0, room.height * 0.8f),
                    random.Range(0.03f, 0.7f) * room.depth};
    // At least five groups are made, so the pick of a place for the camera below always finds one.
    places.push_back(at);
    AddThing(scene, random, at, size, materials);
    for (int i = random.Below(5); i > 0; --i) {
      AddThing(scene, random, at + RandomDirection(random) * (0.8f * size), size * random.LogRange(0.15f, 0.8f),
               materials);
    }
  }
  // The mesh takes over the builder's lists here, so every material and shape has to be added
  // before.
  scene.Finish();

  const float3 eye{random.Range(0.15f, 0.85f) * room.width, random.Range(0.5f, is_indoors ? room.height - 0.4f : 3),
                   room.depth - 0.15f};
  if (random.Chance(0.7f)) sight = places[random.Below(static_cast<int>(places.size()))];
  SceneBuilder::PointCamera(target, eye, sight, random.LogRange(0.07f, 0.45f));
}

}  // namespace oidn::training
