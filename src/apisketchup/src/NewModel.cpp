#include "NewModel.h"

#include "sky/SketchUpEnvironmentManager.h"
#include "world/Find.h"
#include "world/app/Animation.h"
#include "world/app/AppRequests.h"
#include "world/images/MissingImages.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Camera.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpSelection.h"

namespace su {
namespace {

template <class Settings>
void Renew(world::World& world, world::Entity (*create)(world::World&, const Settings&)) {
  for (const auto id : world.view<Settings>()) world.DeleteEntity(world.GetEntity(id));
  create(world, {});
}

// It goes through the scenes of the old model, and must not put that model's settings back when it ends.
void AbandonAnimation(world::World& world) {
  auto* animation = world.ctx().find<world::AnimationRenderMode>();
  if (!animation) return;
  *animation = {};
  world.ctx().emplace<world::StopAnimationRequest>();
}

}  // namespace

void StartNewModel(world::World& world, const std::string& path) {
  AbandonAnimation(world);
  world.ctx().emplace<world::SketchUpSelection>().instances.clear();
  world.ctx().emplace<world::ShowSplashScreen>();
  world.ctx().emplace<world::ResumeRenderingRequest>();                  // a pause was for the old model
  world.ctx().emplace<world::WithdrawMissingImageFilesNotifications>();  // and so were its missing files

  auto& model = world.ctx().emplace<world::SketchUpModel>();
  model.path = path;
  model.json.clear();
  model.mesh_id = world::CreateMeshEntity(world, {}).Get<util::UUID>();
  const world::Object object{model.mesh_id, cgmath::kIdentityTransform, cgmath::kIdentityTransform, true, std::nullopt};
  model.object_id = world::CreateObjectEntity(world, object).Get<util::UUID>();

  Renew(world, world::CreateCameraEntity);
  GetRenderEnvironment(world).MarkDirty();
  Renew(world, world::CreateRenderMethodEntity);
  Renew(world, world::CreateToneMappingEntity);
  Renew(world, world::CreateBloomGlareEntity);

  const world::Entity auto_exposure = world::FindOrCreateSettings<world::AutoExposureData>(world);
  auto_exposure.Get<world::AutoExposureData>() = {.enabled = true};
  auto_exposure.MarkDirty();
}

}  // namespace su
