/*
 * Estimates graphics memory from the pixel count alone and prints it as wrapped text, once the
 * count passes a fixed threshold.
 */
#include "widgets/LargeResolutionNotice.h"

#include <imgui.h>

namespace gui {

void DrawLargeResolutionNotice(const cgmath::Size<int>& size) {
  constexpr double kPixelsOf8K = 7680 * 4320;
  constexpr double kBytesPerPixel = 35;

  // The cast comes first, so the product can't overflow an int.
  const double pixels = static_cast<double>(size.width) * size.height;
  if (pixels <= kPixelsOf8K) return;
  ImGui::TextWrapped(
      "A %.0f megapixel image needs about %.1f GB of graphics memory on top of the scene, and about as much RAM. If "
      "the GPU runs out of memory, Lumentide renders on the CPU.",
      pixels / 1e6, pixels * kBytesPerPixel / (1 << 30));
}

}  // namespace gui
