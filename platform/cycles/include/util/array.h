#pragma once

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

namespace ccl {

// Data that nobody changes any more. The same pointer means the same content.
template <class T>
using SharedArray = std::shared_ptr<const std::vector<T>>;

// A resizable array that lends its content out without a copy: writing to it while somebody still reads makes a new
// one. Meshes keep their triangles in these, so that a render goes on with the old ones while the scene is edited.
template <class T>
class array {
 public:
  array() = default;
  array(std::initializer_list<T> items) : items_(std::make_shared<std::vector<T>>(items)) {}
  // Leaves some room at the end: Embree looks 16 bytes beyond an element, and would make a copy of its own otherwise.
  explicit array(std::vector<T> items) {
    items.reserve(items.size() + 4);
    items_ = std::make_shared<std::vector<T>>(std::move(items));
  }
  explicit array(std::size_t size, T value = T()) : items_(std::make_shared<std::vector<T>>(size, value)) {}

  std::size_t size() const { return items_ ? items_->size() : 0; }
  bool empty() const { return size() == 0; }
  auto begin() const { return read().begin(); }
  auto end() const { return read().end(); }
  typename std::vector<T>::const_reference operator[](std::size_t index) const { return read()[index]; }

  std::vector<T>& write() {
    if (!items_) {
      items_ = std::make_shared<std::vector<T>>();
    } else if (items_.use_count() > 1) {
      items_ = std::make_shared<std::vector<T>>(*items_);
    } else {
      // Whoever read it last, on another thread, is done with it.
      std::atomic_thread_fence(std::memory_order_acquire);
    }
    return *items_;
  }
  void clear() { items_.reset(); }

  // Never null.
  SharedArray<T> share() const {
    if (items_) return items_;
    static const SharedArray<T> empty = std::make_shared<const std::vector<T>>();
    return empty;
  }

  friend bool operator==(const array& a, const array& b) { return a.items_ == b.items_ || a.read() == b.read(); }

 private:
  const std::vector<T>& read() const {
    static const std::vector<T> empty;
    return items_ ? *items_ : empty;
  }

  std::shared_ptr<std::vector<T>> items_;
};

}  // namespace ccl
