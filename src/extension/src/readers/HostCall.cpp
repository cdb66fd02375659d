/*
 * Holds the untemplated part of the host call helpers: naming results, ending the process on a
 * failure and reading text. Check joins the first two, and the text reader relies on it.
 */
#include "readers/HostCall.h"

#include <spdlog/spdlog.h>

#include <array>
#include <cstdlib>

#include "logging/Check.h"
#include "logging/Log.h"

namespace api {

const char* SUResultToString(SUResult result) {
  // The position is the result's numeric value, so the order must match the host's enum: 9 gives
  // SU_ERROR_NO_DATA.
  static constexpr std::array kNames = {
      "SU_ERROR_NONE",
      "SU_ERROR_NULL_POINTER_INPUT",
      "SU_ERROR_INVALID_INPUT",
      "SU_ERROR_NULL_POINTER_OUTPUT",
      "SU_ERROR_INVALID_OUTPUT",
      "SU_ERROR_OVERWRITE_VALID",
      "SU_ERROR_GENERIC",
      "SU_ERROR_SERIALIZATION",
      "SU_ERROR_OUT_OF_RANGE",
      "SU_ERROR_NO_DATA",
      "SU_ERROR_INSUFFICIENT_SIZE",
      "SU_ERROR_UNKNOWN_EXCEPTION",
      "SU_ERROR_MODEL_INVALID",
      "SU_ERROR_MODEL_VERSION",
      "SU_ERROR_LAYER_LOCKED",
      "SU_ERROR_DUPLICATE",
      "SU_ERROR_PARTIAL_SUCCESS",
      "SU_ERROR_UNSUPPORTED",
      "SU_ERROR_INVALID_ARGUMENT",
      "SU_ERROR_ENTITY_LOCKED",
      "SU_ERROR_INVALID_OPERATION",
  };
  const auto index = static_cast<std::size_t>(result);
  CHECK(index < kNames.size(), "SuResult {} is not implemented here.", static_cast<int>(result));
  return kNames[index];
}

void Abort(const std::string& message) {
  spdlog::critical("{}", message);
  // std::abort runs no destructors or exit handlers, so the log is drained first.
  Log::Drain();
  std::abort();
}

void Check(SUResult result) {
  if (result != SU_ERROR_NONE) Abort(fmt::format("SketchUp API failure: {}", SUResultToString(result)));
}

std::string GetStringFromSUApi(std::function<void(SUStringRef)>&& write) {
  Owned<SUStringRef, SUStringRelease, OnFailure::kFallBack> string;
  SUStringCreate(&string.ref);
  write(string.ref);

  // Measured only after `write` has run, in UTF-8 bytes rather than characters: "é" takes 2.
  std::string text(Get(SUStringGetUTF8Length, string.ref), '\0');
  std::size_t copied = 0;
  Check(SUStringGetUTF8(string.ref, text.size(), text.data(), &copied));
  return text;
}

}  // namespace api
