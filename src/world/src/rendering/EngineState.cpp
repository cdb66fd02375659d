/*
 * Gives a fixed English label for a render state.
 */
#include "world/rendering/EngineState.h"

namespace world {

const char* ToString(RenderState state) {
  switch (state) {
    case RenderState::kFailed:
      return "Failed";
    case RenderState::kFinished:
      return "Finished";
    case RenderState::kIdle:
      return "Idle";
    case RenderState::kPaused:
      return "Paused";
    case RenderState::kPreProcessing:
      return "Pre-processing";
    case RenderState::kRendering:
      return "Rendering";
  }
  // Reached only by a value outside the enumerators above, since each case returns. The strings
  // are literals, so callers never free them.
  return "INVALID_STATE";
}

}  // namespace world
