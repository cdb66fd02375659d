/*
 * Turns a .glb file into shaders, meshes, objects, lights and a camera of a render scene. ReadGltf
 * parses the file with Assimp, makes the shaders first and the meshes second, both in the file's
 * order so that Assimp's indices can be used on them, and then walks the node tree to place
 * everything. The file is opened a second time as plain JSON for the emission strengths, which are
 * matched to the materials by name. SetSky is independent of the file and replaces the scene's
 * background.
 */
#pragma once

#include <OpenImageIO/filesystem.h>
#include <OpenImageIO/imageio.h>
#include <assimp/GltfMaterial.h>
#include <assimp/postprocess.h>
#include <assimp/scene.h>

#include <assimp/Importer.hpp>
#include <fstream>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "scene/scene.h"
#include "scene/shader_nodes.h"
#include "util/math.h"

// Reads the benchmark's glTF scenes into the render library, turned like Blender does it: z is up.
namespace benchmark_scenes {

class EmbeddedImage final : public ccl::ImageLoader {
 public:
  // Copies and decodes everything at once, because the texture belongs to the importer, which is
  // gone when ReadGltf returns, while the image manager keeps this loader. The texture must be a
  // compressed one: Assimp then gives its size in bytes as mWidth.
  explicit EmbeddedImage(const aiTexture& texture)
      : name_(texture.mFilename.C_Str()),
        file_(reinterpret_cast<const char*>(texture.pcData),
              reinterpret_cast<const char*>(texture.pcData) + texture.mWidth) {
    OIIO::Filesystem::IOMemReader memory(file_.data(), file_.size());
    // No file of this name is opened: the extension picks the PNG reader, and the bytes come from
    // memory.
    const auto input = OIIO::ImageInput::open("embedded.png", nullptr, &memory);
    if (!input) throw std::runtime_error("An embedded image can't be read");
    spec_ = input->spec();
    pixels_.resize(spec_.image_bytes());
    input->read_image(0, 0, 0, spec_.nchannels, OIIO::TypeDesc::UINT8, pixels_.data());
  }

  bool load_metadata(const ccl::ImageDeviceFeatures&, ccl::ImageMetaData& metadata) override {
    // Promises four channels of one byte, so the image has to have red, green, blue and alpha. The
    // leaf texture of 128 by 128 pixels has 128 * 128 * 4 = 65536 bytes, the size that load_pixels
    // copies later.
    metadata = {spec_.nchannels, static_cast<size_t>(spec_.width), static_cast<size_t>(spec_.height), pixels_.size(),
                ccl::IMAGE_DATA_TYPE_BYTE4};
    return true;
  }
  // The first row that glTF has is the one at v = 0.
  bool load_pixels(const ccl::ImageMetaData&, void* pixels, size_t, bool) override {
    std::copy(pixels_.begin(), pixels_.end(), static_cast<uint8_t*>(pixels));
    return true;
  }
  std::string name() const override { return name_; }
  ccl::ustring osl_filepath() const override { return {}; }
  // Compares the decoded pixels, so that two materials with the same texture can share one image
  // although each has made its own loader. Loaders of another type give a null pointer and are
  // unequal.
  bool equals(const ccl::ImageLoader& other) const override {
    const auto* image = dynamic_cast<const EmbeddedImage*>(&other);
    return image && image->pixels_ == pixels_;
  }

 private:
  std::string name_;
  std::vector<char> file_;
  OIIO::ImageSpec spec_;
  std::vector<uint8_t> pixels_;
};

inline ccl::Shader* MakeShader(ccl::Scene& scene, const aiScene& file, const aiMaterial& material,
                               float emission_strength) {
  // These values stay where the material lacks a property, since Get leaves its argument alone
  // when it finds nothing.
  aiColor4D color(0.8f, 0.8f, 0.8f, 1);
  aiColor3D emission(0, 0, 0);
  float metallic = 0, roughness = 1, ior = 1.5f, transmission = 0;
  material.Get(AI_MATKEY_BASE_COLOR, color);
  material.Get(AI_MATKEY_METALLIC_FACTOR, metallic);
  material.Get(AI_MATKEY_ROUGHNESS_FACTOR, roughness);
  material.Get(AI_MATKEY_REFRACTI, ior);
  material.Get(AI_MATKEY_TRANSMISSION_FACTOR, transmission);
  material.Get(AI_MATKEY_COLOR_EMISSIVE, emission);

  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* surface = graph->create_node<ccl::PrincipledBsdfNode>();
  surface->set("base_color", ccl::float3{color.r, color.g, color.b});
  surface->set("metallic", metallic);
  surface->set("roughness", roughness);
  surface->set("IOR", ior);
  surface->set("transmission_weight", transmission);
  surface->set("emission_color", ccl::float3{emission.r, emission.g, emission.b});
  surface->set("emission_strength", emission_strength);

  aiString path;
  if (material.GetTexture(aiTextureType_BASE_COLOR, 0, &path) == AI_SUCCESS) {
    auto* image = graph->create_node<ccl::ImageTextureNode>();
    ccl::ImageParams parameters;
    parameters.colorspace = ccl::u_colorspace_srgb;
    // The texture has to be embedded in the file; one that is stored beside it has no entry to
    // look up here.
    image->handle = scene.image_manager->add_image(
        std::make_unique<EmbeddedImage>(*file.GetEmbeddedTexture(path.C_Str())), parameters);
    image->set("colorspace", ccl::u_colorspace_srgb);
    auto* place = graph->create_node<ccl::TextureCoordinateNode>();
    graph->connect(place->output("UV"), image->input("Vector"));
    // The link takes the place of base_color, so the material's colour factor has no effect on a
    // textured surface.
    graph->connect(image->output("Color"), surface->input("Base Color"));
    aiString alpha_mode;
    material.Get(AI_MATKEY_GLTF_ALPHAMODE, alpha_mode);
    // Modes other than OPAQUE use the alpha as it is, so MASK is blended too, without its
    // threshold.
    if (alpha_mode != aiString("OPAQUE")) graph->connect(image->output("Alpha"), surface->input("Alpha"));
  }
  graph->connect(surface->output("BSDF"), graph->output()->input("Surface"));

  auto* shader = scene.create_node<ccl::Shader>();
  shader->set_graph(std::move(graph));
  shader->tag_update(&scene);
  return shader;
}

// By the material's name, since Assimp 5.2 doesn't know this extension yet.
inline std::map<std::string, float> ReadEmissionStrengths(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  // A .glb file begins with three words for the whole file, followed by the length and the type of
  // its first chunk, the JSON text. Hence header[3] is the number of bytes to parse, and the read
  // position is already at the text.
  uint32_t header[5];
  file.read(reinterpret_cast<char*>(header), sizeof(header));
  std::string text(header[3], ' ');
  file.read(text.data(), header[3]);
  const nlohmann::json gltf = nlohmann::json::parse(text);
  std::map<std::string, float> strengths;
  for (const auto& material : gltf.at("materials")) {
    // A material without the extension gets 1, which leaves its emission colour unscaled. Names
    // have to be present and should be unique, as a later material overwrites an earlier one of
    // the same name.
    const nlohmann::json::json_pointer strength("/extensions/KHR_materials_emissive_strength/emissiveStrength");
    strengths[material.at("name")] = material.value(strength, 1.0f);
  }
  return strengths;
}

inline ccl::Mesh* MakeMesh(ccl::Scene& scene, const aiMesh& source, ccl::Shader* shader) {
  auto* mesh = scene.create_node<ccl::Mesh>();
  mesh->reserve_mesh(source.mNumVertices, source.mNumFaces);
  std::vector<ccl::float3> normals;
  for (unsigned i = 0; i < source.mNumVertices; ++i) {
    mesh->add_vertex({source.mVertices[i].x, source.mVertices[i].y, source.mVertices[i].z});
    normals.push_back({source.mNormals[i].x, source.mNormals[i].y, source.mNormals[i].z});
  }
  std::vector<int> triangles;
  std::vector<ccl::float2> uv;
  for (unsigned i = 0; i < source.mNumFaces; ++i) {
    // Three corners can be taken for granted because ReadGltf has Assimp triangulate the faces.
    // Normals are stored once per vertex but texture coordinates once per corner, so uv grows in
    // step with triangles.
    for (unsigned c = 0; c < 3; ++c) {
      const unsigned vertex = source.mFaces[i].mIndices[c];
      triangles.push_back(static_cast<int>(vertex));
      if (source.HasTextureCoords(0))
        uv.push_back({source.mTextureCoords[0][vertex].x, source.mTextureCoords[0][vertex].y});
    }
  }
  // An index into used_shaders, not into the scene's shaders; that list has a single entry, so 0
  // fits each triangle.
  mesh->set("shader", ccl::array<int>(source.mNumFaces, 0));
  mesh->set("triangles", ccl::array<int>(std::move(triangles)));
  mesh->set("N", ccl::array<ccl::float3>(std::move(normals)));
  mesh->set("uv", ccl::array<ccl::float2>(std::move(uv)));
  mesh->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  mesh->tag_update(&scene, true);
  return mesh;
}

inline void SetCamera(ccl::Scene& scene, const aiCamera& camera, const aiMatrix4x4& place, int width, int height) {
  const auto column = [&](int c) { return ccl::float3{place[0][c], place[1][c], place[2][c]}; };
  // A glTF camera looks along its -z, the render library's along +z, so this axis is turned round.
  const ccl::float3 z = -column(2);
  ccl::Camera& target = *scene.camera;
  target.set("matrix", ccl::transform_from_columns(column(0), column(1), z, column(3)));
  target.set("full_width", width);
  target.set("full_height", height);
  // From the horizontal to the vertical angle: 90 degrees at an aspect of 2 give 2 * atan(1 / 2),
  // about 53 degrees. The size is set before the viewplane is computed because the viewplane
  // depends on it.
  target.set("fov", 2 * std::atan(std::tan(camera.mHorizontalFOV / 2) / camera.mAspect));
  target.compute_auto_viewplane();
}

inline void AddPointLight(ccl::Scene& scene, const aiLight& source, const aiMatrix4x4& place) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* emission = graph->create_node<ccl::EmissionNode>();
  emission->set("color", ccl::float3{1, 1, 1});
  emission->set("strength", 1.0f);
  graph->connect(emission->output("Emission"), graph->output()->input("Surface"));
  auto* shader = scene.create_node<ccl::Shader>();
  shader->set_graph(std::move(graph));
  shader->tag_update(&scene);

  // Candela times the 4 pi of the full sphere are lumens, and 683 lumens count as one watt. A
  // light of 100 candela thus gets 1.84 W.
  constexpr float kWattsPerCandela = 4 * ccl::kPi / 683;
  const aiColor3D candela = source.mColorDiffuse;
  auto* light = scene.create_node<ccl::Light>();
  light->set("strength", ccl::float3{candela.r, candela.g, candela.b} * kWattsPerCandela);
  light->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  light->tag_update(&scene);
  auto* object = scene.create_node<ccl::Object>();
  object->set("geometry", static_cast<ccl::Geometry*>(light));
  // Just the position is taken over; turn and scale of the node are dropped, and so is the light's
  // type, which makes a point light of whatever the file has.
  object->set("tfm", ccl::Transform{{1, 0, 0, place.a4}, {0, 1, 0, place.b4}, {0, 0, 1, place.c4}});
  object->tag_update(&scene);
}

// Of one colour, or else the clear sky with which the program begins.
inline void SetSky(ccl::Scene& scene, std::optional<ccl::float3> color) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* background = graph->create_node<ccl::BackgroundNode>();
  if (color) {
    background->set("color", *color);
  } else {
    auto* sky = graph->create_node<ccl::SkyTextureNode>();
    sky->set("sun_elevation", ccl::kPi / 3);
    background->set("strength", 0.05f);
    graph->connect(sky->output("Color"), background->input("Color"));
  }
  graph->connect(background->output("Background"), graph->output()->input("Surface"));
  scene.default_background->set_graph(std::move(graph));
  scene.default_background->tag_update(&scene);
}

inline void ReadGltf(const std::string& path, ccl::Scene& scene, int width, int height) {
  Assimp::Importer importer;
  // The importer owns the scene it returns and frees it at the end of this function, so what is
  // kept has to be copied out.
  const aiScene* file = importer.ReadFile(path, aiProcess_Triangulate | aiProcess_GenSmoothNormals);
  if (!file) throw std::runtime_error(path + ": " + importer.GetErrorString());

  std::map<std::string, float> strengths = ReadEmissionStrengths(path);
  std::vector<ccl::Shader*> shaders;
  for (unsigned i = 0; i < file->mNumMaterials; ++i) {
    const aiMaterial& material = *file->mMaterials[i];
    // A name that ReadEmissionStrengths hasn't seen gets 0 from the map's operator[], and so no
    // emission.
    shaders.push_back(MakeShader(scene, *file, material, strengths[material.GetName().C_Str()]));
  }
  std::vector<ccl::Mesh*> meshes;
  for (unsigned i = 0; i < file->mNumMeshes; ++i) {
    meshes.push_back(MakeMesh(scene, *file->mMeshes[i], shaders[file->mMeshes[i]->mMaterialIndex]));
  }

  // Passes the product of all parent transforms down the tree. Nodes that use the same mesh get
  // objects of their own but share the geometry. The lambda receives itself as `self` because it
  // can't call itself by name.
  const auto visit = [&](auto& self, const aiNode& node, const aiMatrix4x4& parent) -> void {
    const aiMatrix4x4 place = parent * node.mTransformation;
    for (unsigned i = 0; i < node.mNumMeshes; ++i) {
      auto* object = scene.create_node<ccl::Object>();
      object->set("geometry", static_cast<ccl::Geometry*>(meshes[node.mMeshes[i]]));
      object->set("tfm", ccl::Transform{{place.a1, place.a2, place.a3, place.a4},
                                        {place.b1, place.b2, place.b3, place.b4},
                                        {place.c1, place.c2, place.c3, place.c4}});
      object->tag_update(&scene);
    }
    // Assimp ties cameras and lights to their nodes by name alone. There is one camera in the
    // scene, so the last match in the walk wins.
    for (unsigned i = 0; i < file->mNumCameras; ++i) {
      if (file->mCameras[i]->mName == node.mName) SetCamera(scene, *file->mCameras[i], place, width, height);
    }
    for (unsigned i = 0; i < file->mNumLights; ++i) {
      if (file->mLights[i]->mName == node.mName) AddPointLight(scene, *file->mLights[i], place);
    }
    for (unsigned i = 0; i < node.mNumChildren; ++i) self(self, *node.mChildren[i], place);
  };
  // Maps (x, y, z) to (x, -z, y): up in glTF, (0, 1, 0), becomes (0, 0, 1).
  const aiMatrix4x4 y_to_z(1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1);
  visit(visit, *file->mRootNode, y_to_z);
}

}  // namespace benchmark_scenes
