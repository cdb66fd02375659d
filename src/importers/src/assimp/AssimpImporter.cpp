/*
 * Turns a scene file into entities of the world with the help of Assimp. The file is read raw,
 * glTF and Collada meshes are then posed, and only after that do Assimp's steps run. The node tree
 * is walked twice: first to collect the placements of each mesh, then to convert a mesh at its
 * first use and make an object for each use. An AssimpImportContext keeps what has been made, in
 * slots with the same indices as Assimp's arrays. The scene belongs to a local Assimp importer, so
 * whatever the world needs has to be taken from it before LoadFromFile returns.
 */
#include "assimp/AssimpImporter.h"

#include <assimp/DefaultIOSystem.h>
#include <assimp/postprocess.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <assimp/Importer.hpp>
#include <stdexcept>

#include "MeshNormals.h"
#include "assimp/AssimpDialect.h"
#include "assimp/AssimpMaterials.h"
#include "assimp/AssimpView.h"
#include "assimp/CheckCollada.h"
#include "assimp/CheckFbx.h"
#include "assimp/ObjMaterials.h"
#include "assimp/ObjectSpace.h"
#include "assimp/PlyReader.h"
#include "assimp/Skeletons.h"
#include "assimp/gltf/AdaptGltf.h"
#include "assimp/gltf/CheckGltf.h"
#include "assimp/gltf/UnpackDraco.h"
#include "cgmath/BoxCorners.h"
#include "util/Files.h"
#include "util/Text.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace importer {

AssimpImporter::AssimpImporter(std::shared_ptr<imaging::AggregateImageCache> image_cache,
                               util::Path embedded_texture_dir)
    : image_cache_(std::move(image_cache)), embedded_texture_dir_(std::move(embedded_texture_dir)) {}

namespace {

// Says which files are missing that the scene names, as those of OBJ materials: Assimp goes on without a word.
class FileSystem final : public Assimp::DefaultIOSystem {
 public:
  // The scene's path has to be spelled as Assimp will ask for it, because Open compares the two as
  // text.
  FileSystem(std::string scene, bool is_obj) : scene_(std::move(scene)), is_obj_(is_obj) {}

  Assimp::IOStream* Open(const char* file, const char* mode) override {
    Assimp::IOStream* const stream = DefaultIOSystem::Open(file, mode);
    if (!stream) spdlog::warn("File '{}' not found", file);
    // An OBJ scene opens itself and its material libraries through here. Whatever isn't the scene
    // counts as materials: with "a.obj" as the scene, "a.mtl" is mended and "a.obj" is passed on
    // as it is.
    const bool has_obj_materials = stream && is_obj_ && file != scene_;
    // Assimp expects a raw pointer that it hands back to Close, so the ownership taken for the
    // mending is given up again. A null stream goes on to Assimp, which has to know that the file
    // didn't open.
    return has_obj_materials ? MendObjMaterials(std::unique_ptr<Assimp::IOStream>(stream)).release() : stream;
  }

 private:
  std::string scene_;
  bool is_obj_;
};

// Reads without any steps, so that PoseMeshes can still change the scene before they run. The
// result is null on failure; the importer then holds the reason.
const aiScene* ReadRawScene(Assimp::Importer& importer, const util::Path& path, const std::string& extension) {
  // Data in memory has no file name whose extension could pick the reader, so the hint does that.
  const auto read = [&](const std::string& bytes, const char* hint) {
    return importer.ReadFileFromMemory(bytes.data(), bytes.size(), 0, hint);
  };
  // The calls work on one document in turn, each on what the last has left. The result is a single
  // GLB in memory, also for a .gltf file, hence the fixed hint. If ReadGltf returns nothing,
  // Assimp gets the file itself at the end.
  if (auto gltf = IsGltf(extension) ? ReadGltf(path) : std::nullopt) {
    UnpackDraco(*gltf);
    CheckGltf(*gltf);
    AdaptGltf(*gltf);
    return read(WriteGlb(std::move(*gltf)), "glb");
  }
  if (const auto collada = extension == ".dae" ? CheckCollada(path) : std::nullopt) return read(*collada, "dae");
  if (const char* hint = GetReaderHint(extension)) return read(util::ReadFile(path).value_or(""), hint);
  return importer.ReadFile(path.ToString(), 0);
}

// The reader, the file system and the properties have to be in place before anything is read. A
// null result means that the reading or a step has failed; a scene stays the property of the
// importer.
const aiScene* ReadScene(Assimp::Importer& importer, const util::Path& path, const std::string& extension) {
  if (extension == ".fbx") CheckFbx(path);
  ReplacePlyReader(importer);
  importer.SetIOHandler(new FileSystem(path.ToString(), extension == ".obj"));  // which the importer takes over
  // Sorting splits a mesh of mixed kinds, and this drops the parts made of points and lines. If
  // nothing else is left, Assimp reports an error, which HasNoTriangles recognises.
  importer.SetPropertyInteger(AI_CONFIG_PP_SBP_REMOVE, aiPrimitiveType_POINT | aiPrimitiveType_LINE);
  // Otherwise Assimp would turn a triangle with two equal corners into a line instead of removing
  // it.
  importer.SetPropertyInteger(AI_CONFIG_PP_FD_REMOVE, 1);
  importer.SetPropertyInteger(AI_CONFIG_PP_FD_CHECKAREA, 0);  // would remove triangles below a square millimetre
  importer.SetPropertyInteger("AI_CONFIG_IMPORT_FBX_IGNORE_UP_DIRECTION", 1);  // GetAxisRows does it
  importer.SetPropertyInteger(AI_CONFIG_IMPORT_NO_SKELETON_MESHES, 1);         // spikes in the place of a missing mesh
  // No step here makes normals, since ConvertMesh gets them from AddSmoothNormals. Assimp runs the
  // steps in its own order, whatever the order of the flags.
  constexpr unsigned kSteps = aiProcess_JoinIdenticalVertices | aiProcess_Triangulate |
                              aiProcess_RemoveRedundantMaterials | aiProcess_SortByPType | aiProcess_FindDegenerates |
                              aiProcess_FindInvalidData | aiProcess_GenUVCoords | aiProcess_FlipUVs;
  // ConvertMesh applies the texture transforms of glTF through GetUvTransform. With Assimp's step
  // as well, they would count twice.
  const unsigned steps = IsGltf(extension) ? kSteps : kSteps | aiProcess_TransformUVCoords;

  if (!ReadRawScene(importer, path, extension)) return nullptr;
  // The importer's scene is its user's until it is read again.
  if (IsGltf(extension) || extension == ".dae") PoseMeshes(const_cast<aiScene&>(*importer.GetScene()), extension);
  return importer.ApplyPostProcessing(steps);
}

// The first entry with the key decides. If it holds another type than a 32-bit integer, the result
// is empty, as it is without metadata.
std::optional<int> GetMetadataInt(const aiMetadata* metadata, const char* key) {
  for (unsigned i = 0; metadata && i < metadata->mNumProperties; ++i) {
    const aiMetadataEntry& entry = metadata->mValues[i];
    if (metadata->mKeys[i] != aiString(key)) continue;
    return entry.mType == AI_INT32 ? std::optional(*static_cast<const std::int32_t*>(entry.mData)) : std::nullopt;
  }
  return std::nullopt;
}

// Rows that pick the file's coordinate, up and front axis out of a point, in this order.
std::array<cgmath::Vector3f, 3> GetAxisRows(const aiMetadata* metadata) {
  // Without metadata, x is the coordinate axis, y is up and z is the front.
  const int coord = GetMetadataInt(metadata, "CoordAxis").value_or(0);
  const int up = GetMetadataInt(metadata, "UpAxis").value_or(1);
  const int front = GetMetadataInt(metadata, "FrontAxis").value_or(2);
  std::array sorted = {coord, up, front};
  std::ranges::sort(sorted);
  // The three have to be 0, 1 and 2 in some order. With up=1 and front=1, for example, two rows
  // would pick the same coordinate and the scene would be flattened.
  if (sorted != std::array{0, 1, 2}) {
    spdlog::warn("Ignoring invalid axis metadata in scene: up={}, front={}, coord={}", up, front, coord);
    return {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  }

  const auto axis = [&](int index, const char* sign_key) {
    // A missing sign or a zero counts as positive.
    const float sign = GetMetadataInt(metadata, sign_key).value_or(1) < 0 ? -1.0f : 1.0f;
    return cgmath::Vector3f{index == 0 ? sign : 0, index == 1 ? sign : 0, index == 2 ? sign : 0};
  };
  return {axis(coord, "CoordAxisSign"), axis(up, "UpAxisSign"), axis(front, "FrontAxisSign")};
}

// Files give the size of their unit in centimetres; without it, it is a metre.
float GetUnitScale(const aiMetadata* metadata) {
  // Metadata is only returned for the type it was stored with, so a double is tried first and then
  // a float. A factor of 2.54 gives a scale of 0.0254, and the default of 100 gives 1.
  double centimetres = 100;
  if (metadata && !metadata->Get("UnitScaleFactor", centimetres)) {
    float value = 0;
    if (metadata->Get("UnitScaleFactor", value)) centimetres = value;
  }
  // Zero, a negative number or one that isn't a number would collapse or mirror the scene, so
  // metres are assumed.
  return centimetres > 0 ? static_cast<float>(centimetres / 100) : 1.0f;
}

// From the file's frame to the world's: the front of the file looks along -y there, and z is up.
cgmath::Affine3d GetRootTransform(const aiScene& scene) {
  // The transposition makes rows of the three columns: x is the coordinate axis, y the reversed
  // front and z is up. With the default axes and metres, the point (1, 2, 3) becomes (1, -3, 2).
  const auto [coord, up, front] = GetAxisRows(scene.mMetaData);
  const float scale = GetUnitScale(scene.mMetaData);
  return {cgmath::Transpose(cgmath::FromColumns(coord * scale, front * -scale, up * scale)), {}};
}

// Needs the complete placements of the mesh, and uses them up, so it may run only once for each
// mesh. Without triangles the entry is invalid, but it still fills its slot, so that the next node
// doesn't try again.
MeshEntry ConvertMesh(AssimpImportContext& context, unsigned mesh_index) {
  const aiMesh& source = *context.scene.mMeshes[mesh_index];
  auto mesh = std::make_shared<world::TriangleMesh>();
  mesh->index.reserve(source.mNumFaces);
  for (const aiFace& face : std::span(source.mFaces, source.mNumFaces)) {
    if (face.mNumIndices != 3) continue;
    const unsigned* i = face.mIndices;
    mesh->index.push_back({static_cast<int>(i[0]), static_cast<int>(i[1]), static_cast<int>(i[2])});
  }
  if (mesh->index.empty()) return {};

  MeshEntry entry;
  entry.valid = true;
  // The vertices are stored in a space that is chosen from all placements of the mesh. PlaceMesh
  // puts the way back, objects_to_file, in front of each node's placement.
  const auto [to_objects, to_file] = GetObjectSpace(std::move(context.placements.at(mesh_index)));
  entry.objects_to_file = to_file;
  mesh->vertex.reserve(source.mNumVertices);
  for (const aiVector3D& p : std::span(source.mVertices, source.mNumVertices)) {
    mesh->vertex.push_back(cgmath::TransformPoint(to_objects, {p.x, p.y, p.z}));
    cgmath::Extend(entry.bounds, mesh->vertex.back());
  }
  if (source.HasNormals()) {
    mesh->normal.reserve(source.mNumVertices);
    for (const aiVector3D& n : std::span(source.mNormals, source.mNumVertices)) {
      mesh->normal.push_back(cgmath::TransformNormal(to_objects, {n.x, n.y, n.z}));
    }
  }
  if (source.HasTextureCoords(0)) {
    mesh->texture_coord.reserve(source.mNumVertices);
    const aiMatrix3x3 transform = GetUvTransform(*context.scene.mMaterials[source.mMaterialIndex], context.extension);
    for (const aiVector3D& stored : std::span(source.mTextureCoords[0], source.mNumVertices)) {
      // The 1 lets the third column of the matrix move the coordinates. For formats other than
      // glTF the matrix is the identity.
      const aiVector3D uv = transform * aiVector3D(stored.x, stored.y, 1);
      mesh->texture_coord.push_back({uv.x, uv.y});
    }
  }
  // Comes after positions and coordinates are filled in, because smoothing may split vertices.
  // Valid indices are its precondition; a mesh that fails the check keeps what normals it has.
  const bool has_normals = !mesh->normal.empty() && !HasGuessedNormals(context.extension);
  if (!has_normals && world::HasValidIndices(*mesh)) AddSmoothNormals(*mesh);

  // The first mesh with this material converts it, and later ones share the entity.
  auto& material = context.materials.at(source.mMaterialIndex);
  if (!material) material = ConvertMaterial(context, source.mMaterialIndex);
  mesh->triangle_material.assign(mesh->index.size(), *material);

  const world::Entity entity = world::CreateMeshEntity(context.world, {std::move(mesh)});
  if (source.mName.length > 0) entity.EmplaceOrReplace<world::EntityName>(source.mName.C_Str());
  entry.mesh_id = entity.Get<util::UUID>();
  return entry;
}

// A vertex goes from the object's space to the file's and from there to the world, so the product
// has to be in this order.
void PlaceMesh(AssimpImportContext& context, const MeshEntry& mesh, const aiNode& node,
               const cgmath::Affine3d& node_to_world) {
  const cgmath::Affine3d object_to_world = node_to_world * mesh.objects_to_file;
  world::Object object;
  object.mesh_id = mesh.mesh_id;
  object.object_to_world = object_to_world;
  const world::Entity entity = world::CreateObjectEntity(context.world, object);
  ++context.object_count;
  // The count has already gone up, so the first object without a name can be "Object-1".
  entity.EmplaceOrReplace<world::EntityName>(node.mName.length > 0 ? std::string(node.mName.C_Str())
                                                                   : fmt::format("Object-{}", context.object_count));

  // The corners of the mesh's box stand in for its vertices. For a turned object the bounds can
  // therefore be larger than its shape.
  for (const cgmath::Point3f& corner : cgmath::GetCorners(mesh.bounds)) {
    cgmath::Extend(context.bounds, cgmath::TransformPoint(object_to_world, corner));
  }
}

// Calls `visit` with each node that has meshes and its placement in the world, parents first.
template <class Visitor>
void VisitNodes(const aiNode& node, const aiMatrix4x4& parent_to_root, const cgmath::Affine3d& root_transform,
                const Visitor& visit) {
  // Assimp's matrices act on column vectors, so the parent's stands on the left.
  const aiMatrix4x4 node_to_root = parent_to_root * node.mTransformation;
  if (node.mNumMeshes > 0) visit(node, root_transform * ToAffine(node_to_root));
  for (const aiNode* child : std::span(node.mChildren, node.mNumChildren)) {
    VisitNodes(*child, node_to_root, root_transform, visit);
  }
}

// The first walk has to be finished before the second starts: ConvertMesh needs the placements by
// all nodes, including those that come later in the tree.
void ConvertNodes(AssimpImportContext& context) {
  const auto visit_all = [&](const auto& visit) {
    VisitNodes(*context.scene.mRootNode, aiMatrix4x4(), context.root_transform, visit);
  };
  visit_all([&](const aiNode& node, const cgmath::Affine3d& node_to_world) {
    for (const unsigned index : std::span(node.mMeshes, node.mNumMeshes)) {
      // Only the linear part is kept, without the translation. A mesh that three nodes use gets
      // three entries.
      context.placements.at(index).push_back(node_to_world.m);
    }
  });
  visit_all([&](const aiNode& node, const cgmath::Affine3d& node_to_world) {
    for (const unsigned index : std::span(node.mMeshes, node.mNumMeshes)) {
      auto& mesh = context.meshes.at(index);
      if (!mesh) mesh = ConvertMesh(context, index);
      if (mesh->valid) PlaceMesh(context, *mesh, node, node_to_world);
    }
  });
}

// Slots are filled on first need, so materials that nothing has used aren't counted. The size is
// in metres, as the root transform has applied the unit.
void LogSummary(const AssimpImportContext& context) {
  const auto has_value = [](const auto& slot) { return slot.has_value(); };
  const auto& [low, high] = context.bounds;
  spdlog::info(
      "Imported {} objects, {} meshes, {} materials, {} images and {} lights, scene size {:.2f}x{:.2f}x{:.2f}m",
      context.object_count, std::ranges::count_if(context.meshes, has_value),
      std::ranges::count_if(context.materials, has_value), context.textures.size(), context.light_count, high.x - low.x,
      high.y - low.y, high.z - low.z);
}

// Why there is no scene, for people.
std::string GetError(const Assimp::Importer& importer) {
  const std::string error = importer.GetErrorString();
  // The extension has found the reader, so what isn't recognised is the content. Steps after the reader fail silently.
  if (error.empty() || error.starts_with("No suitable reader")) return "the file is damaged";
  try {
    // Assimp's own import errors are runtime errors, whose text is fit to show. Others, such as a
    // failed allocation, get a general message. The narrower type has to be caught first.
    if (importer.GetException()) std::rethrow_exception(importer.GetException());
  } catch (const std::runtime_error&) {
    return error;
  } catch (const std::exception&) {
    return "the file is damaged, or too large for the memory";  // a size that can't be had
  }
  return error;
}

}  // namespace

// The try block spans the whole body, so standard exceptions from the checks, the readers and the
// conversion all end as a reported failure.
bool AssimpImporter::LoadFromFile(const util::Path& path, world::World& world) const try {
  const std::string extension = util::GetLowerCaseExtension(path);
  Assimp::Importer importer;
  const aiScene* scene = ReadScene(importer, path, extension);
  // Emptiness shows either as a scene without meshes or as no scene and a certain error. It is
  // tested before the null scene, which would otherwise be reported with Assimp's wording.
  const bool is_empty = scene ? scene->mNumMeshes == 0 : HasNoTriangles(importer.GetErrorString());
  if (is_empty) return ReportFailure(path, "the scene contains no geometry", world);
  if (!scene || !scene->mRootNode) return ReportFailure(path, GetError(importer), world);

  AssimpImportContext context{
      .scene = *scene,
      .scene_dir = path.GetParent(),
      .extension = extension,
      .embedded_texture_dir = embedded_texture_dir_,
      .image_loader = imaging::ImageLoader(image_cache_),
      .world = world,
      .root_transform = GetRootTransform(*scene),
      .materials = std::vector<std::optional<util::UUID>>(scene->mNumMaterials),
      .meshes = std::vector<std::optional<MeshEntry>>(scene->mNumMeshes),
      .placements = std::vector<std::vector<cgmath::Matrix3x3>>(scene->mNumMeshes),
      .textures = {},
      .bounds = {},
  };
  // Nodes come first, since placing objects fills the bounds and counts that the context carries
  // on to the later calls.
  ConvertNodes(context);
  ConvertLights(context);
  CreateCamera(context);
  CreateSceneDefaults(world);
  LogSummary(context);
  return true;
} catch (const nlohmann::json::exception&) {
  // JSON errors are standard exceptions too, so their handler has to stand before the general one,
  // which would show the parser's message.
  return ReportFailure(path, "the file is damaged", world);
} catch (const std::exception& error) {
  return ReportFailure(path, error.what(), world);
}

}  // namespace importer
