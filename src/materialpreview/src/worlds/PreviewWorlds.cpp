/*
 * Builds the four fixed worlds in which materials and IES lights are previewed. A builder starts
 * from an empty world and adds materials, meshes, objects, camera, environment, render method and
 * tone mapping, handing on the UUIDs of what it made before. The three material worlds hold a
 * placeholder material, on the sphere, the water or the emitter. Constant names mark the entities
 * meant to be found again later.
 */
#include "worlds/PreviewWorlds.h"

#include <cmath>

#include "cgmath/Angle.h"
#include "materialpreview/IesLightPreview.h"
#include "resources/IesProfileCatalog.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Light.h"
#include "world/scene/Object.h"
#include "worlds/PreviewEntities.h"
#include "worlds/PreviewEnvironments.h"
#include "worlds/PreviewMeshes.h"

namespace materialpreview {

namespace {

constexpr const char* kSphereMeshName = "Material Preview Sphere Mesh";

// The colour given first is a placeholder. Assigning the noise to the existing texture component
// keeps the entity's UUID, so the material's color_id stays valid.
util::UUID CreateWaterFloorMaterial(world::World& world) {
  const util::UUID id = CreatePbrMaterial(world, "Water Preview Floor", {}, 1);
  const util::UUID color_id = world.GetByUUID(id)->Get<world::Material>().color_id;
  const world::BaseNoiseTexture<false> sand = {
      .texture_a_id = world::CreateConstantTextureEntity(world, {0.42f, 0.40f, 0.35f}).Get<util::UUID>(),
      .texture_b_id = world::CreateConstantTextureEntity(world, {0.90f, 0.88f, 0.82f}).Get<util::UUID>(),
      .frequency = 4,
      .roughness = 0.6f,
      .uvw_transform = {}};
  world.GetByUUID(color_id)->Get<world::Texture>() = sand;
  return id;
}

// A sheet under the whole view, with texture coordinates in metres.
world::TriangleMesh MakeWaterSheetMesh(float near_z, float far_z, util::UUID material) {
  // The texture extent is 40 by 66, the size of the sheet seen from above. On the sloping floor,
  // about 66.2 long, this stretches the texture by a mere 0.3 percent.
  constexpr float kHalfWidth = 20, kNear = -6, kFar = 60;
  world::TriangleMesh mesh;
  // The normal follows the slope: from -0.8 down to -6 it is (0, 5.2, 66) before normalizing and
  // leans towards +Y. Equal heights give straight up.
  AddTexturedQuad(mesh,
                  {{{-kHalfWidth, kNear, near_z},
                    {kHalfWidth, kNear, near_z},
                    {kHalfWidth, kFar, far_z},
                    {-kHalfWidth, kFar, far_z}}},
                  cgmath::Normalize(cgmath::Normal3f{0, near_z - far_z, kFar - kNear}), material,
                  {2 * kHalfWidth, kFar - kNear});
  return mesh;
}

// A monitor in one mesh with two materials. The screen measures 1.28 by 0.72, a ratio of 16:9, and
// lies 0.002 before the frame so that the two surfaces don't coincide.
world::TriangleMesh MakeLightScreenMesh(util::UUID screen, util::UUID bezel) {
  constexpr float kFace = -0.032f;  // just before the frame
  world::TriangleMesh mesh;
  AddTexturedQuad(mesh,
                  {{{-0.64f, kFace, -0.2f}, {0.64f, kFace, -0.2f}, {0.64f, kFace, 0.52f}, {-0.64f, kFace, 0.52f}}},
                  {0, -1, 0}, screen);
  AddBox(mesh, {-0.67f, -0.03f, -0.23f}, {0.67f, 0.03f, 0.55f}, bezel);  // frame
  AddBox(mesh, {-0.04f, -0.02f, -0.5f}, {0.04f, 0.02f, -0.23f}, bezel);  // neck
  // The foot ends at -0.5, the height of the floor in the light world, which is taken from the
  // sphere's radius.
  AddBox(mesh, {-0.25f, -0.12f, -0.5f}, {0.25f, 0.12f, -0.48f}, bezel);  // foot
  return mesh;
}

void CreateIesLight(world::World& world) {
  const world::SpotLight spot = {.distribution = world::SpotLightDistribution::kIES,
                                 .ies_profile = resources::GetDefaultBuiltinIesProfile().profile};
  // The light hangs 0.35 before the wall at y = 3.4 and is tilted by about 17 degrees, the angle
  // with sine 0.295868. Its axis thus meets the wall some 1.13 lower, at a height of about 1.45.
  const world::Light light = {.type = world::LightType::kSpot,
                              .data = spot,
                              .name = kIesPreviewLightName,
                              .mode = world::LightMode::kColor,
                              .color = {1, 1, 1}};
  // Down, and a little towards the wall.
  const cgmath::Affine3d placement = {{{1, 0, 0, 0, -0.955229f, 0.295868f, 0, -0.295868f, -0.955229f}},
                                      {0, 3.05f, 2.58f}};
  world::CreateLightEntity(world, kIesPreviewLightName, light, placement);
}

}  // namespace

world::World BuildStandardMaterialPreviewWorld() {
  world::World world;
  // Material, mesh and object are made from the inside out, as each needs the UUID of the one
  // before.
  const util::UUID sphere = CreateNamedMeshEntity(world, kSphereMeshName, MakeSphereMesh(CreatePreviewMaterial(world)));
  CreateNamedObjectEntity(world, "Material Preview Sphere", sphere);

  constexpr float kDistance = 3.3f, kFilledWidth = 0.965f;
  // asin gives the angle to the sphere's outline, which is wider than its radius at the centre
  // would suggest. Dividing the tangent by 0.965 leaves a small margin: 0.1533 becomes 0.1588, for
  // a field of view of about 18 degrees.
  const float fov = 2 * std::atan(std::tan(std::asin(kSphereRadius / kDistance)) / kFilledWidth);
  CreateNamed(world, "Material Preview Camera",
              MakePreviewCamera({0, -kDistance, 0}, {0, 0, 0}, cgmath::RadiansToDegrees(fov)));

  world::EnvironmentData studio =
      CreateImageEnvironment(world, "Material Preview Studio Environment", MakeStudioImage());
  // Has to be set before the next line, which stores a copy of the environment.
  studio.transparent = true;
  CreateNamed(world, "Material Preview Environment", studio);
  // Transmission gets the deepest limit, since a path through the glass sphere crosses its surface
  // on the way in and again on the way out.
  CreateNamed(world, "Material Preview Render Method",
              world::RenderMethodData{.samples_per_pixel = 256,
                                      .gi_max_diffuse_depth = 3,
                                      .gi_max_glossy_depth = 5,
                                      .gi_max_transmission_depth = 8,
                                      .highlight_clamp = 0});
  CreateNamed(world, "Material Preview Tone Mapping", world::ToneMappingData());
  return world;
}

world::World BuildWaterMaterialPreviewWorld() {
  world::World world;
  const util::UUID water = CreatePreviewMaterial(world);
  const util::UUID sand = CreateWaterFloorMaterial(world);
  CreateNamedObjectEntity(world, "Water Preview Surface",
                          CreateNamedMeshEntity(world, "Water Preview Surface Mesh", MakeWaterSheetMesh(0, 0, water)));
  // The floor lies 0.8 below the water at the near edge and 6 below it at the far one, so the
  // picture shows the material at increasing depth.
  CreateNamedObjectEntity(
      world, "Water Preview Floor",
      CreateNamedMeshEntity(world, "Water Preview Floor Mesh", MakeWaterSheetMesh(-0.8f, -6, sand)));

  // Looks down by about 22 degrees towards +Y. A flat surface reflects the centre of the view up
  // at the same angle, right into the sun of the sky image. With a square picture the upper edge
  // still points 7 degrees down and meets the water near y = 17, well before its end at 60, so the
  // sky shows only as a reflection.
  CreateNamed(world, "Water Preview Camera", MakePreviewCamera({0, -7.4f, 3}, {0, 0, 0}, 30));
  CreateNamed(world, "Water Preview Environment",
              CreateImageEnvironment(world, "Water Preview Sky", MakeWaterSkyImage()));
  CreateNamed(world, "Water Preview Render Method",
              world::RenderMethodData{.samples_per_pixel = 1000,
                                      .gi_max_diffuse_depth = 5,
                                      .gi_max_glossy_depth = 5,
                                      .gi_max_transmission_depth = 7,
                                      .highlight_clamp = 10});
  CreateNamed(world, "Water Preview Tone Mapping", world::ToneMappingData());
  return world;
}

world::World BuildLightMaterialPreviewWorld() {
  world::World world;
  const util::UUID emitter = CreatePreviewMaterial(world);
  // Sphere and screen share the emitter, so replacing that one material changes both.
  CreateNamedObjectEntity(world, kLightPreviewSphereName,
                          CreateNamedMeshEntity(world, kSphereMeshName, MakeSphereMesh(emitter)));

  const util::UUID bezel = CreatePbrMaterial(world, "Light Preview Screen Bezel", {0.02f, 0.02f, 0.02f}, 0.4f);
  const util::UUID screen =
      CreateNamedMeshEntity(world, "Light Preview Screen Mesh", MakeLightScreenMesh(emitter, bezel));
  // Starts hidden: it stands in the same place as the sphere, and one of the two is to be shown at
  // a time.
  CreateNamedObjectEntity(world, kLightPreviewScreenName, screen, false);

  const util::UUID paint = CreatePbrMaterial(world, "Light Preview Room", {0.7f, 0.7f, 0.7f}, 0.9f);
  // The floor touches the lowest point of the sphere, and the wall at y = 1.1 is near enough to
  // catch the emitted light.
  const util::UUID room = CreateNamedMeshEntity(world, "Light Preview Room Mesh",
                                                MakeFloorAndWallMesh({-8, -8, -kSphereRadius}, {8, 1.1f, 6}, paint));
  CreateNamedObjectEntity(world, "Light Preview Room", room);

  CreateNamed(world, "Light Preview Camera", MakePreviewCamera({0, -3.6f, 0.55f}, {0, 0, 0.05f}, 32));
  CreateNamed(world, "Light Preview Environment",
              world::EnvironmentData{.data = world::ColorEnvironment{{1, 1, 1}, kLightWorldAmbientPower}});
  CreateNamed(world, "Light Preview Render Method",
              world::RenderMethodData{.samples_per_pixel = 256,
                                      .gi_max_diffuse_depth = 3,
                                      .gi_max_glossy_depth = 3,
                                      .gi_max_transmission_depth = 8,
                                      .highlight_clamp = 0});
  CreateNamed(world, "Light Preview Tone Mapping", world::ToneMappingData{.exposure = kLightWorldExposure});
  return world;
}

world::World BuildIesPreviewWorld() {
  world::World world;
  const util::UUID gray = CreatePbrMaterial(world, "IES Preview Neutral Gray", {0.5f, 0.5f, 0.5f}, 0.9f);
  // The wall is 6.4 wide, while the camera's 46 degrees cover about 4.6 at that distance, so its
  // side edges stay out of view.
  const util::UUID backdrop = CreateNamedMeshEntity(world, "IES Preview Backdrop Mesh",
                                                    MakeFloorAndWallMesh({-3.2f, -1.5f, 0}, {3.2f, 3.4f, 3.1f}, gray));
  CreateNamedObjectEntity(world, "IES Preview Backdrop", backdrop);

  // Not made by MakePreviewCamera, because this world fixes its own resolution and leaves the
  // pixel filter at its default.
  CreateNamed(world, "IES Preview Camera",
              world::Camera{.perspective_horizontal_fov_deg = 46,
                            .perspective_override_fov = true,
                            .resolution = kIesLightPreviewSize,
                            .look_at = {{0, -2, 1.35f}, {0, 3.4f, 0.55f}, {0, 0, 1}}});
  // Disabled and without power, which leaves the spot light as the sole source and the backdrop
  // showing nothing but its distribution.
  CreateNamed(world, "IES Preview Black Environment",
              world::EnvironmentData{.enabled = false, .data = world::ColorEnvironment{{0, 0, 0}, 0}});
  CreateNamed(world, "IES Preview Render Method",
              world::RenderMethodData{.samples_per_pixel = 128,
                                      .gi_max_diffuse_depth = 2,
                                      .gi_max_glossy_depth = 2,
                                      .gi_max_transmission_depth = 0,
                                      .highlight_clamp = 10});
  CreateNamed(world, "IES Preview Tone Mapping",
              world::ToneMappingData{.tonemap_operator_type = world::ToneMappingOperator::kReinhard,
                                     .reinhard_white_point = 4});
  // Starts with the default built-in profile; the constant name identifies the light.
  CreateIesLight(world);
  return world;
}

}  // namespace materialpreview
