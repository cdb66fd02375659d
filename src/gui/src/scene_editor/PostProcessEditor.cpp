/*
 * Draws the post-processing page over three components, which may sit on different entities: tone
 * mapping, bloom with glare, and auto exposure. DrawPostProcessEditor finds the newest of each and
 * hands references to the section functions, which edit in place and return whether the user
 * changed something. These answers are joined into one flag that doesn't say which component was
 * touched, so a change marks all three entities dirty.
 */
#include <algorithm>

#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "widgets/Buttons.h"
#include "world/Find.h"
#include "world/rendering/PostProcessingFields.h"

namespace gui {
namespace {

using world::AutoExposureData;
using world::BloomGlareData;
using world::ToneMappingData;
using world::ToneMappingOperator;

// The value of each option is the ray count itself, which the radio group writes straight to
// glare_ray_count.
constexpr EnumOption kGlareRays[] = {{4, "4"}, {6, "6"}, {8, "8"}};
constexpr EnumOption kOperators[] = {{ToneMappingOperator::kPbrNeutral, "PBR Neutral"},
                                     {ToneMappingOperator::kACES, "ACES Filmic"},
                                     {ToneMappingOperator::kFilmic, "Filmic"}};

bool DrawDenoise(SceneEditorLayout& layout, ToneMappingData& tone) {
  const SceneEditorLayout::Section section(layout, "AI Denoise");
  return layout.AddBool({"Enable", &tone.denoise,
                         "Enable AI-powered denoising to reduce noise in the rendered image. Works best after several "
                         "samples have been calculated."});
}

bool DrawBloomAndGlare(SceneEditorLayout& layout, BloomGlareData& glow) {
  const SceneEditorLayout::Section section(layout, "Bloom & Glare");
  bool changed = layout.AddPercentageSlider({"Bloom", &glow.bloom_power,
                                             "A soft glow around the brightest parts of the image, like lamps, the sun "
                                             "and its reflections. 0 turns it off."});
  changed |= layout.AddPercentageSlider(
      {"Glare", &glow.glare_power,
       "Star-shaped streaks on the brightest lights, like a camera lens makes. 0 turns it off."});
  // Tests the value that the slider above may just have changed, so the ray row comes and goes in
  // the same frame. The count is kept while the row is hidden.
  if (glow.glare_power > 0) {
    changed |= layout.AddRadioGroup({"Glare Rays", kGlareRays, &glow.glare_ray_count,
                                     "The number of rays of the glare star: 4 gives a cross, 6 and 8 a star."});
  }
  // The effect has no switch of its own on the page: it is on as soon as one of the powers is
  // above 0. Bloom 0 with glare 0.2 gives true, both at 0 give false. As this runs after an edit
  // only, showing the page leaves a stored flag alone.
  if (changed) glow.enable = std::max(glow.bloom_power, glow.glare_power) > 0;
  return changed;
}

bool DrawExposure(SceneEditorLayout& layout, ToneMappingData& tone, AutoExposureData& metering) {
  const SceneEditorLayout::Section section(layout, "Exposure");
  bool changed = layout.AddBool({"Auto Exposure", &metering.enabled,
                                 "Automatically adjust exposure based on scene brightness. When enabled, the camera "
                                 "adapts to lighting conditions like a real camera."});
  // One of two rows is shown, and they edit different components: compensation belongs to the
  // metering, exposure to the tone mapping. Toggling auto exposure therefore loses neither value.
  if (metering.enabled) {
    changed |= layout.AddFloatSlider(Slider(
        "Compensation", metering, &AutoExposureData::compensation,
        "Offset applied on top of the automatic exposure. Use to make the auto-exposed image brighter or darker."));
  } else {
    changed |= layout.AddFloatSlider(
        Slider("Exposure", tone, &ToneMappingData::exposure,
               "Adjusts overall image brightness in EV stops. Increase to brighten, decrease to darken."));
  }
  return changed;
}

bool DrawToneMapping(SceneEditorLayout& layout, ToneMappingData& tone) {
  const SceneEditorLayout::Section section(layout, "Tone Mapping");
  return layout.AddCombo({"Operator", kOperators, &tone.tonemap_operator_type,
                          "How the light of the render becomes the colors of the image. PBR Neutral keeps colors as "
                          "the materials define them, ACES Filmic gives more contrast and warm, film-like highlights, "
                          "Filmic a soft, low-contrast look."});
}

bool DrawColor(SceneEditorLayout& layout, ToneMappingData& tone) {
  const SceneEditorLayout::Section section(layout, "Color");
  // The float is edited through a whole number and written back only when the slider moves, so a
  // stored 6500.4 isn't rounded just by being shown.
  int kelvin = ToWholeNumber(tone.white_balance_temperature);
  // Passes the range by hand because the slider is bound to the local integer, while the limits
  // still come from the field table of the member.
  bool changed = layout.AddIntSlider(
      Slider("Temperature", kelvin, world::GetField(&ToneMappingData::white_balance_temperature).range, "K",
             "Adjusts white balance color temperature in Kelvin. Lower values (2000K) produce a warm orange tone, "
             "higher values (12000K) produce a cool blue tone. 6500K is neutral daylight."));
  if (changed) tone.white_balance_temperature = static_cast<float>(kelvin);
  changed |= layout.AddFloatSlider(
      Slider("Tint", tone, &ToneMappingData::white_balance_tint,
             "Adjusts white balance tint. Negative values shift toward green, positive values shift toward magenta."));
  changed |= layout.AddFloatSlider(Slider("Contrast", tone, &ToneMappingData::contrast,
                                          "Adjusts image contrast. Negative values flatten the image, positive values "
                                          "increase the difference between darks and lights."));
  return changed;
}

bool DrawLensEffects(SceneEditorLayout& layout, ToneMappingData& tone) {
  const SceneEditorLayout::Section section(layout, "Lens Effects");
  return layout.AddPercentageSlider({"Vignette", &tone.vignette,
                                     "Darkens the corners of the image. Higher values create a stronger vignette "
                                     "effect, drawing focus to the center."});
}

}  // namespace

void DrawPostProcessEditor(world::World& world) {
  const auto tone_entity = world::FindNewestEntity<ToneMappingData>(world);
  const auto glow_entity = world::FindNewestEntity<BloomGlareData>(world);
  const auto metering_entity = world::FindNewestEntity<AutoExposureData>(world);
  const ScrollRegion page("PostProcessEditor");
  // All three components are required, even for a section that uses just one, since the reset and
  // the marking below touch each of them.
  if (!tone_entity || !glow_entity || !metering_entity || !page) return;

  auto& tone = tone_entity->Get<ToneMappingData>();
  auto& glow = glow_entity->Get<BloomGlareData>();
  auto& metering = metering_entity->Get<AutoExposureData>();
  SceneEditorLayout layout;
  bool changed = DrawDenoise(layout, tone);
  changed |= DrawBloomAndGlare(layout, glow);
  // The mere presence of this context value hides the four sections. Denoise is stored in
  // ToneMappingData too, but is drawn above and so stays available.
  if (!world.ctx().contains<world::DisableToneMapping>()) {
    changed |= DrawExposure(layout, tone, metering);
    changed |= DrawToneMapping(layout, tone);
    changed |= DrawColor(layout, tone);
    changed |= DrawLensEffects(layout, tone);
  }
  if (DrawResetToDefaultsButton("Resets all post-processing settings to those of a new model.")) {
    // Assigns through the references, so the entities and their components stay and only the
    // values go back to their defaults. This includes values whose sections are hidden at the
    // moment.
    tone = {};
    glow = {};
    // Names enabled explicitly, so auto exposure is on after a reset whatever the default of the
    // member is; the other members take their defaults.
    metering = {.enabled = true};
    // Without this, a reset in a frame with no other edit would return below and leave the
    // entities unmarked.
    changed = true;
  }
  if (!changed) return;
  for (const world::Entity entity : {*tone_entity, *glow_entity, *metering_entity}) entity.MarkDirty();
}

}  // namespace gui
