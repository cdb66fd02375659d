/*
 * Hands pictures to the image writers: the HDR image straight from memory, and the displayed one
 * after a download from the GPU. A failure comes back as a WriteResult with its reason.
 */
#include "postprocessing/SaveRenderResult.h"

#include <spdlog/spdlog.h>

namespace postprocessing {

imaging::WriteResult SaveRenderResultAsExr(const util::Path& path,
                                           const std::shared_ptr<const imaging::Image<unsigned short>>& image) {
  if (!image) {
    spdlog::error("No HDR render result available for EXR save");
    return {"There is no picture yet"};
  }
  const auto [width, height] = image->GetSize();
  // Takes four values in a row as one pixel, so the image must hold 4 x width x height of them.
  const auto* pixels = reinterpret_cast<const cgmath::Tuple4<unsigned short>*>(image->GetData());
  return imaging::ImageOutput().SaveRgba16AsExr(
      path, {pixels, static_cast<std::size_t>(width) * static_cast<std::size_t>(height)}, width, height);
}

// Only starts the download; the returned object is filled later and says so in done.
std::shared_ptr<const graphics::sokol::ImageReadback> RequestRenderResultDownload(const world::ResultTexture& result) {
  return graphics::sokol::RequestImageReadback(
      {.source = result.texture, .width = result.size.width, .height = result.size.height});
}

imaging::WriteResult SaveRenderResultAsPng(const util::Path& path, const graphics::sokol::ImageReadback& download) {
  // A download that is still under way counts as failed too, so callers have to wait for done
  // first.
  if (!download.done || download.failed) {
    spdlog::error("Failed to download the render from the GPU for the PNG save");
    return {"The GPU didn't hand it over"};
  }
  return imaging::ImageOutput().SaveRgba8AsPng(path, download.pixels, download.size.width, download.size.height);
}

}  // namespace postprocessing
