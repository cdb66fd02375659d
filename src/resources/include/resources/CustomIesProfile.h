#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "world/scene/Light.h"

// Light profiles from the user's own photometric files (IES LM-63).
namespace resources {

enum class IesProfileError : std::int32_t {
  kNone = 0,
  kEmpty = 1,
  kTooLarge = 2,
  kReadFailed = 3,
  kExternalTilt = 4,
  kParseFailed = 5,
};

struct IesProfileStatus {
  IesProfileError code = IesProfileError::kNone;
  std::string message;  // a sentence for the user, empty on success
};

struct CustomIesProfile {
  std::optional<world::IesProfile> profile;
  IesProfileStatus status;
};

// Whether the text can light a scene.
IesProfileStatus ValidateIesProfileContent(std::string_view content);

// The profile holds the whole text, so that a scene doesn't depend on the file.
CustomIesProfile LoadCustomIesProfile(const std::filesystem::path& path);

// Makes the light shine through the file's profile; a file that can't be used leaves it unchanged.
IesProfileStatus TryApplyCustomIesProfile(world::SpotLight& light, const std::filesystem::path& path);

}  // namespace resources
