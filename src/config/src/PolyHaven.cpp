/*
 * Converts the Poly Haven choices between enumerators and the short texts that stand for them.
 * Each enumeration has one table, which serves both directions: ToText uses the enumerator's value
 * as an index, and FromText turns the index of a matching text back into an enumerator. The public
 * functions only pair an enumeration with its table, so a new enumerator needs its text at the
 * same position.
 */
#include "config/PolyHaven.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

namespace config {

namespace {

// In the order of the enumerators.
constexpr const char* kHdriResolutions[] = {"1k", "2k", "4k", "8k", "16k"};
constexpr const char* kHdriFileTypes[] = {"exr", "hdr"};
constexpr const char* kTextureResolutions[] = {"1k", "2k", "4k", "8k"};
constexpr const char* kTextureFileTypes[] = {"exr", "jpg", "png"};

// A value past the end of the table gives an empty text. So does a negative one, because the cast
// to size_t makes it huge.
template <typename Enum, std::size_t N>
const char* ToText(const char* const (&texts)[N], Enum value) {
  const auto index = static_cast<std::size_t>(value);
  return index < N ? texts[index] : "";
}

// The search compares characters, not pointers, since one side is a std::string. The match is
// exact: in kHdriResolutions "4k" is found at 2 and gives the enumerator of value 2, while "4K"
// gives the fallback.
template <typename Enum, std::size_t N>
Enum FromText(const char* const (&texts)[N], const std::string& text, Enum fallback) {
  const auto found = std::ranges::find(texts, text);
  return found == std::end(texts) ? fallback : static_cast<Enum>(found - std::begin(texts));
}

}  // namespace

const char* PolyHavenHdriResolutionToString(PolyHavenHdriResolution value) { return ToText(kHdriResolutions, value); }
const char* PolyHavenHdriFileTypeToString(PolyHavenHdriFileType value) { return ToText(kHdriFileTypes, value); }
const char* PolyHavenTextureResolutionToString(PolyHavenTextureResolution value) {
  return ToText(kTextureResolutions, value);
}
const char* PolyHavenTextureFileTypeToString(PolyHavenTextureFileType value) {
  return ToText(kTextureFileTypes, value);
}

PolyHavenHdriResolution StringToPolyHavenHdriResolution(const std::string& text, PolyHavenHdriResolution fallback) {
  return FromText(kHdriResolutions, text, fallback);
}
PolyHavenHdriFileType StringToPolyHavenHdriFileType(const std::string& text, PolyHavenHdriFileType fallback) {
  return FromText(kHdriFileTypes, text, fallback);
}
PolyHavenTextureResolution StringToPolyHavenTextureResolution(const std::string& text,
                                                              PolyHavenTextureResolution fallback) {
  return FromText(kTextureResolutions, text, fallback);
}
PolyHavenTextureFileType StringToPolyHavenTextureFileType(const std::string& text, PolyHavenTextureFileType fallback) {
  return FromText(kTextureFileTypes, text, fallback);
}

}  // namespace config
