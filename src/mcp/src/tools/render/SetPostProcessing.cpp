/*
 * Changes the tone mapping, bloom and glare, and auto exposure settings in one call and reports
 * them as one flat JSON object. SetPostProcessing works on copies: it starts from the stored
 * settings or the defaults, lays the given arguments over them and stores all three.
 * GetPostProcessing reads them back for the answer, once before the change and once after.
 * CollectNotes then explains given settings that won't show.
 */
#include <algorithm>

#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/SceneJson.h"
#include "tools/ToolSet.h"
#include "world/rendering/PostProcessingFields.h"
#include "world/rendering/RenderMethod.h"

namespace mcp {
namespace {

using world::AutoExposureData;
using world::BloomGlareData;
using world::ToneMappingData;

// Has to run after the settings are stored, since it judges the arguments by the settings now in
// force. Several notes can come from one call, and none of them stops the change.
std::vector<std::string> CollectNotes(const world::World& world, const json& arguments) {
  const world::RenderMethod method = GetSettings<world::RenderMethodData>(world).method;
  const bool auto_exposure = GetSettings<AutoExposureData>(world).enabled;
  // This is the stored power, so glare_angle alone gets no note when an earlier call has already
  // turned glare on.
  const bool has_glare = GetSettings<BloomGlareData>(world).glare_power > 0;

  std::vector<std::string> notes;
  if (world::IsInfoPass(method)) {
    notes.push_back(
        fmt::format("{} is an info pass, which is shown without tone mapping, so these settings show once the render "
                    "method is switched back to a lit one.",
                    GetName(method)));
  }
  // A reset turns auto exposure on, so reset_to_defaults with an exposure of 1 stores the 1 but
  // gets this note. Passing auto_exposure as false in the same call avoids it.
  if (arguments.contains("exposure") && auto_exposure) {
    notes.push_back("exposure has no effect while auto_exposure is on, use auto_exposure_compensation instead.");
  }
  if (arguments.contains("auto_exposure_compensation") && !auto_exposure) {
    notes.push_back("auto_exposure_compensation has no effect while auto_exposure is off, use exposure instead.");
  }
  // Looks at the argument and not at the stored setting, so the note comes only when the call
  // itself asks for auto exposure.
  if (arguments.value("auto_exposure", false)) {
    notes.push_back("Auto exposure adapts gradually, like a camera, so give it a moment before judging the render.");
  }
  if (FindGiven(arguments, {"glare_ray_count", "glare_angle", "glare_blur"}) && !has_glare) {
    notes.push_back("The glare rays only show with a glare_power above 0.");
  }
  return notes;
}

ToolOutcome SetPostProcessing(world::World& world, const json& arguments) {
  // Must be read before anything is stored, or the answer would give the new settings as the
  // previous ones and leave nothing to undo the change with.
  const json previous = GetPostProcessing(world);

  const bool reset = arguments.value("reset_to_defaults", false);
  // A reset only changes where the copies start. The arguments are read over them below, so a call
  // can reset and set a value in one go.
  auto tone_mapping = reset ? ToneMappingData{} : GetSettings<ToneMappingData>(world);
  auto bloom_glare = reset ? BloomGlareData{} : GetSettings<BloomGlareData>(world);
  // On a reset, auto exposure is switched on explicitly instead of being left to the default of
  // the type.
  auto auto_exposure = reset ? AutoExposureData{.enabled = true} : GetSettings<AutoExposureData>(world);

  // The operator is read by its own key, apart from the fields. The next three calls read from the
  // same flat arguments, so a field name has to be unique across the three types.
  ReadIfGiven(arguments, "tone_mapping", tone_mapping.tonemap_operator_type);
  ReadFields(arguments, tone_mapping);
  ReadFields(arguments, bloom_glare);
  ReadFields(arguments, auto_exposure);
  // There is no argument for this switch, it follows from the two powers: bloom 0 with glare 0.3
  // turns the effect on, both at 0 turn it off. It must come after the fields are read, to see the
  // new powers.
  bloom_glare.enable = std::max(bloom_glare.bloom_power, bloom_glare.glare_power) > 0;

  StoreSettings(world, tone_mapping);
  StoreSettings(world, bloom_glare);
  StoreSettings(world, auto_exposure);
  // The settings are read back from the world, so the answer shows what was stored and not just
  // what was asked for.
  return AnswerWithNotes({{"post_processing", GetPostProcessing(world)}, {"previous", previous}},
                         CollectNotes(world, arguments));
}

}  // namespace

// Writes the three types side by side into one object, with the same keys that the tool takes. Its
// output can thus be passed back as arguments, which is how a change is undone; for that the
// values are written with kExact.
json GetPostProcessing(const world::World& world) {
  const auto tone_mapping = GetSettings<ToneMappingData>(world);
  json answer = {{"tone_mapping", tone_mapping.tonemap_operator_type}};
  WriteFields(tone_mapping, answer, Precision::kExact);
  WriteFields(GetSettings<BloomGlareData>(world), answer, Precision::kExact);
  WriteFields(GetSettings<AutoExposureData>(world), answer, Precision::kExact);
  return answer;
}

Tool MakeSetPostProcessingTool() {
  using enum world::ToneMappingOperator;
  // The fields take their description from the member pointer, while reset_to_defaults and
  // tone_mapping are spelled out by hand. Those two names must match the keys that
  // SetPostProcessing reads, and tone_mapping also the one that GetPostProcessing writes.
  const json properties = {
      {"reset_to_defaults",
       MakeBooleanSchema("Resets all post processing settings to their defaults first, like the Reset to Defaults "
                         "button. The other settings of the call are applied after it.")},
      DescribeField(&ToneMappingData::denoise,
                    "AI denoising, which removes the noise of the render. Best after a few samples."),
      DescribeField(&ToneMappingData::exposure,
                    "Brightness in EV stops: +1 doubles it, -1 halves it. Used when auto_exposure is off."),
      DescribeField(&AutoExposureData::enabled, "Adjusts the exposure to the brightness of the render, like a camera."),
      DescribeField(&AutoExposureData::compensation,
                    "EV stops on top of the automatic exposure, used when auto_exposure is on."),
      {"tone_mapping",
       MakeEnumSchema(
           {kPbrNeutral, kACES, kFilmic},
           "How the light of the render becomes colors on screen. PbrNeutral keeps the colors of the materials, ACES "
           "gives more contrast and warm, film-like highlights, Filmic a soft, low-contrast look.")},
      DescribeField(&ToneMappingData::white_balance_temperature,
                    "White balance in Kelvin. 6500 is neutral daylight, lower values make the image warmer (orange), "
                    "higher values cooler (blue)."),
      DescribeField(&ToneMappingData::white_balance_tint, "Negative values shift toward green, positive to magenta."),
      DescribeField(&ToneMappingData::contrast, "Negative values flatten the image, positive values add contrast."),
      DescribeField(&ToneMappingData::vignette, "How much the corners of the image are darkened."),
      DescribeField(&BloomGlareData::bloom_power,
                    "The strength and size of the glow around the parts of the image that are brighter than white "
                    "after the exposure, like lamps and the sun. 0 turns it off."),
      DescribeField(&BloomGlareData::glare_power,
                    "The strength and length of star-shaped streaks on the brightest lights. 0 turns it off."),
      DescribeField(&BloomGlareData::glare_ray_count,
                    "The number of rays of a star: 4 makes a cross, 6 a hexagonal star."),
      DescribeField(&BloomGlareData::glare_angle, "The rotation of the stars in degrees."),
      DescribeField(&BloomGlareData::glare_blur, "0 makes crisp rays, 1 soft ones."),
  };
  return {
      .name = "set_post_processing",
      .title = "Set Post Processing",
      .description =
          "Changes the post processing of the render, the settings of the Post Processing panel: denoising, exposure, "
          "tone mapping, white balance, contrast, vignette, bloom and glare. Only the given settings change. Post "
          "processing doesn't restart the render, so get_render_image shows the result right away. Returns the new and "
          "the previous settings: the user can't undo a change, so set the previous settings to undo one.",
      .input_schema = MakeObjectSchema(properties, {{"minProperties", 1}}),
      .progress_label = "adjusting the post processing",
      .handler = SetPostProcessing,
  };
}

}  // namespace mcp
