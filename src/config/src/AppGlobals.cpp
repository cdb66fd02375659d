/*
 * Answers questions about the build, the machine and the user's files. Facts of the build are
 * fixed at compile time, partly through macros, and those of the machine come from SystemStats.
 * The paths of the user's files grow out of GetAppDataFolder, so a change there moves settings,
 * log, caches and installation id together.
 */
#include "config/AppGlobals.h"

#include <fmt/format.h>

#include <cstdlib>

#include "config/InstallationId.h"
#include "util/Directories.h"
#include "util/SystemStats.h"

namespace config {

using util::SystemStats;

std::uint32_t GetLumentideMajorVersion() { return VERSION_MAJOR; }
std::uint32_t GetLumentideMinorVersion() { return VERSION_MINOR; }
std::uint32_t GetLumentidePatchVersion() { return VERSION_PATCH; }

// The compiler fills these in when it compiles this source, so a build that doesn't recompile it
// keeps the older time.
std::string GetBuildTime() { return __DATE__ " " __TIME__; }

const char* AppGlobals::GetAppName() { return "Lumentide"; }

util::VersionNumber AppGlobals::GetVersionNumber() {
  return {GetLumentideMajorVersion(), GetLumentideMinorVersion(), GetLumentidePatchVersion()};
}

std::string AppGlobals::GetVersionString() { return GetVersionNumber().ToString(); }
std::string AppGlobals::GetAlphaOrBetaString() { return "BETA"; }

#ifdef NDEBUG
bool AppGlobals::IsDebugBuild() { return false; }
#else
bool AppGlobals::IsDebugBuild() { return true; }
#endif
bool AppGlobals::IsReleaseWithDebugInfoBuild() { return false; }
// Defined as the opposite of IsDebugBuild, so exactly one of the two is true.
bool AppGlobals::IsReleaseBuild() { return !IsDebugBuild(); }
#ifdef __SANITIZE_ADDRESS__
bool AppGlobals::IsASANBuild() { return true; }
#else
bool AppGlobals::IsASANBuild() { return false; }
#endif
bool AppGlobals::WithTracyProfiling() { return false; }
bool AppGlobals::IsCpuOnlyBuild() { return false; }
// The macro needs a value that converts to bool, such as 0 or 1; an empty one wouldn't compile.
bool AppGlobals::IsInternalBuild() { return INTERNAL_BUILD; }

std::string AppGlobals::GetCpuModel() { return SystemStats::GetCpuModel(); }
int AppGlobals::GetNumCpuCores() { return SystemStats::GetNumCpus(); }
std::string AppGlobals::GetOsName() { return SystemStats::GetOperatingSystemName(); }

std::uint32_t AppGlobals::GetDeviceMemoryInGB() {
  // Whole gigabytes, rounded down: 16000 MB gives 15. Worked out once per process, like the two
  // texts below.
  static const std::uint32_t gigabytes = SystemStats::GetMemorySizeInMegabytes() / 1024;
  return gigabytes;
}

std::string AppGlobals::GetSystemInfo() {
  // The cores named here are the physical ones, while GetNumCpuCores passes on GetNumCpus, so the
  // two numbers can differ.
  static const std::string info = fmt::format("{} ({} cores), {} GB ram", SystemStats::GetCpuModel(),
                                              SystemStats::GetNumPhysicalCpus(), GetDeviceMemoryInGB());
  return info;
}

std::string AppGlobals::GetOsInfo() {
  static const std::string info = fmt::format("{} ({})", SystemStats::GetOperatingSystemName(),
                                              SystemStats::IsOperatingSystem64Bit() ? "64-bit" : "32-bit");
  return info;
}

util::Path AppGlobals::GetAppDataFolder() {
  return util::GetSpecialDirectory(util::SpecialDirectoryType::kAppData) / GetAppName();
}
util::Path AppGlobals::GetLogFilePath() { return GetAppDataFolder() / "RAZE_Lumentide.log"; }
util::Path AppGlobals::GetAppSettingsFilePath() { return GetAppDataFolder() / "Lumentide_global_settings.json"; }
util::Path AppGlobals::GetLegacyAppSettingsFilePath() { return GetAppDataFolder() / "Lumentide.settings"; }
util::Path AppGlobals::GetUserAssetDir() { return GetAppDataFolder() / "UserAssets"; }
util::Path AppGlobals::GetAssetCacheDir() { return GetAppDataFolder() / "AssetCache"; }
// Lies inside the asset cache, so removing that folder removes these assets too.
util::Path AppGlobals::GetSketchUpAssetDir() { return GetAssetCacheDir() / "SketchUp"; }
util::Path AppGlobals::GetShaderGraphDotFileDir() { return GetAppDataFolder() / "shader_graphs"; }

util::Path AppGlobals::GetSampleScenePath() {
  const char* path = std::getenv("LUMENTIDE_SAMPLE_SCENE");
  // getenv gives null for an unset variable, and the empty text takes its place. The variable is
  // read again at each call.
  return path ? path : "";
}

std::string AppGlobals::GetInstallationId() {
  // One object serves the whole process, because its mutex and cached id only work when the
  // callers share them.
  static InstallationIdFile file(GetAppDataFolder() / "installation_id");
  return file.GetInstallationId();
}

const char* AppGlobals::GetWebsiteUrl() { return LUMENTIDE_WEBSITE_URL; }
// The two texts are joined at compile time, which requires the macro to be a string literal.
const char* AppGlobals::GetDocumentationUrl() { return LUMENTIDE_WEBSITE_URL "/manual/introduction"; }
const char* AppGlobals::GetGettingHelpUrl() { return LUMENTIDE_WEBSITE_URL "/manual/getting-help"; }

}  // namespace config
