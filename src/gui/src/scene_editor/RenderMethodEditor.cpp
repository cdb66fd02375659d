/*
 * Draws the page for the render settings. It edits the RenderMethodData of the newest entity that
 * has one in place, and marks that entity dirty only if a widget reported a change. DrawMethod
 * shows rows that depend on the chosen method. Its quality row stores no choice of its own:
 * RenderQualityPresets works out the preset from the settings each time. The reset button comes
 * after the rows and overwrites what they did in the same frame.
 */
#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/RenderQualityPresets.h"
#include "scene_editor/ScrollRegion.h"
#include "widgets/Buttons.h"
#include "world/Find.h"
#include "world/rendering/RenderMethodFields.h"

namespace gui {
namespace {

using world::RenderMethod;
using world::RenderMethodData;
using Quality = RenderQualityPresets::Type;

constexpr EnumOption kMethods[] = {{RenderMethod::kGlobalIllumination, "Global Illumination (GI)"},
                                   {RenderMethod::kAlbedo, "Albedo"},
                                   {RenderMethod::kAmbientOcclusion, "Ambient Occlusion (AO)"},
                                   {RenderMethod::kGeometricNormals, "Geometric Normals"},
                                   {RenderMethod::kShadingNormals, "Shading Normals"},
                                   {RenderMethod::kTextureCoordinates, "Texture Coordinates"},
                                   {RenderMethod::kWorldCoordinates, "World Coordinates"}};
// Holds each value of RenderQualityPresets::Type, with kCustom for settings that Resolve matches
// to no preset.
constexpr EnumOption kQualities[] = {{Quality::kCustom, "Custom"},
                                     {Quality::kDraft, "Draft"},
                                     {Quality::kPreview, "Preview"},
                                     {Quality::kFinal, "Final"},
                                     {Quality::kHigh, "High"}};

// Returns whether a row changed the settings. The |= doesn't short-circuit, so later rows are
// drawn even after an earlier one has reported a change; with || they would vanish for that frame.
bool DrawMethod(SceneEditorLayout& layout, RenderMethodData& render) {
  const SceneEditorLayout::Section section(layout);
  bool changed = layout.AddCombo({"Render Method", kMethods, &render.method});
  if (render.method == RenderMethod::kGlobalIllumination) {
    // Apply returns false for kCustom and leaves the settings alone. The sample counts in the
    // tooltip repeat those of kPresets and have to change with them.
    changed |= RenderQualityPresets::Apply(
        render, AddPresetRow(layout, "Quality", kQualities, RenderQualityPresets::Resolve(render),
                             "Sets the samples per pixel and how far light bounces at once. Draft (64 samples) is for "
                             "checking lighting and composition, Preview (256) for a closer look, Final (1024) for "
                             "most final renders and High (4096) for scenes that stay grainy or dark, or with black "
                             "glass, mirrors or foliage. Changing the samples per pixel changes the selection to "
                             "Custom."));
  }
  // Comes after the presets, so it already shows the new samples in the frame in which one is
  // applied.
  changed |= layout.AddIntSlider(Slider("Samples per Pixel", render, &RenderMethodData::samples_per_pixel,
                                        "Number of light rays calculated per pixel. More samples reduce noise but "
                                        "increase render time. The render stops when it reaches this number."));
  if (render.method == RenderMethod::kAmbientOcclusion) {
    changed |= layout.AddFloatSlider(Slider("AO Distance", render, &RenderMethodData::ao_distance,
                                            "How far to check for nearby surfaces. Larger values create broader, "
                                            "softer shadows in corners and creases. Smaller values only darken tight "
                                            "crevices.",
                                            kLogarithmic));
  }
  return changed;
}

}  // namespace

void DrawRenderMethodEditor(world::World& world) {
  const auto entity = world::FindNewestEntity<RenderMethodData>(world);
  const ScrollRegion page("RenderMethodEditor");
  if (!entity || !page) return;

  auto& render = entity->Get<RenderMethodData>();
  SceneEditorLayout layout;
  bool changed = DrawMethod(layout, render);
  if (DrawResetToDefaultsButton(
          "Resets the render method and quality to those of a new model: Global Illumination at Final quality.")) {
    // Takes the defaults from RenderMethodData itself. The tooltip states them in words, so new
    // defaults there need a new text here.
    render = {};
    changed = true;
  }
  if (changed) entity->MarkDirty();
}

}  // namespace gui
