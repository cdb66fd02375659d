/*
 * Reads images and buffers back in two steps, so that no frame waits for the GPU. A request only
 * joins a queue; ProcessReadbacks later has the GPU copy the sources into staging buffers and puts
 * one fence behind all copies of that call. Once the fence has passed, a later call moves the
 * bytes into the results, which the callers hold through shared pointers. All functions share one
 * queue without a lock and need the current OpenGL context from submission on.
 */
#include "graphics/sokol/Readback.h"

#include <epoxy/gl.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <utility>

#include "graphics/sokol/Texture.h"

namespace graphics::sokol {
namespace {

// Holds the texture through `desc`, so its image survives until the copy is submitted even if its
// maker drops it.
struct ImageRequest {
  ImageReadbackDesc desc;
  std::shared_ptr<ImageReadback> result;
};

// Holds just the handle: the buffer's owner must keep it until the next ProcessReadbacks.
struct BufferRequest {
  sg_buffer buffer;
  size_t size;
  std::shared_ptr<BufferReadback> result;
};

// Memory that the GPU copies into and the program reads from.
class StagingBuffer {
 public:
  explicit StagingBuffer(size_t size) : size_(size) {
    glCreateBuffers(1, &name_);
    // The storage can't be resized, and it may be mapped only because the read bit is set here.
    glNamedBufferStorage(name_, static_cast<GLsizeiptr>(size), nullptr, GL_MAP_READ_BIT | GL_CLIENT_STORAGE_BIT);
  }
  // The source is left with name 0, so its destructor doesn't delete the buffer that has moved on.
  StagingBuffer(StagingBuffer&& other) noexcept : name_(std::exchange(other.name_, 0)), size_(other.size_) {}
  StagingBuffer& operator=(StagingBuffer&&) = delete;
  ~StagingBuffer() {
    if (name_ != 0) glDeleteBuffers(1, &name_);
  }

  GLuint Name() const { return name_; }

  // The destination needs room for `size_` bytes. Called before the fence has passed, the mapping
  // would wait for the GPU.
  bool CopyTo(void* destination) const {
    const void* content = glMapNamedBuffer(name_, GL_READ_ONLY);
    if (!content) return false;
    std::memcpy(destination, content, size_);
    // Unmapping can report that the content was lost meanwhile; the bytes copied then don't count.
    return glUnmapNamedBuffer(name_) == GL_TRUE;
  }

 private:
  GLuint name_ = 0;
  size_t size_;
};

struct PendingImage {
  std::shared_ptr<ImageReadback> result;
  StagingBuffer staging;
  bool flip_vertically;
};

struct PendingBuffer {
  std::shared_ptr<BufferReadback> result;
  StagingBuffer staging;
};

// Everything submitted in one frame. The fence passes when the GPU has made all copies.
struct Batch {
  GLsync fence = nullptr;
  std::vector<PendingImage> images;
  std::vector<PendingBuffer> buffers;
};

struct Queue {
  std::vector<ImageRequest> image_requests;
  std::vector<BufferRequest> buffer_requests;
  std::deque<Batch> in_flight;  // oldest first
};

Queue& TheQueue() {
  // Never destroyed: at process exit there may be no OpenGL context left to free its buffers in.
  static auto* queue = new Queue;
  return *queue;
}

template <class Readback>
void Complete(Readback& readback, bool failed) {
  // `done` is set last, since it tells the holders of the handle that the rest is final.
  readback.failed = failed;
  readback.done = true;
}

void Deliver(const PendingImage& image) {
  const auto [width, height] = image.result->size;
  // Gives the destination exactly the staging size: 640 by 480 makes 307,200 pixels of 4 bytes, so
  // 1,228,800 bytes.
  image.result->pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
  const bool copied = image.staging.CopyTo(image.result->pixels.data());
  // The device keeps BGRA images as RGBA, so the channels are in order.
  detail::ConvertPixels(image.result->pixels, image.result->size, image.flip_vertically, false);
  Complete(*image.result, !copied);
}

void CompleteFinishedBatches() {
  auto& in_flight = TheQueue().in_flight;
  while (!in_flight.empty()) {
    // With a timeout of 0 this only asks and doesn't wait.
    const GLenum status = glClientWaitSync(in_flight.front().fence, 0, 0);
    // The GPU passes fences in the order they were submitted, so the batches behind this one can't
    // be finished either.
    if (status == GL_TIMEOUT_EXPIRED) return;

    // Taken out of the queue first; its staging buffers are freed at the end of this round.
    const Batch batch = std::move(in_flight.front());
    in_flight.pop_front();
    glDeleteSync(batch.fence);
    if (status == GL_WAIT_FAILED) {
      spdlog::error("The GPU failed to run the readbacks: OpenGL error {:#x}", glGetError());
      for (const PendingImage& image : batch.images) Complete(*image.result, true);
      for (const PendingBuffer& buffer : batch.buffers) Complete(*buffer.result, true);
      continue;
    }
    for (const PendingImage& image : batch.images) Deliver(image);
    for (const PendingBuffer& buffer : batch.buffers) {
      // Submit has already given `data` its full size.
      Complete(*buffer.result, !buffer.staging.CopyTo(buffer.result->data.data()));
    }
  }
}

// Returns false, with the reason in the log, when the image can't be read as asked.
bool Submit(const ImageRequest& request, Batch& batch) {
  const sg_gl_image_info info = sg_gl_query_image_info(GetSokolImage(*request.desc.source));
  // The device may rotate several textures behind one image; the active one holds the latest
  // content.
  const GLuint texture = info.tex[info.active_slot];
  if (texture == 0) {
    spdlog::error("Failed to get the OpenGL texture of an image readback.");
    return false;
  }
  GLint width = 0;
  GLint height = 0;
  GLint format = 0;
  glGetTextureLevelParameteriv(texture, 0, GL_TEXTURE_WIDTH, &width);
  glGetTextureLevelParameteriv(texture, 0, GL_TEXTURE_HEIGHT, &height);
  glGetTextureLevelParameteriv(texture, 0, GL_TEXTURE_INTERNAL_FORMAT, &format);
  // The result's size was fixed at the request, and both the staging buffer and the pixels rely on
  // it being the real one.
  if (width != request.desc.width || height != request.desc.height) {
    spdlog::error("Readback of a {}x{} image as {}x{}.", width, height, request.desc.width, request.desc.height);
    return false;
  }
  if (format != GL_RGBA8) {
    spdlog::error("Readback of an image with the unsupported OpenGL pixel format {}.", format);
    return false;
  }

  const size_t size = static_cast<size_t>(width) * static_cast<size_t>(height) * 4;
  PendingImage& pending =
      batch.images.emplace_back(PendingImage{request.result, StagingBuffer(size), request.desc.flip_vertically});
  // While a pack buffer is bound, the null pointer below means offset 0 in that buffer, and the
  // call returns without waiting for the pixels.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, pending.staging.Name());
  // Rows must follow each other without gaps. An alignment of 8 left over from elsewhere would pad
  // a row of 3 pixels from 12 to 16 bytes.
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glGetTextureImage(texture, 0, GL_RGBA, GL_UNSIGNED_BYTE, static_cast<GLsizei>(size), nullptr);
  // Otherwise later pixel reads by other code would land in this buffer too.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
  return true;
}

bool Submit(const BufferRequest& request, Batch& batch) {
  const sg_gl_buffer_info info = sg_gl_query_buffer_info(request.buffer);
  const GLuint buffer = info.buf[info.active_slot];
  GLint64 length = 0;
  if (buffer != 0) glGetNamedBufferParameteri64v(buffer, GL_BUFFER_SIZE, &length);
  // A missing buffer leaves the length at 0 and fails here as well, because requests for 0 bytes
  // never reach the queue.
  if (static_cast<size_t>(length) < request.size) {
    spdlog::error("Failed to get the OpenGL buffer of a buffer readback.");
    return false;
  }

  const PendingBuffer& pending = batch.buffers.emplace_back(PendingBuffer{request.result, StagingBuffer(request.size)});
  request.result->data.resize(request.size);
  glCopyNamedBufferSubData(buffer, pending.staging.Name(), 0, 0, static_cast<GLsizeiptr>(request.size));
  return true;
}

}  // namespace

std::shared_ptr<const ImageReadback> RequestImageReadback(ImageReadbackDesc desc) {
  auto result = std::make_shared<ImageReadback>();
  result->size = {desc.width, desc.height};
  // Such a request is done and failed at once, so the caller handles it like any other failure.
  if (!desc.source || !desc.source->IsValid() || desc.width < 1 || desc.height < 1) {
    Complete(*result, true);
    return result;
  }
  TheQueue().image_requests.push_back({std::move(desc), result});
  return result;
}

std::shared_ptr<const BufferReadback> RequestBufferReadback(sg_buffer buffer, size_t size) {
  auto result = std::make_shared<BufferReadback>();
  if (buffer.id == SG_INVALID_ID || size == 0) {
    Complete(*result, true);
    return result;
  }
  TheQueue().buffer_requests.push_back({buffer, size, result});
  return result;
}

void ProcessReadbacks() {
  CompleteFinishedBatches();

  // The lists are emptied in the queue and live on here, so the textures are let go when this
  // function returns.
  const auto image_requests = std::exchange(TheQueue().image_requests, {});
  const auto buffer_requests = std::exchange(TheQueue().buffer_requests, {});
  Batch batch;
  for (const ImageRequest& request : image_requests) {
    if (!Submit(request, batch)) Complete(*request.result, true);
  }
  for (const BufferRequest& request : buffer_requests) {
    if (!Submit(request, batch)) Complete(*request.result, true);
  }
  // Without copies there is nothing to wait for, so no fence is made.
  if (batch.images.empty() && batch.buffers.empty()) return;

  batch.fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  // The later check doesn't flush, so without this the fence might stay unsent and never pass.
  glFlush();
  TheQueue().in_flight.push_back(std::move(batch));
}

void FinishReadbacks() {
  // Submits what is still queued, so that those handles get completed as well.
  ProcessReadbacks();
  for (const Batch& batch : TheQueue().in_flight) {
    // Waits up to a second at a time and repeats after a timeout. A failed wait ends the loop too;
    // the call below then marks that batch as failed.
    while (glClientWaitSync(batch.fence, GL_SYNC_FLUSH_COMMANDS_BIT, 1'000'000'000) == GL_TIMEOUT_EXPIRED) {
    }
  }
  CompleteFinishedBatches();
}

namespace detail {

void ConvertPixels(std::vector<cgmath::Tuple4<unsigned char>>& pixels, cgmath::Size<int> size, bool flip_vertically,
                   bool swap_red_and_blue) {
  if (swap_red_and_blue) {
    for (auto& pixel : pixels) std::swap(pixel.x, pixel.z);
  }
  if (!flip_vertically) return;
  // Half the rows suffice, since each swap settles two. With a height of 5, rows 0 and 1 change
  // places with 4 and 3, and row 2 stays.
  for (int row = 0; row < size.height / 2; ++row) {
    const auto upper = pixels.begin() + static_cast<std::ptrdiff_t>(row) * size.width;
    const auto lower = pixels.begin() + static_cast<std::ptrdiff_t>(size.height - 1 - row) * size.width;
    std::swap_ranges(upper, upper + size.width, lower);
  }
}

}  // namespace detail
}  // namespace graphics::sokol
