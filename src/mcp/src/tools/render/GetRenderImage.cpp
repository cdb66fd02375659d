/*
 * Returns the current render as an encoded image, followed by its status. The handler reads size
 * and format from the arguments, WaitForSamples runs the capture at once or after the wait, and
 * the capture downloads the pixels, then scales and encodes them in a callback. The lambdas hold
 * size and format by value, since the handler may have returned before they run.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/render/DownloadRender.h"
#include "tools/render/Picture.h"
#include "tools/render/RenderStatus.h"
#include "tools/render/WaitForSamples.h"

namespace mcp {
namespace {

using imaging::EncodedImageFormat;

constexpr int kDefaultMaxSize = 1024;

ToolOutcome CaptureRenderImage(const world::World& world, int max_size, EncodedImageFormat format) {
  // While a file is loading, RequireLoadedFile fails first with the advice to try again, so the
  // hint to start a render is given only when no file is on its way.
  if (!HasRender(world)) {
    RequireLoadedFile(world);
    Fail("There is no render yet. Start the render with render_control first.");
  }

  return DownloadRender(world, [=](const Download& download, json status) {
    if (download->failed) Fail("Failed to read the render from the GPU.");
    // A render of 3840 x 2160 with a max_size of 1024 becomes 1024 x 576, while one that already
    // fits keeps its size.
    const Picture picture = DownscaleRgba8(download->pixels, download->size, max_size);

    ToolResult result;
    if (!AddPicture(result, picture, format)) Fail("Failed to encode the render.");
    // The image can be smaller than the image_size in the status, so its own size is reported too.
    status["returned_image_size"] = ToJson(picture.size);
    result.AddText(ToText(status));
    return result;
  });
}

ToolOutcome GetRenderImage(world::World& world, const json& arguments) {
  const int max_size = arguments.value("max_size", kDefaultMaxSize);
  // A missing format compares as an empty string, so whatever isn't exactly png gives JPEG.
  const auto format = arguments.value("format", "") == "png" ? EncodedImageFormat::kPng : EncodedImageFormat::kJpeg;
  return WaitForSamples(world, arguments,
                        [=](world::World& world) { return CaptureRenderImage(world, max_size, format); });
}

}  // namespace

Tool MakeGetRenderImageTool() {
  const json properties = {
      {"max_size",
       MakeIntegerSchema(
           {64, 4096},
           fmt::format(
               "Largest side of the image in pixels, {} by default. The render is scaled down to fit, never up.",
               kDefaultMaxSize))},
      {"format", MakeEnumSchema({"jpeg", "png"}, "jpeg (the default) is much smaller, png is lossless.")},
  };
  return {
      .name = "get_render_image",
      .title = "Get Render Image",
      .description =
          "Returns the current render as an image, as the user sees it in the render window (tone mapped and post "
          "processed), followed by the render status, in which image_size is the size of the render and "
          "returned_image_size that of the image. Use wait_for_samples to get a render of the current scene that is "
          "clean enough to judge, e.g. after changing it.",
      .input_schema = MakeObjectSchema(WithWaitProperties(properties)),
      .read_only = true,
      .progress_label = "looking at the render",
      .handler = GetRenderImage,
  };
}

}  // namespace mcp
