#pragma once

#include <cstdint>
#include <string>

#include "util/Path.h"
#include "util/VersionNumber.h"

namespace config {

std::uint32_t GetLumentideMajorVersion();
std::uint32_t GetLumentideMinorVersion();
std::uint32_t GetLumentidePatchVersion();

// Date and time of the build, as in "Oct 10 2026 23:38:52".
std::string GetBuildTime();

// What the product is, what it runs on and where it keeps its files. No function creates a folder.
class AppGlobals {
 public:
  static const char* GetAppName();
  static util::VersionNumber GetVersionNumber();
  static std::string GetVersionString();
  static std::string GetAlphaOrBetaString();

  static bool IsDebugBuild();
  static bool IsReleaseWithDebugInfoBuild();
  static bool IsReleaseBuild();
  static bool IsASANBuild();
  static bool WithTracyProfiling();
  static bool IsCpuOnlyBuild();
  static bool IsInternalBuild();

  static std::string GetCpuModel();
  static int GetNumCpuCores();
  static std::string GetOsName();
  static std::uint32_t GetDeviceMemoryInGB();
  static std::string GetSystemInfo();
  static std::string GetOsInfo();

  // Root of all files of the user; the other folders and files lie below it.
  static util::Path GetAppDataFolder();
  static util::Path GetLogFilePath();
  static util::Path GetAppSettingsFilePath();
  // Settings of older versions, only read.
  static util::Path GetLegacyAppSettingsFilePath();
  static util::Path GetUserAssetDir();
  static util::Path GetAssetCacheDir();
  static util::Path GetSketchUpAssetDir();
  static util::Path GetShaderGraphDotFileDir();

  // What developers open with one click, from LUMENTIDE_SAMPLE_SCENE. Empty without it.
  static util::Path GetSampleScenePath();

  static std::string GetInstallationId();

  static const char* GetWebsiteUrl();
  static const char* GetDocumentationUrl();
  static const char* GetGettingHelpUrl();
};

}  // namespace config
