/*
 * Finds points on triangles that give light and tells how likely each was to be found. The
 * constructor gives each shining instance one emitter in the caller's list, and MakePart builds a
 * light tree in mesh space, shared by instances with the same mesh and shader. Sample moves the
 * receiver into that space, lets the tree choose a triangle, then picks a point or a direction on
 * it. Density does the same sums for a hit found another way, so a change to either must be made
 * in both.
 */
#include "kernel/shining_meshes.h"

#include <algorithm>
#include <map>

#include "kernel/solid_angle.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Of more than these the corners are worked out whenever they are needed.
constexpr size_t kMostPlacedTriangles = 1'000'000;

bool Shines(const SceneData& scene, uint32_t shader) {
  const ShaderProgram* program = shader < scene.shaders.size() ? scene.shaders[shader].get() : nullptr;
  return program && !(is_zero(program->mean_emission) && is_zero(program->mean_emission_behind));
}

// Where a line through a triangle's plane meets it. Directions on its edge are pulled inside.
bool Meet(const Surfaces::Triangle& triangle, float3 origin, float3 direction, Hit& hit) {
  const float3 edge1 = triangle.corners[1] - triangle.corners[0], edge2 = triangle.corners[2] - triangle.corners[0];
  const float3 from = origin - triangle.corners[0], p = cross(direction, edge2), q = cross(from, edge1);
  const float determinant = dot(edge1, p);
  if (determinant == 0) return false;
  hit.u = saturate(dot(from, p) / determinant);
  // The limit on v depends on u, so that the point stays in the triangle: u = 0.7 with v = 0.31
  // becomes v = 0.3.
  hit.v = std::clamp(dot(direction, q) / determinant, 0.0f, 1 - hit.u);
  hit.distance = dot(edge2, q) / determinant;
  return hit.distance > 0;
}

}  // namespace

ShiningMeshes::ShiningMeshes(const SceneData& scene, const Surfaces& surfaces, std::vector<Emitter>& emitters)
    : surfaces_(&surfaces) {
  std::vector<bool> mesh_shines(scene.meshes.size());
  for (size_t i = 0; i < scene.meshes.size(); ++i) {
    const std::vector<uint32_t>& shaders = scene.meshes[i].shaders;
    mesh_shines[i] = std::any_of(shaders.begin(), shaders.end(), [&](uint32_t s) { return Shines(scene, s); });
  }

  size_t placed_count = 0;
  // Instances with the same shader for triangles without one of their own shine alike.
  std::map<std::pair<uint32_t, uint32_t>, const Part*> known;
  const size_t instance_count = scene.instances ? scene.instances->size() : 0;
  for (uint32_t i = 0; i < instance_count; ++i) {
    const InstanceData& instance = (*scene.instances)[i];
    if (instance.mesh >= scene.meshes.size() || !(mesh_shines[instance.mesh] || Shines(scene, instance.shader)))
      continue;
    // A null stays in the map when MakePart finds nothing, so later instances of the same pair are
    // skipped without trying again.
    const auto [place, is_new] = known.try_emplace({instance.mesh, instance.shader}, nullptr);
    if (is_new) {
      if (auto part = MakePart(scene, surfaces, i)) {
        place->second = part.get();
        parts_.push_back(std::move(part));
      }
    }
    if (!place->second) continue;

    const Transform& t = instance.object_to_world;
    const float3 x = transform_column(t, 0), y = transform_column(t, 1), z = transform_column(t, 2);
    const float volume = std::abs(dot(x, cross(y, z)));
    if (!(volume > 0 && std::isfinite(volume))) continue;  // flattened: only scattered rays find it

    const Emitter& all = place->second->tree.All();
    Emitter emitter;
    // The bits of the number choose high or low for each axis: 5 takes high x, low y and high z.
    for (int corner = 0; corner < 8; ++corner) {
      emitter.box.Include(
          transform_point(t, {corner & 1 ? all.box.high.x : all.box.low.x, corner & 2 ? all.box.high.y : all.box.low.y,
                              corner & 4 ? all.box.high.z : all.box.low.z}));
    }
    // The mean scale of the axes. Area grows with its square: lengths 1, 1 and 8 at right angles
    // give volume 8, scale 2 and four times the intensity, an estimate unless the scaling is even.
    const float scale = std::cbrt(volume);
    emitter.intensity = all.intensity * sqr(scale);
    // Lengths equal to the scale also mean right angles, as shearing takes away volume: three
    // lengths of 1 with volume 0.5 give scale 0.79 and fail. Otherwise the bounds on the normals
    // might not hold in world space, and the emitter keeps its defaults.
    const auto keeps_length = [scale](float3 axis) { return std::abs(len(axis) / scale - 1) < 0.01f; };
    if (keeps_length(x) && keeps_length(y) && keeps_length(z)) {
      emitter.axis = safe_normalize(transform_direction(t, all.axis), {0, 0, 1});
      emitter.cos_normals = all.cos_normals;
    }
    emitters.push_back(emitter);
    // Pushed together with the emitter, so both lists keep the same order. The pointer stays good
    // while parts_ grows, because that vector holds owners and not the parts themselves.
    instances_.push_back({i, place->second, t, transform_inverse(t), {}});
    const std::vector<uint32_t>& triangles = place->second->triangles;
    // An instance is placed whole or not at all. One that would exceed the limit is passed over,
    // and a smaller one after it may still fit.
    if (placed_count + triangles.size() <= kMostPlacedTriangles) {
      placed_count += triangles.size();
      for (const uint32_t triangle : triangles) instances_.back().placed.push_back(surfaces.PlaceTriangle(i, triangle));
    }
  }
}

std::unique_ptr<ShiningMeshes::Part> ShiningMeshes::MakePart(const SceneData& scene, const Surfaces& surfaces,
                                                             uint32_t instance) {
  const MeshData& mesh = scene.meshes[(*scene.instances)[instance].mesh];
  if (!mesh.triangles || !mesh.positions) return nullptr;
  const std::vector<float3>& positions = *mesh.positions;
  const std::vector<int>& vertices = *mesh.triangles;

  auto part = std::make_unique<Part>();
  std::vector<Emitter> emitters;
  // Widened before multiplying, so that a large t can't wrap around. An incomplete triple at the
  // end is ignored: 8 indices give two triangles.
  for (uint32_t t = 0; 3 * size_t{t} + 2 < vertices.size(); ++t) {
    const uint32_t shader = surfaces.FindShader(instance, t);
    if (!Shines(scene, shader)) continue;
    float3 corners[3];
    Emitter emitter;
    bool is_valid = true;
    for (int c = 0; c < 3 && is_valid; ++c) {
      const auto vertex = static_cast<size_t>(vertices[3 * size_t{t} + c]);
      is_valid = vertex < positions.size() && is_finite(positions[vertex]);
      if (is_valid) emitter.box.Include(corners[c] = positions[vertex]);
    }
    if (!is_valid) continue;
    const float3 normal = cross(corners[1] - corners[0], corners[2] - corners[0]);
    if (!(len(normal) > 0)) continue;

    const ShaderProgram& program = *scene.shaders[shader];
    const float front = luminance(program.mean_emission), behind = luminance(program.mean_emission_behind);
    // Area times the brighter side: legs of 2 and 3 at a right angle give a cross product of
    // length 6, so area 3, and luminances of 5 and 2 then make 15.
    emitter.intensity = 0.5f * len(normal) * std::max(front, behind);
    if (front == 0 || behind == 0) {
      emitter.axis = safe_normalize(front > 0 ? normal : -normal, {0, 0, 1});
      emitter.cos_normals = 1;
    }
    emitters.push_back(emitter);
    // Grows in step with the emitters, so an emitter's number finds its triangle, and the rising t
    // keeps the list sorted for the search in Density.
    part->triangles.push_back(t);
  }
  part->tree = LightTree(emitters);
  return part->tree.empty() ? nullptr : std::move(part);
}

// Normals need the inverse transpose of the matrix that moves points. From world to object that is
// the transpose of object_to_world.
Receiver ShiningMeshes::Instance::ToObject(const Receiver& receiver) const {
  return {transform_point(world_to_object, receiver.position),
          safe_normalize(transform_direction_transposed(object_to_world, receiver.normal)), receiver.two_sided};
}

Surfaces::Triangle ShiningMeshes::Place(const Instance& instance, uint32_t emitter) const {
  if (!instance.placed.empty()) return instance.placed[emitter];
  return surfaces_->PlaceTriangle(instance.index, instance.part->triangles[emitter]);
}

bool ShiningMeshes::Sample(uint32_t number, const Receiver& receiver, float pick, float2 u, Hit& hit, float3& direction,
                           float& density) const {
  const Instance& instance = instances_[number];
  const LightTree::Choice choice = instance.part->tree.Sample(instance.ToObject(receiver), pick);
  if (!(choice.probability > 0)) return false;
  hit.instance = instance.index;
  hit.triangle = instance.part->triangles[choice.emitter];

  const Surfaces::Triangle triangle = Place(instance, choice.emitter);
  hit.normal = triangle.normal;
  const float3 a = triangle.corners[0] - receiver.position;
  const float3 edge1 = triangle.corners[1] - triangle.corners[0], edge2 = triangle.corners[2] - triangle.corners[0];
  if (LooksSmall(a, edge1, edge2)) {
    // The root keeps points from crowding at the first corner: u = (0.25, 0.5) gives root 0.5 and
    // both coordinates 0.25.
    const float root = std::sqrt(u.x);
    hit.u = root * (1 - u.y);
    hit.v = root * u.y;
    const float3 offset = a + edge1 * hit.u + edge2 * hit.v;
    hit.distance = len(offset);
    if (!(hit.distance > 0)) return false;
    direction = offset * (1 / hit.distance);
    const float length = len(triangle.normal);
    // The normal isn't of unit length: half its length serves as the area, and dividing by its
    // length leaves a cosine.
    density = choice.probability *
              DensityOfArea(0.5f * length, hit.distance, std::abs(dot(triangle.normal, direction)) / length);
  } else {
    const float solid_angle = SolidAngle(a, a + edge1, a + edge2);
    if (!(solid_angle > 0)) return false;
    direction = SampleSphericalTriangle(a, a + edge1, a + edge2, solid_angle, u);
    if (!Meet(triangle, receiver.position, direction, hit)) return false;
    density = choice.probability / solid_angle;
  }
  return density > 0;
}

uint32_t ShiningMeshes::Find(uint32_t instance) const {
  // Needs rising indices, which the constructor's loop provides. Instances it skipped give kNone.
  const auto place = std::lower_bound(instances_.begin(), instances_.end(), instance,
                                      [](const Instance& a, uint32_t index) { return a.index < index; });
  if (place == instances_.end() || place->index != instance) return kNone;
  return static_cast<uint32_t>(place - instances_.begin());
}

float ShiningMeshes::Density(uint32_t number, const Receiver& receiver, const Hit& hit, float3 direction) const {
  const Instance& instance = instances_[number];
  const std::vector<uint32_t>& triangles = instance.part->triangles;
  const auto place = std::lower_bound(triangles.begin(), triangles.end(), hit.triangle);
  // Triangles that don't shine were left out of the part, so Sample can't find them.
  if (place == triangles.end() || *place != hit.triangle) return 0;
  const auto emitter = static_cast<uint32_t>(place - triangles.begin());
  const float probability = instance.part->tree.Probability(instance.ToObject(receiver), emitter);

  const Surfaces::Triangle triangle = Place(instance, emitter);
  const float3 a = triangle.corners[0] - receiver.position;
  const float3 edge1 = triangle.corners[1] - triangle.corners[0], edge2 = triangle.corners[2] - triangle.corners[0];
  if (!LooksSmall(a, edge1, edge2)) {
    const float solid_angle = SolidAngle(a, a + edge1, a + edge2);
    return solid_angle > 0 ? probability / solid_angle : 0;
  }
  // The distance comes from the triangle's plane, not from hit.distance. Its sign is lost in the
  // square, and a cosine of 0 makes the density 0.
  const float length = len(triangle.normal), distance = dot(a, triangle.normal) / dot(direction, triangle.normal);
  return probability * DensityOfArea(0.5f * length, distance, std::abs(dot(triangle.normal, direction)) / length);
}

}  // namespace ccl
