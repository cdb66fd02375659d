#pragma once

namespace engine {

// How waiting for a render ended.
enum class RenderCompletion { kDone = 0, kFailed = 1, kStopped = 2, kTimedOut = 3 };

}  // namespace engine
