#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "SketchUpAPI/sketchup.h"

// The ways to call the host's C API. A call is checked unless its caller has something to fall back on: when a checked
// call fails, the model can't be trusted any more, and the process ends.
namespace api {

const char* SUResultToString(SUResult result);

// Ends the process after a critical line.
[[noreturn]] void Abort(const std::string& message);

void Check(SUResult result);

template <class Ref, class T>
T Get(SUResult (*getter)(Ref, T*), Ref owner) {
  T value{};
  Check(getter(owner, &value));
  return value;
}

// Nothing when the call fails or gives a null reference.
template <class Ref, class T>
std::optional<T> TryGet(SUResult (*getter)(Ref, T*), Ref owner) {
  T value{};
  if (getter(owner, &value) != SU_ERROR_NONE) return std::nullopt;
  if constexpr (requires { value.ptr; }) {
    if (!SUIsValid(value)) return std::nullopt;
  }
  return value;
}

// The text that `write` has the host put into a new string.
std::string GetStringFromSUApi(std::function<void(SUStringRef)>&& write);

template <class Ref>
std::string GetText(SUResult (*getter)(Ref, SUStringRef*), Ref owner) {
  return GetStringFromSUApi([&](SUStringRef text) { Check(getter(owner, &text)); });
}

template <class Ref>
std::string GetTextOrEmpty(SUResult (*getter)(Ref, SUStringRef*), Ref owner) {
  return GetStringFromSUApi([&](SUStringRef text) { getter(owner, &text); });
}

enum class OnFailure { kAbort, kFallBack };

// Up to `count` entries: as many as the host delivers.
template <class Ref, class Item>
std::vector<Item> Fetch(SUResult (*fetch)(Ref, std::size_t, Item*, std::size_t*), Ref owner, std::size_t count,
                        OnFailure on_failure = OnFailure::kAbort) {
  if (count == 0) return {};

  std::vector<Item> items(count);
  std::size_t delivered = 0;
  const SUResult result = fetch(owner, count, items.data(), &delivered);
  if (on_failure == OnFailure::kAbort) Check(result);
  items.resize(std::min(delivered, count));
  return items;
}

// The count is always checked.
template <class Ref, class Item>
std::vector<Item> GetList(SUResult (*count)(Ref, std::size_t*),
                          SUResult (*fetch)(Ref, std::size_t, Item*, std::size_t*), Ref owner,
                          OnFailure on_failure = OnFailure::kAbort) {
  return Fetch(fetch, owner, Get(count, owner), on_failure);
}

// An object that the caller of the C API has to release.
template <class Ref, SUResult (*kRelease)(Ref*), OnFailure kOnFailure = OnFailure::kAbort>
struct Owned {
  Owned() = default;
  Owned(const Owned&) = delete;
  Owned& operator=(const Owned&) = delete;
  ~Owned() {
    const SUResult result = kRelease(&ref);
    if (kOnFailure == OnFailure::kAbort) Check(result);
  }

  Ref ref{};
};

}  // namespace api
