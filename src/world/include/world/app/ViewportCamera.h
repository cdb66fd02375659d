#pragma once

#include "cgmath/Rectangle.h"
#include "cgmath/Size.h"
#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"

namespace world {

// Context value: which part of the window shows the render result, and how large. In pixels of the window, y downwards.
struct ViewportCamera {
  cgmath::Point2f mouse_position;
  cgmath::Point2f viewport_offset;  // the region that the viewport panel has for the picture
  cgmath::Size<float> viewport_size;
  cgmath::Point2f render_result_offset;  // the whole picture, which may reach beyond that region
  cgmath::Size<float> render_result_size;
  bool is_hovered = false;  // the mouse is over the viewport, with no panel, menu or dialog in between
  bool is_panning = false;
  float zoom_level = 1.0f;
};

cgmath::Rectangle<float> GetViewport(const ViewportCamera& camera);
cgmath::Rectangle<float> GetRenderResult(const ViewportCamera& camera);

// The pixel of the render result, counted from its top left, also when the mouse is elsewhere.
cgmath::Tuple2<int> GetPixelUnderMouse(const ViewportCamera& camera);

// Requests in the context.
struct ViewportZoomInRequest {};
struct ViewportZoomOutRequest {};
struct ViewportZoomToFitRequest {};

}  // namespace world
