/*
 * Wraps Open Image Denoise: finds a CPU device, keeps it with a ray tracing filter, and runs
 * half-float RGBA images through them. InitializeOIDN tries device types until TryDevice accepts
 * one, and only then are device_ and filter_ set. DenoiseBuffer relies on that, taking a null
 * filter_ to mean that there is no denoiser. The library reports errors through the device instead
 * of return values, so ThrowOnError follows the steps that can fail and turns them into
 * exceptions.
 */
#include "Denoiser.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <exception>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace denoise {
namespace {

// Takes an int because oidnGetDeviceInt reports the actual type as one.
const char* NameOf(int device_type) {
  switch (device_type) {
    case OIDN_DEVICE_TYPE_DEFAULT:
      return "Default";
    case OIDN_DEVICE_TYPE_CPU:
      return "CPU";
    case OIDN_DEVICE_TYPE_SYCL:
      return "SYCL";
    case OIDN_DEVICE_TYPE_CUDA:
      return "CUDA";
    case OIDN_DEVICE_TYPE_HIP:
      return "HIP";
    case OIDN_DEVICE_TYPE_METAL:
      return "Metal";
  }
  return "Unknown";
}

// Asking for the error also clears it, so each check sees only what went wrong since the one
// before.
void ThrowOnError(OIDNDevice device, const char* what) {
  const char* message = nullptr;
  if (oidnGetDeviceError(device, &message) != OIDN_ERROR_NONE) {
    throw std::runtime_error(std::string(what) + (message ? message : ""));
  }
}

}  // namespace

void DenoiseSystem::Impl::InitializeOIDN() {
  // The default type comes second, as it may pick a GPU, which TryDevice turns down.
  for (const OIDNDeviceType type : {OIDN_DEVICE_TYPE_CPU, OIDN_DEVICE_TYPE_DEFAULT}) {
    try {
      if (TryDevice(type)) return;
    } catch (const std::exception& error) {
      spdlog::warn("OIDN initialization failed for device '{}': {}", NameOf(type), error.what());
    }
  }
  spdlog::error("Failed to initialize OIDN: no supported CPU backend found");
}

// Gives false for a device that is missing or of the wrong type and throws when the library
// reports an error. Until the end the handles are local, so a failed try releases them and leaves
// the members alone.
bool DenoiseSystem::Impl::TryDevice(OIDNDeviceType type) {
  Owned<OIDNDevice> device(oidnNewDevice(type));
  if (!device) {
    spdlog::warn("OIDN device '{}' is unavailable", NameOf(type));
    return false;
  }
  // Two hardware threads stay free, but at least one is used: 8 give 6, 2 give 1, and so does 0,
  // which stands for an unknown count.
  if (type == OIDN_DEVICE_TYPE_CPU) {
    // The interface and the path tracer's own threads go on meanwhile.
    const int num_threads = std::max(static_cast<int>(std::thread::hardware_concurrency()), 3) - 2;
    oidnSetDeviceInt(device.get(), "numThreads", num_threads);
    oidnSetDeviceBool(device.get(), "setAffinity", false);
  }
  // The settings above take effect only with the commit.
  oidnCommitDevice(device.get());
  ThrowOnError(device.get(), "OIDN device error: ");

  const int actual_type = oidnGetDeviceInt(device.get(), "type");
  // DenoiseBuffer shares ordinary heap memory with the device, which a CPU device can use
  // directly.
  if (actual_type != OIDN_DEVICE_TYPE_CPU) {
    spdlog::warn("OIDN backend '{}' is available, but Lumentide currently requires a CPU OIDN backend",
                 NameOf(actual_type));
    return false;
  }

  Owned<OIDNFilter> filter(oidnNewFilter(device.get(), "RT"));
  if (!filter) throw std::runtime_error("Failed to create OIDN filter");

  // The filter is replaced first, so that an earlier one is released before its device.
  filter_ = std::move(filter);
  device_ = std::move(device);
  spdlog::info("OIDN Device Information:");
  spdlog::info("  Requested Type: {}", NameOf(type));
  spdlog::info("  Actual Type: {} ({})", NameOf(actual_type), actual_type);
  spdlog::info("  Version: {}.{}.{}", oidnGetDeviceInt(device_.get(), "versionMajor"),
               oidnGetDeviceInt(device_.get(), "versionMinor"), oidnGetDeviceInt(device_.get(), "versionPatch"));
  spdlog::info("OIDN denoiser initialized successfully");
  return true;
}

DenoiseSystem::HalfImage DenoiseSystem::Impl::DenoiseBuffer(const HalfImage& image) {
  if (!filter_ || !image) return nullptr;

  // The filter writes colours only: alpha comes from the copy.
  const std::size_t size_in_bytes = image->GetStride() * image->GetSize().height;
  const auto* source = reinterpret_cast<const std::uint8_t*>(image->GetData());
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(source, source + size_in_bytes);

  // The cast is needed because the library takes a mutable pointer; this buffer is set only as the
  // filter's input.
  const Owned<OIDNBuffer> input(oidnNewSharedBuffer(device_.get(), const_cast<std::uint8_t*>(source), size_in_bytes));
  const Owned<OIDNBuffer> output(oidnNewSharedBuffer(device_.get(), pixels->data(), size_in_bytes));
  // HALF3 covers three of the four channels, and the pixel stride of 4 * 2 = 8 bytes steps over
  // alpha. The row stride is the image's own, so padded rows work too.
  const auto set_image = [&](const char* name, const Owned<OIDNBuffer>& buffer) {
    constexpr std::size_t kPixelStride = 4 * sizeof(std::uint16_t);
    oidnSetFilterImage(filter_.get(), name, buffer.get(), OIDN_FORMAT_HALF3, image->GetSize().width,
                       image->GetSize().height, 0, kPixelStride, image->GetStride());
  };
  set_image("color", input);
  set_image("output", output);
  // Colours may exceed 1.
  oidnSetFilterBool(filter_.get(), "hdr", true);
  oidnCommitFilter(filter_.get());
  oidnExecuteFilterAsync(filter_.get());
  ThrowOnError(device_.get(), "OIDN filter error: ");
  // The pixels are complete only after this wait; the check that follows finds errors from the
  // execution itself.
  oidnSyncDevice(device_.get());
  ThrowOnError(device_.get(), "OIDN filter error: ");

  return std::make_shared<const imaging::Image<unsigned short>>(std::move(pixels), image->GetSize(), image->GetStride(),
                                                                imaging::PixelFormat::Channels::kRGBA);
}

}  // namespace denoise
