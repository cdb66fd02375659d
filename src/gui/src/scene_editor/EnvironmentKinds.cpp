/*
 * Keeps a copy of each kind's settings in a component on the environment entity.
 * RememberEnvironment copies the active kind in and SwitchEnvironment copies the wanted one out,
 * so edits have to be remembered before a switch replaces them.
 */
#include "scene_editor/EnvironmentKinds.h"

#include <optional>
#include <utility>
#include <variant>

#include "world/Find.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/sketchup/SketchUpModel.h"

namespace gui {
namespace {

// Component of the environment.
struct EnvironmentKinds {
  util::UUID model;  // the host's; the next one takes over the environment
  std::optional<world::ColorEnvironment> color;
  std::optional<world::NishitaSky> sky;
  std::optional<world::TextureEnvironment> hdri;
  world::ImageData hdri_image;  // its entity would be saved with the scene
};

}  // namespace

void RememberEnvironment(world::World& world) {
  const auto entity = world::FindNewestEntity<world::EnvironmentData>(world);
  if (!entity) return;

  auto& kinds = entity->GetOrEmplace<EnvironmentKinds>();
  // Another model id clears all kinds, so settings from one model don't turn up in the next.
  if (const auto* model = world.ctx().find<world::SketchUpModel>(); model && model->object_id != kinds.model) {
    kinds = {.model = model->object_id};
  }

  const auto& data = entity->Get<world::EnvironmentData>().data;
  if (const auto* color = std::get_if<world::ColorEnvironment>(&data)) kinds.color = *color;
  if (const auto* sky = std::get_if<world::NishitaSky>(&data)) kinds.sky = *sky;
  const auto* hdri = std::get_if<world::TextureEnvironment>(&data);
  const auto* image = hdri ? world::FindComponent<world::ImageData>(world, hdri->image_id) : nullptr;
  // Without its image an HDRI isn't recorded, so hdri and hdri_image always stem from the same
  // moment.
  if (!image) return;
  kinds.hdri = *hdri;
  kinds.hdri_image = *image;
}

bool SwitchEnvironment(world::World& world, world::Entity entity, world::EnvironmentType type) {
  auto& environment = entity.Get<world::EnvironmentData>();
  const auto& kinds = entity.GetOrEmplace<EnvironmentKinds>();
  if (type == world::EnvironmentType::kTexture && !kinds.hdri) return false;

  // Comes after the refusal above, which must leave the image alone, and before the data that
  // holds its id is overwritten.
  world::DeleteEnvironmentImage(world, entity);
  environment.type = type;
  switch (type) {
    case world::EnvironmentType::kColor:
      environment.data = kinds.color.value_or(world::ColorEnvironment());
      break;
    case world::EnvironmentType::kTexture:
      environment.data = *kinds.hdri;
      // The remembered id belonged to an entity that is gone by now, so the copy gets the id of a
      // new one.
      std::get<world::TextureEnvironment>(environment.data).image_id =
          world::CreateImageEntity(world, kinds.hdri_image).Get<util::UUID>();
      break;
    case world::EnvironmentType::kProceduralSky:
      environment.data = kinds.sky.value_or(world::NishitaSky());
      // The remembered sun may be out of date if SketchUp's has moved meanwhile.
      world::ApplySketchUpSunIfTracked(world, std::get<world::NishitaSky>(environment.data));
      break;
  }
  return true;
}

void ForgetEnvironmentKinds(world::Entity environment) { environment.Remove<EnvironmentKinds>(); }

}  // namespace gui
