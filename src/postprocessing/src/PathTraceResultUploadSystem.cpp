/*
 * Brings the denoised picture from main memory to the GPU and publishes it as RawResult. OnUpdate
 * compares the frame with the one it took last, and passes a new one to Upload, which writes it to
 * a staging buffer and copies that into one of two textures. Resize rebuilds the buffer and both
 * textures when the size of the image changes.
 */
#include "postprocessing/PathTraceResultUploadSystem.h"

#include <fmt/format.h>

#include <array>
#include <utility>

#include "graphics/sokol/Scoped.h"
#include "graphics/sokol/Texture.h"
#include "imaging/Image.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/rendering/PostProcessingResults.h"

namespace postprocessing {
namespace {

constexpr int kBytesPerPixel = 8;  // RGBA, half float

}  // namespace

struct PathTraceResultUploadSystem::State {
  // What was uploaded last. Holding on to the image keeps its address from being used by another one.
  std::shared_ptr<const imaging::Image<unsigned short>> image;
  // The size given with the frame, which is only compared. The textures follow the size of the
  // image itself.
  cgmath::Size<int> rendered_size;

  // Written in turn, so that an upload never changes the texture that was published before it.
  std::array<std::shared_ptr<const graphics::Texture>, 2> textures;
  std::size_t next = 0;
  cgmath::Size<int> size;
  bool is_usable = false;
  graphics::sokol::ScopedBuffer staging;

  // Returns false when the GPU can't hold a picture of this size.
  bool Resize(cgmath::Size<int> new_size) {
    if (size == new_size) return is_usable;

    // Stored before anything can fail, so that a size that didn't fit is answered from is_usable
    // and not tried again.
    size = new_size;
    staging = {};
    for (auto& texture : textures) {
      texture = graphics::sokol::MakeTexture({.width = size.width,
                                              .height = size.height,
                                              .pixel_format = SG_PIXELFORMAT_RGBA16F,
                                              .label = "raw_result_texture"});
      if (!texture->IsValid()) return is_usable = false;
    }
    // Widened before multiplying, as the bytes may exceed an int: 20000 x 20000 pixels take 3.2
    // billion. A picture of 1920 x 1080 takes 16,588,800.
    staging = graphics::sokol::ScopedBuffer(sg_make_buffer(
        {.size = static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height) * kBytesPerPixel,
         .usage = {.stream_update = true},
         .label = "raw_result_staging"}));
    return is_usable = staging.IsValid();
  }

  world::ResultTexture Upload(world::World& world, const imaging::Image<unsigned short>& source) {
    // Has to be asked before Resize, which overwrites size. It keeps the message to one for each
    // change of size, and not one for each frame.
    const bool is_new_size = size != source.GetSize();
    if (!Resize(source.GetSize())) {
      if (is_new_size) {
        world::DisplayErrorNotification(
            world,
            fmt::format("A picture of {} x {} pixels is too large to be shown here. Choose a smaller one, or save "
                        "it as an EXR file when it is done.",
                        size.width, size.height));
      }
      return {};
    }

    const int bytes_per_row = size.width * kBytesPerPixel;
    sg_write_buffer_transient(staging.Get(), {source.GetData(), static_cast<std::size_t>(bytes_per_row) *
                                                                    static_cast<std::size_t>(size.height)});
    const auto& texture = textures[std::exchange(next, 1 - next)];
    sg_copy_buffer_to_image(staging.Get(), 0, bytes_per_row, graphics::sokol::GetSokolImage(*texture),
                            {.width = size.width, .height = size.height});
    return {texture, size};
  }
};

PathTraceResultUploadSystem::PathTraceResultUploadSystem() = default;
PathTraceResultUploadSystem::~PathTraceResultUploadSystem() = default;

void PathTraceResultUploadSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::RawResult>();
  state_ = sg_isvalid() ? std::make_unique<State>() : nullptr;
}

void PathTraceResultUploadSystem::OnUpdate(world::World& world) {
  if (!state_) return;

  auto& result = world.ctx().emplace<world::RawResult>();
  const auto* frame = world.ctx().find<world::DenoiseOutput>();
  if (!frame || !frame->image) {
    result = {};
    state_->image.reset();  // should it come back, it has to be published again
    return;
  }

  // Set before the early return, so the statistics move on even when the image stays the same. The
  // output then remains the one from before.
  result.stats = frame->stats;
  if (frame->image == state_->image && frame->size == state_->rendered_size) return;
  // Remembered before the upload and whatever comes of it: after a failure the output stays empty
  // until another image or size arrives.
  state_->image = frame->image;
  state_->rendered_size = frame->size;
  result.output = state_->Upload(world, *frame->image);
}

void PathTraceResultUploadSystem::OnDestroy(world::World& world) {
  world.ctx().erase<world::RawResult>();
  state_.reset();
}

}  // namespace postprocessing
