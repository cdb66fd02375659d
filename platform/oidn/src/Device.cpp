/*
 * Puts the C interface of OpenImageDenoise over oidn::Denoise, adding checks, settings and a run
 * in the background. Most problems are not returned but kept in the device until
 * oidnGetDeviceError fetches them. A run needs a committed device, which has the task arena, and a
 * filter with both images and "hdr" set that was committed after its last change. A device has at
 * most one run at a time; its future lives in the device, and whoever waits for it also collects
 * its error.
 */
#include <oneapi/tbb/info.h>
#include <oneapi/tbb/task_arena.h>

#include <algorithm>
#include <exception>
#include <future>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "Denoise.h"
#include "OpenImageDenoise/oidn.h"

// The version of the interface.
constexpr int kVersionMajor = 2, kVersionMinor = 2, kVersionPatch = 0;

struct OIDNDeviceImpl {
  // Takes effect at the next oidnCommitDevice, which makes the arena.
  int num_threads = 0;  // 0: as many as there are
  std::unique_ptr<tbb::task_arena> arena;
  // Declared after the arena and so destroyed before it: a future from std::async waits for its
  // task when it goes.
  std::future<void> running;

  OIDNError error = OIDN_ERROR_NONE;
  std::string error_message;

  // Keeps the first error and drops later ones until oidnGetDeviceError has reset the code.
  void Fail(OIDNError code, std::string message) {
    if (error != OIDN_ERROR_NONE) return;
    error = code;
    error_message = std::move(message);
  }

  // Rethrows here what the run threw on its own thread and turns it into a device error, as
  // callers of a C interface can't catch it. Taking the result makes the future invalid, so a
  // second call returns at once.
  void Wait() {
    if (!running.valid()) return;
    try {
      running.get();
    } catch (const std::bad_alloc&) {
      Fail(OIDN_ERROR_OUT_OF_MEMORY, "Not enough memory to denoise the image");
    } catch (const std::exception& exception) {
      Fail(OIDN_ERROR_UNKNOWN, exception.what());
    }
  }
};

// Doesn't own the memory. Filters copy the pointer and not this object, so it may be released
// before they run, but the memory must stay.
struct OIDNBufferImpl {
  std::uint8_t* data = nullptr;
  std::size_t size = 0;
};

// Points to its device for errors and for waiting, so it has to be released before the device.
struct OIDNFilterImpl {
  OIDNDevice device = nullptr;
  oidn::HalfImage color;
  oidn::HalfImage output;
  bool is_hdr = false;
  bool is_committed = false;
};

namespace {

// Needs a width and height of at least 1, or the subtractions wrap around. A packed image of 4 by
// 2 pixels has strides of 6 and 24 bytes, so it ends at 24 + 18 + 6 = 48: a buffer of 48 bytes
// holds it at offset 0 but not at 2. The offset is compared first so that the size minus the
// offset can't wrap.
bool IsInside(const OIDNBufferImpl& buffer, const oidn::HalfImage& image, std::size_t offset) {
  constexpr std::size_t kPixelSize = 3 * sizeof(std::uint16_t);
  const std::size_t last_row = (static_cast<std::size_t>(image.height) - 1) * image.row_stride;
  const std::size_t last_pixel = (static_cast<std::size_t>(image.width) - 1) * image.pixel_stride;
  return offset <= buffer.size && last_row + last_pixel + kPixelSize <= buffer.size - offset;
}

}  // namespace

OIDNDevice oidnNewDevice(OIDNDeviceType type) {
  if (type != OIDN_DEVICE_TYPE_DEFAULT && type != OIDN_DEVICE_TYPE_CPU) return nullptr;
  return new OIDNDeviceImpl;
}

void oidnReleaseDevice(OIDNDevice device) {
  if (!device) return;
  // The run still uses the arena, which goes with the device.
  device->Wait();
  delete device;
}

void oidnSetDeviceInt(OIDNDevice device, const char* name, int value) {
  if (std::string_view(name) == "numThreads") {
    device->num_threads = value;
  } else {
    device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown device setting: " + std::string(name));
  }
}

void oidnSetDeviceBool(OIDNDevice device, const char* name, bool) {
  // Threads are never bound to cores, which is what a false "setAffinity" asks for; a true one is only a wish.
  if (std::string_view(name) != "setAffinity") {
    device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown device setting: " + std::string(name));
  }
}

int oidnGetDeviceInt(OIDNDevice device, const char* name) {
  const std::string_view wanted(name);
  if (wanted == "type") return OIDN_DEVICE_TYPE_CPU;
  if (wanted == "versionMajor") return kVersionMajor;
  if (wanted == "versionMinor") return kVersionMinor;
  if (wanted == "versionPatch") return kVersionPatch;
  // The number that was asked for, 0 if none was, and not the size of the arena.
  if (wanted == "numThreads") return device->num_threads;
  device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown device setting: " + std::string(name));
  return 0;
}

// With 8 threads available, a setting of 4 gives 4, one of 16 gives 8, and 0 or less gives all 8.
void oidnCommitDevice(OIDNDevice device) {
  const int available = tbb::info::default_concurrency();
  device->arena =
      std::make_unique<tbb::task_arena>(device->num_threads > 0 ? std::min(device->num_threads, available) : available);
}

OIDNError oidnGetDeviceError(OIDNDevice device, const char** message) {
  // Only the code is reset below, not the text, so the message stays readable after this call.
  // Without an error it is null.
  if (message) *message = device->error != OIDN_ERROR_NONE ? device->error_message.c_str() : nullptr;
  return std::exchange(device->error, OIDN_ERROR_NONE);
}

void oidnSyncDevice(OIDNDevice device) { device->Wait(); }

OIDNBuffer oidnNewSharedBuffer(OIDNDevice, void* data, std::size_t byte_size) {
  return new OIDNBufferImpl{static_cast<std::uint8_t*>(data), byte_size};
}

void* oidnGetBufferData(OIDNBuffer buffer) { return buffer->data; }

void oidnReleaseBuffer(OIDNBuffer buffer) { delete buffer; }

OIDNFilter oidnNewFilter(OIDNDevice device, const char* type) {
  if (std::string_view(type) != "RT") {
    device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown filter: " + std::string(type));
    return nullptr;
  }
  auto* filter = new OIDNFilterImpl;
  filter->device = device;
  return filter;
}

void oidnReleaseFilter(OIDNFilter filter) {
  if (!filter) return;
  // The run reads the images through a pointer to this filter.
  filter->device->Wait();
  delete filter;
}

void oidnSetFilterImage(OIDNFilter filter, const char* name, OIDNBuffer buffer, OIDNFormat format, std::size_t width,
                        std::size_t height, std::size_t byte_offset, std::size_t pixel_byte_stride,
                        std::size_t row_byte_stride) {
  constexpr std::size_t kPixelSize = 3 * sizeof(std::uint16_t), kLongestSide = 1 << 16;
  OIDNDevice device = filter->device;
  const std::string_view wanted(name);
  // Even a change that is refused calls for a new commit.
  filter->is_committed = false;
  if (wanted != "color" && wanted != "output") {
    return device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown filter image: " + std::string(name));
  }
  // An image that is refused must not leave the one before in place: its memory may be gone.
  oidn::HalfImage& target = wanted == "color" ? filter->color : filter->output;
  target = {};
  if (!buffer || format != OIDN_FORMAT_HALF3) {
    return device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Filter images must be buffers of three half floats a pixel");
  }
  // The upper bound keeps the casts to int exact, and the lower one is what IsInside relies on.
  if (width < 1 || height < 1 || width > kLongestSide || height > kLongestSide) {
    return device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "The size of a filter image is out of range");
  }

  // With both strides 0, a row of 100 pixels takes 600 bytes; with a pixel stride of 8 it takes
  // 800.
  const std::size_t pixel_stride = pixel_byte_stride > 0 ? pixel_byte_stride : kPixelSize;
  const oidn::HalfImage image{.data = buffer->data + byte_offset,
                              .width = static_cast<int>(width),
                              .height = static_cast<int>(height),
                              .pixel_stride = pixel_stride,
                              .row_stride = row_byte_stride > 0 ? row_byte_stride : width * pixel_stride};
  if (!IsInside(*buffer, image, byte_offset)) {
    return device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "A filter image reaches beyond its buffer");
  }
  target = image;
}

void oidnSetFilterBool(OIDNFilter filter, const char* name, bool value) {
  filter->is_committed = false;
  if (std::string_view(name) == "hdr") {
    filter->is_hdr = value;
  } else {
    filter->device->Fail(OIDN_ERROR_INVALID_ARGUMENT, "Unknown filter setting: " + std::string(name));
  }
}

void oidnCommitFilter(OIDNFilter filter) {
  const auto fail = [&](const char* message) { filter->device->Fail(OIDN_ERROR_INVALID_OPERATION, message); };
  // Null data means that the image was never set, or that the last attempt to set it was refused.
  if (!filter->color.data || !filter->output.data) return fail("The filter lacks its color or its output image");
  if (filter->color.width != filter->output.width || filter->color.height != filter->output.height) {
    return fail("The color and the output image differ in size");
  }
  // Off until oidnSetFilterBool sets "hdr", so each filter needs that call.
  if (!filter->is_hdr) return fail("Only images of high dynamic range can be filtered");
  filter->is_committed = true;
}

void oidnExecuteFilterAsync(OIDNFilter filter) {
  OIDNDevice device = filter->device;
  if (!device->arena || !filter->is_committed) {
    return device->Fail(OIDN_ERROR_INVALID_OPERATION, "Changes to the device or the filter are not committed");
  }
  // Assigning a new future would also wait for the old run, but would lose its error.
  device->Wait();
  // Entering the arena is what limits the threads that ForEachRow uses. Only pointers are
  // captured, so the arena, the filter and the memory of its images have to stay as they are until
  // the run is over.
  device->running = std::async(std::launch::async, [arena = device->arena.get(), filter] {
    arena->execute([&] { oidn::Denoise(filter->color, filter->output); });
  });
}
