/*
 * Forwards the host's material events to the renderer. Adding and changing go through
 * SendMaterial, which sends the whole converted material and differs only in the type of message,
 * while removal and selection need just an id. An object that is no material is dropped without a
 * log line.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Materials.h"

namespace api {
namespace {

template <class Message>
void SendMaterial(const char* observer, RUBY_VALUE object, const std::weak_ptr<su::SketchUpSystem>& receiver) {
  const auto material = FromRuby(object, SUMaterialFromEntity);
  if (!material) return;
  spdlog::debug("{}() entity-id={} name={}", observer, GetId(*material), GetMaterialName(*material));
  // The material is converted only once the lock has succeeded, which also keeps the system alive
  // until Send returns.
  if (const auto system = receiver.lock()) system->Send(Message{Convert(*material)});
}

}  // namespace

void SuModelManager::OnMaterialAdd(unsigned long material) {
  SendMaterial<su::AddMaterialMessage>("OnMaterialAdd", material, state_->system);
}

void SuModelManager::OnMaterialChange(unsigned long material) {
  SendMaterial<su::UpdateMaterialMessage>("OnMaterialChange", material, state_->system);
}

// How often a material is used changes nothing in the render.
void SuModelManager::OnMaterialRefChanged(int) {}

void SuModelManager::OnMaterialRemove(int id) {
  state_->Send(su::DeleteMaterialMessage{world::SketchUpMaterialId(id)});
}

void SuModelManager::SelectMaterial(unsigned long object) {
  // A selection isn't kept for a later start: with no system it is dropped before the object is
  // read.
  if (state_->system.expired()) return;
  if (const auto material = FromRuby(object, SUMaterialFromEntity))
    state_->Send(su::SelectMaterialMessage{GetId(*material)});
}

}  // namespace api
