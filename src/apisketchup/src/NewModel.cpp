#include "NewModel.h"

#include "sky/SketchUpEnvironmentManager.h"
#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/app/Animation.h"
#include "world/app/AppRequests.h"
#include "world/images/MissingImages.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpSelection.h"

namespace su {
namespace {

// The sky stays until the host or a document brings another.
void RenewSettings(world::World& world) {
  const world::Entity sky = GetRenderEnvironment(world);
  sky.MarkDirty();
  world::ForEachKindOfSettings([&]<class Settings>(std::type_identity<Settings>) {
    for (const auto id : world.view<Settings>()) {
      if (id != sky.GetId()) world.DeleteEntity(world.GetEntity(id));
    }
    if constexpr (std::is_same_v<Settings, world::Camera>) world::CreateCameraEntity(world, {});  // which has a name
    world::FindOrCreateSettings<Settings>(world);
  });
  world::FindNewestEntity<world::AutoExposureData>(world)->Get<world::AutoExposureData>().enabled = true;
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

  RenewSettings(world);
}

}  // namespace su
