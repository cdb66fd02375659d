#pragma once

#include <memory>

#include "graphics/sokol/Readback.h"
#include "imaging/Image.h"
#include "imaging/ImageOutput.h"
#include "util/Path.h"
#include "world/rendering/PostProcessingResults.h"

// The steps of saving a render. Both functions that write a file may run on any thread: to compress a large picture
// takes seconds.
namespace postprocessing {

imaging::WriteResult SaveRenderResultAsExr(const util::Path& path,
                                           const std::shared_ptr<const imaging::Image<unsigned short>>& image);

// A PNG needs the tone-mapped pixels, which arrive from the GPU in a later frame.
std::shared_ptr<const graphics::sokol::ImageReadback> RequestRenderResultDownload(const world::ResultTexture& result);
imaging::WriteResult SaveRenderResultAsPng(const util::Path& path, const graphics::sokol::ImageReadback& download);

}  // namespace postprocessing
