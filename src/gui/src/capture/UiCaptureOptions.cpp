#include "gui/UiCaptureOptions.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "util/Text.h"

namespace gui {

std::string ToString(UiCaptureScenario scenario) {
  for (const auto& row : GetEnumNames(scenario)) {
    if (row.value == scenario) return std::string(row.name);
  }
  return "unknown";
}

std::optional<UiCaptureScenario> UiCaptureScenarioFromString(const std::string& text) {
  for (const auto& row : GetEnumNames(UiCaptureScenario{})) {
    if (row.name == util::ToLowerCase(text)) return row.value;
  }
  return std::nullopt;
}

std::vector<UiCaptureScenario> GetAllUiCaptureScenarios() {
  std::vector<UiCaptureScenario> scenarios;
  for (const auto& row : GetEnumNames(UiCaptureScenario{})) scenarios.push_back(row.value);
  return scenarios;
}

bool IsValidUiCaptureOpen(std::string_view text) {
  if (text.starts_with("texture:")) return text != "texture:";
  return text == "save" || text == "texture-mapping" || text == "advanced" || text == "normal-map";
}

std::vector<UiCaptureTarget> MakeUiCaptureTargets(const UiCaptureOptions& options) {
  std::vector<UiCaptureTarget> targets;
  for (const UiCaptureScenario scenario : options.scenarios) {
    for (const float scale : options.scales) targets.push_back({scenario, scale, options.window_size});
  }
  return targets;
}

std::string MakeUiCaptureFilename(const UiCaptureTarget& target) {
  return fmt::format("{}_{}x{}_{}.png", ToString(target.scenario), target.size.width, target.size.height,
                     std::lround(target.scale * 100));
}

std::optional<std::string> ValidateUiCaptureTargets(const UiCaptureOptions& options) {
  if (options.scenarios.empty()) return "UI capture requires at least one scenario";
  if (options.scales.empty()) return "UI capture requires at least one scale";
  if (options.window_size.width < 1 || options.window_size.height < 1) return "UI capture size must be positive";
  if (!std::ranges::all_of(options.scales, [](float scale) { return std::isfinite(scale) && scale > 0; })) {
    return "UI capture scales must be finite and positive";
  }

  std::set<std::string> names;
  for (const UiCaptureTarget& target : MakeUiCaptureTargets(options)) {
    const std::string name = MakeUiCaptureFilename(target);
    if (!names.insert(name).second) return fmt::format("UI capture targets produce duplicate filename '{}'", name);
  }
  return std::nullopt;
}

}  // namespace gui
