#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace sokol {

// Objects named by 32-bit ids. The low half is the slot plus one, the high half counts how often the slot was used, so
// that the id of a destroyed object does not name its successor.
template <class Object>
class Pool {
 public:
  void SetCapacity(int capacity) { capacity_ = static_cast<uint32_t>(capacity); }

  // Returns 0 when the pool is full.
  uint32_t Add(Object object) {
    if (free_.empty()) {
      if (slots_.size() >= capacity_) return 0;
      free_.push_back(static_cast<uint32_t>(slots_.size()));
      slots_.emplace_back();
    }
    const uint32_t index = free_.back();
    free_.pop_back();
    slots_[index].object = std::move(object);
    return slots_[index].generation << 16 | (index + 1);
  }

  Object* Find(uint32_t id) {
    const uint32_t index = (id & 0xffff) - 1;
    if (index >= slots_.size() || slots_[index].generation != id >> 16 || !slots_[index].object) return nullptr;
    return &*slots_[index].object;
  }

  void Remove(uint32_t id) {
    if (Find(id)) Free((id & 0xffff) - 1);
  }

  // Ids from before stay dead: their owners may outlive the device.
  void Clear() {
    for (uint32_t index = 0; index < slots_.size(); ++index) {
      if (slots_[index].object) Free(index);
    }
  }

 private:
  struct Slot {
    std::optional<Object> object;
    uint32_t generation = 0;
  };

  void Free(uint32_t index) {
    slots_[index].object.reset();
    slots_[index].generation = (slots_[index].generation + 1) & 0xffff;
    free_.push_back(index);
  }

  std::vector<Slot> slots_;
  std::vector<uint32_t> free_;
  uint32_t capacity_ = 0;
};

}  // namespace sokol
