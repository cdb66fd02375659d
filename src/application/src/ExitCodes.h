#pragma once

namespace application {

// A run that was to render a file and has none.
inline constexpr int kRenderFailed = 4;

}  // namespace application
