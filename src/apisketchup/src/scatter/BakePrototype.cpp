/*
 * Flattens a component definition, with all that is nested in it, into a single mesh in the
 * definition's own space. The nesting is walked depth first with a stack of frames, each holding
 * the transform, material and depth that its level inherits, and `Append` adds the triangles of
 * one level. The ids of the definitions, meshes and inherited materials met on the way are
 * collected as dependencies.
 */
#include "scatter/BakePrototype.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "materials/RenderMaterial.h"
#include "world/World.h"

namespace su {
namespace {

// The outermost definition has depth 0, so depth 64 is still baked and only its children are left
// out.
constexpr std::size_t kMaxDepth = 64;

struct Frame {
  world::Entity definition;
  cgmath::Affine3d transform;
  std::optional<util::UUID> material;
  std::size_t depth = 0;
};

void Append(world::TriangleMesh& baked, const world::TriangleMesh& part, const Frame& frame,
            cgmath::Tuple2<float> inherited_scale) {
  const float determinant = Determinant(frame.transform.m);
  // A part squashed flat has no inverse to turn its normals with, so it is skipped. NaN equals
  // nothing, hence its own test.
  if (determinant == 0.0f || std::isnan(determinant)) return;

  // Indices of the part are shifted past what is there: after 12 baked vertices, triangle 0, 1, 2
  // becomes 12, 13, 14.
  const int base = static_cast<int>(baked.vertex.size());
  for (std::size_t i = 0; i < part.vertex.size(); ++i) {
    const auto normal = i < part.normal.size() ? TransformNormal(frame.transform, part.normal[i]) : cgmath::Normal3f();
    baked.vertex.push_back(TransformPoint(frame.transform, part.vertex[i]));
    // Every vertex gets a normal and a texture coordinate, so the arrays stay equally long. A
    // missing or zero normal becomes the z axis.
    baked.normal.push_back(Length(ToVector(normal)) > 0.0f ? normal : cgmath::Normal3f{0, 0, 1});
    baked.texture_coord.push_back(i < part.texture_coord.size() ? part.texture_coord[i] : cgmath::Point2f());
  }

  constexpr util::UUID kUnpainted(0);
  for (std::size_t i = 0; i < part.index.size(); ++i) {
    auto [a, b, c] = part.index[i];
    // A mirror turns the front of a triangle to its back.
    if (determinant < 0.0f) std::swap(b, c);
    baked.index.push_back({base + a, base + b, base + c});
    const util::UUID own = i < part.triangle_material.size() ? part.triangle_material[i] : kUnpainted;
    baked.triangle_material.push_back(own != kUnpainted ? own : frame.material.value_or(kUnpainted));
    if (own != kUnpainted || part.texture_coord.size() < part.vertex.size()) continue;
    // Faces share no vertices.
    for (const int corner : {a, b, c}) {
      // Reading from the part and not from the baked mesh keeps a corner shared by two triangles
      // from being scaled twice: 2 at scale 0.5 gives 1 both times.
      const cgmath::Point2f uv = part.texture_coord[corner];
      baked.texture_coord[base + corner] = {uv.x * inherited_scale.x, uv.y * inherited_scale.y};
    }
  }
}

}  // namespace

BakedPrototype BakePrototype(const world::World& world, const ModelTables& tables, world::Entity definition,
                             std::optional<util::UUID> material) {
  BakedPrototype prototype;
  auto mesh = std::make_shared<world::TriangleMesh>();

  std::vector<world::Entity> path;
  for (std::vector waiting{Frame{definition, cgmath::kIdentityTransform, material}}; !waiting.empty();) {
    const Frame frame = waiting.back();
    waiting.pop_back();
    // Frames come off the stack depth first, so the first `depth` entries are this frame's
    // ancestors; the rest belongs to a finished branch.
    path.resize(frame.depth);
    path.push_back(frame.definition);

    const util::UUID mesh_id = frame.definition.Get<world::SketchUpMeshRef>().mesh_id;
    prototype.dependencies.insert({frame.definition.Get<util::UUID>(), mesh_id});
    if (frame.material) prototype.dependencies.insert(*frame.material);
    if (const auto part = world.GetByUUID(mesh_id)) {
      Append(*mesh, *part->Get<world::Mesh>().mesh, frame, GetInheritedTextureScale(world, frame.material));
    }

    if (frame.depth == kMaxDepth) {
      spdlog::warn("Component definitions are nested too deep to scatter, ignoring the deeper levels.");
      continue;
    }
    for (const auto& child : frame.definition.Get<world::SketchUpComponentDefinition>().instances) {
      const auto inner = tables.FindDefinition(child.definition_id);
      // A definition that contains itself, directly or further down, would never end. Only the
      // current path is searched, so the same definition may still appear in several branches.
      if (!inner || child.light || !tables.IsDrawn(child) || std::ranges::find(path, *inner) != path.end()) continue;
      waiting.push_back(
          {*inner, frame.transform * child.transform, tables.GetMaterial(child, frame.material), frame.depth + 1});
    }
  }

  // The bounds come from the transformed vertices, so skipped parts don't widen them.
  for (const cgmath::Point3f& vertex : mesh->vertex) Extend(prototype.bounds, vertex);
  prototype.mesh = std::move(mesh);
  return prototype;
}

}  // namespace su
