/*
 * Drives the lights section of the scene editor through simulated clicks, keys and typed values,
 * and checks the light components that result. The tests add light entities, select them, and
 * compare component fields with expected values after each input. The selection lives in the
 * world's context as SelectedLights, while the inherited edited names the entity whose change is
 * being checked. When several lights are selected, the first one is displayed and the tests look
 * at another, to see that the change reached it too.
 */
#include <fstream>

#include "EditorTest.h"
#include "TemporaryFolder.h"
#include "nfd_control.h"
#include "resources/IesProfileCatalog.h"
#include "world/scene/IesLightPreview.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpLights.h"

namespace {

using namespace world;
using testing::ElementsAre;

class LightsPage : public EditorTest {
 protected:
  // std::get throws if the light holds another alternative, so Kind has to match the data that the
  // light was added with.
  template <class Kind>
  static Kind& GetKind(Entity light) {
    return std::get<Kind>(light.Get<Light>().data);
  }

  // The first one is displayed.
  void Select(const std::vector<Entity>& lights) {
    Open(Section::kLights);
    auto& selection = world.ctx().get<SelectedLights>();
    // The nested assignment also points edited at the displayed light. The ids start out empty and
    // are filled below in the given order. The list must not be empty, since front() would then be
    // undefined.
    selection = {{}, GetId(edited = lights.front())};
    for (const Entity light : lights) selection.ids.push_back(GetId(light));
  }

  std::vector<std::string> GetSelectedNames() {
    std::vector<std::string> names;
    for (const util::UUID id : world.ctx().get<SelectedLights>().ids) {
      names.push_back(world.GetByUUID(id)->Get<EntityName>().name);
    }
    return names;
  }

  static Control Under(const char* label) { return Control(label).Below(); }
};

TEST_F(LightsPage, EditsEachTypeOfLight) {
  Select({AddLight("Panel", LightType::kArea, AreaLight())});
  const auto& light = edited.Get<Light>();
  // 12000 ends up as 10000, the upper limit of the slider. The index tells the row from the mode
  // button with the same label.
  ExpectSlider({"Temperature", 1}, "12000", light.temperature, 10000);
  ExpectClick("Color", light.mode, LightMode::kColor);
  // The field takes sRGB bytes while the light stores linear values: 51 / 255 = 0.2, and ((0.2 +
  // 0.055) / 1.055)^2.4 = 0.0331.
  ExpectField(Control("Color", 1).Below(), "51", light.color.r, 0.0331f);
  const auto& area = GetKind<AreaLight>(edited);
  ExpectField(Under("Intensity"), "20", area.intensity, 20);
  ExpectClick("Normalize", area.normalize, false);
  ExpectClick("Ellipse", area.shape, AreaLight::Shape::kEllipse);
  ExpectSlider("Spread", "90", area.spread_degrees, 90);
  // Switching the light off takes the type's own rows away, so this step has to come after the
  // other edits.
  ExpectClick("On", light.enabled, false);
  EXPECT_FALSE(user.Sees("Intensity"));

  Select({AddLight("Sun", LightType::kDirectional, DirectionalLight())});
  ExpectField(Under("Intensity"), "21", GetKind<DirectionalLight>(edited).intensity, 21);
  ExpectSlider("Angle", "5", GetKind<DirectionalLight>(edited).angle_degrees, 5);

  Select({AddLight("Bulb", LightType::kPoint, PointLight())});
  ExpectField(Under("Intensity"), "22", GetKind<PointLight>(edited).intensity, 22);
  // 99 is held to the upper limit of 10.
  ExpectField(Under("Radius"), "99", GetKind<PointLight>(edited).radius, 10);

  Select({AddLight("Torch", LightType::kSpot, SpotLight())});
  const auto& spot = GetKind<SpotLight>(edited);
  ExpectField(Under("Intensity"), "23", spot.intensity, 23);
  ExpectField(Under("Radius"), "1", spot.radius, 1);
  ExpectSlider("Cone Angle", "45", spot.cone_angle_degrees, 45);
  ExpectSlider("Falloff", "0.9", spot.falloff, 0.9f);
  // Turning the profile on starts with the built-in default instead of an empty one, and also
  // leaves a request for a preview on the light.
  ExpectClick("IES", spot.ies_profile, resources::GetDefaultBuiltinIesProfile().profile);
  EXPECT_TRUE(edited.Has<IesLightPreviewRequest>());
  ExpectField(Under("Brightness"), "2", spot.ies_strength, 2);
  ExpectField(Under("Radius"), "3", spot.radius, 3);

  world.ctx().emplace<gui::ShowEntityDebugInfo>();
  // The matrix inputs run along a row, so the fourth one is the x of the translation.
  ExpectField(Under("Light to World Transform").Next(3), "7", edited.Get<LightToWorld>().transform.t.x, 7);
}

TEST_F(LightsPage, SelectsRowsAsListsDo) {
  // ImGui hides what follows ## in a label and a format function would consume %s, so that name is
  // only seen whole if it is drawn as plain text. The two lights named c share an instance id,
  // which folds them into the single row "c (2x)".
  for (const char* name : {"b", "Z ##1 %s", "a", "c", "c"}) {
    const Entity light = AddLight(name, LightType::kPoint, PointLight());
    if (name[0] == 'c') light.Emplace<SketchUpPersistentInstanceId>(7);
  }
  Open(Section::kLights);
  EXPECT_TRUE(user.Sees("Name Z ##1 %s")) << "the first row is shown without being selected";

  user.Click("c (2x)");
  EXPECT_THAT(GetSelectedNames(), ElementsAre("c", "c"));
  EXPECT_TRUE(user.Sees("Editing 2 lights"));
  // Shift extends from the row clicked before, c, up to a. The row above a stays out, and the
  // folded row still counts as two lights.
  user.Click("a", "Shift");
  EXPECT_THAT(GetSelectedNames(), ElementsAre("a", "b", "c", "c"));
  // Ctrl takes a single row out of the selection, and the display has to move on to a light that
  // is still selected.
  user.Click("a", "Ctrl");
  EXPECT_THAT(GetSelectedNames(), ElementsAre("b", "c", "c"));
  EXPECT_TRUE(user.Sees("Name c"));
  user.Press("Ctrl+A");
  EXPECT_EQ(GetSelectedNames().size(), 5);
  user.Press("Escape");
  EXPECT_THAT(GetSelectedNames(), ElementsAre());
}

TEST_F(LightsPage, ScrollsToALightThatWasSelectedElsewhere) {
  for (int i = 0; i < 50; ++i) AddLight("Bulb " + std::to_string(i), LightType::kPoint, PointLight());
  const Entity last = AddLight("Z", LightType::kPoint, PointLight());
  Open(Section::kCamera);
  // The camera section is open at this point, so the list can only come into view if the selection
  // also switches the section.
  SelectLight(world, GetId(last));
  // Compared character by character, "Bulb 9" comes after "Bulb 49" and is thus the direct
  // neighbour of Z at the end of the list.
  EXPECT_TRUE(user.Sees("Bulb 9"));
}

TEST_F(LightsPage, RepeatsAChangeOnTheOtherSelectedLights) {
  const Entity small = AddLight("Small", LightType::kArea, AreaLight{.spread_degrees = 50, .size = {1, 1}});
  const Entity large = AddLight("Large", LightType::kArea, AreaLight{.size = {4, 3}});
  Select({small, large});
  // Small stays the displayed light. Moving edited to Large makes the expectations below concern
  // the light that is not displayed.
  edited = large;
  // Large is expected to have Small's spread of 50 along with the typed intensity, but to keep its
  // own size of 4 by 3.
  ExpectField(Under("Intensity"), "20", GetKind<AreaLight>(large),
              {.intensity = 20, .spread_degrees = 50, .size = {4, 3}});

  const Entity spot = AddLight("Spot", LightType::kSpot, SpotLight());
  const Entity bright = AddLight("Bright", LightType::kSpot, SpotLight{.intensity = 99});
  Select({spot, bright});
  edited = bright;
  // The intensity of 99 has to survive, so the displayed spot light must not be copied over the
  // other one as a whole.
  ExpectSlider("Cone Angle", "10", GetKind<SpotLight>(bright), {.intensity = 99, .cone_angle_degrees = 10});

  Select({spot, large});
  edited = large;
  EXPECT_TRUE(user.Sees("Multiple Types"));
  EXPECT_FALSE(user.Sees("Intensity"));
  // Large is in colour mode while the displayed spot light is not. The repeated temperature has to
  // bring its mode along, or Large would go on using its colour.
  large.Get<Light>().mode = LightMode::kColor;
  ExpectSlider({"Temperature", 1}, "2700", large.Get<Light>().temperature, 2700);
  EXPECT_EQ(large.Get<Light>().mode, LightMode::kTemperature);
  large.Emplace<HiddenByHost>();
  ExpectClick("On", large.Get<Light>().enabled, false);
  EXPECT_FALSE(large.Has<HiddenByHost>()) << "it would come back on";
  // Both lights are off by now. With the host hiding them, a click on the switch must leave them
  // off and the page has to tell why.
  for (const Entity light : {spot, large}) light.Emplace<HostLight>().visible = false;
  user.Click("On");
  EXPECT_FALSE(large.Get<Light>().enabled);
  EXPECT_TRUE(user.Sees("Hidden in SketchUp."));
}

TEST_F(LightsPage, GivesSpotLightsTheirProfiles) {
  const auto& catalog = resources::GetBuiltinIesProfileCatalog();
  const Entity other = AddLight("Other", LightType::kSpot, SpotLight());
  Select({AddLight("Spot", LightType::kSpot, SpotLight()), other});
  edited = other;
  // A reference to the profile of the light that isn't displayed, so every check of it below also
  // shows that the change was repeated.
  const auto& profile = GetKind<SpotLight>(other).ies_profile;
  user.Click("IES");
  ExpectClick(Under("Light Pattern"), profile, catalog.front().profile);

  const TemporaryFolder folder;
  const auto import_file = [&](const char* button, const std::string& name, const std::string& content) {
    // The temporary stream is closed at the end of this statement, so the content is on disk
    // before the dialog hands out the path.
    std::ofstream(folder / name) << content;
    nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {util::Path(folder / name).ToString()});
    user.Click(button);
  };
  import_file("Import custom IES...", "empty.ies", "");
  user.WaitFor([&] { return user.Sees("The IES file is empty."); });
  // A failed import leaves the earlier profile in place.
  EXPECT_EQ(profile, catalog.front().profile);

  import_file("Import custom IES...", "aaaaaaaaaaaaaaaaaaaaaaaa.ies", catalog.back().profile.content);
  user.WaitFor([&] { return user.Sees("Custom IES profile"); });
  EXPECT_EQ(profile->content, catalog.back().profile.content);
  EXPECT_FALSE(user.Sees("The IES file is empty."));
  EXPECT_THAT(user.ReadTooltip("Remove"), testing::HasSubstr("Medium Spot"));
  // Removing the custom profile falls back to the built-in default and doesn't leave the light
  // without one.
  ExpectClick("Remove", profile, resources::GetDefaultBuiltinIesProfile().profile);

  Select({other});
  user.Wait(2);
  // The version is read only after the page has had time to settle, so that requests caused by
  // selecting the light aren't counted.
  const auto version = other.Get<IesLightPreviewRequest>().version;
  GetKind<SpotLight>(other).ies_profile = catalog.front().profile;  // as an agent does
  user.Wait(2);
  // Exactly one more: the page has to notice a profile that was set behind its back, but must not
  // ask again each time it is drawn.
  EXPECT_EQ(other.Get<IesLightPreviewRequest>().version, version + 1);
}

}  // namespace
