/*
 * Forwards the host's events about layers and layer folders to the renderer. Additions and changes
 * read the Ruby object through TakeLayer or TakeFolder, which log a bad one, and send the whole
 * converted record rather than a difference. Removals and the change of the current layer send
 * just an id. Where a handler leaves its first argument unnamed, that argument plays no part in
 * the result.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Layers.h"

namespace api {
namespace {

// The observer's name serves only the error line. After an empty result the caller has nothing
// more to report and returns.
std::optional<SULayerRef> TakeLayer(const char* observer, RUBY_VALUE object) {
  const auto layer = FromRuby(object, SULayerFromEntity);
  if (!layer) spdlog::error("{}() invalid-layer", observer);
  return layer;
}

std::optional<SULayerFolderRef> TakeFolder(const char* observer, RUBY_VALUE object) {
  const auto folder = FromRuby(object, SULayerFolderFromEntity);
  if (!folder) spdlog::error("{}() invalid-layer-folder", observer);
  return folder;
}

}  // namespace

void SuModelManager::OnCurrentLayerChanged(unsigned long, unsigned long object) {
  const auto layer = TakeLayer("OnCurrentLayerChanged", object);
  if (!layer) return;
  spdlog::debug("OnCurrentLayerChanged() entity-id={}", GetId(*layer));
  // Only the id goes out, as the layer's own data travels with the add and update messages.
  state_->Send(su::ActiveLayerChangedMessage{GetId(*layer)});
}

void SuModelManager::OnLayerAdded(unsigned long, unsigned long object) {
  const auto layer = TakeLayer("OnLayerAdded", object);
  if (!layer) return;
  spdlog::debug("OnLayerAdded() entity-id={}", GetId(*layer));
  // The lock comes before the conversion, so the layer isn't converted when no system is there to
  // take it, and the system stays alive until Send returns.
  if (const auto system = state_->system.lock()) system->Send(su::AddLayerMessage{ConvertLayer(*layer)});
}

void SuModelManager::OnLayerChanged(unsigned long, unsigned long object) {
  const auto layer = TakeLayer("OnLayerChanged", object);
  if (!layer) return;
  spdlog::debug("OnLayerChanged() entity-id={}", GetId(*layer));
  if (const auto system = state_->system.lock()) system->Send(su::UpdateLayerMessage{ConvertLayer(*layer)});
}

void SuModelManager::OnLayerRemoved(unsigned long, int id) {
  spdlog::debug("OnLayerRemoved() layer-id={}", id);
  // Layers and folders have separate id types, so the host's plain number has to be wrapped in the
  // matching one.
  state_->Send(su::RemoveLayerMessage{world::SketchUpLayerId(id)});
}

void SuModelManager::OnParentFolderChanged(unsigned long object) {
  const auto layer = TakeLayer("OnParentFolderChanged", object);
  if (!layer) return;
  // A move to another folder is sent as an ordinary layer update, the same message as in
  // OnLayerChanged, with the record read anew.
  if (const auto system = state_->system.lock()) system->Send(su::UpdateLayerMessage{ConvertLayer(*layer)});
}

void SuModelManager::OnRemoveAllLayers(unsigned long) {
  spdlog::debug("OnRemoveAllLayers()");
  state_->Send(su::RemoveAllLayersMessage{});
}

void SuModelManager::OnLayerFolderAdded(unsigned long, unsigned long object) {
  const auto folder = TakeFolder("OnLayerFolderAdded", object);
  if (!folder) return;
  spdlog::debug("OnLayerFolderAdded() entity-id={}", GetId(*folder));
  if (const auto system = state_->system.lock()) system->Send(su::AddLayerFolderMessage{ConvertLayerFolder(*folder)});
}

void SuModelManager::OnLayerFolderChanged(unsigned long, unsigned long object) {
  const auto folder = TakeFolder("OnLayerFolderChanged", object);
  if (!folder) return;
  // As with layers, the folder is converted only after the lock has succeeded.
  if (const auto system = state_->system.lock())
    system->Send(su::UpdateLayerFolderMessage{ConvertLayerFolder(*folder)});
}

void SuModelManager::OnLayerFolderRemoved(unsigned long, int id) {
  state_->Send(su::RemoveLayerFolderMessage{world::SketchUpLayerFolderId(id)});
}

}  // namespace api
