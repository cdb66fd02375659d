#pragma once

#include <string>

// In which sizes and formats assets of Poly Haven are downloaded. The texts are those of its catalogue.
namespace config {

enum class PolyHavenHdriResolution { k1k, k2k, k4k, k8k, k16k };
enum class PolyHavenHdriFileType { kExr, kHdr };
enum class PolyHavenTextureResolution { k1k, k2k, k4k, k8k };
enum class PolyHavenTextureFileType { kExr, kJpg, kPng };

// Empty for a value outside the enumeration.
const char* PolyHavenHdriResolutionToString(PolyHavenHdriResolution value);
const char* PolyHavenHdriFileTypeToString(PolyHavenHdriFileType value);
const char* PolyHavenTextureResolutionToString(PolyHavenTextureResolution value);
const char* PolyHavenTextureFileTypeToString(PolyHavenTextureFileType value);

// The fallback for a text that names none.
PolyHavenHdriResolution StringToPolyHavenHdriResolution(const std::string& text, PolyHavenHdriResolution fallback);
PolyHavenHdriFileType StringToPolyHavenHdriFileType(const std::string& text, PolyHavenHdriFileType fallback);
PolyHavenTextureResolution StringToPolyHavenTextureResolution(const std::string& text,
                                                              PolyHavenTextureResolution fallback);
PolyHavenTextureFileType StringToPolyHavenTextureFileType(const std::string& text, PolyHavenTextureFileType fallback);

struct PolyHavenSettings {
  std::string hdri_resolution = "2k";
  std::string hdri_file_format = "exr";
  std::string texture_resolution = "1k";
  std::string texture_file_format = "png";

  bool operator==(const PolyHavenSettings&) const = default;
};

}  // namespace config
