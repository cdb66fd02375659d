/*
 * Small builders from which the preview worlds are assembled. Each puts entities into the given
 * world, or returns a value for the caller to add. Entities refer to one another by UUID, so
 * materials come before the meshes that name them, and meshes before their objects. Such a UUID is
 * of use only in the world it was made in.
 */
#include "worlds/PreviewEntities.h"

#include <utility>

#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/scene/Object.h"
#include "worlds/PreviewWorlds.h"

namespace materialpreview {

namespace {

// Init has to run first: it sets up the texture entity behind color_id, which is then overwritten
// in place and keeps its UUID.
world::Material MakeMaterial(world::World& world, world::MaterialType type, cgmath::RgbColor<float> color) {
  world::Material material;
  material.Init(type, world);
  world.GetByUUID(material.color_id)->Get<world::Texture>() = world::ConstantTexture{color};
  return material;
}

}  // namespace

util::UUID CreatePreviewMaterial(world::World& world) {
  const world::Material material = MakeMaterial(world, world::MaterialType::kGlass, {1, 1, 1});
  return world::CreateMaterialEntity(world, kPreviewMaterialName, material).Get<util::UUID>();
}

util::UUID CreatePbrMaterial(world::World& world, const std::string& name, cgmath::RgbColor<float> color,
                             float roughness) {
  const world::Material material = MakeMaterial(world, world::MaterialType::kPBR, color);
  // Throws std::bad_variant_access unless the material holds PBR data, which the type passed above
  // provides for.
  const util::UUID roughness_id = std::get<world::PBRMaterial>(material.data).roughness_id;
  world.GetByUUID(roughness_id)->Get<world::Texture>() = world::FloatConstantTexture{roughness};
  return world::CreateMaterialEntity(world, name, material).Get<util::UUID>();
}

// Takes the mesh by value and moves it into a shared constant, so it can't be changed through this
// component afterwards.
util::UUID CreateNamedMeshEntity(world::World& world, const std::string& name, world::TriangleMesh mesh) {
  return CreateNamed(world, name, world::Mesh{std::make_shared<const world::TriangleMesh>(std::move(mesh))});
}

void CreateNamedObjectEntity(world::World& world, const std::string& name, util::UUID mesh, bool visible) {
  // No material is set here, because the preview meshes name one for each triangle.
  const world::Entity entity = world::CreateObjectEntity(world, {.mesh_id = mesh,
                                                                 .object_to_world = cgmath::kIdentityTransform,
                                                                 .local = cgmath::kIdentityTransform,
                                                                 .visible = visible,
                                                                 .material_id = std::nullopt});
  entity.Get<world::EntityName>().name = name;
}

// Up is +Z, so the line from position to target must not be vertical.
world::Camera MakePreviewCamera(cgmath::Point3f position, cgmath::Point3f target, float fov_degrees) {
  return {.perspective_horizontal_fov_deg = fov_degrees,
          .perspective_override_fov = true,
          .pixel_filter_type = world::PixelFilterType::kBox,
          .pixel_filter_size = 0.5f,
          .look_at = {position, target, {0, 0, 1}}};
}

// The environment itself is not added to the world, which lets a caller adjust it first.
world::EnvironmentData CreateImageEnvironment(world::World& world, const std::string& image_name,
                                              std::shared_ptr<const imaging::Image<float>> pixels) {
  world::ImageData image = world::MakeImageDataSource(image_name, world::ImageSource::kSketchUp);
  image.image = std::move(pixels);
  const world::TextureEnvironment texture = {
      .image_id = CreateNamed(world, image_name, std::move(image)), .transform = {}, .power = 1};
  return {.type = world::EnvironmentType::kTexture, .data = texture};
}

}  // namespace materialpreview
