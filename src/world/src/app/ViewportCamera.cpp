/*
 * Derives the rectangles of a viewport camera and the image pixel under the mouse from its
 * offsets, sizes and zoom.
 */
#include "world/app/ViewportCamera.h"

#include <algorithm>

namespace world {

cgmath::Rectangle<float> GetViewport(const ViewportCamera& camera) {
  return {camera.viewport_offset.x, camera.viewport_offset.y, camera.viewport_size.width, camera.viewport_size.height};
}

cgmath::Rectangle<float> GetRenderResult(const ViewportCamera& camera) {
  return {camera.render_result_offset.x, camera.render_result_offset.y, camera.render_result_size.width,
          camera.render_result_size.height};
}

// The result isn't limited to the image: it can be negative or lie beyond the image's size.
cgmath::Tuple2<int> GetPixelUnderMouse(const ViewportCamera& camera) {
  // A mouse outside the window is infinitely far away.
  const auto to_pixel = [&](float distance) {
    // At a zoom of 2, a distance of 100 is pixel 50. The clamp has to come before the cast, since
    // converting a float that int can't hold is undefined.
    return static_cast<int>(std::clamp(distance / camera.zoom_level, -1e9f, 1e9f));
  };
  return {to_pixel(camera.mouse_position.x - camera.render_result_offset.x),
          to_pixel(camera.mouse_position.y - camera.render_result_offset.y)};
}

}  // namespace world
