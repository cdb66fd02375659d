/*
 * Defines the messages that tell the renderer's side what changed in the SketchUp model, and the
 * variant that holds any one of them. They are plain data: SketchUpSystem::Send takes them, they
 * wait in its queue inside a MessageEnvelope, and ModelMirror's Handlers has a call operator for
 * each. A new type therefore needs its own kName, a place in the variant and a handler, or the
 * visits won't compile. SerializeSceneMessage is the only one that answers its sender directly.
 */
#pragma once

#include <chrono>
#include <cstdint>
#include <future>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "cgmath/Affine3d.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpEnvironment.h"
#include "world/sketchup/SketchUpLayers.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpMesh.h"
#include "world/sketchup/SketchUpScenes.h"
#include "world/sketchup/SketchUpSelection.h"
#include "world/sketchup/SketchUpShadows.h"
#include "world/sketchup/SketchUpView.h"

// Every change of the host's model travels as one message. A whole model comes in this order: BeginNewModel, view,
// materials, tags, geometry, LoadUserData, EndNewModel.
namespace su {

// Stands for the model itself where a definition is asked for.
inline constexpr world::SketchUpComponentDefinitionId kModelDefinitionId{0};

// The model

struct BeginNewModelMessage {
  // Handling it clears the mirror's managers before the new model starts, so what belongs to a
  // model must be sent after it.
  static constexpr const char* kName = "BeginNewModelMessage";
  std::string path;  // of the model's file; empty until it is saved
};

struct UpdateEditTransformMessage {
  static constexpr const char* kName = "UpdateEditTransformMessage";
  // Ignored with a warning while the world has no SketchUpModel; the same goes for
  // LoadUserDataMessage.
  cgmath::Transform3d transform;  // of what is open for editing
};

struct LoadUserDataMessage {
  static constexpr const char* kName = "LoadUserDataMessage";
  // Loaded only after the changes sent before it are caught up with, so geometry and materials
  // must be sent earlier.
  std::string json;  // the scene document that is stored with the model; may be empty
};

// Asks for rendering to start and the splash screen to go, so it must be sent last.
struct EndNewModelMessage {
  static constexpr const char* kName = "EndNewModelMessage";
};

struct SerializeSceneMessage {
  static constexpr const char* kName = "SerializeSceneMessage";
  // A promise can't be copied, so Message and MessageEnvelope can only be moved. The sender has to
  // get the future before sending. When writing fails, the future throws that error.
  std::promise<std::string> promise;  // gets the scene document; an empty text before the first model
};

// Geometry

struct AddComponentDefinitionMessage {
  static constexpr const char* kName = "AddComponentDefinitionMessage";
  world::SketchUpComponentDefinition definition;
};

// A rename goes this way, without the definition's content.
struct UpdateComponentDefinitionPropertiesMessage {
  static constexpr const char* kName = "UpdateComponentDefinitionPropertiesMessage";
  world::SketchUpComponentDefinitionId id;
  std::string name;
  std::string description;
};

// The flag makes two types of the same fields, so std::visit can pick different handlers for
// adding and updating; `true` gives the name AddComponentInstanceMessage.
template <bool kAdd>
struct ComponentInstanceMessageBase {
  static constexpr const char* kName = kAdd ? "AddComponentInstanceMessage" : "UpdateComponentInstanceMessage";
  world::SketchUpInstanceOrGroup instance;
};
using AddComponentInstanceMessage = ComponentInstanceMessageBase<true>;
using UpdateComponentInstanceMessage = ComponentInstanceMessageBase<false>;

// Handled by the same calls as component instances; only the type and its name differ.
template <bool kAdd>
struct GroupMessageBase {
  static constexpr const char* kName = kAdd ? "AddGroupMessage" : "UpdateGroupMessage";
  world::SketchUpInstanceOrGroup instance;
};
using AddGroupMessage = GroupMessageBase<true>;
using UpdateGroupMessage = GroupMessageBase<false>;

template <bool kAdd>
struct FacesMessage {
  static constexpr const char* kName = kAdd ? "AddFacesMessage" : "UpdateFacesMessage";
  // Faces that lie directly in the model keep the default.
  world::SketchUpComponentDefinitionId definition_id = kModelDefinitionId;
  std::vector<world::SketchUpFace> faces;
};
using AddFacesMessage = FacesMessage<true>;
using UpdateFacesMessage = FacesMessage<false>;

struct RemoveEntityMessage {
  static constexpr const char* kName = "RemoveEntityMessage";
  int parent_definition_id = 0;  // 0 is the model
  int id = -1;                   // of a face, an instance, a group or a definition
};

struct UpdateSkatterCompositionMessage {
  static constexpr const char* kName = "UpdateSkatterCompositionMessage";
  std::string composition;
  world::SketchUpComponentDefinitionId definition_id;
  std::vector<world::SkatterInstance> instances;
};

// Materials

struct SelectMaterialMessage {
  static constexpr const char* kName = "SelectMaterialMessage";
  world::SketchUpMaterialId id;
};

struct AddMaterialMessage {
  static constexpr const char* kName = "AddMaterialMessage";
  // Geometry is told about the id too, after the material itself was added.
  world::SketchUpMaterial material;
};

struct UpdateMaterialMessage {
  static constexpr const char* kName = "UpdateMaterialMessage";
  // Geometry hears of it only when UpdateMaterial returns true, unlike after adding or deleting.
  world::SketchUpMaterial material;
};

struct DeleteMaterialMessage {
  static constexpr const char* kName = "DeleteMaterialMessage";
  world::SketchUpMaterialId id;
};

// Tags

struct ActiveLayerChangedMessage {
  static constexpr const char* kName = "ActiveLayerChangedMessage";
  world::SketchUpLayerId id;
};

struct AddLayerMessage {
  static constexpr const char* kName = "AddLayerMessage";
  world::SketchUpLayer layer;
};

struct UpdateLayerMessage {
  static constexpr const char* kName = "UpdateLayerMessage";
  // A changed visibility reaches the geometry with the next CatchUp, so many changes cost one
  // pass.
  world::SketchUpLayer layer;
};

struct RemoveLayerMessage {
  static constexpr const char* kName = "RemoveLayerMessage";
  world::SketchUpLayerId id;
};

struct RemoveAllLayersMessage {
  static constexpr const char* kName = "RemoveAllLayersMessage";
};

struct AddLayerFolderMessage {
  static constexpr const char* kName = "AddLayerFolderMessage";
  world::SketchUpLayerFolder folder;
};

struct UpdateLayerFolderMessage {
  static constexpr const char* kName = "UpdateLayerFolderMessage";
  world::SketchUpLayerFolder folder;
};

struct RemoveLayerFolderMessage {
  static constexpr const char* kName = "RemoveLayerFolderMessage";
  world::SketchUpLayerFolderId id;
};

// View, sun and sky

struct UpdateViewMessage {
  static constexpr const char* kName = "UpdateViewMessage";
  // The camera can follow at once, except while an animation renders; then it is left alone.
  world::SketchUpView view;
};

struct MatchViewportMessage {
  static constexpr const char* kName = "MatchViewportMessage";
};

struct UpdateShadowsMessage {
  static constexpr const char* kName = "UpdateShadowsMessage";
  // Can move the sun light and the Nishita sun with it; both are left alone during an animation.
  world::SketchUpShadows shadows;
};

struct AddEnvironmentMessage {
  static constexpr const char* kName = "AddEnvironmentMessage";
  world::SketchUpEnvironment environment;
};

struct UpdateEnvironmentMessage {
  static constexpr const char* kName = "UpdateEnvironmentMessage";
  world::SketchUpEnvironment environment;
};

struct RemoveEnvironmentMessage {
  static constexpr const char* kName = "RemoveEnvironmentMessage";
  world::SketchUpEnvironmentId id;
};

struct SetCurrentEnvironmentMessage {
  static constexpr const char* kName = "SetCurrentEnvironmentMessage";
  world::SketchUpEnvironment environment;
};

struct ClearCurrentEnvironmentMessage {
  static constexpr const char* kName = "ClearCurrentEnvironmentMessage";
};

struct SetEnvironmentTrackingMessage {
  static constexpr const char* kName = "SetEnvironmentTrackingMessage";
  bool enabled = false;
};

struct SetNishitaSunTrackingMessage {
  static constexpr const char* kName = "SetNishitaSunTrackingMessage";
  bool enabled = false;
};

// Scenes

struct UpdatePageOptionsMessage {
  static constexpr const char* kName = "UpdatePageOptionsMessage";
  world::PageOptions options;
};

struct AddSceneMessage {
  static constexpr const char* kName = "AddSceneMessage";
  // Adding and updating end in the same call, UpsertScene.
  world::SketchUpScene scene;
};

struct UpdateSceneMessage {
  static constexpr const char* kName = "UpdateSceneMessage";
  world::SketchUpScene scene;
};

struct RemoveSceneMessage {
  static constexpr const char* kName = "RemoveSceneMessage";
  world::SketchUpSceneId id;
};

struct SetActiveSceneMessage {
  static constexpr const char* kName = "SetActiveSceneMessage";
  // Empty when no scene is active.
  std::optional<world::SketchUpSceneId> id;
};

// The selection

struct SelectLightsMessage {
  static constexpr const char* kName = "SelectLightsMessage";
  // Geometry is rebuilt before these ids are selected, so that lights sent just before are there.
  std::vector<world::SketchUpComponentInstanceId> ids;
};

struct ClearLightSelectionMessage {
  static constexpr const char* kName = "ClearLightSelectionMessage";
};

struct SelectionChangedMessage {
  static constexpr const char* kName = "SelectionChangedMessage";
  // Takes the place of the earlier selection as a whole; empty when nothing is selected.
  std::vector<world::SketchUpSelectedInstance> instances;
};

struct ScatterOnInstancesMessage {
  static constexpr const char* kName = "ScatterOnInstancesMessage";
  // When no scatter can be made on them, the user gets a warning.
  std::vector<world::SketchUpSelectedInstance> instances;
};

struct AddScatterObjectsMessage {
  static constexpr const char* kName = "AddScatterObjectsMessage";
  // Go to the scatter that is selected in the renderer, which the message doesn't name.
  std::vector<world::SketchUpSelectedInstance> instances;
};

// Answers to the renderer's requests

struct LightRequestDoneMessage {
  static constexpr const char* kName = "LightRequestDoneMessage";
  // The key under which the answer is stored, so it must be the number of the request that is
  // answered; a second answer to it replaces the first.
  std::uint64_t request_id = 0;
  std::int64_t persistent_id = -1;  // of the light that the host made or changed
  std::string error;                // empty when it was done
};

struct CameraRequestDoneMessage {
  static constexpr const char* kName = "CameraRequestDoneMessage";
  // Kept apart from the light requests, so both may use the same number.
  std::uint64_t request_id = 0;
  std::string error;  // empty when it was done
};

using Message = std::variant<
    BeginNewModelMessage, UpdateEditTransformMessage, LoadUserDataMessage, EndNewModelMessage, SerializeSceneMessage,
    AddComponentDefinitionMessage, UpdateComponentDefinitionPropertiesMessage, AddComponentInstanceMessage,
    UpdateComponentInstanceMessage, AddGroupMessage, UpdateGroupMessage, AddFacesMessage, UpdateFacesMessage,
    RemoveEntityMessage, UpdateSkatterCompositionMessage, SelectMaterialMessage, AddMaterialMessage,
    UpdateMaterialMessage, DeleteMaterialMessage, ActiveLayerChangedMessage, AddLayerMessage, UpdateLayerMessage,
    RemoveLayerMessage, RemoveAllLayersMessage, AddLayerFolderMessage, UpdateLayerFolderMessage,
    RemoveLayerFolderMessage, UpdateViewMessage, MatchViewportMessage, UpdateShadowsMessage, AddEnvironmentMessage,
    UpdateEnvironmentMessage, RemoveEnvironmentMessage, SetCurrentEnvironmentMessage, ClearCurrentEnvironmentMessage,
    SetEnvironmentTrackingMessage, SetNishitaSunTrackingMessage, UpdatePageOptionsMessage, AddSceneMessage,
    UpdateSceneMessage, RemoveSceneMessage, SetActiveSceneMessage, SelectLightsMessage, ClearLightSelectionMessage,
    SelectionChangedMessage, ScatterOnInstancesMessage, AddScatterObjectsMessage, LightRequestDoneMessage,
    CameraRequestDoneMessage>;

// What waits in SketchUpSystem's queue. The steady clock keeps the time since `sent_at` right when
// the system's clock is set.
struct MessageEnvelope {
  std::uint64_t correlation_id = 0;  // ties the lines of the log about one message together
  std::chrono::steady_clock::time_point sent_at;
  Message message;

  // Points to a literal, so it stays valid after the envelope is gone.
  const char* GetTypeName() const;
};

}  // namespace su
