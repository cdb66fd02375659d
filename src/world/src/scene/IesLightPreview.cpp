/*
 * Asks for a new preview of a light by raising its request version and setting its state to
 * pending.
 */
#include "world/scene/IesLightPreview.h"

#include "world/Entity.h"

namespace world {

void RequestIesLightPreview(Entity light) {
  ++light.GetOrEmplace<IesLightPreviewRequest>().version;

  auto& state = light.GetOrEmplace<IesLightPreviewState>();
  state.status = IesLightPreviewStatus::kPending;
  state.error.clear();
}

}  // namespace world
