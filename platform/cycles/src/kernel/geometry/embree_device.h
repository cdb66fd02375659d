#pragma once

#include <embree3/rtcore.h>

#include <atomic>
#include <mutex>
#include <string>

namespace ccl {

// Embree, and the first error that it reported on any thread. After an error every further call may fail too, slowly:
// whoever builds asks in between.
class EmbreeDevice {
 public:
  EmbreeDevice();
  ~EmbreeDevice();
  EmbreeDevice(const EmbreeDevice&) = delete;
  EmbreeDevice& operator=(const EmbreeDevice&) = delete;

  RTCDevice get() const { return device_; }

  bool HasFailed() const { return has_failed_; }
  // Throws a std::runtime_error with the reason, and forgets it: the next scene may ask for less.
  void ThrowIfFailed();

 private:
  static void OnError(void* self, RTCError error, const char* message);

  const RTCDevice device_;
  std::atomic<bool> has_failed_ = false;
  std::mutex mutex_;
  std::string reason_;
};

}  // namespace ccl
