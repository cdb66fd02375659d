/*
 * Reads PLY files into an Assimp scene of one mesh, one material and one node, and puts this
 * reader in the place of the one that an importer has for "ply". The bytes go through
 * pbrt::ReadPly, then the indices of the corners are checked, and the vertices are split if
 * texture coordinates belong to corners. The check has to come before the split and the mesh,
 * which take the indices as they are. A file that can't be read, or has no face with three
 * corners, ends in an exception.
 */
#include "assimp/PlyReader.h"

#include <assimp/BaseImporter.h>
#include <assimp/importerdesc.h>
#include <assimp/scene.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <stdexcept>

#include "assimp/DamagedFiles.h"
#include "pbrtParser/Ply.h"
#include "util/Files.h"

namespace importer {
namespace {

void CheckCorners(const pbrt::Ply& ply) {
  const auto is_vertex = [&](int index) { return index >= 0 && static_cast<std::size_t>(index) < ply.vertex.size(); };
  if (!std::ranges::all_of(ply.corner, is_vertex)) {
    RefuseDamagedFile("a face names a vertex that isn't there");
  }
}

// Gives each corner of a face a vertex of its own. Assimp joins those that are equal.
void SplitVertices(pbrt::Ply& ply) {
  // Turns one value per vertex into one per corner: with the corners 2, 0, 2 the values a, b, c
  // become c, a, c. An empty list stays empty, so a file without normals doesn't get any here.
  const auto pick = [&](auto& values) {
    if (values.empty()) return;
    std::remove_reference_t<decltype(values)> picked;
    picked.reserve(ply.corner.size());
    for (const int vertex : ply.corner) picked.push_back(values[vertex]);
    values = std::move(picked);
  };
  pick(ply.vertex);
  pick(ply.normal);
  ply.texcoord = std::move(ply.corner_texcoord);
  // Corner i now has vertex i. Both picks read the old indices, so this can't come earlier.
  std::iota(ply.corner.begin(), ply.corner.end(), 0);
}

// The caller has to own the raw array; here the aiMesh does, whose destructor deletes it. Null is
// how Assimp marks an attribute that a mesh doesn't have.
template <class Value, class Convert>
aiVector3D* ToArray(const std::vector<Value>& values, Convert convert) {
  if (values.empty()) return nullptr;
  auto array = std::make_unique<aiVector3D[]>(values.size());
  std::ranges::transform(values, array.get(), convert);
  return array.release();
}

std::unique_ptr<aiMesh> MakeMesh(const pbrt::Ply& ply) {
  const auto to_vector = [](const pbrt::vec3f& v) { return aiVector3D(v.x, v.y, v.z); };
  auto mesh = std::make_unique<aiMesh>();
  mesh->mNumVertices = static_cast<unsigned>(ply.vertex.size());
  mesh->mVertices = ToArray(ply.vertex, to_vector);
  mesh->mNormals = ToArray(ply.normal, to_vector);
  mesh->mTextureCoords[0] = ToArray(ply.texcoord, [](const pbrt::vec2f& uv) { return aiVector3D(uv.x, uv.y, 0); });
  mesh->mNumUVComponents[0] = ply.texcoord.empty() ? 0 : 2;

  // There is room for every face, but mNumFaces counts only those filled in. Sizes of 4, 2 and 3
  // give two faces, the second of which begins at corner 6.
  mesh->mFaces = new aiFace[ply.face_size.size()];
  const int* corner = ply.corner.data();
  for (const int size : ply.face_size) {
    if (size >= 3) {
      aiFace& face = mesh->mFaces[mesh->mNumFaces++];
      face.mIndices = new unsigned[size];
      face.mNumIndices = static_cast<unsigned>(size);
      std::copy_n(corner, size, face.mIndices);
    }
    // Faces that are left out have corners too, which the next face must not take for its own.
    corner += size;
  }
  return mesh;
}

std::unique_ptr<aiMaterial> MakeMaterial(const std::string& texture) {
  auto material = std::make_unique<aiMaterial>();
  const aiColor3D white(1, 1, 1);
  material->AddProperty(&white, 1, AI_MATKEY_COLOR_DIFFUSE);
  if (!texture.empty()) {
    const aiString name(texture);
    material->AddProperty(&name, AI_MATKEY_TEXTURE_DIFFUSE(0));
  }
  return material;
}

class PlyReader final : public Assimp::BaseImporter {
 public:
  // Asked for files whose extension says nothing.
  bool CanRead(const std::string&, Assimp::IOSystem*, bool) const override { return false; }

  const aiImporterDesc* GetInfo() const override {
    // The last entry holds the extension by which the importer finds this reader.
    static const aiImporterDesc info = {"PLY", "", "", "", 0, 0, 0, 0, 0, "ply"};
    return &info;
  }

 private:
  void InternReadFile(const std::string& file, aiScene* scene, Assimp::IOSystem*) override {
    const auto data = util::ReadFile(file);
    if (!data) throw std::runtime_error("the file can't be read");
    pbrt::Ply ply = pbrt::ReadPly(*data);
    CheckCorners(ply);
    if (!ply.corner_texcoord.empty()) SplitVertices(ply);
    auto mesh = MakeMesh(ply);
    if (mesh->mNumFaces == 0) throw std::runtime_error("the scene contains no geometry");

    scene->mNumMeshes = scene->mNumMaterials = 1;
    scene->mMeshes = new aiMesh* [1] { mesh.release() };
    scene->mMaterials = new aiMaterial* [1] { MakeMaterial(ply.texture).release() };
    scene->mRootNode = new aiNode;
    scene->mRootNode->mNumMeshes = 1;
    scene->mRootNode->mMeshes = new unsigned[1]{0};
  }
};

}  // namespace

void ReplacePlyReader(Assimp::Importer& importer) {
  // Unregistering a reader doesn't delete it, so this pointer does so when the function ends.
  const std::unique_ptr<Assimp::BaseImporter> replaced(importer.GetImporter("ply"));
  importer.UnregisterLoader(replaced.get());
  importer.RegisterLoader(new PlyReader);  // which the importer takes over
}

}  // namespace importer
