#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <type_traits>
#include <vector>

#include "entt/entity.hpp"

namespace entt {

template <typename Entity>
class basic_registry;
using registry = basic_registry<entity>;

// The listeners of one event of one component type, called in the order in which they were connected.
class signal {
 public:
  void publish(registry& owner, entity value) const {
    // By position: a listener may connect or disconnect others.
    for (std::size_t i = 0; i < listeners_.size(); ++i) {
      const listener called = listeners_[i];
      called.function(called.instance, owner, value);
    }
  }

 private:
  friend class sink;

  struct listener {
    void (*function)(const void* instance, registry&, entity);
    const void* instance;
    bool operator==(const listener&) const = default;
  };

  std::vector<listener> listeners_;
};

// Connects functions to a signal: free ones, free ones with a first argument of their own, and members of an instance,
// which must outlive the connection. Each takes (registry&, entity) or fewer of them.
class sink {
 public:
  explicit sink(signal& target) noexcept : signal_(&target) {}

  template <auto Candidate>
  void connect() {
    add({&call<Candidate>, nullptr});
  }
  template <auto Candidate, typename Instance>
  void connect(Instance& instance) {
    add({&call_on<Candidate, Instance>, &instance});
  }

  template <auto Candidate>
  void disconnect() {
    std::erase(signal_->listeners_, signal::listener{&call<Candidate>, nullptr});
  }
  template <auto Candidate, typename Instance>
  void disconnect(Instance& instance) {
    std::erase(signal_->listeners_, signal::listener{&call_on<Candidate, Instance>, &instance});
  }
  // Disconnects everything that was connected with this instance.
  template <typename Instance>
  void disconnect(Instance& instance) {
    std::erase_if(signal_->listeners_, [&](const signal::listener& l) { return l.instance == &instance; });
  }

  bool empty() const noexcept { return signal_->listeners_.empty(); }

 private:
  void add(signal::listener added) {
    std::erase(signal_->listeners_, added);
    signal_->listeners_.push_back(added);
  }

  template <auto Candidate>
  static void call(const void*, registry& owner, entity value) {
    if constexpr (std::is_invocable_v<decltype(Candidate), registry&, entity>) {
      std::invoke(Candidate, owner, value);
    } else if constexpr (std::is_invocable_v<decltype(Candidate), registry&>) {
      std::invoke(Candidate, owner);
    } else {
      std::invoke(Candidate);
    }
  }

  template <auto Candidate, typename Instance>
  static void call_on(const void* address, registry& owner, entity value) {
    auto& instance = *static_cast<Instance*>(const_cast<void*>(address));
    if constexpr (std::is_invocable_v<decltype(Candidate), Instance&, registry&, entity>) {
      std::invoke(Candidate, instance, owner, value);
    } else if constexpr (std::is_invocable_v<decltype(Candidate), Instance&, registry&>) {
      std::invoke(Candidate, instance, owner);
    } else {
      std::invoke(Candidate, instance);
    }
  }

  signal* signal_;
};

}  // namespace entt
