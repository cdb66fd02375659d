/*
 * Draws the rows for the displayed light's type and records what the other selected lights are to
 * take over. DrawLightTypeSettings picks the DrawSettings overload by the type held in the light's
 * variant, and the rows write straight into that value. Area, directional and point lights record
 * a copy of the whole struct, spot lights one member per changed row. The record in page.edit has
 * no effect until the caller replays it after the rows.
 */
#include "scene_editor/lights/LightSettings.h"

#include <fmt/format.h>

#include "resources/IesProfileCatalog.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/lights/IesPanel.h"
#include "scene_editor/lights/IesProfiles.h"
#include "world/World.h"
#include "world/scene/LightFields.h"

namespace gui {
namespace {

using world::AreaLight;
using world::DirectionalLight;
using world::PointLight;
using world::SpotLight;
using world::SpotLightDistribution;

constexpr EnumOption kShapes[] = {{AreaLight::Shape::kRectangle, "Rectangle"}, {AreaLight::Shape::kEllipse, "Ellipse"}};
constexpr EnumOption kDistributions[] = {{SpotLightDistribution::kCone, "Cone"}, {SpotLightDistribution::kIES, "IES"}};

constexpr const char* kIntensityTooltip = "Controls the strength of this light";
constexpr const char* kRadiusTooltip =
    "The radius controls the softness of the shadows cast by the light. 0 means hard shadows, increasing the value "
    "softens the shadows";

// Area, directional and point lights share all their settings at once.
void DrawSettings(LightPage& page, AreaLight& area) {
  SceneEditorLayout& layout = page.layout;
  bool changed = layout.AddFloatDrag(Drag("Intensity", area, &AreaLight::intensity, kIntensityTooltip));
  // The results are joined with |= because || would skip drawing the remaining rows in the frame
  // in which an earlier one changed.
  changed |=
      layout.AddBool({"Normalize", &area.normalize,
                      "Divide intensity by area size (larger lights appear dimmer, maintaining power per unit area)"});
  changed |= layout.AddRadioGroup({"Shape", kShapes, &area.shape});
  layout.AddImmutableText("Size", fmt::format("{:.2f} x {:.2f} m", area.size.width, area.size.height));
  changed |= layout.AddFloatSlider(
      Slider("Spread", area, &AreaLight::spread_degrees, "Controls how the light spreads out from the area surface"));
  if (!changed) return;
  // Captures a copy, since the change runs later, on other lights. If a 2 x 1 m area gets
  // intensity 5, a selected one of 4 x 3 m takes the 5 along with normalize, shape and spread, but
  // stays 4 x 3 m.
  page.edit.Repeat<AreaLight>([area](AreaLight& other) {
    // Its size is that of its component in the model.
    const cgmath::Size<float> size = other.size;
    other = area;
    other.size = size;
  });
}

void DrawSettings(LightPage& page, DirectionalLight& sun) {
  bool changed = page.layout.AddFloatDrag(
      Drag("Intensity", sun, &DirectionalLight::intensity, "Controls the brightness of this directional light."));
  changed |= page.layout.AddFloatSlider(
      Slider("Angle", sun, &DirectionalLight::angle_degrees,
             "Controls the softness of the shadows. Sunlight has an angular diameter of 0.53."));
  // Moving the angle alone also gives the others this light's intensity.
  if (changed) page.edit.Repeat<DirectionalLight>([sun](DirectionalLight& other) { other = sun; });
}

void DrawSettings(LightPage& page, PointLight& point) {
  bool changed = page.layout.AddFloatDrag(Drag("Intensity", point, &PointLight::intensity, kIntensityTooltip));
  changed |= page.layout.AddFloatDrag(Drag("Radius", point, &PointLight::radius, kRadiusTooltip));
  if (changed) page.edit.Repeat<PointLight>([point](PointLight& other) { other = point; });
}

// A spot that turns to IES without a profile gets the default built-in one. A profile that is
// already there is kept, also while the light is a cone, so switching back brings it into use
// again.
void SetDistribution(SpotLight& spot, SpotLightDistribution distribution) {
  spot.distribution = distribution;
  if (distribution == SpotLightDistribution::kIES && !spot.ies_profile) {
    SelectIesProfile(spot, resources::GetDefaultBuiltinIesProfile().profile);
  }
}

// Spot lights share only the setting that changed.
void DrawSettings(LightPage& page, SpotLight& spot) {
  // One member pointer serves both the row and the record, so the value that is shared is the one
  // that was edited.
  const auto add_drag = [&](const char* label, float SpotLight::*member, const char* tooltip) {
    FloatDragParams row = Drag(label, spot, member, tooltip);
    if (member == &SpotLight::ies_strength) row.unit = "x";
    if (page.layout.AddFloatDrag(std::move(row))) page.edit.Share(spot, member);
  };
  const auto add_slider = [&](const char* label, float SpotLight::*member, const char* tooltip) {
    if (page.layout.AddFloatSlider(Slider(label, spot, member, tooltip))) page.edit.Share(spot, member);
  };

  // A copy for the radio group, so that the change goes through SetDistribution, which also
  // provides the profile.
  SpotLightDistribution distribution = spot.distribution;
  if (page.layout.AddRadioGroup({"Distribution", kDistributions, &distribution})) {
    SetDistribution(spot, distribution);
    // Each target runs the function itself instead of taking over the result: one that has its own
    // profile keeps it, and only one without gets the default.
    page.edit.Repeat<SpotLight>([distribution](SpotLight& other) { SetDistribution(other, distribution); });
  }

  if (distribution == SpotLightDistribution::kIES) {
    add_drag("Brightness", &SpotLight::ies_strength,
             "Scales the brightness stored in the IES profile. 1.00 uses the profile's original brightness.");
    add_drag("Radius", &SpotLight::radius, "Controls shadow softness. A larger light source creates softer shadows.");
    return DrawIesPanel(page, spot);
  }
  // Separate from ies_strength, so each distribution keeps its own brightness when the user
  // switches between them; the radius is common to both.
  add_drag("Intensity", &SpotLight::intensity, kIntensityTooltip);
  add_drag("Radius", &SpotLight::radius, kRadiusTooltip);
  add_slider("Cone Angle", &SpotLight::cone_angle_degrees,
             "Angle of the spot light cone. Within this cone, the spot light emits at full intensity.");
  add_slider("Falloff", &SpotLight::falloff,
             "How quickly the light fades at the edge of the cone. 0 = sharp edge, 1 = gradual fade to darkness.");
}

}  // namespace

void DrawLightTypeSettings(LightPage& page) {
  // The rows hold a reference into the variant, so they must not give the data another type while
  // they are drawn. A type added to the variant needs its own DrawSettings overload, or this does
  // not compile.
  std::visit([&](auto& kind) { DrawSettings(page, kind); }, page.displayed.Get<world::Light>().data);
}

}  // namespace gui
