#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "assetlibrary/Asset.h"
#include "cgmath/Size.h"
#include "util/Path.h"
#include "world/EnumNames.h"

// A scripted run that takes pictures of the interface, for a manual or a check of a release.
namespace gui {

// A state that the interface is put into.
enum class UiCaptureScenario : std::uint32_t {
  kOverview,
  kMaterials,
  kAssets,
  kSettings,
  kLights,
  kEnvironment,
  kRender,
  kPostProcessing,
  kLightOverlays,
  kScatter,
  kAgent,
  kAgentConnect,
  kMissingFiles,
};

constexpr auto GetEnumNames(UiCaptureScenario) {
  using enum UiCaptureScenario;
  return std::to_array<world::EnumName<UiCaptureScenario>>({
      {kOverview, "overview"},
      {kMaterials, "materials"},
      {kAssets, "assets"},
      {kSettings, "settings"},
      {kLights, "lights"},
      {kEnvironment, "environment"},
      {kRender, "render"},
      {kPostProcessing, "post-processing"},
      {kLightOverlays, "light-overlays"},
      {kScatter, "scatter"},
      {kAgent, "agent"},
      {kAgentConnect, "agent-connect"},
      {kMissingFiles, "missing-files"},
  });
}

std::string ToString(UiCaptureScenario scenario);
// In upper or lower case.
std::optional<UiCaptureScenario> UiCaptureScenarioFromString(const std::string& text);
std::vector<UiCaptureScenario> GetAllUiCaptureScenarios();

struct UiCaptureOptions {
  util::Path output_folder;
  std::vector<UiCaptureScenario> scenarios = GetAllUiCaptureScenarios();
  std::vector<float> scales{1};
  cgmath::Size<int> window_size{1400, 800};  // pixels
  std::int64_t ready_timeout_seconds = 60;   // then a picture is taken anyway, as "partial"
  bool wait_for_render = true;
  std::optional<asslib::AssetType> asset_type;  // what the scenario "assets" prefers
  std::vector<std::string> open;                // editors that the scenario "materials" opens
};

// "save", "texture-mapping", "advanced", "normal-map", or "texture:" and the name of an input, such as "color".
bool IsValidUiCaptureOpen(std::string_view text);

// One picture.
struct UiCaptureTarget {
  UiCaptureScenario scenario = UiCaptureScenario::kOverview;
  float scale = 1;
  cgmath::Size<int> size;
};

// Each scenario at all its scales, then the next.
std::vector<UiCaptureTarget> MakeUiCaptureTargets(const UiCaptureOptions& options);
// As in "overview_1280x720_150.png".
std::string MakeUiCaptureFilename(const UiCaptureTarget& target);
// What is wrong with the options, if anything is.
std::optional<std::string> ValidateUiCaptureTargets(const UiCaptureOptions& options);

}  // namespace gui
