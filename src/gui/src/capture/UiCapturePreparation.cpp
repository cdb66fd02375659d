#include "capture/UiCapturePreparation.h"

#include "assetlibrary/AssetLibrary.h"
#include "capture/DemoScatter.h"
#include "capture/OpenModes.h"
#include "main_window/ImMainWindow.h"
#include "resources/IesProfileCatalog.h"
#include "style/DpiScale.h"
#include "world/World.h"
#include "world/materials/Material.h"
#include "world/scatter/Scatter.h"
#include "world/scene/IesLightPreview.h"
#include "world/scene/Light.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

using asslib::AssetType;

std::optional<AssetType> ChooseAssetType(const world::World& world, std::optional<AssetType> preferred) {
  const auto* library = world.ctx().find<const asslib::AssetLibrary>();
  if (!library) return std::nullopt;
  for (const AssetType type : {preferred.value_or(AssetType::kMaterial), AssetType::kMaterial, AssetType::kHdri}) {
    if (library->index.GetAssetCount(type) > 0) return type;
  }
  return std::nullopt;
}

// Of those with the component, the one with the smallest key.
template <class Component, class GetKey>
std::optional<world::Entity> FindFirst(world::World& world, GetKey get_key) {
  std::optional<world::Entity> first;
  for (const entt::entity id : world.view<Component>()) {
    if (!first || get_key(world.GetEntity(id)) < get_key(*first)) first = world.GetEntity(id);
  }
  return first;
}

std::optional<world::Entity> FindFirstMaterial(world::World& world) {
  return FindFirst<world::Material>(world, [](world::Entity material) {
    const auto* key = material.TryGet<world::SortKey>();
    return std::pair(key == nullptr, key ? key->text : "");
  });
}

bool SelectFirstLight(world::World& world) {
  const auto light =
      FindFirst<world::Light>(world, [](world::Entity entity) { return entity.Get<world::EntityName>().name; });
  if (light) world::SelectLight(world, light->Get<util::UUID>());
  return light.has_value();
}

world::Entity FindOrCreateSpotlight(world::World& world) {
  constexpr char kName[] = "IES Spotlight";
  for (const entt::entity id : world.view<world::Light>()) {
    if (world.get<world::EntityName>(id).name == kName) return world.GetEntity(id);
  }
  const world::SpotLight spot{.radius = 0.1f,
                              .distribution = world::SpotLightDistribution::kIES,
                              .ies_profile = resources::GetDefaultBuiltinIesProfile().profile};
  return CreateLightEntity(world, kName, {.type = world::LightType::kSpot, .data = spot, .temperature = 3200},
                           cgmath::kIdentityTransform);
}

// What has to be done once only.
void PrepareScene(world::World& world, UiCaptureScenario scenario) {
  if (scenario == UiCaptureScenario::kMaterials) {
    if (const auto material = FindFirstMaterial(world)) world::SelectMaterial(world, material->Get<util::UUID>());
  } else if (scenario == UiCaptureScenario::kLights) {
    const world::Entity spotlight = FindOrCreateSpotlight(world);
    world::SelectLight(world, spotlight.Get<util::UUID>());
    world::RequestIesLightPreview(spotlight);
  } else if (scenario == UiCaptureScenario::kLightOverlays) {
    SelectFirstLight(world);
  }
}

// Returns whether something was still to do.
bool CatchUp(world::World& world, UiCaptureSession& session, UiCaptureScenario scenario) {
  if (scenario == UiCaptureScenario::kMaterials) {
    const auto material = FindFirstMaterial(world);
    return material && ApplyOpenModes(world, *material, session.GetOptions().open);
  }
  if (scenario == UiCaptureScenario::kLightOverlays)
    return !world.ctx().get<world::SelectedLights>().primary && SelectFirstLight(world);
  if (scenario == UiCaptureScenario::kScatter) return world.view<world::Scatter>().empty() && CreateDemoScatter(world);
  if (scenario != UiCaptureScenario::kAssets || session.selected_asset_type) return false;
  session.selected_asset_type = ChooseAssetType(world, session.GetOptions().asset_type);
  return session.selected_asset_type.has_value();
}

}  // namespace

void PrepareUiCaptureTarget(world::World& world, UiCaptureSession& session, ImMainWindow& main_window) {
  const UiCaptureTarget* target = session.GetCurrentTarget();
  if (!target) return;

  if (session.IsTargetConfigured()) {
    if (!CatchUp(world, session, target->scenario)) return;
    main_window.ConfigureCaptureScenario(target->scenario, session.selected_asset_type);
    return session.RestartStableFrames();
  }

  // The scale comes a frame ahead, so that a dialog finds it when it takes its place and size.
  auto& scale = world.ctx().get<DpiScale>();
  if (scale.user_scale != target->scale) {
    scale = {.user_scale = target->scale, .reload = true};
    return;
  }

  PrepareScene(world, target->scenario);
  CatchUp(world, session, target->scenario);
  main_window.ConfigureCaptureScenario(target->scenario, session.selected_asset_type);
  session.MarkTargetConfigured();
}

}  // namespace gui
