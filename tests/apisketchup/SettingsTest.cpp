/*
 * Feeds a mirrored SketchUp model the messages of its host and checks what they leave in the
 * world: materials, camera, sun, sky, lights and the stored document. Apply runs a frame with the
 * given messages, or an empty one; tests play the user by editing components directly in between,
 * so the order within and between frames is often what is tested. For documents, the text that
 * Save returns goes to another MirroredModel in a LoadUserDataMessage. Where that text is read in
 * the background, frames must run until IsLoadingDocument is false before the result can be
 * checked. The last tests turn to the queue itself, to sending threads and to the data shared with
 * the host.
 */
#include <filesystem>
#include <functional>
#include <thread>

#include "HomeFolder.h"
#include "LogLines.h"
#include "MirroredModel.h"
#include "TemporaryFolder.h"
#include "apisketchup/RequestJson.h"
#include "config/AppGlobals.h"
#include "util/Files.h"
#include "world/Find.h"
#include "world/app/Animation.h"
#include "world/app/Notifications.h"
#include "world/images/ImageData.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/scatter/ScatterPreview.h"
#include "world/scene/Environment.h"
#include "world/sketchup/SketchUpLights.h"
#include "world/sketchup/SketchUpPictures.h"

namespace su {
namespace {

using Materials = MirrorTest;
using View = MirrorTest;
using Sky = MirrorTest;
using Document = MirrorTest;
using Queue = MirrorTest;
using Pixels = std::shared_ptr<const imaging::Image<unsigned char>>;

// One pixel with four equal channels.
world::SketchUpTexture Texture(const util::Path& path, std::uint8_t value) {
  // All four bytes are the same, so a check may read whichever channel comes first. The last pair
  // is the size in meters that one repeat of the texture covers, deliberately not square so that
  // swapped sides would show.
  return {path,
          std::make_shared<imaging::Image<unsigned char>>(std::make_shared<std::vector<std::uint8_t>>(4, value),
                                                          cgmath::Size<int>{1, 1}, 4,
                                                          imaging::PixelFormat::Channels::kRGBA),
          {1, 1},
          {2, 3}};
}

// The default path is no file on disk, so the picture counts as embedded in the model. Pass the
// path of a written file to get a reference to the disk instead. Two materials made with the
// default share one picture name, which some tests rely on.
world::SketchUpMaterial Textured(int id, std::uint8_t value, const util::Path& path = "wood.png") {
  world::SketchUpMaterial material = Paint(id);
  material.type = world::SketchUpMaterialType::kTextured;
  material.texture = Texture(path, value);
  return material;
}

// std::get throws when the texture holds another kind, so reading a value through this also checks
// that the texture is, say, a constant and not an image.
template <class Kind>
Kind& GetTexture(MirroredModel& mirror, util::UUID id) {
  return std::get<Kind>(mirror.Get<world::Texture>(id).data);
}

// Goes from the material to its color texture, to that texture's image, and reads the first byte,
// which is the value given to Textured. It throws if the color is a constant or the image has no
// 8-bit pixels.
int GetColorPixel(MirroredModel& mirror, world::Entity material) {
  const auto& texture = GetTexture<world::ImageTexture>(mirror, material.Get<world::Material>().color_id);
  return *std::get<Pixels>(mirror.Get<world::ImageData>(texture.image_id).image)->GetData();
}

// A grey panorama, one pixel high.
util::Path WritePanorama(const TemporaryFolder& folder, int width, const char* name = "sky.hdr") {
  // After the header come four bytes for each pixel, three mantissas and a shared exponent,
  // uncompressed: a width of 2 gives 8 bytes. With all of them at 0x80 a channel is about 128/256
  // * 2^(128-128) = 0.5. Tests choose different widths to tell one picture from another, and
  // writing the same name again replaces the file.
  return folder.Write(name, fmt::format("#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X {}\n{}", width,
                                        std::string(4 * static_cast<std::size_t>(width), '\x80')));
}

// Looks at the image made last, whichever entity uses it, so it suits tests with a single
// panorama. It throws if that image has no float pixels, which is the case when it wasn't loaded.
int GetPanoramaWidth(MirroredModel& mirror) {
  return std::get<std::shared_ptr<const imaging::Image<float>>>(mirror.Newest<world::ImageData>().image)
      ->GetSize()
      .width;
}

// Just the x of the eye varies, so two calls with the same x give equal views. The fractions in
// the viewport's size are there to show how it becomes a whole resolution.
UpdateViewMessage ViewFrom(float x) {
  UpdateViewMessage message{{.viewport_width = 1280.7f, .viewport_height = 720.2f}};
  message.view.camera.look_at = {{x, 0, 0}, {}, {0, 0, 1}};
  message.view.camera.fov = 30.0f;
  return message;
}

UpdateShadowsMessage SunFrom(cgmath::Vector3f direction, bool enabled = true) { return {{enabled, {}, direction}}; }

// The sun's direction is the third column of its transform, that is, where its local z axis
// points. The newest transform has to be the sun's, so this doesn't suit a moment when another
// light was placed after it.
cgmath::Vector3f GetSunDirection(MirroredModel& mirror) {
  return Column(mirror.Newest<world::LightToWorld>().transform.m, 2);
}

// One material uses a different kind of input for each slot, so a value that lands in the wrong
// slot, or a slot that is skipped, shows up in one of the checks.
TEST_F(Materials, EveryPartOfAPhysicallyBasedOneArrives) {
  const TemporaryFolder folder;
  world::SketchUpMaterial of_host = Textured(7, 10);
  // Textured set the plain type; a colorized one additionally needs the colorize mode and the
  // color, which end up together in the parameters checked below.
  of_host.type = world::SketchUpMaterialType::kColorizedTexture;
  of_host.colorize_type = world::SketchUpColorizeType::kTint;
  of_host.opacity = 0.5f;
  of_host.workflow = world::SketchUpMaterialWorkflow::kMetallicRoughness;
  // Metallic is a bare number, roughness is a factor with a picture that exists on disk, and the
  // normal map has a picture that doesn't. The three therefore arrive as a constant, a disk
  // reference and an embedded image.
  of_host.pbr = {{0.25f, {}},
                 {0.75f, Texture(folder.Write("rough.png", ""), 20)},
                 {true, world::NormalMapType::kDirectX, 2.0f, Texture("normal.png", 30)}};
  Apply(AddMaterialMessage{of_host});

  const auto& material = Newest<world::Material>();
  const auto source = [&](const auto& texture) { return Get<world::ImageData>(texture.image_id).source; };
  const auto& color = GetTexture<world::ImageTexture>(*this, material.color_id);
  EXPECT_EQ(color.colorize_params, (world::ColorizeParams{world::ColorizeMode::kTint, {}, of_host.color}));
  EXPECT_EQ(color.texture_size_meters, (cgmath::Tuple2<float>{2, 3}));
  // A colorized picture is marked apart from a plain one of the host; the normal map below carries
  // the plain mark.
  EXPECT_EQ(std::get<world::EmbeddedImageRef>(source(color)).source, world::ImageSource::kSketchUpColorized);
  const auto& opacity = GetTexture<world::FloatImageTexture>(*this, material.opacity_id);
  // Transparency comes from the alpha of a picture, scaled by the material's opacity of 0.5.
  EXPECT_EQ(opacity.channel, world::Channel::kAlpha);
  EXPECT_EQ(opacity.multiplier, 0.5f);

  const auto& pbr = std::get<world::PBRMaterial>(material.data);
  EXPECT_EQ(GetTexture<world::FloatConstantTexture>(*this, pbr.metallic_id).value, 0.25f);
  const auto& roughness = GetTexture<world::FloatImageTexture>(*this, pbr.roughness_id);
  EXPECT_EQ(roughness.multiplier, 0.75f);
  // The empty file written above is enough for this: what decides between a disk reference and an
  // embedded image is that the path exists.
  EXPECT_TRUE(std::holds_alternative<world::DiskImageRef>(source(roughness)));
  const auto& normal = GetTexture<world::ImageTexture>(*this, material.normal_map.normal_id);
  // Normals are directions and not colors, so they must not go through the sRGB curve.
  EXPECT_EQ(normal.color_space, world::ColorSpace::kLinear);
  EXPECT_EQ(std::get<world::EmbeddedImageRef>(source(normal)).source, world::ImageSource::kSketchUp);
  EXPECT_EQ(material.normal_map.type, world::NormalMapType::kDirectX);
  EXPECT_EQ(material.normal_map.strength, 2.0f);
}

// Once a material exists it belongs to the user. A new picture from the host replaces pixels
// inside it, while any other change of the host has to wait for an explicit reload.
TEST_F(Materials, OnlyNewPixelsReachTheUsersMaterialUntilItIsReloaded) {
  Apply(AddMaterialMessage{Textured(7, 10)});
  const world::Entity material = All<world::Material>().at(0);
  material.Get<world::Material>().emission.enabled = true;
  const cgmath::Tuple2<int> real_size{300, 200};
  // Stands for a size the user typed in. It is set on each image, since the check further down
  // looks at just one of them.
  for (const world::Entity image : All<world::ImageData>()) image.Get<world::ImageData>().dimensions_mm = real_size;

  // The same material sent again must change nothing; a Dirty mark here would make the renderer
  // update for no reason.
  Apply(AddMaterialMessage{Textured(7, 10)});
  EXPECT_THAT(All<world::Dirty>(), IsEmpty());
  // The name and the pixels both differ from before, yet the picture goes into the material the
  // user already has.
  Apply(UpdateMaterialMessage{Textured(7, 20, "oak.png")});
  EXPECT_EQ(GetColorPixel(*this, material), 20);
  // Two image entities are marked, so the new pixels are announced wherever the old ones were in
  // use, and the size set above outlasts the swap.
  EXPECT_THAT((All<world::Dirty, world::ImageData>()), SizeIs(2));
  EXPECT_EQ(Newest<world::ImageData>().dimensions_mm, real_size);
  // The host now has plain blue paint instead of a picture. That is no new picture, so the pixel
  // stays 20 and the emission stays on.
  Apply(UpdateMaterialMessage{Paint(7, {0, 0, 1})});
  EXPECT_EQ(GetColorPixel(*this, material), 20);
  EXPECT_TRUE(material.Get<world::Material>().emission.enabled);

  // The reload takes effect in the next frame and uses what the host sent last, the blue paint,
  // although it was held back when it arrived. The user's emission is lost with it, as a reload
  // starts the material over.
  material.Emplace<world::ReloadSketchUpMaterial>();
  Apply();
  EXPECT_EQ(GetTexture<world::ConstantTexture>(*this, material.Get<world::Material>().color_id).rgb.b, 1.0f);
  EXPECT_FALSE(material.Get<world::Material>().emission.enabled);
  EXPECT_TRUE(material.Has<world::Dirty>());
}

// A stored document keeps the user's settings, but its pictures give way to what the host has when
// it is opened. This is tried for an embedded picture and for one on disk.
TEST_F(Materials, OfAStoredSceneShowTheHostsPresentPictures) {
  const TemporaryFolder folder;
  for (const util::Path& path : {util::Path("wood.png"), util::Path(folder.Write("wood.png", ""))}) {
    MirroredModel saved;
    saved.Apply(AddMaterialMessage{Textured(7, 10, path)});
    saved.Newest<world::Material>().emission.enabled = true;
    const std::string document = saved.Save();
    // The host takes its picture off after the first save. The running model still shows 10, so
    // the second save describes a material whose picture the host no longer has.
    saved.Apply(UpdateMaterialMessage{Paint(7, {0, 0, 1})});
    EXPECT_EQ(GetColorPixel(saved, saved.All<world::Material>().at(0)), 10) << "until the window closes";
    const std::string taken_off = saved.Save();
    // Before documents told which pictures were the host's.
    saved.world.clear<world::SketchUpPictures>();
    // With a picture on disk the first document is simply used again; the variant without the
    // record of the host's pictures is tried for the embedded one.
    const std::string older = path.ExistsAsFile() ? document : saved.Save();

    for (const std::string& stored : {document, taken_off, older}) {
      MirroredModel repainted, plain;
      // The material is sent before the document, so what is loaded finds the host's present
      // picture already there. Pixel 20 has to win over the stored 10, while the stored emission
      // is applied.
      repainted.Apply(AddMaterialMessage{Textured(7, 20, "oak.png")}, LoadUserDataMessage{stored});
      EXPECT_EQ(GetColorPixel(repainted, repainted.All<world::Material>().at(0)), 20);
      EXPECT_TRUE(repainted.Newest<world::Material>().emission.enabled);

      // Here the host has paint instead of a picture, so the stored picture must go altogether:
      // color and opacity turn into constants and no image entity is left behind. The sRGB value
      // 0.5 becomes ((0.5 + 0.055) / 1.055)^2.4, about 0.214.
      plain.Apply(AddMaterialMessage{Paint(7, {0, 0, 0.5f})}, LoadUserDataMessage{stored});
      const auto& material = plain.Newest<world::Material>();
      EXPECT_NEAR(GetTexture<world::ConstantTexture>(plain, material.color_id).rgb.b, 0.214f, 0.001f)
          << "in linear RGB";
      EXPECT_EQ(GetTexture<world::FloatConstantTexture>(plain, material.opacity_id).value, 1.0f);
      EXPECT_THAT(plain.All<world::ImageData>(), IsEmpty());
      EXPECT_TRUE(material.emission.enabled);
    }
  }
}

// Updates that arrive in the frame in which a material is added still form it, as the user can't
// have touched it yet. From the next frame on they are held back.
TEST_F(Materials, WhatArrivesInTheirFirstFrameBelongsToMakingThem) {
  world::SketchUpMaterial named = Paint(7, {1, 0, 0});
  named.name = "Brick";
  // The material goes from white to red and gets its name within the frame, even with an unrelated
  // message in between. The second one changes from paint to a texture, which needs other texture
  // entities than those it would have had as paint.
  Apply(AddMaterialMessage{Paint(7, {1, 1, 1})}, SelectLightsMessage{}, UpdateMaterialMessage{named},
        AddMaterialMessage{Paint(8)}, UpdateMaterialMessage{Textured(8, 20)});
  const auto materials = All<world::Material>();
  const auto get_color = [&] {
    return GetTexture<world::ConstantTexture>(*this, materials.at(0).Get<world::Material>().color_id).rgb;
  };
  EXPECT_EQ(get_color(), named.color);
  EXPECT_EQ(materials[0].Get<world::EntityName>().name, "Brick");
  EXPECT_EQ(GetColorPixel(*this, materials.at(1)), 20);

  // This is a frame later, so the blue no longer reaches the material and it stays red.
  Apply(UpdateMaterialMessage{Paint(7, {0, 0, 1})});
  EXPECT_EQ(get_color(), named.color);
}

// When the host deletes a material its entities and pixels go, but the user's settings are
// remembered by the material's id. They return when the host adds that id again, as it does on
// undo, and are forgotten with the model.
TEST_F(Materials, ComeBackFromUndoAsTheUserMadeThemAndKeepNoPixelsMeanwhile) {
  const TemporaryFolder folder;
  const util::Path own_image =
      folder.Write("grain.hdr", "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 1\n\x80\x80\x80\x80");
  // The first frame makes the entities that exist without any model content, so they have to be
  // counted after it and not before.
  Apply();
  const std::size_t entities = All<util::UUID>().size();
  const auto& cache = *world::GetImageCache(world)->byte_cache;
  // Both materials name the same picture, so the cache holds it once. It may be dropped when the
  // last user goes, not the first.
  Apply(AddMaterialMessage{Textured(7, 10)}, AddMaterialMessage{Textured(8, 10)});
  Apply(DeleteMaterialMessage{world::SketchUpMaterialId(8)});
  EXPECT_EQ(cache.Size(), 1u) << "the other one uses it, too";
  // With material 8 gone the newest one is 7. The user gives it a stronger emission and a normal
  // map with an image of his own, which the host knows nothing about.
  auto& material = Newest<world::Material>();
  material.emission.power = 5.0f;
  const util::UUID image_id =
      world::CreateImageEntity(world, {{}, world::DiskImageRef{own_image, own_image}, {}}).Get<util::UUID>();
  world::ImageTexture texture;
  texture.image_id = image_id;
  material.normal_map.normal_id = world::CreateTextureEntity(world, texture).Get<util::UUID>();
  // This must be a copy, as the component it is taken from is destroyed by the deletion below.
  const world::Material before = material;

  Apply(DeleteMaterialMessage{world::SketchUpMaterialId(7)});
  // The count is back at its start, so the textures and images went too, including the user's
  // normal map.
  EXPECT_THAT(All<util::UUID>(), SizeIs(entities));
  EXPECT_EQ(cache.Size(), 0u);

  // Comparing the whole material includes the ids of its textures, so these must come back under
  // the ids they had. The pixel is 11 because the picture is the host's present one and not the
  // remembered one.
  Apply(AddMaterialMessage{Textured(7, 11)});
  EXPECT_EQ(Newest<world::Material>(), before);
  EXPECT_EQ(GetColorPixel(*this, All<world::Material>().at(0)), 11);
  // The user's own image is found by its former id and has been read from its file again.
  EXPECT_FALSE(std::holds_alternative<std::monostate>(Get<world::ImageData>(image_id).image));

  // The same deletion and addition, but with a new model in between. Ids are counted per model, so
  // an equal id there means another material and must get default settings.
  Apply(DeleteMaterialMessage{world::SketchUpMaterialId(7)}, BeginNewModelMessage{}, AddMaterialMessage{Paint(7)});
  EXPECT_EQ(Newest<world::Material>().emission, world::Emission()) << "in another model";
}

// The host moves the camera while the user's override of the field of view stands; matching the
// viewport gives the field of view back to the host.
TEST_F(View, KeepsTheUsersOverridesUntilTheViewportIsMatched) {
  Apply(ViewFrom(1));
  auto& camera = Newest<world::Camera>();
  camera.perspective_override_fov = true;
  camera.perspective_horizontal_fov_deg = 90.0f;

  // The position follows the host, but the camera in the shared data shows the 90 degrees of the
  // user and not the 30 of the message.
  Apply(ViewFrom(2));
  EXPECT_EQ(camera.look_at.position.x, 2.0f);
  EXPECT_EQ(system.GetSharedData().GetCamera().perspective_horizontal_fov_deg, 90.0f);
  // A view equal to the last one must leave nothing marked, or a still camera would restart the
  // picture.
  Apply(ViewFrom(2));
  EXPECT_THAT(All<world::Dirty>(), IsEmpty());

  // Uses the view that arrived last, so the message needs no content. The resolution drops the
  // fractions: 1280.7 by 720.2 gives 1280 by 720.
  Apply(MatchViewportMessage{});
  EXPECT_EQ(camera.perspective_horizontal_fov_deg, 30.0f);
  EXPECT_EQ(camera.resolution, (cgmath::Size<int>{1280, 720}));
}

// While the world is in animation mode the host's view and sun may not disturb it, but they are
// kept and not lost.
TEST_F(View, AndSunWaitForTheEndOfAnAnimation) {
  Apply(ViewFrom(1), SunFrom({0, 0, 1}), SetNishitaSunTrackingMessage{true});
  world.ctx().emplace<world::AnimationRenderMode>();
  Apply(ViewFrom(2), SunFrom({1, 0, 0}));
  EXPECT_THAT(All<world::Dirty>(), IsEmpty());

  world.ctx().erase<world::AnimationRenderMode>();
  // No message comes with this frame: the view and sun received during the animation are applied
  // now. The Nishita sky tracks the sun too, and a direction along +X is a rotation of 90 degrees.
  Apply();
  EXPECT_EQ(Newest<world::Camera>().look_at.position.x, 2.0f);
  EXPECT_EQ(GetSunDirection(*this), (cgmath::Vector3f{1, 0, 0}));
  EXPECT_NEAR(std::get<world::NishitaSky>(Newest<world::EnvironmentData>().data).sun_rotation_degrees, 90.0f, 1e-3f);
}

// Scenes keep the place in which their ids first came, whether by an add or an update, and
// removing the active one leaves none active.
TEST_F(View, ScenesKeepTheirOrderAndTheActiveOneGoesWithItsScene) {
  const auto scene = [](int id, const char* name) {
    world::SketchUpScene result;
    result.id = world::SketchUpSceneId(id);
    result.name = name;
    return result;
  };
  const auto& scenes = world.ctx().get<world::SketchUpScenes>();
  // An update with an unknown id adds the scene, and an add with a known id changes it where it
  // is. The list is therefore 1, 2, 3 with the names D, B, C.
  Apply(AddSceneMessage{scene(1, "A")}, UpdateSceneMessage{scene(2, "B")}, AddSceneMessage{scene(3, "C")},
        AddSceneMessage{scene(1, "D")}, SetActiveSceneMessage{world::SketchUpSceneId(2)});
  EXPECT_EQ(scenes.active_scene_id, world::SketchUpSceneId(2));

  Apply(RemoveSceneMessage{world::SketchUpSceneId(2)});
  ASSERT_THAT(scenes.scenes, SizeIs(2));
  // Without scene 2 the names read D, C: scene 1 was renamed in place and did not move to the end.
  EXPECT_EQ(scenes.scenes[0].name + scenes.scenes[1].name, "DC");
  EXPECT_FALSE(scenes.active_scene_id);
}

// The host decides on the sun's direction and whether there is one, the user on how it looks.
// Those looks outlast a time without shadows, also across a saved document, but not a change of
// model.
TEST_F(Sky, TheSunIsTheUsersWhileShadowsAreOn) {
  Apply(SunFrom({0, 0, 1}));
  Newest<world::Light>().temperature = 3000.0f;
  Apply(SunFrom({0, 1, 0}));
  EXPECT_EQ(GetSunDirection(*this), (cgmath::Vector3f{0, 1, 0}));
  EXPECT_TRUE(All<world::Light>().at(0).Has<world::Dirty>());
  EXPECT_EQ(Newest<world::Light>().temperature, 3000.0f);
  EXPECT_TRUE(system.GetSharedData().AreShadowsEnabled());

  // Turning shadows off removes the light entity itself. The deletion is announced in the context,
  // as there is no entity left to carry a Dirty mark.
  Apply(SunFrom({0, 1, 0}, false));
  EXPECT_THAT(All<world::Light>(), IsEmpty());
  EXPECT_TRUE(world.ctx().contains<world::LightDeleted>());
  // Saved while there is no sun, so the user's temperature must be written from what is remembered
  // of it.
  const std::string document = Save();

  Apply(SunFrom({1, 0, 0}));
  EXPECT_EQ(Newest<world::Light>().temperature, 3000.0f);
  MirroredModel reopened;
  // The document is loaded first and the sun then switched off and on within the same frame. The
  // stored 3000 must survive that, with the direction from the last message.
  reopened.Apply(LoadUserDataMessage{document}, SunFrom({0, 1, 0}, false), SunFrom({1, 0, 0}));
  EXPECT_EQ(reopened.Newest<world::Light>().temperature, 3000.0f);
  EXPECT_EQ(GetSunDirection(reopened), (cgmath::Vector3f{1, 0, 0}));

  Apply(BeginNewModelMessage{}, SunFrom({1, 0, 0}));
  EXPECT_EQ(Newest<world::Light>().temperature, 5800.0f) << "in another model";
}

// Follows a host environment from being ignored, through tracking, a changed file and an
// unreadable one, to being cleared.
TEST_F(Sky, ATrackedEnvironmentTakesThePlaceOfTheRenders) {
  const TemporaryFolder folder;
  world::SketchUpEnvironment sky;
  sky.id = world::SketchUpEnvironmentId(5);
  sky.image_path = WritePanorama(folder, 2);
  sky.rotation = 90.0f;
  sky.skydome_exposure = 3.0f;
  sky.linked_sun = true;
  sky.sun_direction = {0, 1, 0};

  // Without tracking the message is just remembered; switching tracking on then uses it, with no
  // need for the host to send it again.
  Apply(SetCurrentEnvironmentMessage{sky});
  EXPECT_EQ(Newest<world::EnvironmentData>(), world::MakeDefaultEnvironment());
  Apply(SetEnvironmentTrackingMessage{true});
  const auto texture = std::get<world::TextureEnvironment>(Newest<world::EnvironmentData>().data);
  // The host's 90 degrees become 270, which is 360 - 90, since the two sides turn in opposite
  // directions.
  EXPECT_EQ(texture.transform.rotation.z, 270.0f);
  EXPECT_EQ(texture.power, 3.0f);
  EXPECT_EQ(GetSunDirection(*this), sky.sun_direction);

  // The path stays the same and the file behind it changes, so an update has to read it again and
  // not trust the path. The single image and light show that the old ones were replaced or reused.
  WritePanorama(folder, 4);
  Apply(UpdateEnvironmentMessage{sky});
  EXPECT_EQ(GetPanoramaWidth(*this), 4);
  EXPECT_THAT(All<world::ImageData>(), SizeIs(1));
  EXPECT_THAT(All<world::Light>(), SizeIs(1));

  // A picture that can't be loaded must not leave the sky black: the former one, 4 pixels wide,
  // stays.
  sky.image_path = folder / "absent.hdr";
  Apply(UpdateEnvironmentMessage{sky});
  EXPECT_EQ(GetPanoramaWidth(*this), 4);

  Apply(ClearCurrentEnvironmentMessage{});
  EXPECT_EQ(Newest<world::EnvironmentData>(), world::MakeDefaultEnvironment());
  EXPECT_THAT(All<world::Light>(), IsEmpty());
}

// The host may put its picture in another place each time a model is opened. The stored sky must
// then use the present file, keep the user's settings and get its linked sun, even with tracking
// off.
TEST_F(Sky, AStoredOneTakesTheHostsPresentPictureAndGetsItsSunBack) {
  const TemporaryFolder home, other_home;
  const auto write_image = [](const TemporaryFolder& folder) {
    return folder.Write("sky.hdr", "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 1\n\x80\x80\x80\x80");
  };
  world::SketchUpEnvironment sky;
  sky.id = world::SketchUpEnvironmentId(5);
  sky.image_path = write_image(home);
  sky.linked_sun = true;
  sky.sun_direction = {0, 1, 0};
  Apply(SetEnvironmentTrackingMessage{true}, SetCurrentEnvironmentMessage{sky});
  Newest<world::Light>().temperature = 3000.0f;
  std::get<world::TextureEnvironment>(Newest<world::EnvironmentData>().data).power = 7.0f;
  const std::string document = Save();
  // The stored path now leads nowhere, so a load that relied on it would have no image and would
  // report it.
  std::filesystem::remove(sky.image_path);
  sky.image_path = write_image(other_home);

  for (const bool is_tracked : {false, true}) {
    MirroredModel reopened(true);
    reopened.Apply(LoadUserDataMessage{document}, SetEnvironmentTrackingMessage{is_tracked}, AddEnvironmentMessage{sky},
                   SetCurrentEnvironmentMessage{sky});
    while (reopened.system.IsLoadingDocument()) reopened.Apply();

    const auto texture = std::get<world::TextureEnvironment>(reopened.Newest<world::EnvironmentData>().data);
    EXPECT_EQ(texture.power, 7.0f);
    const auto& image = reopened.Get<world::ImageData>(texture.image_id);
    // The image is now keyed by the path in the second folder, and the check after it makes sure
    // that its pixels were really read.
    EXPECT_EQ(image.GetCacheKey(), sky.image_path);
    EXPECT_FALSE(std::holds_alternative<std::monostate>(image.image));
    EXPECT_EQ(GetSunDirection(reopened), sky.sun_direction);
    EXPECT_EQ(reopened.Newest<world::Light>().temperature, 3000.0f);
    EXPECT_FALSE(reopened.world.ctx().contains<world::DisplayNotificationRequests>()) << "no image is missing";

    // A later change by the host tells the two modes apart: a tracked sky takes the exposure 2, an
    // untracked one keeps the user's 7.
    world::SketchUpEnvironment brighter = sky;
    brighter.skydome_exposure = 2.0f;
    reopened.Apply(UpdateEnvironmentMessage{brighter});
    EXPECT_EQ(std::get<world::TextureEnvironment>(reopened.Newest<world::EnvironmentData>().data).power,
              is_tracked ? brighter.skydome_exposure : 7.0f);
  }
}

// The id is fixed, so the skies made here pass for the same environment of the host and differ by
// their picture, unless a test changes more.
world::SketchUpEnvironment Dusk(const util::Path& image_path) {
  world::SketchUpEnvironment sky;
  sky.id = world::SketchUpEnvironmentId(5);
  sky.image_path = image_path;
  sky.linked_sun = true;
  sky.sun_direction = {0, 1, 0};
  return sky;
}

// Does what a user does who picks a picture: a new image entity is made even for a path already in
// use, and the whole sky is replaced, so its power is back at the default. The mirror notices in
// the next frame.
void ChooseSky(MirroredModel& mirror, const util::Path& path) {
  const util::UUID image_id =
      world::CreateImageEntity(mirror.world, {{}, world::DiskImageRef{path, path}, {}}).Get<util::UUID>();
  mirror.Newest<world::EnvironmentData>().data = world::TextureEnvironment{.image_id = image_id};
}

// On opening, the host's current environment is compared with the one the document was saved with.
// If it is unchanged, what the user made of the sky stands; if it changed meanwhile, the sky
// changes as it would have with the model open.
TEST_F(Sky, ChangesLikeTheHostsWhileNobodyLooks) {
  const TemporaryFolder folder;
  const world::SketchUpEnvironment dusk = Dusk(WritePanorama(folder, 2));
  world::SketchUpEnvironment turned = dusk, dark = dusk;
  turned.rotation = 90.0f;
  dark.linked_sun = false;
  const util::Path own = WritePanorama(folder, 6, "own.hdr");
  // Tracking is switched on in a frame after the document and the environment arrived, so the
  // comparison can't depend on having it from the start.
  const auto open = [](MirroredModel& mirror, const std::string& document, const world::SketchUpEnvironment* current) {
    mirror.Apply(BeginNewModelMessage{}, LoadUserDataMessage{document});
    if (current) mirror.Apply(AddEnvironmentMessage{*current}, SetCurrentEnvironmentMessage{*current});
    mirror.Apply(SetEnvironmentTrackingMessage{true});
  };
  Apply(SetEnvironmentTrackingMessage{true}, SetCurrentEnvironmentMessage{dusk});
  std::get<world::TextureEnvironment>(Newest<world::EnvironmentData>().data).power = 7.0f;
  const std::string of_host = Save();
  ChooseSky(*this, own);
  Apply();
  EXPECT_THAT(All<world::Light>(), IsEmpty()) << "the sun goes with its sky";
  const std::string of_user = Save();

  // One way of opening a document: what was stored, what the host shows now, and the sky and
  // number of suns to expect. The document is held by reference, so the two strings must outlive
  // the table.
  struct Case {
    const std::string& document;
    const world::SketchUpEnvironment* current;
    std::optional<float> power;  // none for the default sky
    std::size_t suns;
  };
  // The first is the power when the host's sky is taken anew, the second the user's change to it,
  // the third that of a sky picked with ChooseSky.
  const float changed = dusk.skydome_exposure, kept = 7.0f, chosen = world::TextureEnvironment().power;
  // The host's sky is kept at 7 if unchanged, taken anew if turned, loses its sun if no longer
  // linked and gives way to the default if the host has none. The user's own sky stays with the
  // same environment or none, but a turned one replaces it and brings its sun.
  for (const auto& [document, current, power, suns] :
       {Case{of_host, &dusk, kept, 1}, Case{of_host, &turned, changed, 1}, Case{of_host, &dark, changed, 0},
        Case{of_host, nullptr, {}, 0}, Case{of_user, &dusk, chosen, 0}, Case{of_user, &turned, changed, 1},
        Case{of_user, nullptr, chosen, 0}}) {
    MirroredModel reopened;
    open(reopened, document, current);
    // A null pointer means that the sky isn't a texture, which matches the table's empty power for
    // the default sky.
    const auto* sky = std::get_if<world::TextureEnvironment>(&reopened.Newest<world::EnvironmentData>().data);
    EXPECT_EQ(sky ? std::optional(sky->power) : std::nullopt, power);
    EXPECT_THAT(reopened.All<world::Light>(), SizeIs(suns));

    // However the model was opened, choosing an environment and clearing it again ends at the
    // default sky, even where the user's own had been kept.
    reopened.Apply(SetCurrentEnvironmentMessage{dusk}, ClearCurrentEnvironmentMessage{});
    EXPECT_EQ(reopened.Newest<world::EnvironmentData>(), world::MakeDefaultEnvironment());
  }
}

// The sun belongs to the host's picture. It goes when the user leaves that sky and returns with
// his settings when he picks the same file again, whether or not tracking is still on.
TEST_F(Sky, ComesBackWithItsSunAsTheUserLeftIt) {
  const TemporaryFolder folder;
  const world::SketchUpEnvironment dusk = Dusk(WritePanorama(folder, 2));
  for (const bool stays_tracked : {true, false}) {
    MirroredModel mirror;
    mirror.Apply(SetEnvironmentTrackingMessage{true}, SetCurrentEnvironmentMessage{dusk});
    mirror.Newest<world::Light>().temperature = 3000.0f;
    mirror.Newest<world::EnvironmentData>() = world::MakeDefaultEnvironment();
    // The sky was changed behind the mirror's back, so it takes a frame until the sun is removed.
    mirror.Apply();
    EXPECT_THAT(mirror.All<world::Light>(), IsEmpty());
    if (!stays_tracked) mirror.Apply(SetEnvironmentTrackingMessage{false});

    // ChooseSky makes a new image entity, so the sky can be recognized by its file but not by its
    // image id.
    ChooseSky(mirror, dusk.image_path);
    mirror.Apply();
    ASSERT_THAT(mirror.All<world::Light>(), SizeIs(1));
    EXPECT_EQ(mirror.Newest<world::Light>().temperature, 3000.0f);
    EXPECT_EQ(GetSunDirection(mirror), dusk.sun_direction);
  }
}

// Three folders hold pictures with the same file name, 2, 4 and 6 pixels wide. The width shows
// which one is in use, and neither an equal name nor an equal id may lead to the wrong one.
TEST_F(Sky, OfTheUserIsNeverTakenForOneOfTheHostOrOfAnotherModel) {
  const TemporaryFolder own, of_host, of_copy;
  Apply();
  ChooseSky(*this, WritePanorama(own, 2));
  std::string document = Save();
  const world::SketchUpEnvironment namesake = Dusk(WritePanorama(of_host, 4));
  // The host's environment shares the file name with the user's picture but not the folder. It
  // must not stand in for it or bring its sun, so the width stays 2.
  Apply(BeginNewModelMessage{}, LoadUserDataMessage{document}, AddEnvironmentMessage{namesake});
  EXPECT_EQ(GetPanoramaWidth(*this), 2);
  EXPECT_THAT(All<world::Light>(), IsEmpty());

  // A copy of the model's file knows another picture by the same id.
  const util::Path other = WritePanorama(of_copy, 6);
  const std::string& name = own.GetPath().native();
  // Rewrites the stored folder but leaves the image ids alone. The search starts over after each
  // replacement, so it ends only because the new folder's name doesn't contain the old one.
  for (auto at = document.find(name); at != document.npos; at = document.find(name)) {
    document.replace(at, name.size(), of_copy.GetPath().native());
  }
  Apply(BeginNewModelMessage{}, LoadUserDataMessage{document});
  // The image has the id of the one open a moment ago but another file. A width of 2 would mean
  // that pixels of the former model were reused.
  EXPECT_EQ(GetPanoramaWidth(*this), 6);
  EXPECT_THAT(All<world::ImageData>(), SizeIs(1));

  Apply(SetEnvironmentTrackingMessage{true}, SetCurrentEnvironmentMessage{namesake});
  EXPECT_THAT(All<world::Light>(), SizeIs(1));
  Apply(BeginNewModelMessage{});
  EXPECT_THAT(All<world::Light>(), IsEmpty()) << "the next model has no sun of this one";
}

// Two materials whose textures have one name, and a lamp that is placed twice, once hidden.
void Open(MirroredModel& mirror, const std::string& document) {
  // The document comes after the materials, definitions and lamps, so its settings find the
  // entities they belong to, and before the end of the model and the sun. Instance 31 is the
  // visible one; 30 and 32 are hidden. The loop covers mirrors that read documents in the
  // background and ends at once for others.
  mirror.Apply(BeginNewModelMessage{"/house.skp"}, ViewFrom(1), AddMaterialMessage{Textured(7, 10)},
               AddMaterialMessage{Textured(8, 20)}, AddDefinition(1), AddDefinition(2, {Lamp(20, 1, 2)}),
               AddComponentInstanceMessage{Hidden(Instance(30, 2))}, AddComponentInstanceMessage{Instance(31, 2)},
               AddComponentInstanceMessage{Hidden(Instance(32, 2))}, LoadUserDataMessage{document},
               EndNewModelMessage{}, SunFrom({0, 1, 0}));
  while (mirror.system.IsLoadingDocument()) mirror.Apply();
}

// Changes one setting in each part of the scene, stores it and opens the same host model twice,
// once reading at once and once in the background; both must give the same result.
TEST_F(Document, BringsBackWhatTheUserSetUp) {
  Open(*this, "");
  for (const world::Entity light : All<world::Light>()) light.Get<world::Light>().temperature = 2700.0f;
  All<world::SketchUpSun>().at(0).Get<world::Light>().enabled = false;
  Newest<world::Material>().emission.power = 5.0f;
  Newest<world::Camera>().perspective_override_fov = true;
  Newest<world::ToneMappingData>().exposure = 2.0f;
  Newest<world::RenderMethodData>().samples_per_pixel = 5;
  const TemporaryFolder folder;
  const world::DiskImageRef panorama{"sky.hdr", WritePanorama(folder, 2)};
  Newest<world::EnvironmentData>().data =
      world::TextureEnvironment{.image_id = world::CreateImageEntity(world, {.source = panorama}).Get<util::UUID>()};
  world::CreateScatterEntity(world, "Grass", {});
  // Counted before a texture is added that no material uses. The reopened scene must have this
  // number, so the unused one doesn't come back.
  const std::size_t textures = All<world::Texture>().size();
  world::CreateFloatConstantTextureEntity(world, 0.5f);
  const std::string document = Save();

  for (const bool async_deserialize : {false, true}) {
    MirroredModel reopened(async_deserialize);
    Open(reopened, document);

    std::vector<bool> lit;
    for (const world::Entity light : reopened.All<world::Light>()) {
      EXPECT_EQ(light.Get<world::Light>().temperature, 2700.0f);
      lit.push_back(light.Get<world::Light>().enabled);
    }
    // The lights come in the order they were made: the lamps of instances 30, 31 and 32, then the
    // sun. The hidden lamps are dark because of the host, the sun because the user switched it
    // off.
    EXPECT_THAT(lit, ElementsAre(false, true, false, false));
    EXPECT_EQ(GetSunDirection(reopened), (cgmath::Vector3f{0, 1, 0}));
    EXPECT_EQ(reopened.Newest<world::Material>(), Newest<world::Material>());
    EXPECT_EQ(GetColorPixel(reopened, reopened.All<world::Material>().at(0)), 10);
    EXPECT_EQ(GetColorPixel(reopened, reopened.All<world::Material>().at(1)), 20);
    EXPECT_EQ(reopened.Newest<world::Camera>(), Newest<world::Camera>());
    EXPECT_EQ(reopened.Newest<world::ToneMappingData>().exposure, 2.0f);
    EXPECT_EQ(reopened.Newest<world::RenderMethodData>().samples_per_pixel, 5);
    // Equality includes the image's id, so the stored entity keeps it; the width then shows that
    // the file was read again.
    EXPECT_EQ(reopened.Newest<world::EnvironmentData>().data, Newest<world::EnvironmentData>().data);
    EXPECT_EQ(GetPanoramaWidth(reopened), 2);
    EXPECT_TRUE(reopened.Newest<world::AutoExposureData>().enabled);
    EXPECT_THAT(reopened.All<world::Scatter>(), SizeIs(1));
    // Each texture is marked, since the renderer has seen none of them yet.
    EXPECT_THAT((reopened.All<world::Texture, world::Dirty>()), SizeIs(textures));
    EXPECT_THAT(reopened.All<world::Texture>(), SizeIs(textures));
    EXPECT_TRUE(reopened.world.ctx().contains<world::StartRenderingRequest>());
  }
}

// A stored image whose file is gone is replaced by a picture of the host with the same name, if
// there is one; just the rest are worth a message to the user.
TEST_F(Document, OfAbsentImagesTheHostsStandInAndTheOthersAreReported) {
  Open(*this, "");
  const auto add_absent = [&](const char* name) {
    const world::DiskImageRef file{name, util::Path("/absent") / name};
    return world::CreateImageEntity(world, {.source = file}).Get<util::UUID>();
  };
  const auto& material = All<world::Material>().at(0).Get<world::Material>();
  // The host has an image that goes by the first name.
  Get<world::Texture>(material.color_id) = world::ImageTexture{.image_id = add_absent("wood.png")};
  // No picture of the host has this name, so it is the one that the message counts. The color
  // above gets pixel 10 from the wood.png of material 7.
  Get<world::Texture>(material.opacity_id) = world::FloatImageTexture{.image_id = add_absent("holes.png")};

  MirroredModel reopened;
  Open(reopened, Save());

  EXPECT_EQ(GetColorPixel(reopened, reopened.All<world::Material>().at(0)), 10);
  const auto& notices = reopened.world.ctx().emplace<world::DisplayNotificationRequests>().notifications;
  ASSERT_THAT(notices, SizeIs(1));
  EXPECT_EQ(notices[0].message, "1 missing image file in this scene.");
}

// A light can be dark because the host hides it or because the user switched it off. The document
// must keep the two apart, or lamps would stay off once the host shows them again.
TEST_F(Document, TellsLightsThatAreHiddenFromThoseThatAreOff) {
  const auto open = [](MirroredModel& mirror, const std::string& document, bool visible) {
    const auto show = [&](Record record) { return visible ? record : Hidden(record); };
    mirror.Apply(BeginNewModelMessage{}, AddDefinition(1), AddComponentInstanceMessage{show(Lamp(20, 1))},
                 AddComponentInstanceMessage{show(Lamp(21, 1))}, LoadUserDataMessage{document});
    std::vector<bool> lit;
    for (const world::Entity light : mirror.All<world::Light>()) lit.push_back(light.Get<world::Light>().enabled);
    return lit;
  };
  // Both lamps are visible at first and the user switches off the second. The host then hides
  // both, so neither is lit when the scene is stored.
  open(*this, "", true);
  Newest<world::Light>().enabled = false;
  Apply(UpdateComponentInstanceMessage{Hidden(Lamp(20, 1))}, UpdateComponentInstanceMessage{Hidden(Lamp(21, 1))});

  MirroredModel hidden, shown;
  EXPECT_THAT(open(hidden, Save(), false), ElementsAre(false, false));
  // The document was loaded and stored again while everything was hidden. Shown once more, the
  // first lamp is lit and the second stays off, so hiding wasn't written as the user's choice.
  EXPECT_THAT(open(shown, hidden.Save(), true), ElementsAre(true, false));
}

// When the ids no longer fit, stored settings are matched by where a light is or by its name, and
// an id that was given to another lamp must not pass settings on to it.
TEST_F(Document, KnowsALightThatHasAnotherIdSince) {
  const auto at_place = [](Record record, float x, const char* name) {
    record.transform.t.x = x;
    record.name = name;
    return record;
  };
  const auto area = world::LightType::kArea;
  // The area lamp sits at 1 inside an instance at 5, so its place in the model is 6. That is where
  // its exploded successor stands below.
  Apply(AddDefinition(1), AddDefinition(2, {at_place(Lamp(20, 1, 2, area), 1, "")}),
        AddComponentInstanceMessage{Instance(30, 2, 0, 5)}, AddComponentInstanceMessage{at_place(Lamp(21, 1), 3, "A")},
        AddComponentInstanceMessage{at_place(Lamp(22, 1), 4, "C")});
  Newest<world::Light>().temperature = 3000.0f;
  auto& settings = All<world::Light>().at(0).Get<world::Light>();
  settings.temperature = 2700.0f;
  settings.enabled = false;

  // Exploded, one of them also moved; the host counts instances anew each time, so that a new one has an old one's id.
  const Record exploded = at_place(Lamp(40, 1, 0, area), 6, "");
  const Record moved = at_place(Lamp(41, 1), 12, "C");
  Record other = at_place(Lamp(20, 1), 9, "B");
  // It has the instance id 20 of the former area lamp, so the persistent id has to differ to show
  // that this is another lamp.
  other.light->persistent_id = 2000;
  MirroredModel reopened;
  reopened.Apply(AddDefinition(1), AddComponentInstanceMessage{exploded}, AddComponentInstanceMessage{other},
                 AddComponentInstanceMessage{moved}, LoadUserDataMessage{Save()});
  // The first lamp is known by its place, 6, and the third by its name, though it went from 4 to
  // 12. The second has just a reused id in common with a stored one and so keeps the defaults,
  // 5600 and lit.
  const auto lights = reopened.All<world::Light>();
  EXPECT_EQ(lights[0].Get<world::Light>().temperature, 2700.0f);
  EXPECT_FALSE(lights[0].Get<world::Light>().enabled);
  EXPECT_EQ(lights[1].Get<world::Light>().temperature, 5600.0f);
  EXPECT_TRUE(lights[1].Get<world::Light>().enabled);
  EXPECT_EQ(lights[2].Get<world::Light>().temperature, 3000.0f);
}

// A lamp at the place of a stored one takes over its settings only if that one is gone. If the old
// lamp is still in the model and was merely moved, the new one is really new. Since the stored
// lamps are all off, a new lamp that is on has inherited nothing.
TEST_F(Document, ANewLightGoesOnAsOneThatWentAndNotAsOneThatMoved) {
  const auto lamp_at = [](int id, float x) {
    Record record = Lamp(id, 1);
    record.transform.t.x = x;
    return AddComponentInstanceMessage{record};
  };
  const auto open = [](MirroredModel& mirror) {
    mirror.Apply(AddDefinition(1), AddDefinition(2, {Lamp(20, 1, 2)}), AddComponentInstanceMessage{Instance(30, 2)});
  };
  const auto is_newest_on = [](MirroredModel& mirror) { return mirror.Newest<world::Light>().enabled; };
  open(*this);
  Apply(AddComponentInstanceMessage{Instance(31, 2, 0, 5)}, lamp_at(21, 7));
  for (const world::Entity light : All<world::Light>()) light.Get<world::Light>().enabled = false;
  const std::string document = Save();

  // Instance 31 with its lamp at 5 has been exploded into lamp 40 at the same place, so that one
  // is off. Another copy of the definition at 9 must not be taken for the lamp that went.
  for (const bool has_another_copy : {false, true}) {
    MirroredModel exploded;
    open(exploded);
    if (has_another_copy) exploded.Apply(AddComponentInstanceMessage{Instance(32, 2, 0, 9)});
    exploded.Apply(lamp_at(40, 5), LoadUserDataMessage{document});
    EXPECT_FALSE(is_newest_on(exploded)) << has_another_copy;
  }

  MirroredModel replaced, moved;
  open(replaced);
  // Lamp 21 moved from 7 to 8 and lamp 40 took its old place. As 21 still exists, its settings
  // stay with it and the new lamp is on.
  replaced.Apply(lamp_at(21, 8), lamp_at(40, 7), LoadUserDataMessage{document});
  EXPECT_TRUE(is_newest_on(replaced));

  open(moved);
  // The same with a move after loading: the instance is matched at 5 first, then goes to 9. The
  // lamp that now appears at 5 must not get what was stored for that place.
  moved.Apply(AddComponentInstanceMessage{Instance(31, 2, 0, 5)}, LoadUserDataMessage{document});
  moved.Apply(UpdateComponentInstanceMessage{Instance(31, 2, 0, 9)}, lamp_at(40, 5));
  EXPECT_TRUE(is_newest_on(moved));
}

// The size of an area light follows from the host's geometry. The document was stored at scale 1,
// but the doubled x of the present lamp counts: its width is 2 * 0.5 = 1.0, and its height stays
// 0.5.
TEST_F(Document, LeavesTheSizeOfAnAreaLightToTheHost) {
  Apply(AddDefinition(1), AddComponentInstanceMessage{Lamp(20, 1, 0, world::LightType::kArea)});
  Record scaled = Lamp(20, 1, 0, world::LightType::kArea);
  scaled.transform = cgmath::Scaling({2, 1, 1});
  MirroredModel reopened;
  reopened.Apply(AddDefinition(1), AddComponentInstanceMessage{scaled}, LoadUserDataMessage{Save()});
  EXPECT_EQ(std::get<world::AreaLight>(reopened.Newest<world::Light>().data).size, (cgmath::Size<float>{1.0f, 0.5f}));
}

TEST_F(Document, AnOlderOneNamesLightsByInstanceIdAndHasNoAutoExposure) {
  Open(*this, "");
  // Taking these components off before saving gives a document in the older form, in which the
  // instance id is all there is to find a light by.
  for (const world::Entity light : All<world::SketchUpPersistentInstanceId>()) {
    light.Remove<world::SketchUpPersistentInstanceId>();
    light.Remove<world::HostLight>();
    light.Get<world::Light>().temperature = 2700.0f;
  }
  world.clear<world::AutoExposureData>();

  MirroredModel reopened;
  Open(reopened, Save());
  EXPECT_EQ(reopened.All<world::Light>().at(0).Get<world::Light>().temperature, 2700.0f);
  // A document without auto exposure must look as it did, so it is off, whereas a document that
  // has the component may bring it back enabled.
  EXPECT_FALSE(reopened.Newest<world::AutoExposureData>().enabled);
}

// Fills a model with content, hidden layers and settings and then begins another; what is left
// must be what an untouched mirror has, apart from the transparent background.
TEST_F(Document, TheNextModelStartsClean) {
  Apply();
  const std::size_t entities = All<util::UUID>().size();
  Open(*this, "");
  Apply(AddLayerFolderMessage{Folder(50, false)}, AddLayerMessage{Layer(60, false, 50)}, AddFaces(0, {Face(5)}));
  world::CreateScatterEntity(world, "Grass", {});
  Newest<world::ToneMappingData>().exposure = 2.0f;
  Newest<world::EnvironmentData>().transparent = true;

  // The new face is on layer 60, which was hidden in the former model. That it is drawn shows that
  // the layer's state was forgotten, and the single result that the old face is gone.
  Apply(BeginNewModelMessage{}, AddFaces(0, {Face(6, 2, 60)}));
  EXPECT_THAT(All<util::UUID>(), SizeIs(entities));
  EXPECT_THAT(Drawn(), ElementsAre(2));
  EXPECT_EQ(Newest<world::ToneMappingData>().exposure, 0.0f);
  EXPECT_EQ(All<world::Camera>().at(0).Get<world::EntityName>().name, "Camera");
  // The exposure is reset, but this setting is meant to carry over from one model to the next.
  EXPECT_TRUE(Newest<world::EnvironmentData>().transparent);
  EXPECT_TRUE(world.ctx().contains<world::ResumeRenderingRequest>()) << "a pause would hide the model";
}

// A document that can't be read must not be overwritten just because the host goes on working. It
// is handed back unchanged until the user edits something, whatever part of the scene that is.
TEST_F(Document, ARejectedOneStaysUntilTheUserSetsSomethingUp) {
  const HomeFolder home;
  // This is well-formed JSON, so it isn't the parser that turns it down but the reading of the
  // light.
  const std::string rejected = R"({"entities": [{"uuid": 1, "light": {"data": {"type": "Spot"}}}]})";
  const std::vector<std::function<void(MirroredModel&)>> edits = {
      [](MirroredModel& m) { m.Newest<world::RenderMethodData>().samples_per_pixel = 5; },
      [](MirroredModel& m) { m.Newest<world::Camera>().perspective_enable_dof = true; },
      [](MirroredModel& m) { m.Newest<world::Light>().temperature = 2700.0f; },
      [](MirroredModel& m) { m.Newest<world::Texture>() = world::FloatConstantTexture{0.123f}; },
      [](MirroredModel& m) { world::CreateScatterEntity(m.world, "Grass", {}); }};

  for (const auto& edit : edits) {
    MirroredModel mirror(true);
    Open(mirror, rejected);
    // Host changes of many kinds, also to materials, lights and the camera. None may count as an
    // edit by the user, so the save still returns the rejected text to the letter.
    mirror.Apply(ViewFrom(5), MatchViewportMessage{}, AddMaterialMessage{Paint(9)},
                 UpdateMaterialMessage{Textured(7, 11)}, DeleteMaterialMessage{world::SketchUpMaterialId(8)},
                 RemoveEntityMessage{0, 30}, AddComponentInstanceMessage{Lamp(21, 1)}, SunFrom({1, 0, 0}));
    EXPECT_EQ(mirror.Save(), rejected);

    // A single edit is enough. The host changes in the same frame must not hide it, and the new
    // document then includes material 9, which came before the edit.
    edit(mirror);
    mirror.Apply(ViewFrom(6), UpdateComponentInstanceMessage{Hidden(Lamp(21, 1))});
    EXPECT_THAT(mirror.Save(), HasSubstr("Paint 9"));
  }
}

// The user hears of an unreadable document when it is opened and again when it is replaced, and
// its text is put in a file before it is given up.
TEST(RejectedDocument, IsToldOfAndPutAsideWhenItIsReplaced) {
  const HomeFolder home;
  // Takes the waiting notifications away, so each call sees what came since the last. It gives an
  // empty text unless there is exactly one, so that a message sent twice fails as well.
  const auto take_message = [](MirroredModel& mirror) {
    auto waiting = world::TakeRequest<world::DisplayNotificationRequests>(mirror.world);
    return waiting && waiting->notifications.size() == 1 ? waiting->notifications[0].message : "";
  };
  // This mirror's message names the file the scene was read from; the one below speaks of the
  // scene stored with the model.
  MirroredModel file(false);
  Open(file, "{ null }");
  EXPECT_THAT(take_message(file), testing::MatchesRegex("The scene stored in '.*' can't be read."));

  MirroredModel mirror(true);
  Open(mirror, "{ null }");
  EXPECT_EQ(take_message(mirror),
            "The scene stored with this model can't be read. It is kept until you change a setting.");
  mirror.Newest<world::RenderMethodData>().samples_per_pixel = 5;

  // It can't go anywhere yet.
  util::WriteTextToFile(util::Path(std::getenv("HOME")) / "Library", "");
  // A plain file named Library is where a folder would have to be, so the rejected text can't be
  // written. The user's scene is saved all the same, and he is told.
  EXPECT_THAT(mirror.Save(), HasSubstr("render_method"));
  EXPECT_THAT(take_message(mirror), HasSubstr("can't be kept"));
  EXPECT_TRUE(util::DeleteFile(util::Path(std::getenv("HOME")) / "Library"));

  // The failed attempt isn't the last: the next save tries again, and now the text is found in a
  // file whose content is exactly what was rejected.
  EXPECT_THAT(mirror.Save(), HasSubstr("render_method"));
  const std::vector<util::Path> files = util::FindFiles(config::AppGlobals::GetAppDataFolder(), "Scene of", false);
  ASSERT_THAT(files, SizeIs(1));
  EXPECT_EQ(util::ReadFile(files[0]), "{ null }");
  EXPECT_THAT(take_message(mirror), HasSubstr(files[0].ToString()));
  // The text has been put aside, so further saves say nothing.
  mirror.Save();
  EXPECT_EQ(take_message(mirror), "");
}

// Messages after a document must wait until it is read, since they may build on it. If the run
// ends before that, the document has to be returned as it came, or it would be lost.
TEST(DocumentBeingRead, HoldsTheQueueUpAndIsWhatARunThatEndsHandsBack) {
  const std::string document = MirroredModel().Save();
  MirroredModel mirror(true);
  mirror.Apply(LoadUserDataMessage{document}, AddFaces(0, {Face(5)}));
  // One frame starts the reading but doesn't finish it, so the face sent behind the document isn't
  // drawn yet.
  EXPECT_TRUE(mirror.system.IsLoadingDocument());
  EXPECT_THAT(mirror.Drawn(), IsEmpty());
  EXPECT_EQ(mirror.system.WriteSceneDocument(), document);

  // Sent without running a frame, so this one is still in the queue. It counts nevertheless, and
  // before the one being read, as it belongs to the later model.
  mirror.system.Send(BeginNewModelMessage{});
  mirror.system.Send(LoadUserDataMessage{"the next model's"});
  EXPECT_EQ(mirror.system.WriteSceneDocument(), "the next model's");
}

// Messages can come before any model has begun. Faces, documents and edit transforms then have
// nothing to belong to and are dropped, but the view is kept and a request for the scene is still
// answered.
TEST(BeforeTheFirstModel, OnlyWhatBelongsToAModelIsIgnored) {
  world::World world;
  SketchUpSystem system(true, {});
  SerializeSceneMessage serialize;
  // The future must be taken before the message is moved into the queue, as the promise goes with
  // it.
  auto answer = serialize.promise.get_future();
  system.Send(UpdateEditTransformMessage{});
  system.Send(LoadUserDataMessage{"{}"});
  system.Send(AddFaces(0, {Face(5)}));
  system.Send(ViewFrom(1));
  system.Send(std::move(serialize));

  system.OnInit(world);
  system.OnUpdate(world);
  // An answer has to come even without a model, or whoever waits for the future would be stuck.
  // The system itself tells the cases apart: it returns no document and not an empty one.
  EXPECT_EQ(answer.get(), "");
  EXPECT_EQ(system.WriteSceneDocument(), std::nullopt);
  EXPECT_EQ(system.GetSharedData().GetCamera().look_at.position.x, 1.0f);
}

// An exception in one message may not stop those behind it.
TEST_F(Queue, GoesOnAfterAMessageThatFails) {
  SerializeSceneMessage answered;
  // The promise already has its value, so setting it a second time while the message is handled
  // throws std::future_error. That makes it fail in a dependable way.
  answered.promise.set_value("");
  LogLines log;
  // Sending and processing are logged at debug level, so without this the lines looked for below
  // wouldn't be written. The ids in them let a message be followed from one thread to the other.
  spdlog::set_level(spdlog::level::debug);
  Apply(std::move(answered), ScatterOnInstancesMessage{});

  EXPECT_THAT(log.Take(), testing::AllOf(HasSubstr("→ [CID:00000002] Sending SerializeSceneMessage"),
                                         HasSubstr("SerializeSceneMessage failed: "),
                                         HasSubstr("← [CID:00000003] Processing ScatterOnInstancesMessage")));
  EXPECT_THAT(world.ctx().get<world::DisplayNotificationRequests>().notifications, SizeIs(1));
}

// Frames run while four threads send, so messages are added to the queue while it is being
// emptied.
TEST_F(Queue, LosesNothingThatSeveralThreadsSend) {
  constexpr int kThreads = 4, kMessagesEach = 250;
  {
    // A jthread joins when it is destroyed. The inner block thus ends after the last send, and the
    // Apply behind it is sure to see whatever the frames in between did not.
    std::vector<std::jthread> senders;
    for (int thread = 0; thread < kThreads; ++thread) {
      senders.emplace_back([this, thread] {
        // The ids don't overlap: thread 0 sends 1 to 250, thread 1 sends 251 to 500, up to 1000. A
        // lost message therefore shows as a face too few.
        for (int i = 1; i <= kMessagesEach; ++i) system.Send(AddFaces(0, {Face(thread * kMessagesEach + i)}));
      });
    }
    for (int frame = 0; frame < 20; ++frame) Apply();
  }
  Apply();
  EXPECT_THAT(Drawn(), SizeIs(kThreads * kMessagesEach));
}

// Follows requests from the world to the host and the answers back, over two frames without the
// host fetching in between.
TEST_F(Queue, RequestsReachTheHostOnceAndTheirAnswersComeBack) {
  using enum world::SketchUpLightRequest::Kind;
  SharedData& shared = system.GetSharedData();
  auto& lights = world.ctx().get<world::SketchUpLightRequests>();
  auto& cameras = world.ctx().get<world::SketchUpCameraRequests>();
  lights.requests.push_back({5, kAdd, world::LightType::kSpot, -1, {{1, 0, 0}}, {}, {}, ""});
  cameras.requests.push_back({2, {0, 0, 1}, {}});
  Apply();
  // The first request was passed on by the frame above. If it weren't removed from this list then,
  // it would be passed on again and appear twice in the JSON below.
  lights.requests.push_back({6, kMove, {}, 42, {}, {{0, 0, -1}}, {{1, 0}}, "Lamp"});
  world.ctx().emplace<world::ScatterPreview>(3u, std::make_shared<const std::string>("bytes"));
  // The answers to the requests of the first frame arrive together with the second light request,
  // and are filed under the ids 5 and 2.
  Apply(LightRequestDoneMessage{5, 42, ""}, CameraRequestDoneMessage{2, "No view"});

  // Both light requests have been collected. Positions and sizes go out in inches, 1 / 0.0254 =
  // 39.37, while a direction has no unit and stays as it is. Fields that weren't set are left out.
  EXPECT_EQ(LightRequestsToJson(shared.TakeLightRequests()),
            R"([{"id":5,"kind":"add","position":[39.37007874015748,0.0,0.0],"type":"Spot"},)"
            R"({"direction":[0.0,0.0,-1.0],"id":6,"kind":"move","name":"Lamp","persistent_id":42,)"
            R"("size":[39.37007874015748,0.0]}])");
  EXPECT_EQ(CameraRequestsToJson(shared.TakeCameraRequests()),
            R"([{"eye":[0.0,0.0,39.37007874015748],"id":2,"target":[0.0,0.0,0.0]}])");
  // Taking the requests empties the list, so the host doesn't carry out one of them twice.
  EXPECT_EQ(LightRequestsToJson(shared.TakeLightRequests()), "[]");
  EXPECT_EQ(lights.answers.at(5).persistent_id, 42);
  EXPECT_EQ(cameras.answers.at(2), "No view");
  // The version lets the host see that there is a new preview without comparing its bytes.
  EXPECT_EQ(shared.GetScatterPreviewVersion(), 3u);
  EXPECT_EQ(*shared.GetScatterPreview(), "bytes");
}

}  // namespace
}  // namespace su
