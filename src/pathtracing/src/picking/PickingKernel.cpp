/*
 * Answers what lies under a pixel: Update takes over the camera and the tables, Pick readies the
 * scene, casts one ray and fills the result from the hit. A miss returns early, with the bounds of
 * the whole scene in place of an object's. The camera and the update level in a result are those
 * of the last Update.
 */
#include "picking/PickingKernel.h"

#include <utility>

#include "cgmath/Matrix3x3.h"

namespace engine {

namespace {

// The value of a triangle's vertices at the hit.
template <class T>
T Interpolate(const std::vector<T>& values, const PickScene::Hit& hit) {
  // The three weights add up to 1: with u = 0.2 and v = 0.3 the first vertex counts 0.5.
  const cgmath::Tuple3<int>& triangle = hit.instance.mesh->index[hit.triangle];
  const float w = 1 - hit.u - hit.v;
  const T &a = values[triangle.x], &b = values[triangle.y], &c = values[triangle.z];
  T result{w * a.x + hit.u * b.x + hit.v * c.x, w * a.y + hit.u * b.y + hit.v * c.y};
  // Texture coordinates have no z, so this is compiled only for types that have one.
  if constexpr (requires { result.z; }) result.z = w * a.z + hit.u * b.z + hit.v * c.z;
  return result;
}

}  // namespace

void PickingKernel::Update(std::uint32_t scene_update_level, const world::RenderData& snapshot) {
  scene_update_level_ = scene_update_level;
  // Compares addresses: another pointer means that the camera has to be converted again.
  if (std::exchange(scene_camera_, snapshot.camera) != snapshot.camera) camera_ = MakePinholeCamera(*snapshot.camera);
  scene_.Update(snapshot.meshes, snapshot.objects);
}

std::optional<world::PickingResult> PickingKernel::Pick(const cgmath::Tuple2<int>& pixel) const {
  scene_.Prepare();
  world::PickingResult result;
  result.pixel = pixel;
  result.scene_update_level = scene_update_level_;
  result.scene_bounds = result.object_bounds = scene_.GetBounds();

  const world::CameraRay ray = GetRay(camera_, {static_cast<float>(pixel.x), static_cast<float>(pixel.y)});
  const std::optional<PickScene::Hit> hit = scene_.Intersect(ray);
  if (!hit) return result;
  result.hit = true;
  result.position = ray.origin + hit->distance * ray.direction;
  result.depth = hit->distance;

  const auto& [mesh, object_material, object_to_world, object_bounds] = hit->instance;
  result.object_bounds = object_bounds;

  // A triangle's own material wins over the object's.
  constexpr util::UUID kNone(0);
  const auto& materials = mesh->triangle_material;
  // The list may be empty or shorter than the mesh; such triangles fall back to the object's
  // material and then to id 0.
  const util::UUID own_material = hit->triangle < materials.size() ? materials[hit->triangle] : kNone;
  result.material = own_material != kNone ? own_material : object_material.value_or(kNone);

  result.geometric_normal = ToVector(TransformNormal(object_to_world, hit->normal));
  // Normals count only if there is one for each vertex, or the triangle's indices could run past
  // their end.
  if (mesh->normal.size() == mesh->vertex.size()) {
    result.shading_normal = ToVector(TransformNormal(object_to_world, Interpolate(mesh->normal, *hit)));
  }
  if (mesh->texture_coord.size() == mesh->vertex.size()) result.uv = Interpolate(mesh->texture_coord, *hit);
  return result;
}

}  // namespace engine
