/*
 * Ties a device object to a C++ lifetime: it can be moved but not copied, and the destructor frees
 * what is still held. The aliases pair each kind of handle with its own destroy function.
 */
#pragma once

#include <utility>

#include "sokol_gfx.h"

namespace graphics::sokol {

// Owns one object of the GPU device.
template <class Handle, void (*Destroy)(Handle)>
class Scoped {
 public:
  Scoped() = default;
  explicit Scoped(Handle handle) : handle_(handle) {}
  Scoped(Scoped&& other) noexcept : handle_(std::exchange(other.handle_, {})) {}
  Scoped& operator=(Scoped&& other) noexcept {
    // The old object passes to `other` and lives until that is destroyed.
    std::swap(handle_, other.handle_);
    return *this;
  }
  // The device must still be running here, so owners have to go before sg_shutdown.
  ~Scoped() {
    if (IsValid()) Destroy(handle_);
  }

  bool IsValid() const { return handle_.id != SG_INVALID_ID; }
  Handle Get() const { return handle_; }

 private:
  Handle handle_;
};

using ScopedBuffer = Scoped<sg_buffer, sg_destroy_buffer>;
using ScopedSampler = Scoped<sg_sampler, sg_destroy_sampler>;
using ScopedShader = Scoped<sg_shader, sg_destroy_shader>;
using ScopedPipeline = Scoped<sg_pipeline, sg_destroy_pipeline>;
using ScopedView = Scoped<sg_view, sg_destroy_view>;

}  // namespace graphics::sokol
