/*
 * Prints the values behind the viewport's mouse handling, placement and results as plain text, and
 * changes none of them. Most come from the shared ViewportCamera and the functions that derive
 * rectangles and pixels from it, so the window shows the same numbers that drawing and picking
 * work with.
 */
#include "viewport/ViewportDebugWindow.h"

#include "FrameStats.h"
#include "imaging/Image.h"
#include "style/ImGui.h"
#include "world/World.h"
#include "world/app/ViewportCamera.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/PostProcessingResults.h"

namespace gui {
namespace {

const char* ToText(bool value) { return value ? "yes" : "no"; }

// The format must hold exactly two %u, which is why both sides are cast to unsigned.
void DrawResolution(const char* format, const cgmath::Size<int>& size) {
  ImGui::Text(format, static_cast<unsigned>(size.width), static_cast<unsigned>(size.height));
}

}  // namespace

void DrawViewportDebugWindow(const world::World& world, const world::ToneMappedResult& result, bool& open) {
  const auto& context = world.ctx();
  // ImGui sets `open` to false on a click on the close button. A collapsed window returns false
  // here but still needs the End below.
  if (ImGui::Begin("Viewport Debug", &open)) {
    const auto& camera = context.get<world::ViewportCamera>();
    const cgmath::Point2f mouse = camera.mouse_position;
    const cgmath::Rectangle<float> viewport = GetViewport(camera);
    const cgmath::Rectangle<float> picture = GetRenderResult(camera);
    // Computed wherever the mouse is. "Mouse over render result" tells whether the mouse is really
    // on the picture.
    const cgmath::Tuple2<int> pixel = GetPixelUnderMouse(camera);
    ImGui::Text("Mouse position: %f %f", mouse.x, mouse.y);
    ImGui::Text("Viewport offset: %f %f", viewport.x, viewport.y);
    ImGui::Text("Viewport size: %f %f", viewport.width, viewport.height);
    ImGui::Text("Mouse over viewport: %s", ToText(Contains(viewport, mouse)));
    // Relative to the region's corner: a mouse at 350 with an offset of 100 reads 250.
    ImGui::Text("Mouse position in viewport %f %f", mouse.x - viewport.x, mouse.y - viewport.y);
    ImGui::Text("LMB drag: %s", ToText(ImGui::IsMouseDragging(ImGuiMouseButton_Left)));
    ImGui::Text("Panning?: %s", ToText(camera.is_panning));
    ImGui::Separator();
    ImGui::Text("Zoom level: %f", camera.zoom_level);
    ImGui::Text("Render result size: %f %f", picture.width, picture.height);
    ImGui::Text("Render result offset: %f %f", picture.x, picture.y);
    ImGui::Text("Render result coords: %d %d", pixel.x, pixel.y);
    ImGui::Text("Mouse over render result: %s", ToText(Contains(picture, mouse)));
    ImGui::Separator();

    ImGui::SeparatorText("Tone Mapped Result");
    DrawResolution("Resolution: %u %u", result.output.size);
    // Looked up with find, as there may be no output yet; its image is checked separately because
    // an output can lack one.
    if (const auto* output = context.find<world::PathTraceOutput>()) {
      ImGui::SeparatorText("Path Trace Output");
      DrawResolution("Actual resolution: %u %u", output->size);
      if (output->image) {
        DrawResolution("Result size: %u %u", output->image->GetSize());
      } else {
        ImGui::TextUnformatted("No path trace result available.");
      }
    }
    ImGui::Separator();

    const auto& stats = context.get<FrameStats>();
    ImGui::Text("Frame Time %.4f ms", stats.last_draw_ms);
    // The cast matches %llu whatever integer type the counter has.
    ImGui::Text("Frame Number %llu", static_cast<unsigned long long>(stats.frame_count));
  }
  ImGui::End();
}

}  // namespace gui
