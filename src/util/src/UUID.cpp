#include "util/UUID.h"

#include <algorithm>
#include <mutex>
#include <nlohmann/json.hpp>
#include <random>

namespace util {

namespace {

std::uint64_t DrawValue() {
  static std::mutex mutex;
  static std::mt19937_64 engine(std::random_device("/dev/urandom")());

  const std::lock_guard lock(mutex);
  std::uint64_t value = engine();
  while (value == 0) value = engine();
  return value;
}

}  // namespace

UUID::UUID() : value_(DrawValue()) {}

void to_json(nlohmann::json& json, UUID uuid) { json = uuid.Value(); }

void from_json(const nlohmann::json& json, UUID& uuid) {
  if (json.is_number_float()) {
    // Converting a float outside the range of the integer has no defined result.
    const double largest_below_2_64 = 0x1.fffffffffffffp63;
    uuid = UUID(static_cast<std::uint64_t>(std::clamp(json.get<double>(), 0.0, largest_below_2_64)));
  } else {
    uuid = UUID(json.get<std::uint64_t>());
  }
}

}  // namespace util
