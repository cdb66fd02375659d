#pragma once

#include <cstdint>
#include <vector>

#include "cgmath/Rectangle.h"
#include "world/Forward.h"
#include "world/app/Notifications.h"

namespace gui {

// Messages over the picture, one below the other, until the user dismisses them or they are withdrawn.
class ViewportNotifications {
 public:
  // Takes up new messages and draws the oldest ones in the middle of the viewport's top.
  void Draw(world::World& world, const cgmath::Rectangle<float>& viewport);

 private:
  struct Entry {
    std::uint64_t id = 0;
    world::Notification notification;
  };

  void TakeRequests(world::World& world);

  std::vector<Entry> entries_;
  std::uint64_t next_id_ = 1;
};

}  // namespace gui
