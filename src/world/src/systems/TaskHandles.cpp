/*
 * Keeps an entity's task handles by key in one component, which SetTaskHandle creates when needed;
 * setting a key again replaces its handle.
 */
#include "world/systems/TaskHandles.h"

#include <utility>

#include "world/Entity.h"

namespace world {

const TaskHandle* FindTaskHandle(ConstEntity entity, std::string_view key) {
  const auto* tasks = entity.TryGet<TaskHandlesComponent>();
  if (!tasks) return nullptr;
  const auto found = tasks->handles.find(key);
  return found == tasks->handles.end() ? nullptr : &found->second;
}

void SetTaskHandle(Entity entity, std::string_view key, TaskHandle handle) {
  entity.GetOrEmplace<TaskHandlesComponent>().handles[std::string(key)] = std::move(handle);
}

// Erases the entry only if it still holds this handle, so a job that ends late can't remove the
// newer one stored under the same key.
bool ReleaseTaskHandle(Entity entity, std::string_view key, const TaskHandle& handle) {
  const TaskHandle* present = FindTaskHandle(entity, key);
  if (!present || *present != handle) return false;
  entity.Get<TaskHandlesComponent>().handles.erase(std::string(key));
  return true;
}

}  // namespace world
