#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <ranges>
#include <unordered_map>
#include <vector>

#include "util/UUID.h"

namespace world {

// Values by UUID, for snapshots of large scenes. Copies of a table share what they have in common: copying one,
// changing a few of a million values and finding out which ones these were cost next to nothing. Other threads may use
// the copies meanwhile.
template <class T>
class SharedTable {
 public:
  std::size_t GetSize() const { return size_; }

  // Null if there is none.
  const T* Find(util::UUID id) const {
    const Part& part = *parts_[GetIndex(id)];
    const auto found = part.find(id);
    return found == part.end() ? nullptr : &found->second;
  }

  // All pairs of an id and a value, in no particular order.
  auto GetEntries() const {
    return parts_ | std::views::transform([](const auto& part) -> const Part& { return *part; }) | std::views::join;
  }

  // Adds the value, or replaces the one that is there.
  void Set(util::UUID id, T value) {
    std::shared_ptr<Part>& part = parts_[GetIndex(id)];
    if (part.use_count() > 1) {
      part = std::make_shared<Part>(*part);
    } else {
      // Whoever shared it last, on another thread, is done with it.
      std::atomic_thread_fence(std::memory_order_acquire);
    }
    size_ += part->insert_or_assign(id, std::move(value)).second;
  }

  // Calls `visit(id, value)` for each value that `before` doesn't have, and with null for each one that only `before`
  // has.
  template <class Visitor>
  void VisitChanges(const SharedTable& before, Visitor visit) const {
    for (std::size_t i = 0; i < kPartCount; ++i) {
      if (parts_[i] == before.parts_[i]) continue;
      for (const auto& [id, value] : *parts_[i]) {
        const T* old_value = before.Find(id);
        if (!old_value || !(*old_value == value)) visit(id, &value);
      }
      for (const auto& [id, old_value] : *before.parts_[i]) {
        if (!Find(id)) visit(id, static_cast<const T*>(nullptr));
      }
    }
  }

 private:
  using Part = std::unordered_map<util::UUID, T>;

  static constexpr std::size_t kPartCount = 1024;
  static std::size_t GetIndex(util::UUID id) { return id.Value() % kPartCount; }

  std::vector<std::shared_ptr<Part>> parts_ = std::vector(kPartCount, std::make_shared<Part>());
  std::size_t size_ = 0;
};

}  // namespace world
