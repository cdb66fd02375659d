/*
 * Changes the render method and its settings, and reports those that apply to the method.
 * SetRenderSettings edits a copy, refuses settings of another method and stores the copy only
 * after that check. GetRenderSettings filters its answer by the same table, kMethodSettings, so
 * the tool accepts and shows the same set for a method.
 */
#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/SceneJson.h"
#include "tools/ToolSet.h"
#include "world/rendering/RenderMethodFields.h"

namespace mcp {
namespace {

using world::RenderMethod;
using world::RenderMethodData;

// The settings that only one method has.
constexpr std::pair<std::string_view, RenderMethod> kMethodSettings[] = {
    {"max_diffuse_depth", RenderMethod::kGlobalIllumination},
    {"max_glossy_depth", RenderMethod::kGlobalIllumination},
    {"max_transmission_depth", RenderMethod::kGlobalIllumination},
    {"max_transparent_depth", RenderMethod::kGlobalIllumination},
    {"highlight_clamp", RenderMethod::kGlobalIllumination},
    {"ao_distance", RenderMethod::kAmbientOcclusion},
};

// The method is settled before the check, so a call may switch the method and set its own settings
// together: AmbientOcclusion with ao_distance passes, while ao_distance alone is refused when the
// method in force is GlobalIllumination.
ToolOutcome SetRenderSettings(world::World& world, const json& arguments) {
  auto settings = GetSettings<RenderMethodData>(world);
  ReadIfGiven(arguments, "method", settings.method);
  ReadFields(arguments, settings);
  // Only names given in the call are checked, and a setting missing from the table, such as the
  // samples per pixel, passes for each method. A refusal leaves the stored settings as they were,
  // since only the copy has changed so far.
  for (const auto& [name, method] : kMethodSettings) {
    if (arguments.contains(name) && method != settings.method) {
      Refuse("{} doesn't apply to {}, only to {}.", name, GetName(settings.method), GetName(method));
    }
  }

  // Read as late as this, yet still ahead of the store, which is what keeps it the state before
  // the call.
  const json previous = GetRenderSettings(world);
  StoreSettings(world, settings);
  return ToolResult::Json({{"render_settings", GetRenderSettings(world)}, {"previous", previous}});
}

}  // namespace

// Writes all fields first and then removes those of other methods. For GlobalIllumination only
// ao_distance goes, for Albedo all the entries of the table. The result can be passed back to the
// tool without being refused, which undoing a change depends on.
json GetRenderSettings(const world::World& world) {
  const auto settings = GetSettings<RenderMethodData>(world);
  json answer = {{"method", settings.method}};
  WriteFields(settings, answer);
  for (const auto& [name, method] : kMethodSettings) {
    // The names in the table must equal the keys that WriteFields produces: erasing a key that
    // isn't there does nothing, so a misspelled one would stay in the answer unnoticed.
    if (method != settings.method) answer.erase(name);
  }
  return answer;
}

Tool MakeSetRenderSettingsTool() {
  using enum RenderMethod;
  // A setting described here that belongs to a single method needs an entry in kMethodSettings as
  // well, or it would be accepted and shown for the others too.
  const json properties = {
      {"method",
       MakeEnumSchema({kGlobalIllumination, kAmbientOcclusion, kAlbedo, kGeometricNormals, kShadingNormals,
                       kTextureCoordinates, kWorldCoordinates},
                      "GlobalIllumination is the path tracer that renders the image, a low samples count gives a quick "
                      "preview. AmbientOcclusion is a clay-like render. Albedo shows the colors of the materials "
                      "without light, the normals and coordinates are info passes to check the model.")},
      DescribeField(
          &RenderMethodData::samples_per_pixel,
          "Samples per pixel the render stops at: around 64 for a quick check, 1024 or more for a final render."),
      DescribeField(&RenderMethodData::gi_max_diffuse_depth,
                    "Bounces of light off matte surfaces, more brightens interiors."),
      DescribeField(&RenderMethodData::gi_max_glossy_depth,
                    "Bounces of light in reflections, e.g. mirrors that face each other."),
      DescribeField(&RenderMethodData::gi_max_transmission_depth, "Bounces of light through glass and water."),
      DescribeField(&RenderMethodData::max_transparent_depth,
                    "Transparent layers a ray passes, e.g. leaves with cutout opacity."),
      DescribeField(&RenderMethodData::highlight_clamp,
                    "Caps very bright samples to remove fireflies, lower removes more but darkens."),
      DescribeField(&RenderMethodData::ao_distance, "How far in meters ambient occlusion looks for occluders."),
  };
  return {
      .name = "set_render_settings",
      .title = "Set Render Settings",
      .description =
          "Changes the render method and the samples per pixel the render stops at, and the settings of the method. "
          "Only the given settings change and they must belong to the method: get_scene shows them under "
          "render_settings. The render restarts. Returns the new and the previous settings: set the previous ones to "
          "undo a change, e.g. after a quick check at low samples.",
      .input_schema = MakeObjectSchema(properties, {{"minProperties", 1}}),
      .progress_label = "changing the render settings",
      .handler = SetRenderSettings,
  };
}

}  // namespace mcp
