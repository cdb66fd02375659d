/*
 * Shows the scatter that is picked in the list and lets the user edit it. DrawScatterEditor takes
 * the entity from DrawScatterList, then draws the inputs, the distribution, the variation and
 * finally the result. The editing sections write straight into the Scatter component and report
 * changes, which end in one MarkDirty. The result section just reads ScatterInstances, which may
 * still stem from earlier settings while new instances are being made.
 */
#include <fmt/format.h>

#include <algorithm>

#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/scatter/ScatterInputs.h"
#include "scene_editor/scatter/ScatterList.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/scatter/ScatterFields.h"
#include "world/scatter/ScatterInstances.h"

// Most rows have ranges of their own: a slider over all that agents may set could hardly be aimed.
namespace gui {
namespace {

using world::Scatter;

constexpr EnumOption kModes[] = {{world::ScatterMode::kProjection, "Projection"}, {world::ScatterMode::kWrap, "Wrap"}};

// The slider works on int while the field is unsigned, so the count is edited in a copy. It is
// written back just after an edit: merely showing a value outside the row's range leaves it as it
// is.
bool AddCountRow(SceneEditorLayout& layout, const char* label, std::uint32_t& count, world::Range range,
                 const char* tooltip) {
  int edited = ToWholeNumber(count);
  if (!layout.AddIntSlider(Slider(label, edited, range, nullptr, tooltip))) return false;
  count = static_cast<std::uint32_t>(edited);
  return true;
}

bool DrawDistribution(SceneEditorLayout& layout, Scatter& scatter) {
  const SceneEditorLayout::Section section(layout, "Distribution");
  bool changed = layout.AddSegmentedControl(
      {"Mode", kModes, &scatter.mode,
       "Projection places the instances from above, like rain: only the parts of the surface you see from above get "
       "instances, on their upper side. Wrap covers every face of the surface, for shapes like a ball or a rock and "
       "for walls. The instances stand on the front of the faces, reverse a face in SketchUp to move them to its other "
       "side."});
  // Logarithmic because the range spans more than five powers of ten. On a linear slider the
  // densities up to 20 would share the first hundredth of the travel.
  changed |= layout.AddFloatSlider(Slider("Density per m²", scatter.density, {0.01, 2000}, nullptr,
                                          "Number of instances per square meter of surface.", kLogarithmic));
  changed |= AddCountRow(layout, "Seed", scatter.seed, {1, 1000},
                         "Every seed gives another random arrangement of the instances.");
  changed |= AddCountRow(layout, "Instance Limit", scatter.max_instances, {1000, 5'000'000},
                         "Upper limit for the number of instances. The density is lowered when the surface would get "
                         "more. Instances take memory, raise this with care.");
  return changed;
}

// Each pushes the other one along.
bool AddScaleRows(SceneEditorLayout& layout, Scatter& scatter) {
  // After an edit the smallest scale is not above the largest. With 1 and 1.5, dragging the
  // smallest to 2 lifts the largest to 2. Dragging the largest to 0.5 then pulls the smallest down
  // to 0.5. The first correction runs before the second slider is drawn, so that one shows the
  // corrected value.
  constexpr world::Range kRange{0.05, 5};
  constexpr const char* kTooltip = "Every instance gets a random size between the smallest and the largest scale.";
  const bool smallest = layout.AddFloatSlider(Slider("Smallest Scale", scatter.scale_min, kRange, "x", kTooltip));
  if (smallest) scatter.scale_max = std::max(scatter.scale_min, scatter.scale_max);
  const bool largest = layout.AddFloatSlider(Slider("Largest Scale", scatter.scale_max, kRange, "x", kTooltip));
  if (largest) scatter.scale_min = std::min(scatter.scale_min, scatter.scale_max);
  // Both sliders have been drawn by now, so || skips nothing here.
  return smallest || largest;
}

bool DrawVariation(SceneEditorLayout& layout, Scatter& scatter) {
  const SceneEditorLayout::Section section(layout, "Variation");
  bool changed = AddScaleRows(layout, scatter);
  changed |= layout.AddFloatSlider(Slider("Rotation", scatter, &Scatter::rotation_max_degrees,
                                          "Instances are turned around their up axis by a random angle up to this. 360 "
                                          "gives every direction, 0 keeps them all facing the same way."));
  changed |= layout.AddPercentageSlider({"Follow Surface", &scatter.align_to_normal,
                                         "At 0% the instances stand upright, like trees on a slope. At 100% they stand "
                                         "perpendicular to the surface, like grass."});
  changed |= layout.AddBool({"Swap Y and Z", &scatter.swap_y_and_z,
                             "The green axis of the objects follows the surface instead of their blue axis, and their "
                             "blue axis stays upright. With Follow Surface at 100% this puts upright plants flat "
                             "against a wall, for a green wall or ivy. Rotation then makes them lean left and right."});
  changed |= layout.AddFloatDrag(
      Drag("Height Offset", scatter.offset, {-10, 10}, "m",
           "Moves the instances up or down. Sink them a little to hide their base in uneven ground.", 0.01f));
  return changed;
}

// Takes a ConstEntity, as this section shows values and edits none.
void DrawResult(SceneEditorLayout& layout, world::ConstEntity entity) {
  const SceneEditorLayout::Section section(layout, "Result");
  const auto& scatter = entity.Get<Scatter>();
  const auto& result = entity.Get<world::ScatterInstances>();
  layout.AddImmutableText("Instances", FormatInstanceCount(entity));
  layout.AddImmutableText("Surface Area", fmt::format("{:.1f} m²", result.surface_area));

  // Against the density that the result was made for: while it is made anew, the limit is not what holds it back.
  const float wanted = result.settings ? result.settings->density : scatter.density;
  // Say a result was made for 50 per m² and reached it, and the user now asks for 100. Compared
  // with 100 this would blame the limit until the new result arrives; compared with the result's
  // own 50 it stays silent. An effective density of 0 gives no message either.
  if (scatter.enabled && result.effective_density > 0 && result.effective_density < wanted) {
    DrawWrappedText(
        fmt::format("\uE191 The instance limit lowers the density to {:.2f} per m².", result.effective_density),
        colors::kWarning);
  }
}

}  // namespace

// The list is drawn first, as it decides which entity the rest is about. The editor stays away
// when nothing is picked or when the sources or the instances are not attached yet, because the
// sections fetch both without a check.
void DrawScatterEditor(world::World& world) {
  const auto entity = DrawScatterList(world);
  if (!entity || !entity->Has<world::ScatterSources, world::ScatterInstances>()) return;
  const ScrollRegion page("ScatterEditor");
  if (!page) return;

  // Puts the scatter's UUID into the widget ids, so that ImGui doesn't carry the state of a
  // widget, such as a text being typed, over to another scatter.
  const ScopedId id(entity->Get<util::UUID>());
  SceneEditorLayout layout;
  bool changed = DrawScatterSurfaces(world, *entity, layout);
  changed |= DrawScatterObjects(world, *entity, layout);
  // The component is fetched again for each section instead of holding one reference across the
  // calls that add and remove inputs.
  changed |= DrawDistribution(layout, entity->Get<Scatter>());
  changed |= DrawVariation(layout, entity->Get<Scatter>());
  DrawResult(layout, *entity);
  // One mark for the whole frame. Changes to the inputs and to the settings are announced the same
  // way.
  if (changed) entity->MarkDirty();
}

}  // namespace gui
