/*
 * Turns a bare hit into what shaders and lights need to know about the place. The constructor
 * makes a table of plain pointers to the meshes' arrays, and the methods reach their mesh through
 * the hit's instance. Shade works in an order that matters: outward normals, the flip towards the
 * viewer, the object normal that the bitangent needs, and last the changes over a pixel.
 * ShadeThrough, and Emission where it isn't constant, run the shader on that.
 */
#include "kernel/geometry/surface.h"

#include <algorithm>

#include "svm/program.h"
#include "util/math.h"

namespace ccl {
namespace {

// An array that is too short counts as missing, so later reads need only a test for null.
// Emptiness is asked separately because least_size may be 0.
template <typename T>
const T* Data(const SharedArray<T>& array, size_t least_size) {
  return array && !array->empty() && array->size() >= least_size ? array->data() : nullptr;
}

template <typename T>
T Interpolate(const T& a, const T& b, const T& c, const Hit& hit) {
  return a * (1 - hit.u - hit.v) + b * hit.u + c * hit.v;
}

}  // namespace

Surfaces::Surfaces(const SceneData& scene) : instances_(scene.instances), shows_uv_(scene.film.pass == PassType::kUv) {
  meshes_.reserve(scene.meshes.size());
  for (const MeshData& mesh : scene.meshes) {
    // Indices left over after the last whole triangle don't count: 10 give 9 corners.
    const size_t corners = mesh.triangles ? mesh.triangles->size() / 3 * 3 : 0;
    const size_t vertices = mesh.positions ? mesh.positions->size() : 0;
    // These pointers own nothing, so the scene's arrays must outlive the table.
    meshes_.push_back({Data(mesh.positions, 1), Data(mesh.triangles, 3), Data(mesh.shader, corners / 3),
                       mesh.smooth && mesh.smooth->size() >= corners / 3 ? mesh.smooth.get() : nullptr,
                       Data(mesh.normals, vertices), Data(mesh.uv, corners), Data(mesh.tangents, corners),
                       Data(mesh.tangent_sign, corners), mesh.shaders.data(),
                       static_cast<uint32_t>(mesh.shaders.size())});
  }
}

// 0 stands for no shader: the mesh's own goes first, and the instance's fills the gap.
uint32_t Surfaces::FindShader(uint32_t instance, uint32_t triangle) const {
  const InstanceData& placed = instances_[instance];
  const uint32_t shader = FindOwnShader(meshes_[placed.mesh], triangle);
  return shader != 0 ? shader : placed.shader;
}

uint32_t Surfaces::FindOwnShader(const Mesh& mesh, uint32_t triangle) {
  // Without an array, slot 0 serves the whole mesh. A negative slot wraps to a huge number and
  // fails the range test, so it gives 0 too.
  const auto index = static_cast<uint32_t>(mesh.shader ? mesh.shader[triangle] : 0);
  return index < mesh.shader_count ? mesh.shaders[index] : 0;
}

// The scale goes with the instance's shader, so it is left out where FindShader takes the mesh's
// own. It has no offset, so SetChanges can apply it to differences.
float2 Surfaces::ScaleUv(const Hit& hit, float2 uv) const {
  const InstanceData& placed = instances_[hit.instance];
  if (placed.shader == 0 || FindOwnShader(meshes_[placed.mesh], hit.triangle) != 0) return uv;
  return {uv.x * placed.uv_scale.x, uv.y * placed.uv_scale.y};
}

Surfaces::Triangle Surfaces::PlaceTriangle(uint32_t instance, uint32_t triangle) const {
  const InstanceData& placed = instances_[instance];
  const Mesh& mesh = meshes_[placed.mesh];
  Triangle result;
  for (int c = 0; c < 3; ++c) {
    result.corners[c] = transform_point(placed.object_to_world, mesh.positions[mesh.triangles[3 * triangle + c]]);
  }
  // As long as twice the area of the placed triangle. The cross product of the placed edges would
  // point inwards under a mirroring.
  result.normal = PlaceNormal(placed.object_to_world, ObjectNormal(mesh, triangle));
  return result;
}

void Surfaces::Prefetch(const Hit* hits, int count) const {
  const auto vertices_of = [this](const Hit& hit) {
    return meshes_[instances_[hit.instance].mesh].triangles + 3 * size_t{hit.triangle};
  };
  for (int i = 0; i < count; ++i) {
    if (std::isfinite(hits[i].distance)) __builtin_prefetch(vertices_of(hits[i]));
  }
  // A second round, because it reads the indices that the first one asked for; in a single loop
  // each hit would wait for its own.
  for (int i = 0; i < count; ++i) {
    if (!std::isfinite(hits[i].distance)) continue;
    const float3* normals = meshes_[instances_[hits[i].instance].mesh].normals;
    for (int c = 0; c < 3 && normals; ++c) __builtin_prefetch(normals + vertices_of(hits[i])[c]);
  }
}

ShadingPoint Surfaces::Shade(const Ray& ray, const Hit& hit, const ShaderProgram& program, float footprint,
                             bool only_through) const {
  const InstanceData& placed = instances_[hit.instance];
  const Mesh& mesh = meshes_[placed.mesh];
  const size_t corner = 3 * static_cast<size_t>(hit.triangle);

  ShadingPoint point;
  point.position = ray.origin + ray.direction * hit.distance;
  point.incoming = -ray.direction;
  // A normal of zero length is replaced by the direction to the viewer, which makes the hit
  // front-facing.
  point.geometric_normal = safe_normalize(hit.normal, point.incoming);
  point.back_facing = dot(point.geometric_normal, point.incoming) < 0;

  point.normal = point.geometric_normal;
  // A caller that asks only for what shows through skips the smooth normal, unless the program may
  // read something made from it.
  const bool wants_smooth =
      !only_through || program.uses_normal || program.uses_object || program.uses_tangent || program.uses_changes;
  const bool is_smooth = wants_smooth && mesh.normals && (!mesh.smooth || (*mesh.smooth)[hit.triangle]);
  if (is_smooth) {
    const int* vertices = mesh.triangles + corner;
    point.object_normal =
        Interpolate(mesh.normals[vertices[0]], mesh.normals[vertices[1]], mesh.normals[vertices[2]], hit);
    // Both normals still point outwards here, so the fallback, for corner normals that cancel out,
    // agrees with the flip below.
    point.normal = safe_normalize(PlaceNormal(placed.object_to_world, point.object_normal), point.geometric_normal);
  }
  if (point.back_facing) {
    point.normal = -point.normal;
    point.geometric_normal = -point.geometric_normal;
  }
  if (mesh.uv && (program.uses_uv || shows_uv_)) {
    point.uv = ScaleUv(hit, Interpolate(mesh.uv[corner], mesh.uv[corner + 1], mesh.uv[corner + 2], hit));
  }

  if (program.uses_object) {
    point.object_to_world = &placed.object_to_world;
    const int* vertices = mesh.triangles + corner;
    point.object_position =
        Interpolate(mesh.positions[vertices[0]], mesh.positions[vertices[1]], mesh.positions[vertices[2]], hit);
  }
  if (program.uses_object || program.uses_tangent) {
    // This one isn't flipped with the others: it stays on the mesh's side. The bitangent below
    // needs it.
    point.object_normal = safe_normalize(is_smooth ? point.object_normal : ObjectNormal(mesh, hit.triangle), {0, 0, 1});
  }
  if (program.uses_tangent && mesh.tangents) {
    const float3* t = mesh.tangents + corner;
    const float3 tangent = safe_normalize(Interpolate(t[0], t[1], t[2], hit));
    const float3 bitangent = cross(point.object_normal, tangent) * (mesh.tangent_sign ? mesh.tangent_sign[corner] : 1);
    point.tangent = safe_normalize(transform_direction(placed.object_to_world, tangent));
    // PlaceNormal is linear, so a normal summed from these axes is the same as one summed in the
    // object and then placed. Normalizing them would break that.
    point.map_axes[0] = PlaceNormal(placed.object_to_world, tangent);
    point.map_axes[1] = PlaceNormal(placed.object_to_world, bitangent);
    point.map_axes[2] = PlaceNormal(placed.object_to_world, point.object_normal);
  }
  if (program.uses_changes) SetChanges(hit, footprint, point);
  return point;
}

// The point is raised to the tangent planes of the three corners (Hanika, "Hacking the Shadow Terminator", 2021).
float3 Surfaces::TerminatorOffset(const Hit& hit, const ShadingPoint& point) const {
  const InstanceData& placed = instances_[hit.instance];
  const Mesh& mesh = meshes_[placed.mesh];
  const int* vertices = mesh.triangles + 3 * size_t{hit.triangle};
  const float3 position =
      Interpolate(mesh.positions[vertices[0]], mesh.positions[vertices[1]], mesh.positions[vertices[2]], hit);
  float3 offsets[3];
  for (int c = 0; c < 3; ++c) {
    const float3 outwards = safe_normalize(PlaceNormal(placed.object_to_world, mesh.normals[vertices[c]]));
    const float3 normal = point.back_facing ? -outwards : outwards;
    const float3 to_corner = transform_direction(placed.object_to_world, mesh.positions[vertices[c]] - position);
    // How far the corner's tangent plane lies above the point. With the corner 1 away along x and
    // a normal of 0.6, 0, 0.8 this is 0.6, and the offset 0.36, 0, 0.48. In hollows it would be
    // negative and push the point inwards, hence the limit.
    offsets[c] = normal * std::max(dot(to_corner, normal), 0.0f);
  }
  return Interpolate(offsets[0], offsets[1], offsets[2], hit);
}

float3 Surfaces::ObjectNormal(const Mesh& mesh, uint32_t triangle) {
  const int* vertices = mesh.triangles + 3 * size_t{triangle};
  const float3 a = mesh.positions[vertices[0]];
  return cross(mesh.positions[vertices[1]] - a, mesh.positions[vertices[2]] - a);
}

void Surfaces::SetChanges(const Hit& hit, float footprint, ShadingPoint& point) const {
  const Mesh& mesh = meshes_[instances_[hit.instance].mesh];
  const size_t corner = 3 * size_t{hit.triangle};
  const int* vertices = mesh.triangles + corner;
  const Triangle triangle = PlaceTriangle(hit.instance, hit.triangle);

  // Steps on the triangle's plane, in terms of its two edges.
  const float3 edge1 = triangle.corners[1] - triangle.corners[0], edge2 = triangle.corners[2] - triangle.corners[0];
  const float3 normal = cross(edge1, edge2);
  // A triangle without an area gets zero weights in place of a division by zero.
  const float scale = len_squared(normal) > 0 ? 1 / len_squared(normal) : 0;
  const Frame plane = FrameAround(point.geometric_normal, {1, 1, 1});  // the same way on all triangles around
  for (auto [change, direction] : {std::pair{&point.dx, -plane.y}, std::pair{&point.dy, plane.x}}) {
    change->position = direction * footprint;
    // a and b solve step = a * edge1 + b * edge2. With edges 2, 0, 0 and 0, 4, 0 the normal is 0,
    // 0, 8, and a step of 1, 0, 0 gives a = 4 * 8 / 64 = 0.5.
    const float a = dot(cross(change->position, edge2), normal) * scale;
    const float b = dot(cross(edge1, change->position), normal) * scale;
    if (mesh.uv) {
      const float2* uv = mesh.uv + corner;
      change->uv = ScaleUv(hit, (uv[1] - uv[0]) * a + (uv[2] - uv[0]) * b);
    }
    const float3 origin = mesh.positions[vertices[0]];
    // The same weights hold in object space, since the transform keeps ratios along the edges.
    change->object_position = (mesh.positions[vertices[1]] - origin) * a + (mesh.positions[vertices[2]] - origin) * b;
  }
}

void Surfaces::ShadeThrough(const Ray& ray, const Hit& hit, const ShaderProgram& program, uint32_t ray_kind,
                            float ray_length, ClosureList& result) const {
  // Bumps count here too. Exactly how far apart their heights are taken doesn't show.
  constexpr float kFootprint = 1e-3f;
  ShadingPoint point = Shade(ray, hit, program, kFootprint * hit.distance, true);
  // Shade leaves these two at 0, and the shader may ask for them, so they are set before it runs.
  point.ray = ray_kind;
  point.ray_length = ray_length;
  result.Clear();
  result.wants_bsdf = false;
  EvaluateShader(program, point, result);
}

float3 Surfaces::Emission(const Ray& ray, const Hit& hit, const ShaderProgram& program, ClosureList& scratch) const {
  if (program.is_constant_emission) {
    const bool is_front = dot(hit.normal, ray.direction) < 0;
    return is_front ? program.constant_emission : program.constant_emission_behind;
  }
  // The ray kind is fixed, so the answer doesn't depend on which ray found the light.
  ShadeThrough(ray, hit, program, kRayToLight, hit.distance, scratch);
  return scratch.emission;
}

}  // namespace ccl
