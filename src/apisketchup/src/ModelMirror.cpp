/*
 * Applies the host's messages to the world. Handle visits each message with Handlers, which passes
 * it to the manager for its part; much of the work that follows from it is put off until CatchUp,
 * so that a row of messages is paid for once. CatchUp runs in Update, and also before a scene
 * document is loaded or written, because that must see the finished state. Handle opens the host's
 * edits for the document and CatchUp closes them. BeginNewModel empties all managers before a new
 * model comes in.
 */
#include "ModelMirror.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <utility>

#include "NewModel.h"
#include "documents/MergeSceneData.h"
#include "world/Find.h"
#include "world/app/Animation.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/images/MissingImages.h"
#include "world/materials/UnusedTextures.h"
#include "world/rendering/RenderRequests.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpRequests.h"

namespace su {

// One for each type of message, in the order of Messages.h.
struct ModelMirror::Handlers {
  // Has to stay first: the references below are set from it, in the order of declaration, and
  // Handle passes nothing else.
  ModelMirror& mirror;
  world::World& world = mirror.world_;
  SketchUpGeometryManager& geometry = mirror.geometry_;
  SketchUpMaterialManager& materials = mirror.materials_;
  SketchUpLayerManager& layers = mirror.layers_;
  SketchUpEnvironmentManager& environments = mirror.environments_;
  SketchUpSceneManager& scenes = mirror.scenes_;

  void operator()(const BeginNewModelMessage& m) { mirror.BeginNewModel(m.path); }

  void operator()(const UpdateEditTransformMessage& m) {
    // Looked up for each message, as one may come before any model has begun.
    auto* model = world.ctx().find<world::SketchUpModel>();
    if (!model) return spdlog::warn("Ignoring an edit transform: no model is loaded yet.");
    spdlog::debug("Update edit transform");
    model->edit_transform = m.transform;
  }

  void operator()(const LoadUserDataMessage& m) {
    if (!world.ctx().contains<world::SketchUpModel>()) {
      return spdlog::warn("Ignoring a scene document: no model is loaded yet.");
    }
    // Finishes what earlier messages left waiting and ends the host's edits, so loading starts
    // from a complete model and isn't taken for one of them.
    mirror.CatchUp();
    mirror.document_.Load(m.json);
  }

  void operator()(const EndNewModelMessage&) {
    world.ctx().emplace<world::StartRenderingRequest>();
    world.ctx().emplace<world::HideSplashScreen>();
    spdlog::debug("Finished loading model");
  }

  // Not const, because answering changes the promise.
  void operator()(SerializeSceneMessage& m) {
    spdlog::debug("Serializing scene data.");
    try {
      // Changes from messages handled since the last update could otherwise be missing from the
      // document.
      mirror.CatchUp();
      m.promise.set_value(mirror.document_.Write().value_or(""));
    } catch (...) {
      // The waiting side gets the error itself, and throwing it on lets Handle's caller know as
      // well.
      m.promise.set_exception(std::current_exception());
      throw;
    }
  }

  void operator()(const AddComponentDefinitionMessage& m) { geometry.AddComponentDefinition(m.definition); }
  void operator()(const UpdateComponentDefinitionPropertiesMessage& m) {
    geometry.UpdateComponentDefinitionProperties(m.id, m.name, m.description);
  }
  void operator()(const AddComponentInstanceMessage& m) { geometry.AddComponentInstance(m.instance); }
  void operator()(const UpdateComponentInstanceMessage& m) { geometry.UpdateComponentInstance(m.instance); }
  // Groups go the same way as component instances from here on.
  void operator()(const AddGroupMessage& m) { geometry.AddComponentInstance(m.instance); }
  void operator()(const UpdateGroupMessage& m) { geometry.UpdateComponentInstance(m.instance); }
  void operator()(const AddFacesMessage& m) { geometry.AddFaces(m.definition_id, m.faces); }
  void operator()(const UpdateFacesMessage& m) { geometry.UpdateFaces(m.definition_id, m.faces); }
  void operator()(const RemoveEntityMessage& m) { geometry.DeleteEntity(DefinitionId(m.parent_definition_id), m.id); }
  void operator()(const UpdateSkatterCompositionMessage& m) {
    geometry.UpdateSkatterComposition(m.composition, m.definition_id, m.instances);
  }

  void operator()(const SelectMaterialMessage& m) { materials.SelectMaterial(m.id); }
  void operator()(const AddMaterialMessage& m) {
    // Here and when deleting, the materials change first, so that geometry finds the new state
    // when it is told.
    materials.AddMaterial(m.material);
    geometry.OnMaterialChanged(m.material.id);
  }
  void operator()(const UpdateMaterialMessage& m) {
    // The result decides whether geometry has to follow, which spares it work for other changes.
    if (materials.UpdateMaterial(m.material)) geometry.OnMaterialChanged(m.material.id);
  }
  void operator()(const DeleteMaterialMessage& m) {
    materials.DeleteMaterial(m.id);
    geometry.OnMaterialChanged(m.id);
  }

  void operator()(const ActiveLayerChangedMessage& m) { layers.ActiveLayerChanged(m.id); }
  void operator()(const AddLayerMessage& m) { layers.AddLayer(m.layer); }
  void operator()(const UpdateLayerMessage& m) { layers.UpdateLayer(m.layer); }
  void operator()(const RemoveLayerMessage& m) { layers.RemoveLayer(m.id); }
  // The host says so when it closes a model; the tags go when the next one begins.
  void operator()(const RemoveAllLayersMessage&) {}
  void operator()(const AddLayerFolderMessage& m) { layers.AddLayerFolder(m.folder); }
  void operator()(const UpdateLayerFolderMessage& m) { layers.UpdateLayerFolder(m.folder); }
  void operator()(const RemoveLayerFolderMessage& m) { layers.RemoveLayerFolder(m.id); }

  void operator()(const UpdateViewMessage& m) {
    mirror.camera_.UpdateView(m.view);
    // Decides whether the camera moves now or is left alone for an animation.
    mirror.FollowViewAndSun();
  }
  void operator()(const MatchViewportMessage&) {
    mirror.camera_.MatchViewport();
    mirror.FollowViewAndSun();
  }
  void operator()(const UpdateShadowsMessage& m) {
    mirror.shadows_.UpdateShadows(m.shadows);
    mirror.FollowViewAndSun();
  }
  void operator()(const AddEnvironmentMessage& m) { environments.AddEnvironment(m.environment); }
  void operator()(const UpdateEnvironmentMessage& m) { environments.UpdateEnvironment(m.environment); }
  void operator()(const RemoveEnvironmentMessage& m) { environments.RemoveEnvironment(m.id); }
  void operator()(const SetCurrentEnvironmentMessage& m) { environments.SetCurrentEnvironment(m.environment); }
  void operator()(const ClearCurrentEnvironmentMessage&) { environments.ClearCurrentEnvironment(); }
  void operator()(const SetEnvironmentTrackingMessage& m) { environments.SetEnvironmentTracking(m.enabled); }
  void operator()(const SetNishitaSunTrackingMessage& m) { environments.SetNishitaSunTracking(m.enabled); }

  void operator()(const UpdatePageOptionsMessage& m) { scenes.SetPageOptions(m.options); }
  void operator()(const AddSceneMessage& m) { scenes.UpsertScene(m.scene); }
  void operator()(const UpdateSceneMessage& m) { scenes.UpsertScene(m.scene); }
  void operator()(const RemoveSceneMessage& m) { scenes.RemoveScene(m.id); }
  void operator()(const SetActiveSceneMessage& m) { scenes.SetActiveScene(m.id); }

  void operator()(const SelectLightsMessage& m) {
    geometry.Rebuild();  // materials are still being made until the frame ends
    geometry.SelectLights(m.ids);
  }
  void operator()(const ClearLightSelectionMessage&) {
    geometry.Rebuild();  // what was copied is a copy of what is selected
    world::SetLightSelection(world, {});
  }
  // Not const, so that the list can be moved out of the message instead of copied.
  void operator()(SelectionChangedMessage& m) {
    world.ctx().emplace<world::SketchUpSelection>().instances = std::move(m.instances);
  }
  void operator()(const ScatterOnInstancesMessage& m) {
    if (world::CreateScatterOnInstances(world, m.instances)) return;
    world::DisplayNotification(
        world, {world::NotificationSeverity::kWarning,
                "Can't scatter on the selection. Select a group or component that isn't nested inside another one.",
                std::nullopt});
  }
  void operator()(const AddScatterObjectsMessage& m) { world::AddObjectsToSelectedScatter(world, m.instances); }

  void operator()(const LightRequestDoneMessage& m) {
    // `get` needs the requests to be in the world already. An answer with a known id replaces the
    // earlier one.
    world.ctx().get<world::SketchUpLightRequests>().answers[m.request_id] = {m.persistent_id, m.error};
  }
  void operator()(const CameraRequestDoneMessage& m) {
    world.ctx().get<world::SketchUpCameraRequests>().answers[m.request_id] = m.error;
  }
};

// Scatters and the document are given parts of the geometry manager, so `geometry_` must be
// declared before `scatters_` and `document_`: members are set up in the order of the class, not
// of this list.
ModelMirror::ModelMirror(world::World& world, bool async_deserialize)
    : world_(world),
      camera_(world),
      layers_(world),
      geometry_(world),
      shadows_(world),
      materials_(world),
      environments_(world),
      scenes_(world),
      scatters_(world, geometry_.GetTables()),
      document_(world, geometry_.GetLights(), async_deserialize) {}

void ModelMirror::Handle(Message& message) {
  // Called for each message, though a row of them is closed by a single EndHostEdits in CatchUp.
  document_.BeginHostEdits();
  std::visit(Handlers{*this}, message);
}

void ModelMirror::Update() {
  CatchUp();
  if (world::TakeRequest<ImagesMerged>(world_)) {
    world::DisplayMissingImageFilesNotification(world_, world::GetMissingImageFiles(world_).size());
  }
  // Comes last because scatters work on the geometry's tables, which CatchUp has just brought up
  // to date.
  scatters_.Update();
}

void ModelMirror::BeginNewModel(const std::string& path) {
  spdlog::debug("Loading new model: {}", path);
  document_.Clear();
  camera_.Clear();
  // Before the geometry, whose tables it works on.
  scatters_.Clear();
  geometry_.Clear();
  layers_.Clear();
  materials_.Clear();
  shadows_.Clear();
  environments_.Clear();
  scenes_.Clear();
  // Only now, when the managers have let go of the old model, can its textures count as unused.
  world::DeleteUnusedTexturesAndImages(world_);
  world::ForgetUnusedImages(world_);
  StartNewModel(world_, path);
}

// An animation moves the camera and the sun itself: orbiting in the host would spoil its frames.
void ModelMirror::FollowViewAndSun() {
  // CatchUp asks again on each update, so camera and sun can follow once the animation is over.
  if (world_.ctx().contains<world::AnimationRenderMode>()) return;
  if (camera_.IsCameraBehind()) {
    // Needed although Handle does the same, since CatchUp also runs in updates without a message.
    document_.BeginHostEdits();
    camera_.UpdateCamera();
  }
  if (shadows_.IsSunBehind()) {
    document_.BeginHostEdits();
    shadows_.UpdateShadowLight();
    environments_.UpdateNishitaSunFromShadows();
  }
}

void ModelMirror::CatchUp() {
  FollowViewAndSun();
  // Visibility and materials are settled before Rebuild, so one rebuild covers both.
  geometry_.OnLayerVisibilityChanged(layers_.UpdateVisibility());
  materials_.Update();
  geometry_.Rebuild();
  environments_.UpdateSky();
  // Last, so that all changes made above still count as the host's.
  document_.EndHostEdits();
}

}  // namespace su
