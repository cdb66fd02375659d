#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <type_traits>
#include <utility>
#include <vector>

#include "entt/check.hpp"
#include "entt/entity.hpp"
#include "entt/make_value.hpp"
#include "entt/newest_first.hpp"
#include "entt/signal.hpp"

namespace entt {

// The entities that have a component, packed without gaps, and where each of them stands.
class sparse_set {
 public:
  using iterator = detail::newest_first<sparse_set>;

  sparse_set() = default;
  sparse_set(const sparse_set&) = delete;
  sparse_set& operator=(const sparse_set&) = delete;
  virtual ~sparse_set() = default;

  std::size_t size() const noexcept { return packed_.size(); }
  bool empty() const noexcept { return packed_.empty(); }
  entity operator[](std::size_t position) const noexcept { return packed_[position]; }

  static constexpr std::uint32_t absent = 0xFFFFFFFF;

  // Where an entity stands, counted from the oldest, or `absent`.
  std::uint32_t find(entity value) const noexcept {
    const std::uint32_t page = to_entity(value) / page_size;
    if (page >= positions_.size() || !positions_[page]) return absent;
    // An entry holds a position and a version: equal versions cancel out and leave the position.
    const std::uint32_t position = positions_[page][to_entity(value) % page_size] ^ (to_integral(value) & ~index_mask);
    return position < index_mask ? position : absent;
  }
  bool contains(entity value) const noexcept { return find(value) != absent; }

  // From the newest to the oldest.
  iterator begin() const noexcept { return {this, size()}; }
  iterator end() const noexcept { return {this, 0}; }

 protected:
  void append(entity value) {
    position_of(value) = static_cast<std::uint32_t>(packed_.size()) | (to_integral(value) & ~index_mask);
    packed_.push_back(value);
  }

  // Moves the newest element into the gap.
  void take_out(std::size_t position) noexcept {
    const entity removed = packed_[position];
    const entity newest = packed_.back();
    position_of(newest) = static_cast<std::uint32_t>(position) | (to_integral(newest) & ~index_mask);
    position_of(removed) = absent;
    packed_[position] = newest;
    packed_.pop_back();
  }

 private:
  friend class basic_registry<entity>;

  static constexpr std::uint32_t page_size = 4096;

  virtual void erase(entity value) = 0;

  std::uint32_t& position_of(entity value) {
    const std::uint32_t page = to_entity(value) / page_size;
    if (page >= positions_.size()) positions_.resize(page + 1);
    if (!positions_[page]) {
      positions_[page] = std::make_unique_for_overwrite<std::uint32_t[]>(page_size);
      std::fill_n(positions_[page].get(), page_size, absent);
    }
    return positions_[page][to_entity(value) % page_size];
  }

  std::vector<entity> packed_;
  std::vector<std::unique_ptr<std::uint32_t[]>> positions_;

  signal constructed_;
  signal updated_;
  signal destroyed_;
};

// All components of one type. They lie in pages, so that adding one moves none of the others.
template <typename Type>
class storage final : public sparse_set {
 public:
  using value_type = Type;

  storage() = default;
  ~storage() override {
    for (std::size_t i = 0; i < size(); ++i) std::destroy_at(&at(i));
    for (Type* page : pages_) std::allocator<Type>{}.deallocate(page, page_size);
  }

  Type& get(entity value) noexcept {
    const std::uint32_t position = find(value);
    detail::check<Type>(position != absent, "no such component on this entity");
    return at(position);
  }
  const Type& get(entity value) const noexcept { return const_cast<storage*>(this)->get(value); }

  // The component at a position that counts from the oldest.
  Type& at(std::size_t position) noexcept { return pages_[position / page_size][position % page_size]; }
  const Type& at(std::size_t position) const noexcept { return pages_[position / page_size][position % page_size]; }

 private:
  friend class basic_registry<entity>;

  // About 16 kB a page, and a power of two to find a component without a division.
  static constexpr std::size_t page_size = std::bit_floor(sizeof(Type) < 8192 ? 16384 / sizeof(Type) : 2);

  template <typename... Args>
  Type& emplace(entity value, Args&&... args) {
    detail::check<Type>(!contains(value), "the entity has this component already");
    if (size() == pages_.size() * page_size) pages_.push_back(std::allocator<Type>{}.allocate(page_size));
    Type* slot = &at(size());
    ::new (static_cast<void*>(slot)) Type(detail::make_value<Type>(std::forward<Args>(args)...));
    append(value);
    return *slot;
  }

  void erase(entity value) override {
    const std::size_t position = find(value);
    Type& gap = at(position);
    Type& newest = at(size() - 1);
    // Its destructor may use the registry, which must be in order by then.
    [[maybe_unused]] const Type removed = std::move(gap);
    std::destroy_at(&gap);
    if (&gap != &newest) {
      std::construct_at(&gap, std::move(newest));
      std::destroy_at(&newest);
    }
    take_out(position);
  }

  std::vector<Type*> pages_;
};

// Tags: which entities have one is all there is to know.
template <typename Type>
requires std::is_empty_v<Type>
class storage<Type> final : public sparse_set {
 public:
  using value_type = Type;

 private:
  friend class basic_registry<entity>;

  template <typename... Args>
  void emplace(entity value, Args&&...) {
    detail::check<Type>(!contains(value), "the entity has this component already");
    append(value);
  }
  void erase(entity value) override { take_out(find(value)); }
};

// The living entities, followed by the released names that wait to be given out again.
template <>
class storage<entity> {
 public:
  using iterator = detail::newest_first<storage<entity>>;

  storage() = default;
  storage(storage&& other) noexcept
      : packed_(std::exchange(other.packed_, {})),
        positions_(std::exchange(other.positions_, {})),
        living_(std::exchange(other.living_, 0)) {}
  storage& operator=(storage&& other) noexcept {
    packed_ = std::exchange(other.packed_, {});
    positions_ = std::exchange(other.positions_, {});
    living_ = std::exchange(other.living_, 0);
    return *this;
  }

  std::size_t size() const noexcept { return living_; }
  bool empty() const noexcept { return living_ == 0; }
  entity operator[](std::size_t position) const noexcept { return packed_[position]; }

  bool contains(entity value) const noexcept {
    const std::uint32_t index = to_entity(value);
    return index < positions_.size() && positions_[index] < living_ && packed_[positions_[index]] == value;
  }

  // From the newest to the oldest.
  iterator begin() const noexcept { return {this, size()}; }
  iterator end() const noexcept { return {this, 0}; }

 private:
  friend class basic_registry<entity>;

  entity create() {
    if (living_ == packed_.size()) {
      // No fault of the program: a file can hold any number of things.
      if (living_ == index_mask) throw std::length_error("There can't be more than 1,048,575 entities.");
      packed_.push_back(entity{static_cast<std::uint32_t>(living_)});
      positions_.push_back(static_cast<std::uint32_t>(living_));
    }
    return packed_[living_++];
  }

  void release(entity value) noexcept {
    const std::uint32_t gap = positions_[to_entity(value)];
    const entity newest = packed_[--living_];
    packed_[gap] = newest;
    positions_[to_entity(newest)] = gap;
    packed_[living_] = next_version(value);
    positions_[to_entity(value)] = static_cast<std::uint32_t>(living_);
  }

  std::vector<entity> packed_;
  std::vector<std::uint32_t> positions_;
  std::size_t living_ = 0;
};

}  // namespace entt
