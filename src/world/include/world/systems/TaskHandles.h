#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "world/Forward.h"
#include "world/systems/Task.h"

namespace world {

// The jobs that work for an entity, by what they do. The editor shows those that aren't complete.
struct TaskHandlesComponent {
  std::map<std::string, TaskHandle, std::less<>> handles;
};

inline constexpr std::string_view kConfigureTask = "configure";  // applies an asset of the library
inline constexpr std::string_view kMaterialPreviewTask = "material_preview";
inline constexpr std::string_view kMaterialSaveTask = "save";
inline constexpr std::string_view kIesLightPreviewTask = "ies_light_preview";

// Null when the entity has none under the key.
const TaskHandle* FindTaskHandle(ConstEntity entity, std::string_view key);

// A job that had the key runs on.
void SetTaskHandle(Entity entity, std::string_view key, TaskHandle handle);

// For a job that has ended. False, and nothing changes, when a newer one has taken its place.
bool ReleaseTaskHandle(Entity entity, std::string_view key, const TaskHandle& handle);

}  // namespace world
