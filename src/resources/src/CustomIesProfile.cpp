/*
 * Reads a photometric file, checks its text and hands it to a spot light. Applying goes through
 * loading, and loading through validation, so a light only gets text that the parser accepted.
 * Failures travel back as a status with a sentence for the user.
 */
#include "resources/CustomIesProfile.h"

#include <fstream>
#include <system_error>
#include <utility>

#include "Utf8.h"
#include "util/Text.h"
#include "util/ies.h"

namespace resources {
namespace {

constexpr std::size_t kMaxSize = 10 * 1024 * 1024;

IesProfileStatus TooLarge() { return {IesProfileError::kTooLarge, "The IES file is larger than 10 MiB."}; }

// The first line that says how the lamp's tilt changes its light, without its keyword.
std::optional<std::string_view> FindTilt(std::string_view content) {
  constexpr std::string_view kKeyword = "TILT=";
  while (!content.empty()) {
    const std::size_t end = content.find('\n');
    const std::string_view line = util::Trim(content.substr(0, end));
    if (line.starts_with(kKeyword)) return util::Trim(line.substr(kKeyword.size()));
    // The last line may lack a newline. Then the whole rest goes, which ends the loop; npos + 1
    // would wrap to 0 and repeat the line forever.
    content.remove_prefix(end == content.npos ? content.size() : end + 1);
  }
  return std::nullopt;
}

}  // namespace

IesProfileStatus ValidateIesProfileContent(std::string_view content) {
  if (content.empty()) return {IesProfileError::kEmpty, "The IES file is empty."};
  if (content.size() > kMaxSize) return TooLarge();

  const std::optional<std::string_view> tilt = FindTilt(content);
  // Any other value names a separate file. A text without such a line is left to the parser to
  // judge.
  if (tilt && tilt != "NONE" && tilt != "INCLUDE") {
    return {IesProfileError::kExternalTilt, "External TILT files are not supported; use TILT=NONE or TILT=INCLUDE."};
  }
  if (!ccl::IESFile().load(std::string(content))) {
    return {IesProfileError::kParseFailed, "The IES photometric data could not be parsed."};
  }
  return {};
}

CustomIesProfile LoadCustomIesProfile(const std::filesystem::path& path) {
  const auto fail = [](IesProfileStatus status) { return CustomIesProfile{std::nullopt, std::move(status)}; };
  const auto read_failed = [&](const char* message) { return fail({IesProfileError::kReadFailed, message}); };

  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(path, error);
  if (error) return read_failed("The IES file could not be read.");
  // Checked before the text is allocated, so that a huge file costs no memory.
  if (size > kMaxSize) return fail(TooLarge());

  // Files of the system have no size, and some never end.
  if (size == 0) return fail(ValidateIesProfileContent({}));

  std::ifstream file(path, std::ios::binary);
  if (!file) return read_failed("The IES file could not be opened.");
  std::string content(size, '\0');
  // Fails when fewer bytes arrive than the size promised, for instance because the file has shrunk
  // since.
  if (!file.read(content.data(), static_cast<std::streamsize>(size))) {
    return read_failed("The IES file could not be read completely.");
  }

  // Scene documents are UTF-8, and older files name their maker in Latin-1.
  if (!IsUtf8(content)) content = Latin1ToUtf8(content);

  // Must follow the conversion: a Latin-1 character above 127 takes two bytes in UTF-8, so a text
  // just under the limit can now exceed it.
  if (IesProfileStatus status = ValidateIesProfileContent(content); status.code != IesProfileError::kNone) {
    return fail(std::move(status));
  }
  return {world::IesProfile{.display_name = path.filename().string(), .content = std::move(content)}, {}};
}

IesProfileStatus TryApplyCustomIesProfile(world::SpotLight& light, const std::filesystem::path& path) {
  CustomIesProfile loaded = LoadCustomIesProfile(path);
  if (loaded.profile) {
    light.ies_profile = std::move(loaded.profile);
    light.distribution = world::SpotLightDistribution::kIES;
  }
  // A member of a local isn't moved by a plain return, so the message would be copied.
  return std::move(loaded.status);
}

}  // namespace resources
