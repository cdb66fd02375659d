/*
 * Sends a whole model to the system as a stream of messages between a begin and an end message.
 * View, materials and layers go first, then the geometry, then the user data. Faces name their
 * materials and layers by id, so those have been sent by the time a face arrives.
 */
#include "readers/ModelLoader.h"

#include <vector>

#include "apisketchup/SketchUpSystem.h"
#include "readers/Camera.h"
#include "readers/Components.h"
#include "readers/Entities.h"
#include "readers/Faces.h"
#include "readers/Layers.h"
#include "readers/Materials.h"
#include "readers/Model.h"

namespace su {
namespace {

using namespace api;

constexpr float kViewportSize = 1000;  // the C API doesn't tell it; the scripts do afterwards
// Passed as the edit transform throughout the load, which treats the model as having no group or
// component open.
constexpr cgmath::Transform3d kNothingOpen;

// Every folder comes before what it holds.
void LoadLayers(SUModelRef model, SketchUpSystem& system) {
  // Folders already sent whose contents are not. Taking the last one first goes depth first, but a
  // folder is sent before it gets here, so parents precede children at any depth.
  std::vector<SULayerFolderRef> unopened;
  const auto send = [&](const std::vector<SULayerRef>& layers, const std::vector<SULayerFolderRef>& folders) {
    for (const SULayerRef layer : layers) system.Send(AddLayerMessage{ConvertLayer(layer)});
    for (const SULayerFolderRef folder : folders) system.Send(AddLayerFolderMessage{ConvertLayerFolder(folder)});
    unopened.insert(unopened.end(), folders.begin(), folders.end());
  };

  send(GetTopLevelLayers(model), GetLayerFolders(model));
  while (!unopened.empty()) {
    const SULayerFolderRef folder = unopened.back();
    unopened.pop_back();
    send(GetLayersInLayerFolder(folder), GetLayerFoldersInLayerFolder(folder));
  }
  // Comes after the loop, when the layers have been sent and the id can be resolved.
  system.Send(ActiveLayerChangedMessage{GetId(Get(SUModelGetActiveLayer, model))});
}

void LoadFaces(world::SketchUpComponentDefinitionId owner, SUEntitiesRef entities, SketchUpSystem& system) {
  const auto faces = GetFaces(entities);
  // An owner without faces gets no message.
  if (!faces.empty()) system.Send(AddFacesMessage{owner, ConvertFaces(faces, kNothingOpen)});
}

void LoadGeometry(SUModelRef model, SketchUpSystem& system) {
  const SUEntitiesRef entities = Get(SUModelGetEntities, model);
  LoadFaces(kModelDefinitionId, entities, system);

  // Nothing here sorts definitions by nesting, so one can arrive before another that it places.
  // Instances and groups at the top level wait until all definitions are sent.
  for (const auto& definitions : {GetComponentDefinitions(model), GetGroupDefinitions(model)}) {
    for (const SUComponentDefinitionRef definition : definitions) {
      system.Send(AddComponentDefinitionMessage{ConvertDefinition(definition, kNothingOpen)});
      LoadFaces(GetId(definition), Get(SUComponentDefinitionGetEntities, definition), system);
    }
  }

  for (const SUComponentInstanceRef instance : GetComponentInstances(entities)) {
    system.Send(AddComponentInstanceMessage{ConvertInstance(instance, kNothingOpen)});
  }
  for (const SUGroupRef group : GetGroups(entities)) system.Send(AddGroupMessage{ConvertGroup(group, kNothingOpen)});
}

}  // namespace

void SketchUpModelLoader::LoadModel(SUModelRef model, const util::Path& path, const std::string& document) {
  system_.Send(BeginNewModelMessage{path.ToString()});
  system_.Send(UpdateViewMessage{{ConvertCamera(Get(SUModelGetCamera, model)), kViewportSize, kViewportSize}});
  for (const SUMaterialRef material : GetMaterials(model)) system_.Send(AddMaterialMessage{Convert(material)});
  LoadLayers(model, system_);
  LoadGeometry(model, system_);
  system_.Send(LoadUserDataMessage{document});
  system_.Send(EndNewModelMessage{});
}

}  // namespace su
