#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "world/Forward.h"

namespace world {

enum class NotificationSeverity : std::uint32_t { kInformation, kWarning, kError };

enum class NotificationActionCode : std::uint32_t { kReviewMissingFiles };

// A button beside the message: opens an address or does something in the program.
struct NotificationAction {
  std::string label;
  std::optional<std::string> url;
  std::optional<NotificationActionCode> code;
};

// A message for the user, shown in the viewport until it is dismissed.
struct Notification {
  NotificationSeverity severity = NotificationSeverity::kInformation;
  std::string message;
  std::optional<NotificationAction> action;
};

// Context value: what the viewport has yet to take up, oldest first.
struct DisplayNotificationRequests {
  std::vector<Notification> notifications;
};

void DisplayNotification(World& world, Notification notification);
void DisplayErrorNotification(World& world, std::string message);

// Context request of the action kReviewMissingFiles.
struct ShowMissingFilesRequest {};

}  // namespace world
