/*
 * Makes the tool that returns a picture of the window. The handler only queues a capture request
 * through AskWindow; scaling and PNG encoding wait in the callback, which runs once the pixels
 * have arrived.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/render/Picture.h"
#include "tools/window/AskWindow.h"

namespace mcp {
namespace {

ToolOutcome GetWindowImage(world::World& world, const json& arguments) {
  // The schema takes nothing below 64, so 0 can stand for a call that gave no limit.
  const int max_size = arguments.value("max_size", 0);
  return AskWindow(world, {.capture_window = true}, [max_size](const world::UiAutomationRequest& capture) {
    const Picture picture = DownscaleRgba8(capture.pixels, capture.framebuffer_size, max_size);
    // Both sizes go out because input events count in framebuffer pixels: if 2560 pixels come back
    // as 1280, x = 100 in the picture is x = 200 for an input.
    ToolResult result = ToolResult::Json(
        {{"framebuffer_size", ToJson(capture.framebuffer_size)}, {"returned_image_size", ToJson(picture.size)}});
    if (!AddPicture(result, picture, imaging::EncodedImageFormat::kPng)) Fail("Failed to encode the window capture.");
    return result;
  });
}

}  // namespace

Tool MakeGetWindowImageTool() {
  const json properties = {{"max_size", MakeIntegerSchema({64, 8192}, "Optional largest image side in pixels.")}};
  return {
      .name = "get_window_image",
      .title = "Capture Application Window",
      .description =
          "Captures the complete application client area, including menus, editors and popups, as PNG. Excludes OS "
          "decorations and native dialogs. Returns framebuffer_size and returned_image_size. Input coordinates use the "
          "original framebuffer pixels, top-left origin. With a resized image, multiply coordinates by "
          "framebuffer_size / returned_image_size. Defaults to full resolution.",
      .input_schema = MakeObjectSchema(properties),
      .read_only = true,
      .progress_label = "looking at the application",
      .handler = GetWindowImage,
  };
}

}  // namespace mcp
