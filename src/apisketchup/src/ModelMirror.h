#pragma once

#include "apisketchup/Messages.h"
#include "documents/StoredDocument.h"
#include "geometry/SketchUpGeometryManager.h"
#include "layers/SketchUpLayerManager.h"
#include "materials/SketchUpMaterialManager.h"
#include "scatter/SketchUpScatterManager.h"
#include "sky/SketchUpEnvironmentManager.h"
#include "sky/SketchUpShadowsManager.h"
#include "view/SketchUpCameraManager.h"
#include "view/SketchUpSceneManager.h"

namespace su {

// The host's model in one world: hands each message to the manager that it concerns.
class ModelMirror {
 public:
  ModelMirror(world::World& world, bool async_deserialize);

  void Handle(Message& message);
  // After the messages of a frame.
  void Update();

  StoredDocument& GetDocument() { return document_; }

 private:
  struct Handlers;

  void BeginNewModel(const std::string& path);
  void FollowViewAndSun();
  // Does what the messages so far have left for later, so that the world can be read.
  void CatchUp();

  world::World& world_;
  SketchUpCameraManager camera_;
  SketchUpLayerManager layers_;
  SketchUpGeometryManager geometry_;
  SketchUpShadowsManager shadows_;
  SketchUpMaterialManager materials_;
  SketchUpEnvironmentManager environments_;
  SketchUpSceneManager scenes_;
  SketchUpScatterManager scatters_;
  StoredDocument document_;
};

}  // namespace su
