/*
 * Walks the shapes of a pbrt scene and creates an object entity for every usable triangle mesh it
 * places. Build handles the world's own shapes first and then those of its instances with their
 * placement. For a shape, BuildShapes gets the material and then the mesh, which stores the
 * material's id per triangle. Both come from caches keyed by the parser's pointers, so an object
 * that is placed many times shares its mesh and materials. The functions that convert a kind of
 * material are defined apart from this walk.
 */
#include "pbrt/GeometryEntityBuilder.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "MeshNormals.h"
#include "logging/Check.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace pbrtimporter {
namespace {

// Columns and translation to rows.
cgmath::Affine3d ToAffine(const pbrt::affine3f& transform) {
  const auto convert = [](const pbrt::vec3f& v) { return cgmath::Vector3f{v.x, v.y, v.z}; };
  const auto& [x, y, z] = transform.l;
  return {cgmath::FromColumns(convert(x), convert(y), convert(z)), convert(transform.p)};
}

// The result has its full size before the transform, which writes into existing elements. An empty
// source gives an empty list.
template <class To, class From, class Convert>
std::vector<To> ConvertAll(const std::vector<From>& source, Convert convert) {
  std::vector<To> result(source.size());
  std::ranges::transform(source, result.begin(), convert);
  return result;
}

}  // namespace

GeometryEntityBuilder::GeometryEntityBuilder(const pbrt::Scene& scene, util::Path folder, imaging::ImageLoader loader,
                                             world::World& world)
    : scene_(scene), folder_(std::move(folder)), loader_(std::move(loader)), world_(world) {}

void GeometryEntityBuilder::Build() {
  if (!scene_.world) return;
  BuildShapes(*scene_.world, {});
  for (const auto& instance : scene_.world->instances) {
    if (instance->object) BuildShapes(*instance->object, instance->xfm);
  }
}

void GeometryEntityBuilder::BuildShapes(const pbrt::Object& object, const pbrt::affine3f& placement) {
  for (const auto& shape : object.shapes) {
    // Shapes of other kinds are passed over without a message.
    const auto* mesh = dynamic_cast<const pbrt::TriangleMesh*>(shape.get());
    if (!mesh) continue;
    const util::UUID mesh_id = BuildMesh(*mesh, MakeMaterial(shape->material.get(), shape->areaLight.get()));
    // The id 0 marks a mesh that was refused, so no object may refer to it.
    if (mesh_id == util::UUID(0)) continue;

    world::Object placed;
    placed.mesh_id = mesh_id;
    placed.object_to_world = ToAffine(placement);
    world::CreateObjectEntity(world_, placed);
  }
}

// 0 for a mesh that can't be used.
util::UUID GeometryEntityBuilder::BuildMesh(const pbrt::TriangleMesh& source, util::UUID material_id) {
  // The material id plays no part in the key: a shape holds its own material and light, so the
  // same pointer comes with the same id.
  const auto known = meshes_.find(&source);
  if (known != meshes_.end()) return known->second;

  auto mesh = std::make_shared<world::TriangleMesh>();
  mesh->vertex = ConvertAll<cgmath::Point3f>(source.vertex, [](const auto& v) {
    return cgmath::Point3f{v.x, v.y, v.z};
  });
  mesh->index = ConvertAll<cgmath::Tuple3<int>>(source.index, [](const auto& t) {
    return cgmath::Tuple3<int>{t.x, t.y, t.z};
  });
  // Comes before the normals are worked out, as that follows the indices to the vertices.
  if (!world::HasValidIndices(*mesh)) {
    spdlog::warn("Skipping a mesh whose triangles name vertices that it doesn't have.");
    // The refusal is remembered too, so a mesh that is placed a hundred times is reported once.
    return meshes_[&source] = util::UUID(0);
  }

  // Lists of another length don't belong to the vertices.
  if (source.normal.size() == source.vertex.size()) {
    mesh->normal = ConvertAll<cgmath::Normal3f>(source.normal, [](const auto& n) {
      return cgmath::Normal3f{n.x, n.y, n.z};
    });
  }
  if (source.texcoord.size() == source.vertex.size()) {
    mesh->texture_coord = ConvertAll<cgmath::Point2f>(source.texcoord, [](const auto& uv) {
      return cgmath::Point2f{uv.x, uv.y};
    });
  }
  // The format means flat triangles then, and the renderer maps textures only where there are normals.
  if (mesh->normal.empty()) importer::AddFlatNormals(*mesh);
  // One entry per triangle, all with the same material.
  mesh->triangle_material.assign(mesh->index.size(), material_id);
  return meshes_[&source] = world::CreateMeshEntity(world_, {std::move(mesh)}).Get<util::UUID>();
}

// A lamp and a wall may share a material, and two lamps may differ in their light only, so both make the key.
util::UUID GeometryEntityBuilder::MakeMaterial(const pbrt::Material* material, const pbrt::AreaLight* area_light) {
  // A null material fails all these casts and ends at the fallback. Its key is then a pair of
  // nulls, so shapes without a material share one fallback.
  const auto* matte = dynamic_cast<const pbrt::MatteMaterial*>(material);
  // ConvertMatte alone takes the light. For other kinds it is left out of the key, or one plastic
  // under two lights would become two equal materials.
  const MaterialKey key(material, matte ? area_light : nullptr);
  const auto known = materials_.find(key);
  if (known != materials_.end()) return known->second;

  util::UUID id{0};
  if (matte) {
    id = ConvertMatte(*matte, area_light);
  } else if (const auto* plastic = dynamic_cast<const pbrt::PlasticMaterial*>(material)) {
    id = ConvertPlastic(*plastic);
  } else if (const auto* substrate = dynamic_cast<const pbrt::SubstrateMaterial*>(material)) {
    id = ConvertSubstrate(*substrate);
  } else if (const auto* mirror = dynamic_cast<const pbrt::MirrorMaterial*>(material)) {
    id = ConvertMirror(*mirror);
  } else if (const auto* metal = dynamic_cast<const pbrt::MetalMaterial*>(material)) {
    id = ConvertMetal(*metal);
  } else if (const auto* glass = dynamic_cast<const pbrt::GlassMaterial*>(material)) {
    id = ConvertGlass(*glass);
  } else {
    id = CreateFallbackMaterial();
  }
  CHECK(id != util::UUID(0), "Material identifier should not be 0!");
  return materials_[key] = id;
}

}  // namespace pbrtimporter
