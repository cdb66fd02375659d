/*
 * Chooses one of three prepared scenes for a material and puts the material into it. The scene is
 * a copy of its master, so it can be changed freely: it receives the images and textures of the
 * source world, and its placeholder material is overwritten. For a glowing material the exposure
 * and the room's light are then fitted to the emission, so that weak and strong lights both give a
 * readable picture.
 */
#include "materials/MaterialPreviewScene.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "PreviewKernel.h"
#include "world/CopyEntity.h"
#include "world/Find.h"
#include "world/images/ImageData.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessing.h"
#include "world/scene/Environment.h"
#include "world/scene/Object.h"
#include "worlds/PreviewWorlds.h"

namespace materialpreview {

namespace {

// In the order of the kinds.
constexpr std::array kBuilders = {BuildStandardMaterialPreviewWorld, BuildWaterMaterialPreviewWorld,
                                  BuildLightMaterialPreviewWorld};

float GetRelativePower(const world::Emission& emission) {
  // The lower bound keeps the logarithm in GetLightPreviewExposure finite for a power of zero or
  // less.
  return std::max(emission.power, 0.001f) / kLightWorldEmissionPower;
}

void AdaptLightWorld(world::World& scene, const world::Emission& emission) {
  world::FindNewestEntity<world::ToneMappingData>(scene)->Get<world::ToneMappingData>().exposure =
      GetLightPreviewExposure(emission);
  auto& environment = world::FindNewestEntity<world::EnvironmentData>(scene)->Get<world::EnvironmentData>();
  std::get<world::ColorEnvironment>(environment.data).power = GetLightPreviewAmbientPower(emission);

  // What only seems to glow is mostly a picture on a screen.
  for (const auto& [id, object, name] : scene.view<world::Object, world::EntityName>().each()) {
    // Exactly one of the two shapes is visible: the screen for fake emission, the sphere for real
    // emission.
    if (name.name == kLightPreviewScreenName) object.visible = emission.fake_emission;
    if (name.name == kLightPreviewSphereName) object.visible = !emission.fake_emission;
  }
}

}  // namespace

MaterialPreviewSceneKind GetMaterialPreviewSceneKind(const world::Material& material) {
  // Water comes first, so water that emits light is still shown as a lake. Emission that is
  // enabled with a power of zero counts as none.
  if (material.type == world::MaterialType::kWater) return MaterialPreviewSceneKind::kWater;
  const bool emits = material.emission.enabled && material.emission.power > 0;
  return emits ? MaterialPreviewSceneKind::kLight : MaterialPreviewSceneKind::kStandard;
}

float GetLightPreviewExposure(const world::Emission& emission) {
  // At four times the reference power the exposure drops by log2(4) = 2, while
  // GetLightPreviewAmbientPower makes the room four times as bright. The balance between the light
  // and its room is thus kept.
  return kLightWorldExposure - std::log2(GetRelativePower(emission));
}

float GetLightPreviewAmbientPower(const world::Emission& emission) {
  return kLightWorldAmbientPower * GetRelativePower(emission);
}

world::World MakeMaterialPreviewScene(const world::World& source, const world::Material& material) {
  const MaterialPreviewSceneKind kind = GetMaterialPreviewSceneKind(material);
  // The kind serves as the index, so a new kind needs its builder at the same place in kBuilders;
  // at() throws if there is none.
  world::World scene = CopyMasterWorld(kBuilders.at(static_cast<std::size_t>(kind)));

  for (const entt::entity id : source.view<const util::UUID>()) {
    world::CopyEntity<world::ImageData, world::Texture>(scene, source.GetEntity(id));
  }
  for (const auto& [id, shown, name] : scene.view<world::Material, world::EntityName>().each()) {
    // Overwrites the component in place. The entity remains, and with it whatever in the scene
    // refers to it.
    if (name.name == kPreviewMaterialName) shown = material;
  }
  if (kind == MaterialPreviewSceneKind::kLight) AdaptLightWorld(scene, material.emission);
  return scene;
}

}  // namespace materialpreview
