#pragma once

#include <OpenImageDenoise/oidn.h>

#include <memory>

#include "denoise/DenoiseSystem.h"

namespace denoise {

// The denoising library with a device and a filter, used by one thread at a time.
class DenoiseSystem::Impl {
 public:
  // Tries the devices in turn. Without a usable one everything is logged and DenoiseBuffer gives nothing.
  void InitializeOIDN();

  // Null without an image or a device; throws when the filter fails.
  HalfImage DenoiseBuffer(const HalfImage& image);

 private:
  struct Release {
    void operator()(OIDNDevice device) const { oidnReleaseDevice(device); }
    void operator()(OIDNFilter filter) const { oidnReleaseFilter(filter); }
    void operator()(OIDNBuffer buffer) const { oidnReleaseBuffer(buffer); }
  };
  template <typename Handle>
  using Owned = std::unique_ptr<std::remove_pointer_t<Handle>, Release>;

  bool TryDevice(OIDNDeviceType type);

  // The filter goes before its device.
  Owned<OIDNDevice> device_;
  Owned<OIDNFilter> filter_;
};

}  // namespace denoise
