#pragma once

#include <map>
#include <string>
#include <unordered_map>
#include <utility>

#include "imaging/ImageLoader.h"
#include "pbrtParser/Scene.h"
#include "util/Path.h"
#include "util/UUID.h"
#include "world/World.h"
#include "world/materials/Material.h"

namespace pbrtimporter {

// Makes mesh, object, material, texture and image entities of a pbrt scene's triangle meshes.
class GeometryEntityBuilder {
 public:
  // Textures are looked up in the folder. Scene and world must outlive the builder.
  GeometryEntityBuilder(const pbrt::Scene& scene, util::Path folder, imaging::ImageLoader loader, world::World& world);

  void Build();

 private:
  using MaterialKey = std::pair<const pbrt::Material*, const pbrt::AreaLight*>;

  void BuildShapes(const pbrt::Object& object, const pbrt::affine3f& placement);
  util::UUID BuildMesh(const pbrt::TriangleMesh& mesh, util::UUID material_id);

  util::UUID MakeMaterial(const pbrt::Material* material, const pbrt::AreaLight* area_light);
  util::UUID ConvertMatte(const pbrt::MatteMaterial& source, const pbrt::AreaLight* area_light);
  util::UUID ConvertPlastic(const pbrt::PlasticMaterial& source);
  util::UUID ConvertSubstrate(const pbrt::SubstrateMaterial& source);
  util::UUID ConvertMirror(const pbrt::MirrorMaterial& source);
  util::UUID ConvertMetal(const pbrt::MetalMaterial& source);
  util::UUID ConvertGlass(const pbrt::GlassMaterial& source);
  util::UUID CreateFallbackMaterial();

  // The material's own name, or its kind with a number that counts all materials of the kind.
  std::string MakeName(const pbrt::Material& material, const std::string& kind);
  util::UUID CreateMaterial(const std::string& name, world::Material material, world::PBRMaterial pbr);

  util::UUID MakeTexture(const pbrt::Texture::SP& texture, const pbrt::vec3f& color);
  util::UUID MakeFloatTexture(const pbrt::Texture::SP& texture, float value);
  util::UUID MakeConstant(const pbrt::vec3f& color);
  util::UUID MakeImage(const pbrt::ImageTexture& texture);

  const pbrt::Scene& scene_;
  util::Path folder_;
  imaging::ImageLoader loader_;
  world::World& world_;

  std::map<MaterialKey, util::UUID> materials_;
  std::unordered_map<const pbrt::TriangleMesh*, util::UUID> meshes_;
  std::map<std::string, int> kind_counts_;
};

}  // namespace pbrtimporter
