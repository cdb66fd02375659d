/*
 * Turns Ruby arrays of entities into messages about lights, the selection and scattering. Lights
 * are sent as instance ids, without a limit on their number. The other handlers go through
 * GetSelectedInstances, which caps the work and skips elements that can't be converted.
 */
#include <spdlog/spdlog.h>

#include <algorithm>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Selection.h"
#include "ruby/RubyValues.h"

namespace api {
namespace {

// The whole selection is read at each of its changes, while the user waits.
constexpr std::size_t kMostSelectedEntities = 1000;

// A bad reference is logged and left out, so the remaining lights are still selected.
void AppendLightInstanceId(RUBY_VALUE light, std::vector<world::SketchUpComponentInstanceId>& ids) {
  const auto instance = FromRuby(light, SUComponentInstanceFromEntity);
  if (!instance) return spdlog::error("SelectLights(): invalid entity reference.");
  ids.push_back(GetId(*instance));
}

std::vector<world::SketchUpSelectedInstance> GetSelectedInstances(RUBY_VALUE entities) {
  std::vector<world::SketchUpSelectedInstance> instances;
  // What is no array has no length and counts as 0. An array of 2500 is cut to its first 1000
  // elements; the limit is on elements looked at, not on instances found.
  const std::size_t count = std::min(GetArrayLength(entities).value_or(0), kMostSelectedEntities);
  for (std::size_t i = 0; i < count; ++i) {
    const auto entity = FromRuby(GetArrayElement(entities, i));
    if (auto instance = entity ? ConvertSelectedInstance(*entity) : std::nullopt)
      instances.push_back(std::move(*instance));
  }
  return instances;
}

}  // namespace

void SuModelManager::SelectLights(unsigned long lights) {
  std::vector<world::SketchUpComponentInstanceId> ids;
  // The caller may pass an array or a single light: a value without an array length is read as one
  // light.
  if (const auto count = GetArrayLength(lights)) {
    for (std::size_t i = 0; i < *count; ++i) AppendLightInstanceId(GetArrayElement(lights, i), ids);
  } else {
    AppendLightInstanceId(lights, ids);
  }
  // With no readable light nothing is sent, so this call can't empty the selection;
  // ClearLightSelection does that.
  if (!ids.empty()) state_->Send(su::SelectLightsMessage{std::move(ids)});
}

void SuModelManager::ClearLightSelection() { state_->Send(su::ClearLightSelectionMessage{}); }

void SuModelManager::OnSelectionChanged(unsigned long entities) {
  // An empty list is sent as well, so the renderer also hears that nothing is selected any more.
  if (const auto system = state_->system.lock())
    system->Send(su::SelectionChangedMessage{GetSelectedInstances(entities)});
}

void SuModelManager::ScatterOnEntities(unsigned long entities) {
  if (const auto system = state_->system.lock())
    system->Send(su::ScatterOnInstancesMessage{GetSelectedInstances(entities)});
}

void SuModelManager::AddScatterObjects(unsigned long entities) {
  if (const auto system = state_->system.lock())
    system->Send(su::AddScatterObjectsMessage{GetSelectedInstances(entities)});
}

}  // namespace api
