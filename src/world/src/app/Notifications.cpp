/*
 * Queues notifications in the world's context, where other code can pick them up.
 */
#include "world/app/Notifications.h"

#include <utility>

#include "world/World.h"

namespace world {

void DisplayNotification(World& world, Notification notification) {
  // emplace returns the list that is already there, if any, so earlier requests are kept.
  world.ctx().emplace<DisplayNotificationRequests>().notifications.push_back(std::move(notification));
}

void DisplayErrorNotification(World& world, std::string message) {
  DisplayNotification(world, {.severity = NotificationSeverity::kError, .message = std::move(message), .action = {}});
}

}  // namespace world
