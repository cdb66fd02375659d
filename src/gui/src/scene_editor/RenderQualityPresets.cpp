/*
 * Maps between a named quality and the six settings it stands for. Both directions go through
 * With, which writes a preset into a copy: Apply stores that copy, and Resolve checks whether it
 * equals the original. Settings outside a preset, such as the method, thus don't affect the match.
 */
#include "scene_editor/RenderQualityPresets.h"

#include <algorithm>
#include <array>

namespace gui {
namespace {

using enum RenderQualityPresets::Type;

struct Preset {
  RenderQualityPresets::Type type;
  int samples;
  int diffuse_depth;
  int glossy_depth;
  int transmission_depth;
  float highlight_clamp;
  int transparent_depth;
};

// Values follow the member order of Preset: kDraft has 64 samples, depths of 2, 2 and 4, a
// highlight clamp of 5 and a transparent depth of 64.
constexpr auto kPresets = std::to_array<Preset>({
    {kDraft, 64, 2, 2, 4, 5, 64},
    {kPreview, 256, 4, 4, 6, 10, 64},
    {kFinal, 1024, 5, 5, 7, 10, 64},
    {kHigh, 4096, 8, 8, 12, 20, 128},
});

world::RenderMethodData With(world::RenderMethodData settings, const Preset& preset) {
  settings.samples_per_pixel = preset.samples;
  settings.gi_max_diffuse_depth = preset.diffuse_depth;
  settings.gi_max_glossy_depth = preset.glossy_depth;
  settings.gi_max_transmission_depth = preset.transmission_depth;
  settings.highlight_clamp = preset.highlight_clamp;
  settings.max_transparent_depth = preset.transparent_depth;
  return settings;
}

}  // namespace

RenderQualityPresets::Type RenderQualityPresets::Resolve(const world::RenderMethodData& settings) {
  for (const Preset& preset : kPresets) {
    // With 1000 samples instead of 1024, kFinal no longer matches and the result is kCustom.
    if (With(settings, preset) == settings) return preset.type;
  }
  return kCustom;
}

bool RenderQualityPresets::Apply(world::RenderMethodData& settings, Type type) {
  const auto preset = std::ranges::find(kPresets, type, &Preset::type);
  if (preset == kPresets.end()) return false;
  settings = With(settings, *preset);
  return true;
}

}  // namespace gui
