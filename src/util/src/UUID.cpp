/*
 * Draws random 64-bit ids and stores them in JSON as plain numbers.
 */
#include "util/UUID.h"

#include <mutex>
#include <nlohmann/json.hpp>
#include <random>

#include "util/JsonNumber.h"

namespace util {

namespace {

std::uint64_t DrawValue() {
  static std::mutex mutex;
  static std::mt19937_64 engine(std::random_device("/dev/urandom")());

  // All threads share one engine, whose state changes with each draw. Zero is drawn again, so no
  // new id has it.
  const std::lock_guard lock(mutex);
  std::uint64_t value = engine();
  while (value == 0) value = engine();
  return value;
}

}  // namespace

UUID::UUID() : value_(DrawValue()) {}

void to_json(nlohmann::json& json, UUID uuid) { json = uuid.Value(); }

void from_json(const nlohmann::json& json, UUID& uuid) { uuid = UUID(ReadJsonNumber<std::uint64_t>(json)); }

}  // namespace util
