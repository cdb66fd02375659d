/*
 * Drives the remaining sections of the scene editor: camera, environment, rendering and
 * post-processing, along with section switching, dropped assets, layout and scrolling. Each page
 * edits a component of an entity that the fixture provides, and edited is moved to that entity
 * before its rows are checked. References into a component stay useful across edits, but those
 * into a variant end when the kind of environment changes. The two fixtures near the end open the
 * editor in other window sizes, where text might not fit or the page has to scroll.
 */
#include <future>

#include "EditorTest.h"
#include "FakeAssets.h"
#include "ScreenContents.h"
#include "nfd_control.h"
#include "scene_editor/CaptureSubject.h"
#include "scene_editor/ResolutionPresets.h"
#include "scene_editor/materials/MaterialProperties.h"
#include "scene_editor/materials/NormalMapEditor.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/ImageLoadRequest.h"
#include "world/rendering/Picking.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scene/LightSelection.h"
#include "world/scene/VerticalFov.h"
#include "world/sketchup/SketchUpShadows.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

namespace {

using namespace world;
using SettingsPages = EditorTest;

TEST_F(SettingsPages, EditTheCamera) {
  const auto& c = (edited = camera).Get<Camera>();
  Open(Section::kCamera);
  // The row is locked until the override is switched on, which the next click does.
  EXPECT_FALSE(user.IsEnabled(GetBox("Horizontal FOV")));
  ExpectClick("Override FOV", c.perspective_override_fov, true);
  ExpectSlider("Horizontal FOV", "90", c.perspective_horizontal_fov_deg, 90);
  // Focal lengths refer to a 36 mm wide frame: 36 / (2 * tan(90 / 2)) = 18. The other way round,
  // 50 mm gives 2 * atan(18 / 50) = 39.598 degrees.
  EXPECT_EQ(user.ReadValue(GetBox("Focal Length")), "18.00 mm");
  ExpectSlider("Focal Length", "50", c.perspective_horizontal_fov_deg, 39.598f);
  ExpectField(Control("Near Clip Depth").Below(), "20000", c.near_clip_depth, 20000);
  ExpectClick("Enable", c.perspective_enable_dof, true);
  // Blurriness is a scale of its own: 10 stands for a lens radius of 0.05.
  ExpectSlider("Blurriness", "10", c.perspective_lens_radius, 0.05f);
  ExpectSlider("Focal Distance", "3", c.perspective_focal_distance, 3);
  user.Click("Pick Focal Distance");
  // The two pick buttons share one mode in the context, so the second click replaces the first
  // one's mode.
  EXPECT_EQ(world.ctx().get<PickMode>(), PickMode::Dof);
  user.Click("Pick");
  EXPECT_EQ(world.ctx().get<PickMode>(), PickMode::NearClip);
  ExpectClick("Autofocus", c.perspective_auto_focus, true);
  EXPECT_FALSE(user.Sees("Focal Distance"));

  // The longer side is 1920 and the other follows from the ratio: 1920 * 4 / 5 = 1536. The size
  // below then sets the longer side to 2560 and keeps the shape, 2560 * 4 / 5 = 2048.
  ExpectCombo("Aspect Ratio", "4:5 Portrait", c.resolution, {1536, 1920});
  ExpectCombo("Size", "QHD (2560 px)", c.resolution, {2048, 2560});
  // 99999 is held to 16384 and the height stays at 2560, which makes 41.9 million pixels, shown as
  // 42 megapixels.
  ExpectSlider("Width", "99999", c.resolution.width, 16384);
  EXPECT_TRUE(user.Sees("A 42 megapixel image needs about 1.4 GB"));
  ExpectSlider("Height", "400", c.resolution.height, 400);
  ExpectClick("Halve", c.resolution, {8192, 200});
  ExpectClick("Double", c.resolution, {16384, 400});
  ExpectSlider("Filter Radius", "2", c.pixel_filter_size, 2);
  ExpectClick("Off", c.pixel_filter_type, PixelFilterType::kNone);

  ExpectClick("Orthographic", c.projection_type, ProjectionType::kOrthographic);
  ExpectClick("Override Height", c.ortho_override_height, true);
  ExpectSlider("Ortho Height", "7", c.ortho_height, 7);
  // The projection, the orthographic height and the field of view describe the view and survive
  // the reset. The rest has to equal a fresh Camera. The expected value reads the field of view
  // before the click.
  ExpectClick("Reset to Defaults", c,
              {.projection_type = ProjectionType::kOrthographic,
               .ortho_height = 7,
               .perspective_horizontal_fov_deg = c.perspective_horizontal_fov_deg});

  world.ctx().emplace<gui::ShowEntityDebugInfo>();
  ExpectField(Control("Position").Below(), "4", c.look_at.position.x, 4);
  ExpectField(Control("Target").Below().Next(), "5", c.look_at.target.y, 5);
  // The up vector is normalized after each edit, so 6 along z becomes 1.
  ExpectField(Control("Up").Below().Next(2), "6", c.look_at.up, {0, 0, 1});
  // A vector of zeros has no direction. It has to stay zero, as dividing by its length would give
  // NaN.
  ExpectField(Control("Up").Below().Next(2), "0", c.look_at.up, {0, 0, 0});
}

TEST_F(SettingsPages, ShowMoreAtTheSidesOfSketchUpViewsOnly) {
  auto& c = (edited = camera).Get<Camera>();
  c.perspective_horizontal_fov_deg = 90;
  c.resolution = {500, 500};
  Open(Section::kCamera);
  ExpectSlider("Width", "1000", c.resolution.width, 1000);
  // Without VerticalFov the horizontal angle stays fixed when the image gets wider.
  EXPECT_EQ(c.perspective_horizontal_fov_deg, 90);

  camera.Emplace<VerticalFov>();
  ExpectSlider("Width", "2000", c.resolution.width, 2000);
  // With VerticalFov the vertical angle is kept, so the tangent of half the horizontal one doubles
  // with the width: 2 * atan(2 * tan(45)) = 126.87 degrees.
  EXPECT_NEAR(c.perspective_horizontal_fov_deg, 126.87f, 0.01f);
}

TEST(ResolutionPresets, KeepShapeAndRange) {
  using Presets = gui::ResolutionPresets;
  using Size = cgmath::Size<int>;
  // 1920 would be exact. One pixel more still counts as 16:9, three more don't.
  EXPECT_EQ(Presets::ResolveAspectRatio({1921, 1080}), Presets::AspectRatio::k16To9);
  EXPECT_EQ(Presets::ResolveAspectRatio({1923, 1080}), Presets::AspectRatio::kCustom);
  // Four times the size would be 32000 x 16000. The longer side stops at 16384 and the shorter
  // follows, so the shape is kept.
  EXPECT_EQ(Presets::Scale({8000, 4000}, 4), (Size{16384, 8192}));
  // Half the size would be 100 x 25. The shorter side may not go below 100, so the result grows to
  // 400 x 100 to keep the shape.
  EXPECT_EQ(Presets::Scale({200, 50}, 0.5), (Size{400, 100}));

  Size size{1000, 700};
  // Custom names no size, so nothing is applied and false is returned.
  EXPECT_FALSE(Presets::ApplySize(size, Presets::Size::kCustom));
  EXPECT_TRUE(Presets::ApplySize(size, Presets::Size::kHd));
  // The longer side becomes 1280 and the shorter 1280 * 0.7 = 896.
  EXPECT_EQ(size, (Size{1280, 896}));
  size = {100, 120};
  EXPECT_TRUE(Presets::ApplyAspectRatio(size, Presets::AspectRatio::k16To9));
  // The longer side of 120 becomes the width. 16:9 would need a height of 67.5, but the minimum of
  // 100 wins over the shape here.
  EXPECT_EQ(size, (Size{120, 100}));
}

TEST_F(SettingsPages, EditTheEnvironment) {
  auto& data = (edited = environment).Get<EnvironmentData>();
  data.enabled = false;
  Open(Section::kEnvironment);
  // Pages of a disabled environment offer this button, so the environment is disabled before the
  // section is opened.
  ExpectClick("Turn On", data.enabled, true);
  ExpectClick("Transparent", data.transparent, true);

  // Refers to the sky inside the variant and must not be used once the type changes to a colour
  // below.
  const auto& sky = std::get<NishitaSky>(data.data);
  // The preset is recognized from the values, so the later edits of the sky turn the row to
  // Custom.
  ExpectCombo("Preset", "Golden Hour", sky.sun_elevation_degrees, 8);
  EXPECT_EQ(user.ReadValue(Control("Preset").Below()), "Golden Hour");
  ExpectSlider("Power", "3", sky.power, 3);
  ExpectClick("Ground", sky.ground, false);
  ExpectSlider("Sun Size", "0.9", sky.sun_size_degrees, 0.9f);
  ExpectSlider("Sun Intensity", "4", sky.sun_intensity, 4);
  // -200 is held to the lower limit of -90.
  ExpectSlider("Sun Elevation", "-200", sky.sun_elevation_degrees, -90);
  ExpectSlider("Sun Rotation", "123", sky.sun_rotation_degrees, 123);
  ExpectClick("Sun Disk", sky.sun_disk, false);
  // The slider has its own scale: a haze of 0.5 is stored as a dust density of 1.5.
  ExpectSlider("Haze", "0.5", sky.dust_density, 1.5f);
  EXPECT_EQ(user.ReadValue(Control("Preset").Below()), "Custom");

  environment.Emplace<ImageLoadInProgress>();
  ExpectClick("Color", data.type, EnvironmentType::kColor);
  EXPECT_FALSE(environment.Has<ImageLoadInProgress>()) << "an HDRI that arrives late would replace the colour";
  ExpectSlider("Power", "2", std::get<ColorEnvironment>(data.data).power, 2);
  ExpectField(Control("Environment Color").Below(), "51", std::get<ColorEnvironment>(data.data).rgb.r, 0.0331f);

  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {"/sky.hdr"});
  user.Click("HDRI");
  user.WaitFor([&] { return environment.Has<ImageLoadRequest>(); });
  EXPECT_EQ(data.type, EnvironmentType::kColor) << "it lights the scene until the file is there";

  const Entity image = AddImage("/sky.hdr");
  // Stands for the finished load. The type and the variant are separate members and have to be
  // changed together.
  data.type = EnvironmentType::kTexture;
  const auto& hdri = data.data.emplace<TextureEnvironment>(TextureEnvironment{.image_id = GetId(image)});
  ExpectSlider("Power", "5", hdri.power, 5);
  ExpectSlider("Rotation", "45", hdri.transform.rotation.z, 45);
  ExpectClick("Reset to Defaults", data, MakeDefaultEnvironment());
  // The reset also deletes the image entity that the environment used.
  EXPECT_FALSE(image.IsValid());
}

TEST_F(SettingsPages, BringEachKindOfEnvironmentBackAsItWasLeft) {
  auto& data = environment.Get<EnvironmentData>();
  // Changes the environment from outside the page, then lets the page run so that it can notice
  // the new value.
  const auto change_to = [&](const EnvironmentData& changed) {
    data = changed;
    user.Wait(1);
  };
  Open(Section::kEnvironment);
  user.Choose({Control("Preset").Below(), "Sunset"});
  const EnvironmentData sunset = data;
  user.Click("Color");
  user.Enter(GetBox("Power"), "2");
  const EnvironmentData color = data;
  user.Click("Sky");
  // The sky returns with the preset's values, not with defaults.
  EXPECT_EQ(data, sunset);

  const Entity image = AddImage("/sky.hdr");
  // Copied, because the image entity is deleted as soon as the environment becomes a colour.
  const ImageData pixels = image.Get<ImageData>();
  change_to({.type = EnvironmentType::kTexture, .data = TextureEnvironment{.image_id = GetId(image), .power = 3}});
  user.Click("Color");
  EXPECT_EQ(data, color);
  EXPECT_TRUE(world.view<ImageData>().empty()) << "it would be saved with the scene";
  // No dialog answer is prepared here: the remembered image has to return without asking for a
  // file.
  user.Click("HDRI");
  // Ends the test on a mismatch, since std::get below would throw.
  ASSERT_EQ(data.type, EnvironmentType::kTexture);
  const auto& hdri = std::get<TextureEnvironment>(data.data);
  EXPECT_EQ(hdri.power, 3);
  // The image is found through the id the environment holds now, and its pixels have to equal the
  // copy.
  EXPECT_EQ(world.GetByUUID(hdri.image_id)->Get<ImageData>(), pixels);

  // An agent turns the light red, and then back to a sky.
  const EnvironmentData red{.data = ColorEnvironment{{1, 0, 0}, 5}};
  change_to(red);
  // The red light was never edited on the page, yet a return to Color has to bring it back.
  change_to(MakeDefaultEnvironment());
  user.Click("Color");
  EXPECT_EQ(data, red);

  // The reset also forgets what was remembered, so Color starts from its defaults afterwards.
  user.Click("Reset to Defaults");
  user.Click("Color");
  EXPECT_EQ(data, EnvironmentData());

  // The next model in the host begins with the same entity.
  world.ctx().get<SketchUpModel>().object_id = util::UUID();
  change_to(sunset);
  // With another model, HDRI has to ask for a file again and not bring back the image from before.
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {"/sky.hdr"});
  user.Click("HDRI");
  user.WaitFor([&] { return environment.Has<ImageLoadRequest>(); });
}

TEST_F(SettingsPages, LeaveTheSunToTheHostWhileTheSkyFollowsIt) {
  Open(Section::kEnvironment);
  user.Choose({Control("Preset").Below(), "Sunset"});
  world.ctx().emplace<SketchUpNishitaSunTracking>(true);
  EXPECT_TRUE(user.Sees("Tracking SketchUp Sun"));
  EXPECT_FALSE(user.IsEnabled(GetBox("Sun Elevation")));
  // The sun's position now comes from the host, so the values no longer count as the chosen
  // preset.
  EXPECT_EQ(user.ReadValue(Control("Preset").Below()), "Custom");
  user.Click(Control("Preset").Below());
  EXPECT_TRUE(user.Sees("Soft Light"));
  // Golden Hour places the sun itself, at an elevation of 8 degrees, so it can't be offered while
  // the host does that. Presets like Soft Light remain.
  EXPECT_FALSE(user.Sees("Golden Hour"));
}

TEST_F(SettingsPages, TakeAssetsThatAreDroppedOnThem) {
  // The test owns the task system and has to update it by hand; nothing dropped below would finish
  // otherwise.
  TaskSystem tasks(1);
  tasks.OnInit(world);
  const Entity material = AddMaterial("Plain");
  world.ctx().emplace<gui::ShowAssetManager>();
  const auto drop = [&](const char* asset, Entity target) {
    const cgmath::Rectangle<float> cell = user.Locate(asset);
    // Grabs the asset inside its cell and lets go over the page.
    user.DragAt({cell.x + 60, cell.y + 40}, {1200, 1500});
    // The comma operator updates the tasks before each check, so the wait ends only when no task
    // is active.
    user.WaitFor([&] { return tasks.OnUpdate(world), tasks.GetActiveTaskCount() == 0; });
    EXPECT_EQ(target.Get<EntityName>().name, asset);
  };

  Open(Section::kEnvironment);
  AddAsset(world, {asslib::AssetType::kHdri, "Dusk", "Dusk"});
  AddAsset(world, {asslib::AssetType::kMaterial, "Oak", "Oak"});
  drop("Dusk", environment);
  Open(Section::kMaterials);
  user.Click("Material");
  drop("Oak", material);

  // While a job works for it, the environment can't be edited.
  std::promise<void> finish;
  // The shared future can be copied along with the lambda, which a plain future can't. The job
  // blocks on it until the test calls set_value.
  const auto wait = [finished = finish.get_future().share()] { finished.wait(); };
  SetTaskHandle(environment, kConfigureTask, tasks.SubmitTask({.name = "Fetching", .work = wait}));
  Open(Section::kEnvironment);
  EXPECT_TRUE(user.Sees("Fetching"));
  EXPECT_FALSE(user.Sees("Transparent"));
  // Releases the job, which has to happen before OnDestroy, since the job can't end by itself.
  finish.set_value();
  user.WaitFor([&] { return user.Sees("Transparent"); });
  tasks.OnDestroy(world);
}

TEST_F(SettingsPages, EditTheRenderMethod) {
  const auto& render = (edited = render_method).Get<RenderMethodData>();
  Open(Section::kRender);
  EXPECT_EQ(user.ReadValue(Control("Quality").Below()), "Final");
  // The expected values list the whole component in order, so a preset that leaves one of them
  // untouched is noticed.
  ExpectCombo("Quality", "Draft", render, {RenderMethod::kGlobalIllumination, 64, 10, 2, 2, 4, 5, 64});
  ExpectCombo("Quality", "High", render, {RenderMethod::kGlobalIllumination, 4096, 10, 8, 8, 12, 20, 128});
  ExpectSlider("Samples per Pixel", "65", render.samples_per_pixel, 65);
  // One sample more than Draft uses and unlike the rest of High, so no preset matches any longer.
  EXPECT_EQ(user.ReadValue(Control("Quality").Below()), "Custom");
  ExpectCombo("Render Method", "Ambient Occlusion (AO)", render.method, RenderMethod::kAmbientOcclusion);
  // Ambient occlusion has no quality presets, so the row goes away with the method.
  EXPECT_FALSE(user.Sees("Quality"));
  ExpectSlider("AO Distance", "0.5", render.ao_distance, 0.5f);
  ExpectClick("Reset to Defaults", render, {});
}

TEST_F(SettingsPages, EditThePostProcessing) {
  const auto& tone = (edited = tone_mapping).Get<ToneMappingData>();
  Open(Section::kPostProcessing);
  ExpectClick("Enable", tone.denoise, false);
  ExpectSlider({"Exposure", 1}, "2", tone.exposure, 2);
  ExpectCombo("Operator", "Filmic", tone.tonemap_operator_type, ToneMappingOperator::kFilmic);
  ExpectSlider("Temperature", "3000", tone.white_balance_temperature, 3000);
  ExpectSlider("Tint", "-20", tone.white_balance_tint, -20);
  ExpectSlider("Contrast", "30", tone.contrast, 30);
  // Percent on the slider, a fraction in the component: 40 becomes 0.4.
  ExpectSlider("Vignette", "40", tone.vignette, 0.4f);

  const auto& metering = (edited = auto_exposure).Get<AutoExposureData>();
  ExpectClick("Auto Exposure", metering.enabled, true);
  // 9 is held to the upper limit of 5.
  ExpectSlider("Compensation", "9", metering.compensation, 5);

  const auto& glow = (edited = bloom_glare).Get<BloomGlareData>();
  // There is no separate switch to click: a power above zero enables the effect. Back at 0 it is
  // disabled, as bloom isn't in use either.
  ExpectSlider("Glare", "10", glow, {.enable = true, .glare_power = 0.1f});
  ExpectClick("8", glow.glare_ray_count, 8);
  ExpectSlider("Glare", "0", glow.enable, false);
  // Bloom enables the effect again, and the ray count of 8 chosen earlier is still there.
  ExpectSlider("Bloom", "25", glow, {.enable = true, .bloom_power = 0.25f, .glare_ray_count = 8});

  world.ctx().emplace<DisableToneMapping>();
  // The tone mapping rows are hidden now, but the reset below has to reach their values
  // nevertheless.
  EXPECT_FALSE(user.Sees("Exposure"));
  ExpectClick("Reset to Defaults", glow, {});
  EXPECT_EQ(tone, ToneMappingData());
  // Auto exposure stays switched on through the reset; only its compensation goes back to 0.
  EXPECT_EQ(metering, (AutoExposureData{true, 0}));
}

TEST_F(SettingsPages, FollowRequestsToTheSectionsThatAreThere) {
  // Requests are handled while the editor runs, so it has to run once before the section is read.
  const auto get_section = [&] { return user.Wait(1), world.ctx().get<gui::SceneEditorSelection>().section; };
  world.ctx().emplace<gui::SelectEnvironmentTabRequest>();
  world.ctx().emplace<SelectMaterialTabRequest>();
  // With both requests pending at once, the one for materials wins.
  EXPECT_EQ(get_section(), Section::kMaterials);
  EXPECT_TRUE(user.Sees("No material selected."));
  world.ctx().emplace<SelectLightTabRequest>();
  EXPECT_EQ(get_section(), Section::kCamera) << "there is no light";
  user.ClickByTooltip("Scatter");
  EXPECT_EQ(get_section(), Section::kScatter);
  world.ctx().erase<SketchUpModel>();
  // The scatter section depends on the host's model. When the model goes away while the section is
  // open, the editor falls back to the camera.
  EXPECT_EQ(get_section(), Section::kCamera);
  // In these two calls the answer follows the first flag, whatever the other two say.
  EXPECT_FALSE(gui::IsSectionVisible(Section::kGeometry, {false, true, true}));
  EXPECT_TRUE(gui::IsSectionVisible(Section::kSketchUp, {true, false, false}));
}

// Values that an agent may set, beyond the rows' ranges, and names that no panel has room for.
class NarrowEditor : public EditorTest {
 protected:
  // The window is narrow but very tall. The name tests three things at once: a format specifier,
  // the ## that ImGui cuts labels at, and a width that no row can hold.
  NarrowEditor() : EditorTest({1024, 2600}) {
    const std::string name = "%s ##" + std::string(200, 'W');
    AddLight(name, LightType::kSpot, SpotLight{.distribution = SpotLightDistribution::kIES}).Get<Light>().temperature =
        500;
    auto& material = AddMaterial(name).Get<Material>();
    // Fractions like this one and the 0.999 below expose a row that writes back a rounded value
    // merely by being drawn.
    material.emission = {.enabled = true, .temperature_K = 5600.5f};
    Become(material.color_id, ImageTexture{.image_id = GetId(AddImage(name))});
    Become(material.opacity_id, FloatConstantTexture{0.999f});
    // The long name also serves as the reference and the material of the inputs, so the scatter
    // page has to cope with it in several rows.
    CreateScatterEntity(world, "Lawn",
                        {.seed = 0,
                         .density = 5000,
                         .inputs = {{.ref = {.name = name}, .materials = {{1, name}}},
                                    {.role = ScatterInputRole::kObject, .ref = {.name = name}, .weight = 50}}});
    std::get<NishitaSky>(environment.Get<EnvironmentData>().data).power = 500;
  }
};

TEST_F(NarrowEditor, ShowsEveryPageWholeAndChangesNothing) {
  Open(Section::kRender);
  // Taken with the editor already running, as the state that visiting the pages must not change.
  const std::string document = SketchUpSerializer::Serialize(world);
  for (const Section section : {Section::kCamera, Section::kEnvironment, Section::kLights, Section::kMaterials,
                                Section::kScatter, Section::kRender, Section::kPostProcessing}) {
    world.ctx().get<gui::SceneEditorSelection>().section = section;
    // ImGui sizes windows from the content of earlier frames, so the layout needs a few of them to
    // settle.
    user.Wait(4);
    for (const ScreenText& text : ReadScreenTexts()) {
      // Other windows may be on the screen too; only texts whose root window is the editor count.
      if (text.window->RootWindow != ImGui::FindWindowByName("Scene Editor")) continue;
      EXPECT_FALSE(text.cut_off) << text.text;
      // Goes up through the parents, because a row that is too wide may make any of the enclosing
      // windows scroll sideways.
      for (const ImGuiWindow* window = text.window; window; window = window->ParentWindow) {
        EXPECT_EQ(window->ScrollMax.x, 0) << window->Name;
      }
    }
  }
  // Neither a mark for saving nor a different document may result from looking at the pages.
  EXPECT_TRUE(world.view<Dirty>().empty());
  EXPECT_EQ(SketchUpSerializer::Serialize(world), document);
}

// Low enough that the pages have to scroll.
class LowEditor : public EditorTest {
 protected:
  LowEditor() : EditorTest({1400, 1080}) {}
};

TEST_F(LowEditor, KeepsASliderUnderThePointerWhileRowsGo) {
  using enum UiInputStepType;
  // With some glare the Glare Rays row is shown, and it can then disappear during the drag.
  bloom_glare.Get<BloomGlareData>().glare_power = 0.5f;
  Open(Section::kPostProcessing);
  // Scrolls to the very end, where a page that gets shorter would shift its rows.
  user.Play({{.type = kMove, .x = 1200, .y = 500}, {.type = kWheel, .y = -50}, {.type = kWait, .frames = 3}});
  const cgmath::Rectangle<float> track = user.Locate(Control("Glare").Below());

  const auto request = std::make_shared<UiAutomationRequest>();
  // Presses at the left end of the track, which sets the glare to 0, and holds the button for 50
  // frames. The request is queued directly so that the test can look at the screen during the
  // hold.
  request->steps = {
      {.type = kMove, .x = track.x, .y = track.y + 5}, {.type = kButton, .down = true}, {.type = kWait, .frames = 50}};
  world.ctx().get<UiAutomation>().requests.push_back(request);
  // Shorter than the hold, so the button is still down for the checks below.
  user.Wait(10);
  // Makes sure that the row is really gone; without that the next check would prove nothing.
  ASSERT_FALSE(user.Sees("Glare Rays"));
  EXPECT_EQ(user.Locate(Control("Glare").Below()), track);
}

TEST_F(LowEditor, ScrollsToWhatACaptureIsAbout) {
  AddLight("Spot", LightType::kSpot, SpotLight{.distribution = SpotLightDistribution::kIES});
  const Entity oak = AddMaterial("Oak");
  oak.Emplace<gui::DrawNormalEditorOpen>();
  Open(Section::kLights);
  // Shows that the pattern starts out of view, so that seeing it later is due to the scrolling.
  ASSERT_FALSE(user.Sees("Batwing"));

  world.ctx().emplace<gui::ScrollToCaptureSubject>();
  EXPECT_TRUE(user.Sees("Batwing"));
  // The request for scrolling was set once and has to work for this section as well.
  Open(Section::kMaterials);
  EXPECT_TRUE(user.Sees("Load Image"));

  // Of two, the upper one.
  oak.Emplace<gui::DrawPbrAdvancedOpen>();
  user.Wait(2);
  EXPECT_TRUE(user.Sees("Coating & Sheen"));
}

}  // namespace
