/*
 * Starts Embree and turns its error callback, which any thread may trigger, into one stored reason
 * that is thrown later, when ThrowIfFailed is called.
 */
#include "kernel/geometry/embree_device.h"

#include <stdexcept>

namespace ccl {

EmbreeDevice::EmbreeDevice() : device_(rtcNewDevice(nullptr)) {
  if (!device_) throw std::runtime_error("Embree could not be started.");
  rtcSetDeviceErrorFunction(device_, OnError, this);
}

EmbreeDevice::~EmbreeDevice() { rtcReleaseDevice(device_); }

void EmbreeDevice::ThrowIfFailed() {
  // OnError raises the flag before it writes the reason, both under this lock, so the text is
  // complete once it is read here.
  const std::lock_guard lock(mutex_);
  if (has_failed_.exchange(false)) throw std::runtime_error(reason_);
}

void EmbreeDevice::OnError(void* self, RTCError error, const char* message) {
  if (error == RTC_ERROR_CANCELLED) return;
  auto& device = *static_cast<EmbreeDevice*>(self);
  const std::lock_guard lock(device.mutex_);
  if (device.has_failed_.exchange(true)) return;
  device.reason_ = error == RTC_ERROR_OUT_OF_MEMORY
                       ? "There is not enough memory for the geometry of this scene."
                       : std::string("Embree could not prepare the geometry: ") + (message ? message : "unknown error");
}

}  // namespace ccl
