/*
 * Turns the emissive triangles of mesh instances into lights that can be sampled. Shining
 * triangles become patches, a part holds the patches of a mesh and a light tree over them in
 * object space, and instances with equal sources share one part. Sample takes the receiver into
 * object space to choose a patch, then samples the solid angle of that patch in the world. Pdf
 * goes from a hit triangle back to its patch and repeats the calculation. Emitters, instances and
 * patches are found by their position, so the vectors that hold them have to stay in step.
 */
#include "kernel/light/mesh_lights.h"

#include <algorithm>
#include <map>

#include "kernel/sampling/sampler.h"
#include "kernel/sampling/solid_angle.h"
#include "svm/program.h"

namespace ccl {
namespace {

// At how many places a textured mesh is looked at to see where it shines, and how many of them on one triangle.
constexpr size_t kPlacesOfMesh = 16'384, kPlacesOfTriangle = 1'024;

// Of more than these the corners are worked out whenever they are needed.
constexpr size_t kMostPlacedPatches = 1'000'000;

// An index beyond the shaders or an empty slot counts as dark, so after a true result the program
// can be used without another check.
bool Emits(const SceneData& scene, uint32_t shader) {
  const ShaderProgram* program = shader < scene.shaders.size() ? scene.shaders[shader].get() : nullptr;
  return program && program->Emits();
}

// Tells whether triangles enclose a volume. By the divergence theorem the integral of the normals over a closed surface
// is zero, and that of the normals times the places is the volume, on each axis.
class Enclosure {
 public:
  void Add(const float3 (&corners)[3]) {
    // Places are measured from the first corner added, which keeps the products small for a mesh
    // far from its origin. No area yet means that this is the first triangle.
    if (area_ == 0) origin_ = corners[0];
    const float3 normal = cross(corners[1] - corners[0], corners[2] - corners[0]) * 0.5f;
    const float3 place = (corners[0] + corners[1] + corners[2]) * (1.0f / 3) - origin_;
    const double n[3] = {normal.x, normal.y, normal.z}, p[3] = {place.x, place.y, place.z};
    for (int i = 0; i < 3; ++i) {
      normals_[i] += n[i];
      for (int j = 0; j < 3; ++j) moments_[i][j] += n[i] * p[j];
    }
    area_ += len(normal);
  }

  // Less than zero when the fronts are inside, zero for open surfaces.
  double Volume() const {
    // For a closed surface each diagonal moment is the volume and the others are zero. In a unit
    // cube measured from its corner at zero, the two triangles at x = 1 add 0.5 * 1 each and those
    // at x = 0 add nothing, which gives 1 on that axis. The loop rejects surfaces that miss this
    // by more than the tolerances.
    const double volume = (moments_[0][0] + moments_[1][1] + moments_[2][2]) / 3;
    for (int i = 0; i < 3; ++i) {
      if (std::abs(normals_[i]) > 1e-3 * area_) return 0;
      for (int j = 0; j < 3; ++j) {
        if (std::abs(moments_[i][j] - (i == j ? volume : 0)) > 1e-2 * std::abs(volume)) return 0;
      }
    }
    return volume;
  }

 private:
  float3 origin_;
  double normals_[3] = {}, moments_[3][3] = {}, area_ = 0;
};

}  // namespace

MeshLights::MeshLights(const SceneData& scene, const Surfaces& surfaces, const MeshLights* previous,
                       std::vector<Emitter>& emitters)
    : surfaces_(&surfaces) {
  // A quick test by the list of shaders, which may name one that no valid triangle uses. MakePart
  // finds that out and returns null.
  std::vector<bool> mesh_emits(scene.meshes.size());
  for (size_t i = 0; i < scene.meshes.size(); ++i) {
    const std::vector<uint32_t>& shaders = scene.meshes[i].shaders;
    mesh_emits[i] = std::any_of(shaders.begin(), shaders.end(), [&](uint32_t s) { return Emits(scene, s); });
  }

  size_t placed_count = 0;
  // Instances with the same shader for triangles without one of their own shine alike.
  std::map<std::pair<uint32_t, uint32_t>, const Part*> known;
  for (uint32_t i = 0; i < scene.instances.size(); ++i) {
    const InstanceData& instance = scene.instances[i];
    if (instance.mesh >= scene.meshes.size() || !(mesh_emits[instance.mesh] || Emits(scene, instance.shader))) continue;
    const auto [place, is_new] = known.try_emplace({instance.mesh, instance.shader}, nullptr);
    if (is_new) {
      const Source source = SourceOf(scene, instance);
      // The reference goes into the map itself, so the part stays owned by parts_ while the
      // instances keep plain pointers to it. Taking over the previous pointer also lets PlaceAll
      // recognize an unchanged part.
      std::shared_ptr<const Part>& part = parts_[source];
      if (!part)
        part =
            previous && previous->parts_.contains(source) ? previous->parts_.at(source) : MakePart(scene, surfaces, i);
      place->second = part.get();
    }
    if (!place->second) continue;

    const Transform& t = instance.object_to_world;
    const float3 x = transform_column(t, 0), y = transform_column(t, 1), z = transform_column(t, 2);
    const float volume = std::abs(dot(x, cross(y, z)));
    if (!(volume > 0 && std::isfinite(volume))) continue;  // flattened: only scattered rays find it

    const Emitter& all = place->second->tree.All();
    Emitter emitter;
    // The bits of the number choose low or high on each axis: 5 is 101 in binary and means high x,
    // low y, high z. The box around the eight moved corners holds the whole part under rotation
    // too.
    for (int corner = 0; corner < 8; ++corner) {
      emitter.box.Include(
          transform_point(t, {corner & 1 ? all.box.high.x : all.box.low.x, corner & 2 ? all.box.high.y : all.box.low.y,
                              corner & 4 ? all.box.high.z : all.box.low.z}));
    }
    // The edge of a cube with the same volume serves as the mean scale, and intensity grows with
    // its square like area: doubling all axes gives a volume of 8, a scale of 2 and four times the
    // intensity.
    const float scale = std::cbrt(volume);
    emitter.intensity = all.intensity * sqr(scale);
    const auto keeps_length = [scale](float3 axis) { return std::abs(len(axis) / scale - 1) < 0.01f; };
    // Normals keep their spread only if the transform doesn't stretch. Perpendicular axes alone
    // have a volume equal to the product of their lengths, so three lengths close to the scale
    // rule out shear as well. Otherwise the emitter keeps its default bounds.
    if (keeps_length(x) && keeps_length(y) && keeps_length(z)) {
      emitter.axis = safe_normalize(transform_direction(t, all.axis), {0, 0, 1});
      emitter.cos_normals = all.cos_normals;
    }
    // One emitter and one instance are added together, so the number of an instance is its
    // emitter's place after the lamps. Ascending scene indices are what Find searches by.
    emitters.push_back(emitter);
    instances_.push_back({i, place->second, t, transform_inverse(t), {}});
    const std::vector<Patch>& patches = place->second->patches;
    // An instance that would exceed the limit goes without stored patches, but a smaller one after
    // it may still fit.
    if (placed_count + patches.size() <= kMostPlacedPatches) {
      placed_count += patches.size();
      instances_.back().placed = PlaceAll(surfaces, instances_.back(), previous);
    }
  }
}

// Builds the key under which parts are shared. Texture coordinates and their scale are filled in
// only if a program varies over the surface, so that they don't keep evenly shining meshes apart.
MeshLights::Source MeshLights::SourceOf(const SceneData& scene, const InstanceData& instance) {
  const MeshData& mesh = scene.meshes[instance.mesh];
  Source source{mesh.positions, mesh.triangles, mesh.shader, {}, {}, {}, {}};
  const auto add = [&](uint32_t shader) {
    const std::shared_ptr<const ShaderProgram> program = Emits(scene, shader) ? scene.shaders[shader] : nullptr;
    source.emission.push_back(program ? luminance(program->constant_emission) : 0);
    source.emission.push_back(program ? luminance(program->constant_emission_behind) : 0);
    if (!program || program->is_constant_emission) return;
    source.programs.push_back(program);
    source.uv = mesh.uv;
    source.uv_scale = {instance.uv_scale.x, instance.uv_scale.y};
  };
  // Shader 0 of a mesh stands for the instance's own shader, so that one takes its place in the
  // key.
  for (const uint32_t shader : mesh.shaders) add(shader != 0 ? shader : instance.shader);
  add(instance.shader);
  return source;
}

SharedArray<MeshLights::PlacedPatch> MeshLights::PlaceAll(const Surfaces& surfaces, const Instance& instance,
                                                          const MeshLights* previous) {
  if (const uint32_t number = previous ? previous->Find(instance.index) : kNone; number != kNone) {
    const Instance& before = previous->instances_[number];
    // Placed patches depend on the part and the transform, so both have to match. Comparing
    // pointers is enough for the part, since an unchanged one was taken over from the previous
    // lights.
    if (before.placed && before.part == instance.part && before.object_to_world == instance.object_to_world) {
      return before.placed;
    }
  }
  auto placed = std::make_shared<std::vector<PlacedPatch>>();
  placed->reserve(instance.part->patches.size());
  for (const Patch& patch : instance.part->patches) placed->push_back(Place(surfaces, instance.index, patch));
  return placed;
}

float MeshLights::MeasureTriangle(const Surfaces& surfaces, const ShaderProgram& program, uint32_t instance,
                                  uint32_t triangle, int places) {
  const Surfaces::Triangle placed = surfaces.PlaceTriangle(instance, triangle);
  const float3 normal = safe_normalize(placed.normal, {0, 0, 1});
  float front = 0, behind = 0;
  ClosureList scratch;
  for (int i = 0; i < places; ++i) {
    // The numbers depend only on the triangle and the count, so measuring again gives the same
    // result.
    const float2 u = Sampler(triangle, static_cast<uint32_t>(i)).Get(0)[0];
    Hit hit;
    hit.instance = instance;
    hit.triangle = triangle;
    hit.normal = placed.normal;
    hit.distance = 1;
    // The square root spreads places evenly over the triangle; without it they would crowd at
    // corner 0. For u = (0.25, 0.5) the root is 0.5, so u and v are 0.25 each and corner 0 weighs
    // 0.5.
    hit.u = std::sqrt(u.x) * (1 - u.y);
    hit.v = std::sqrt(u.x) * u.y;
    const float3 place =
        placed.corners[0] * (1 - hit.u - hit.v) + placed.corners[1] * hit.u + placed.corners[2] * hit.v;
    const auto emission = [&](float3 outwards) {
      // Looks back at the place from one normal's length away, which fits the hit distance of 1. A
      // value that isn't finite counts as dark, or it would spoil the whole sum.
      const float value = luminance(surfaces.Emission({place + outwards, -outwards}, hit, program, scratch));
      return std::isfinite(value) ? value : 0;
    };
    if (program.emits_in_front) front += emission(normal);
    if (program.emits_behind) behind += emission(-normal);
  }
  return std::max(front, behind) / static_cast<float>(places);
}

std::unique_ptr<MeshLights::Part> MeshLights::MakePart(const SceneData& scene, const Surfaces& surfaces,
                                                       uint32_t instance) {
  const MeshData& mesh = scene.meshes[scene.instances[instance].mesh];
  if (!mesh.triangles || !mesh.positions) return nullptr;
  const std::vector<float3>& positions = *mesh.positions;
  const std::vector<int>& vertices = *mesh.triangles;

  size_t varying_count = 0;
  for (uint32_t t = 0; 3 * size_t{t} + 2 < vertices.size(); ++t) {
    const uint32_t shader = surfaces.FindShader(instance, t);
    varying_count += Emits(scene, shader) && !scene.shaders[shader]->is_constant_emission;
  }
  // Shares the places among the varying triangles: 100 of them get 163 each, 10 get the upper
  // limit of 1024 instead of 1638, and 20000 still get one each.
  const size_t places = std::clamp(kPlacesOfMesh / std::max<size_t>(varying_count, 1), size_t{1}, kPlacesOfTriangle);

  auto part = std::make_unique<Part>();
  std::vector<Emitter> emitters;
  std::vector<float> varying_areas;  // by emitter; 0 where it shines evenly
  float3 last[3];                    // corners of the triangle before
  uint32_t last_shader = 0;
  Enclosure enclosure;
  for (uint32_t t = 0; 3 * size_t{t} + 2 < vertices.size(); ++t) {
    const uint32_t shader = surfaces.FindShader(instance, t);
    if (!Emits(scene, shader)) continue;
    float3 corners[3];
    Emitter emitter;
    bool is_valid = true;
    for (int c = 0; c < 3 && is_valid; ++c) {
      // A negative index turns into a huge number here and fails the range check like one that is
      // too large.
      const auto vertex = static_cast<size_t>(vertices[3 * size_t{t} + c]);
      is_valid = vertex < positions.size() && is_finite(positions[vertex]);
      if (is_valid) emitter.box.Include(corners[c] = positions[vertex]);
    }
    if (!is_valid) continue;
    const float3 normal = cross(corners[1] - corners[0], corners[2] - corners[0]);
    if (!(len(normal) > 0)) continue;
    // Added before the merging below, so that the second half of a rectangle counts towards the
    // enclosure too.
    enclosure.Add(corners);

    const ShaderProgram& program = *scene.shaders[shader];
    const float emission =
        program.is_constant_emission
            ? std::max(luminance(program.constant_emission), luminance(program.constant_emission_behind))
            : MeasureTriangle(surfaces, program, instance, t, static_cast<int>(places));
    const float area = 0.5f * len(normal);
    emitter.intensity = area * emission;
    const float varying_area = program.is_constant_emission ? 0 : area;

    // Most lamps are rectangles, which are sampled with less noise as a whole.
    Patch* const before = part->patches.empty() ? nullptr : &part->patches.back();
    // MakeRectangle has to come last, because it changes the patch when it succeeds. The triangles
    // must follow each other directly, as a rectangle stores only its first one, and must share a
    // shader, as a patch has one emitter. With triangles 4 and 5 merged, triangle 6 begins a new
    // patch.
    if (before && before->triangle + 1 == t && !before->IsRectangle() && last_shader == shader &&
        MakeRectangle(last, corners, *before)) {
      emitters.back().box.Include(emitter.box);
      emitters.back().intensity += emitter.intensity;
      varying_areas.back() += varying_area;
      continue;
    }

    // The axis points to the shining side. A patch that shines on one side gets a cos_normals of
    // 1, which the enclosure step below also reads as a sign to leave it alone.
    emitter.axis = safe_normalize(program.emits_in_front ? normal : -normal, {0, 0, 1});
    if (!program.emits_in_front || !program.emits_behind) emitter.cos_normals = 1;
    emitters.push_back(emitter);
    varying_areas.push_back(varying_area);
    part->patches.push_back({t});
    std::copy_n(corners, 3, last);
    last_shader = shader;
  }

  // A triangle that was dark wherever it was looked at may still shine in between: each counts as if it had been looked
  // at once more, with an average result.
  float all_area = 0, all_intensity = 0;
  for (size_t i = 0; i < emitters.size(); ++i) {
    if (varying_areas[i] > 0) all_area += varying_areas[i], all_intensity += emitters[i].intensity;
  }
  for (size_t i = 0; i < emitters.size(); ++i) {
    if (!(varying_areas[i] > 0)) continue;
    const float share = 1 / static_cast<float>(places + 1);
    // With one place each, two triangles of area 1 and intensities 4 and 0 average 2, and a share
    // of 1/2 makes them 3 and 1. The sum stays 4, but the dark one can now be chosen.
    emitters[i].intensity = mix(emitters[i].intensity, varying_areas[i] * all_intensity / all_area, share);
  }

  // Of a body that shines on both sides of its surface only the outside is worth light samples: who is inside sees it
  // wherever a scattered ray goes.
  if (const double volume = enclosure.Volume(); volume != 0) {
    for (Emitter& emitter : emitters) {
      if (emitter.cos_normals == 1) continue;
      // The axis of a patch that shines on both sides is its front normal. A negative volume means
      // that the fronts face inwards, so it is turned to point outside.
      if (volume < 0) emitter.axis = -emitter.axis;
      emitter.cos_normals = 1;
    }
  }
  part->tree = LightTree(emitters);
  return part->tree.empty() ? nullptr : std::move(part);
}

// Looks for a right angle in the triangle, then for the edge across it, run through backwards by
// the next one. From (0,0), (1,0), (1,1) and (0,0), (1,1), (0,1) it gets corner 1 and opposite 2.
// Shared corners must be equal exactly, while the right angle and the fourth corner have a small
// tolerance.
bool MeshLights::MakeRectangle(const float3 (&triangle)[3], const float3 (&next)[3], Patch& patch) {
  for (int i = 0; i < 3; ++i) {
    const float3 corner = triangle[i], along_x = triangle[(i + 1) % 3], along_y = triangle[(i + 2) % 3];
    const float3 x = along_x - corner, y = along_y - corner;
    if (std::abs(dot(x, y)) > 1e-4f * len(x) * len(y)) continue;
    for (int j = 0; j < 3; ++j) {
      if (next[(j + 1) % 3] != along_y || next[(j + 2) % 3] != along_x) continue;
      if (len(next[j] - (along_x + y)) > 1e-4f * len(x + y)) return false;
      patch.corner = static_cast<uint8_t>(i);
      patch.opposite = static_cast<uint8_t>(j);
      return true;
    }
  }
  return false;
}

Receiver MeshLights::Instance::ToObject(const Receiver& receiver) const {
  // Normals go the other way with the transposed matrix, which keeps them perpendicular to
  // surfaces under uneven scaling.
  return {transform_point(world_to_object, receiver.position),
          safe_normalize(transform_direction_transposed(object_to_world, receiver.normal)), receiver.two_sided};
}

void MeshLights::Patch::SetHit(float2 place, Hit& hit) const {
  // Beyond the diagonal the place lies in the second triangle, whose weights count from the
  // opposite corner. With corner 1, opposite 2 and place (0.75, 0.5), corners 2, 0 and 1 weigh
  // 0.25, 0.25 and 0.5, so u is 0.5 and v 0.25. The order of the two edges is swapped there, hence
  // 1 - x for the corner that y leads to.
  const bool is_next = IsRectangle() && place.x + place.y > 1;
  float weights[3];
  const int first = is_next ? opposite : corner;
  weights[first] = std::abs(1 - place.x - place.y);
  weights[(first + 1) % 3] = is_next ? 1 - place.x : place.x;
  weights[(first + 2) % 3] = is_next ? 1 - place.y : place.y;
  hit.triangle = triangle + (is_next ? 1 : 0);
  hit.u = weights[1];
  hit.v = weights[2];
}

MeshLights::PlacedPatch MeshLights::Place(const Surfaces& surfaces, uint32_t instance, const Patch& patch) {
  const Surfaces::Triangle triangle = surfaces.PlaceTriangle(instance, patch.triangle);
  const float3 corner = triangle.corners[patch.corner];
  const float3 x = triangle.corners[(patch.corner + 1) % 3] - corner;
  const float3 y = triangle.corners[(patch.corner + 2) % 3] - corner;
  VisiblePatch::Shape shape = VisiblePatch::kTriangle;
  if (patch.IsRectangle()) {
    // The rectangle was found in object space, and an uneven transform may have tilted its edges
    // towards each other.
    const bool is_skewed = std::abs(dot(x, y)) > 1e-3f * len(x) * len(y);
    shape = is_skewed ? VisiblePatch::kParallelogram : VisiblePatch::kRectangle;
  }
  return {corner, x, y, triangle.normal, shape};
}

MeshLights::PlacedPatch MeshLights::GetPlaced(const Instance& instance, uint32_t emitter) const {
  if (instance.placed) return (*instance.placed)[emitter];
  return Place(*surfaces_, instance.index, instance.part->patches[emitter]);
}

float3 MeshLights::PlacedPatch::PointAt(float2 u) const {
  // Folds the far half of the square back onto the triangle, which keeps the spread even: (0.75,
  // 0.5) becomes (0.25, 0.5).
  if (shape == VisiblePatch::kTriangle && u.x + u.y > 1) u = {1 - u.x, 1 - u.y};
  return corner + edge_x * u.x + edge_y * u.y;
}

std::vector<MeshLights::PlacedPatch> MeshLights::SomePatches(size_t most) const {
  size_t patch_count = 0;
  for (const Instance& instance : instances_) patch_count += instance.part->patches.size();
  // Rounded up past the quotient, so the limit holds: 10 patches with at most 4 give a step of 3
  // and take numbers 0, 3, 6 and 9. The limit must be above zero. Counting runs on across
  // instances, so small ones don't each contribute their first patch.
  const size_t step = patch_count / most + 1;

  std::vector<PlacedPatch> patches;
  size_t number = 0;
  for (const Instance& instance : instances_) {
    for (uint32_t emitter = 0; emitter < instance.part->patches.size(); ++emitter) {
      if (number++ % step == 0) patches.push_back(GetPlaced(instance, emitter));
    }
  }
  return patches;
}

bool MeshLights::Sample(uint32_t number, const Receiver& receiver, float pick, float2 u, Hit& hit, float3& direction,
                        float& pdf) const {
  const Instance& instance = instances_[number];
  // A single patch needs no choice and is taken with probability 1. Pdf makes the same exception,
  // and the two have to agree.
  LightTree::Choice choice{0, 1};
  if (instance.part->patches.size() > 1) choice = instance.part->tree.Sample(instance.ToObject(receiver), pick);
  if (!(choice.probability > 0)) return false;

  const PlacedPatch placed = GetPlaced(instance, choice.emitter);
  // The tree works in object space, but visibility and solid angle are worked out in the world,
  // where the pdf is needed.
  if (!placed.IsVisibleTo(receiver)) return false;
  const VisiblePatch visible = placed.SeenFrom(receiver.position);
  const float2 place = visible.Sample(u);
  hit.instance = instance.index;
  hit.normal = placed.normal;
  instance.part->patches[choice.emitter].SetHit(place, hit);
  const float3 offset = visible.Offset(place);
  hit.distance = len(offset);
  if (!(hit.distance > 0)) return false;
  direction = offset * (1 / hit.distance);
  pdf = choice.probability * visible.Pdf(direction);
  return pdf > 0;
}

uint32_t MeshLights::Find(uint32_t instance) const {
  // Relies on the instances being sorted by index. Instances left out by the constructor, such as
  // flattened ones, give kNone.
  const auto place = std::lower_bound(instances_.begin(), instances_.end(), instance,
                                      [](const Instance& a, uint32_t index) { return a.index < index; });
  if (place == instances_.end() || place->index != instance) return kNone;
  return static_cast<uint32_t>(place - instances_.begin());
}

float MeshLights::Pdf(uint32_t number, const Receiver& receiver, const Hit& hit, float3 direction) const {
  const Instance& instance = instances_[number];
  const std::vector<Patch>& patches = instance.part->patches;
  // Finds the first patch that begins after the triangle; the one before it is the only candidate.
  // With patches at 0, 2 and 5, where just the first is a rectangle, triangle 1 belongs to patch
  // 0, while triangle 3 lies past patch 2 and gets a pdf of 0.
  const auto behind = std::upper_bound(patches.begin(), patches.end(), hit.triangle,
                                       [](uint32_t triangle, const Patch& patch) { return triangle < patch.triangle; });
  if (behind == patches.begin()) return 0;
  const Patch& patch = *std::prev(behind);
  if (hit.triangle > patch.triangle + (patch.IsRectangle() ? 1 : 0)) return 0;
  const auto emitter = static_cast<uint32_t>(&patch - patches.data());
  const PlacedPatch placed = GetPlaced(instance, emitter);
  // The same test as in Sample, so a patch that is skipped there has a pdf of 0 here.
  if (!placed.IsVisibleTo(receiver)) return 0;
  const float probability =
      patches.size() > 1 ? instance.part->tree.Probability(instance.ToObject(receiver), emitter) : 1;
  return probability * placed.SeenFrom(receiver.position).Pdf(direction);
}

}  // namespace ccl
