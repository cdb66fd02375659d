#pragma once

#include <vector>

#include "world/Forward.h"
#include "world/rendering/Picking.h"

namespace gui {

// The "Pixel Info" popup: what lies under the pixels that were picked last.
class ImInfoPickDisplay {
 public:
  ImInfoPickDisplay();

  void AddPickResult(const world::PickingResult& result);
  void Show();
  void Draw(world::World& world);

 private:
  void DrawMaterial(world::World& world, util::UUID id);
  void DrawDetails();

  bool show_details_;                          // not in the product that users get
  std::vector<world::PickingResult> results_;  // the newest at the end
};

}  // namespace gui
