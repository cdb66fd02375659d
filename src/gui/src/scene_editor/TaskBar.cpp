/*
 * Looks through an entity's task handles and draws a bar for the first unfinished one, so several
 * running jobs still show as a single bar.
 */
#include "scene_editor/TaskBar.h"

#include "style/ImGui.h"
#include "world/World.h"
#include "world/systems/TaskHandles.h"

namespace gui {

bool DrawInProgressTasks(world::ConstEntity entity) {
  const auto* tasks = entity.TryGet<world::TaskHandlesComponent>();
  if (!tasks) return false;
  for (const auto& [key, task] : tasks->handles) {
    if (task.IsComplete()) continue;
    ImGui::IndeterminateProgressBar({-FLT_MIN, 0}, task.GetName().empty() ? "Processing..." : task.GetName().c_str());
    return true;
  }
  return false;
}

}  // namespace gui
