#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "util/types.h"

namespace ccl {

// A mesh placed in the world. It fills one cache line.
struct alignas(64) InstanceData {
  static constexpr uint32_t kNoMesh = ~0u;  // places a light, or nothing any more

  Transform object_to_world;
  uint32_t mesh = kNoMesh;
  uint32_t visibility : 11 = 0x7ff;  // bit 0: seen by camera rays
  uint32_t shader : 21 = 0;          // for triangles without a shader or with the default one
  float2 uv_scale{1, 1};             // of those triangles

  friend bool operator==(const InstanceData&, const InstanceData&) = default;
};
static_assert(sizeof(InstanceData) == 64);

// The instances of a scene, in pages that a copy shares with its original until it changes them: among millions, a
// snapshot costs only what an edit touched.
class InstanceTable {
 public:
  size_t size() const { return size_; }
  const InstanceData& operator[](size_t index) const { return (*pages_[index / kPageSize])[index % kPageSize]; }

  // Those that are added must be set.
  void Resize(size_t size) {
    size_ = size;
    pages_.resize((size + kPageSize - 1) / kPageSize, std::make_shared<Page>());
  }

  void Set(size_t index, const InstanceData& instance) {
    std::shared_ptr<Page>& page = pages_[index / kPageSize];
    if (page.use_count() > 1) page = std::make_shared<Page>(*page);
    (*page)[index % kPageSize] = instance;
  }

  // Whether one is an unchanged copy of the other.
  friend bool operator==(const InstanceTable&, const InstanceTable&) = default;

 private:
  static constexpr size_t kPageSize = 1024;
  using Page = std::array<InstanceData, kPageSize>;

  size_t size_ = 0;
  std::vector<std::shared_ptr<Page>> pages_;
};

}  // namespace ccl
