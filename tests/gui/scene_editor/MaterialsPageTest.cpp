/*
 * Drives the materials section of the scene editor and checks the material, its texture entities
 * and the requests left for other systems. A material refers to its textures by UUID, so an edit
 * of a colour or a percentage lands on a texture entity and not on the material itself. The
 * fixture keeps one material, Oak, open for all tests. File choices are answered in advance
 * through nfd, and the tests then stop at the load request or put an image texture in place by
 * hand.
 */
#include "EditorTest.h"
#include "FakeAssets.h"
#include "cgmath/SrgbCurve.h"
#include "nfd_control.h"
#include "scene_editor/materials/NormalMapEditor.h"
#include "scene_editor/textures/TextureEditor.h"
#include "world/images/ImageLoadRequest.h"
#include "world/materials/MaterialPresets.h"
#include "world/materials/MaterialRequests.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace {

using namespace world;

// The material is a reference into entity's component, so entity has to be declared before it.
// Both are initialized before the constructor's body, which can therefore already use entity.
class MaterialsPage : public EditorTest {
 protected:
  MaterialsPage() {
    edited = entity;
    Open(Section::kMaterials);
  }

  // The value of a closed input follows its two buttons.
  static Control GetColor(const Control& label) { return label.Below().Next(2); }
  static Control GetPercent(const Control& label) { return label.Below().Next(3); }

  // 37 percent is stored as 0.37. The id is passed by value, so the edit has to change that same
  // texture entity and mark it Dirty; replacing it with a new one would fail here.
  void ExpectPercent(const Control& label, util::UUID texture) {
    ExpectField(GetPercent(label), "37", GetTexture<FloatConstantTexture>(texture).value, 0.37f);
    EXPECT_TRUE(world.GetByUUID(texture)->Has<Dirty>());
  }

  // Points edited at the texture entity and opens its editor there. The id has to exist, because
  // the lookup is dereferenced unchecked.
  void OpenPanel(util::UUID texture) { (edited = *world.GetByUUID(texture)).Emplace<gui::DrawTextureEditorOpen>(); }
  // Valid only while the material holds PBRMaterial; after a change of the material type std::get
  // throws.
  PBRMaterial& GetPbr() { return std::get<PBRMaterial>(material.data); }

  Entity entity = AddMaterial("Oak");
  Material& material = entity.Get<Material>();
};

TEST_F(MaterialsPage, ListsMaterialsByNameAndShowsTheChosenOne) {
  const Entity ash = AddMaterial("ash");
  // Elm loses its SortKey and still has to appear in its place. The expected order ignores case:
  // by character codes, "ash" would come last.
  AddMaterial("Elm").Remove<SortKey>();
  EXPECT_TRUE(user.Sees("ash Elm Oak"));
  // Nothing has been chosen yet, so the first row is displayed.
  EXPECT_TRUE(user.Sees("Material Name ash"));
  user.Click("Oak");
  EXPECT_EQ(world.ctx().get<SelectedMaterial>().id, GetId(entity));
  EXPECT_TRUE(user.Sees("Material Name Oak"));

  user.Click("ash");
  world.DeleteEntity(ash);
  // Once a chosen material is deleted, the page says so instead of falling back to the first row
  // as it does at the start.
  EXPECT_TRUE(user.Sees("No material selected."));
}

TEST_F(MaterialsPage, EditsEachKindOfMaterial) {
  // Matte is a shortcut for a roughness of 1. After the roughness is set to 0.37 below, the row
  // has to read Custom.
  ExpectCombo("Finish", "Matte", GetTexture<FloatConstantTexture>(GetPbr().roughness_id).value, 1);
  ExpectField(GetColor("Color"), "51", GetTexture<ConstantTexture>(material.color_id).rgb.r, 0.0331f);
  ExpectPercent("Roughness", GetPbr().roughness_id);
  EXPECT_EQ(user.ReadValue(Control("Finish").Below()), "Custom");
  ExpectPercent("Metallic", GetPbr().metallic_id);
  ExpectPercent("Opacity", material.opacity_id);
  user.Click("Coating & Sheen");
  ExpectPercent("Strength", GetPbr().clearcoat_id);
  ExpectPercent({"Roughness", 1}, GetPbr().clearcoat_roughness_id);
  ExpectPercent({"Strength", 1}, GetPbr().sheen_id);

  ExpectCombo("Material Type", "Glass", material.type, MaterialType::kGlass);
  // The colour typed for the previous material type is carried over to glass.
  EXPECT_NEAR(GetTexture<ConstantTexture>(material.color_id).rgb.r, 0.0331f, 0.001f);
  // 102 / 255 = 0.4 in sRGB, which is 0.1329 in linear values.
  ExpectField(GetColor("Color"), "102", GetTexture<ConstantTexture>(material.color_id).rgb.r, 0.1329f);
  ExpectPercent("Roughness", std::get<GlassMaterial>(material.data).roughness_id);
  ExpectClick("Thin", std::get<GlassMaterial>(material.data).thin, true);

  ExpectCombo("Material Type", "Metal", material.type, MaterialType::kMetal);
  // Fetched again after each change of type, because the change replaces the alternative in the
  // variant and references to the previous one become invalid.
  const auto& metal = std::get<MetalMaterial>(material.data);
  // The expected numbers come from applying the preset to a fresh material, so they stay right if
  // the preset's values change.
  MetalMaterial copper;
  MetalPresets::Apply(copper, MetalPresets::Type::kCopper);
  ExpectCombo({"Metal", 1}, "Copper", metal.metallic_ior, copper.metallic_ior);
  ExpectField(Control("Tint").Below(), "51", metal.tint.r, 0.0331f);
  ExpectPercent("Roughness", metal.roughness_id);

  ExpectCombo("Material Type", "Water", material.type, MaterialType::kWater);
  const auto& water = std::get<WaterMaterial>(material.data);
  WaterMaterial pond;
  WaterPresets::Apply(pond, WaterPresets::Type::kPond);
  ExpectCombo("Preset", "Pond", water, pond);
  ExpectField(Control("Water Tint").Below(), "0", water.tint.r, 0);
  // 99 is held to the upper limit of 50.
  ExpectSlider("Clarity", "99", water.clarity_m, 50);
  ExpectSlider("Wave Strength", "0.9", water.wave_strength, 0.9f);

  ExpectClick("Enable", material.emission.enabled, true);
  EXPECT_FALSE(user.Finds("Texture")) << "water has no colour texture";
  ExpectSlider({"Temperature", 1}, "3000", material.emission.temperature_K, 3000);
  ExpectClick("Color", material.emission.mode, EmissionMode::kColor);
  ExpectField(Control("Color", 1).Below(), "51", material.emission.color.r, 0.0331f);
  // 5000 is held to the upper limit of 1000.
  ExpectField(Control("Power").Below(), "5000", material.emission.power, 1000);

  // The reset restores the defaults of the current type, so the material stays water, and it
  // clears the emission as well.
  ExpectClick("Reset Material", material.data, WaterMaterial());
  EXPECT_EQ(material.emission, Emission());
}

TEST_F(MaterialsPage, ShowsTheNumbersOfAPaintChart) {
  // The texture stores linear values, 0.216 for the byte 128. Shown without encoding it back, the
  // field would read about 55.
  GetTexture<ConstantTexture>(material.color_id).rgb = cgmath::DecodeSrgb({128 / 255.0f, 64 / 255.0f, 0});
  EXPECT_THAT(user.ReadValue(GetColor("Color")), testing::HasSubstr("128"));
  EXPECT_THAT(user.ReadValue(GetColor("Color").Next()), testing::HasSubstr("64"));
}

TEST_F(MaterialsPage, AsksTheHostAndThePreviewRenderer) {
  EXPECT_FALSE(user.Finds("Preview"));
  EXPECT_FALSE(user.IsEnabled("Reload")) << "it isn't from the host";
  world.ctx().get<MaterialPreviewMode>() = MaterialPreviewMode::kEnabled;
  entity.Emplace<SketchUpMaterial>();
  user.Choose({"Preview", "Reload"});
  // The inner parentheses keep the comma between the template arguments from splitting the macro's
  // argument.
  EXPECT_TRUE((entity.Has<MaterialPreviewRequest, ReloadSketchUpMaterial>()));
}

TEST_F(MaterialsPage, EditsPatternsAndTheirInputs) {
  const util::UUID id = material.color_id;
  // A reference to the component, which stays the same object while the combo below changes what
  // kind of texture it holds.
  const auto& texture = (edited = *world.GetByUUID(id)).Get<Texture>();
  user.Click(Control("Color").Below());
  ExpectField(Control("Color", 2).Below(), "51", GetTexture<ConstantTexture>(id).rgb.r, 0.0331f);

  ExpectCombo("Texture Type", "Checkerboard", texture.type, TextureType::kCheckers);
  const auto& checkers = GetTexture<BaseCheckersTexture<false>>(id);
  // Each square has a constant texture of its own, reached through its id in the pattern.
  ExpectField(GetColor("Even Texture"), "51", GetTexture<ConstantTexture>(checkers.even_texture_id).rgb.r, 0.0331f);
  ExpectField(GetColor("Odd Texture"), "51", GetTexture<ConstantTexture>(checkers.odd_texture_id).rgb.r, 0.0331f);
  // The first control of the row links the axes. While they are linked, typing 2 for one of them
  // gives {2, 2}.
  ExpectField(Control("Scale").Below().Next(2), "2", checkers.uv_transform.scale, {2, 2});
  // Unlinks the axes, so that the next edit changes x alone.
  user.Click(Control("Scale").Below());
  // Zero is raised to 0.001, which keeps the scale from collapsing the coordinates.
  ExpectField(Control("Scale").Below().Next(), "0", checkers.uv_transform.scale, {0.001f, 2});
  ExpectField(Control("Translation").Below().Next(), "-3", checkers.uv_transform.translation, {-3, 0});
  // Angles wrap into a full turn: -90 becomes 270.
  ExpectField(Control("Rotation").Below(), "-90", checkers.uv_transform.rotation, 270);
  // A comma is accepted as the decimal separator.
  ExpectField(Control("Rotation").Below(), "22,5", checkers.uv_transform.rotation, 22.5f);

  ExpectCombo("Texture Type", "Noise", texture.type, TextureType::kPerlinNoise);
  const auto& noise = GetTexture<BaseNoiseTexture<false>>(id);
  ExpectField(GetColor("Color B"), "51", GetTexture<ConstantTexture>(noise.texture_b_id).rgb.r, 0.0331f);
  ExpectSlider("Frequency", "3", noise.frequency, 3);
  ExpectSlider("Roughness", "0.9", noise.roughness, 0.9f);
  ExpectField(Control("Rotation").Below().Next(2), "30", noise.uvw_transform.rotation.z, 30);

  ExpectCombo("Texture Type", "Mix", texture.type, TextureType::kMix);
  auto& mix = GetTexture<BaseMixTexture<false>>(id);
  ExpectField(GetColor("Color A"), "51", GetTexture<ConstantTexture>(mix.texture_a_id).rgb.r, 0.0331f);
  // Makes the texture an input of itself. The page still has to draw and take the next edit,
  // instead of following the loop without end.
  mix.texture_b_id = id;
  ExpectSlider("Blend Amount", "0.1", mix.blend_amount, 0.1f);

  user.RightClick(Control("Color").Below());
  // Clearing replaces the whole pattern with a constant black.
  ExpectClick("Clear", texture, ConstantTexture{{0, 0, 0}});
}

TEST_F(MaterialsPage, EditsImageTextures) {
  const util::UUID id = material.opacity_id;
  OpenPanel(id);
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {"/mask.png"});
  // A copy and not a reference, because it is compared after the click.
  const Texture before = edited.Get<Texture>();
  user.Choose({Control("Texture Type").Below(), "Image"});
  user.WaitFor([&] { return edited.Has<ImageLoadRequest>(); });
  EXPECT_EQ(edited.Get<Texture>(), before) << "the value counts until the file is there";

  // Stands for the finished load: first an image texture without an image, then one that refers to
  // an image entity.
  auto& image = Become(id, FloatImageTexture());
  EXPECT_TRUE(user.Sees("No image loaded for the image texture."));
  image.image_id = GetId(AddImage("/maps/mask.png"));
  // The row shows only the file name, so the folder has to be found in the tooltip.
  EXPECT_EQ(user.ReadTooltip("mask.png"), "/maps/mask.png");
  EXPECT_TRUE(user.Sees("W: 4 px H: 2 px Byte"));
  ExpectCombo("Color Space", "Linear", image.color_space, ColorSpace::kLinear);
  ExpectCombo("Wrap Mode", "Clamp to Border", image.wrap_mode, WrapMode::kClamp);
  ExpectClick("Invert", image.invert, true);
  // The slider is in percent, so 60 is stored as 0.6.
  ExpectSlider("Multiplier", "60", image.multiplier, 0.6f);
  ExpectCombo("Channel", "Alpha", image.channel, Channel::kAlpha);

  const UvMapping turned{{.rotation = 90}};
  ExpectField(Control("Rotation").Below(), "90", image.mapping, turned);
  // Each projection remembers its own settings. Tri-Planar first starts from its defaults, UV then
  // returns with its rotation of 90, and Tri-Planar comes back with the blend of 0.25.
  ExpectClick("Tri-Planar", image.mapping, BoxMapping());
  ExpectSlider("Blend", "25", image.mapping, BoxMapping{.blend = 0.25f});
  ExpectClick("UV", image.mapping, turned);
  ExpectClick("Tri-Planar", image.mapping, BoxMapping{.blend = 0.25f});

  user.Click({"Reload", 1});
  EXPECT_TRUE(edited.Has<ReloadImageTexture>());
}

TEST_F(MaterialsPage, MakesANormalMapWhenOneIsLoaded) {
  // A constant isn't an image, so the row counts as not configured although the id is set.
  material.normal_map.normal_id = GetId(CreateTextureEntity(world, FloatConstantTexture{1}));
  EXPECT_TRUE(user.Sees("No texture configured"));
  user.RightClick(Control("Image").Below());
  user.Click("Edit");
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {"/bumps.png"});
  user.Click("Load Image");
  // Looked up after the click, through the id that the material holds by then.
  const Entity texture = world.GetByUUID(material.normal_map.normal_id).value();
  user.WaitFor([&] { return texture.Has<ImageLoadRequest>(); });
  EXPECT_EQ(texture.Get<Texture>().type, TextureType::kConstant) << "an image texture without an image can't be saved";

  // 9 is held to the upper limit of 5.
  ExpectSlider("Strength", "9", material.normal_map.strength, 5);
  ExpectClick("DirectX", material.normal_map.type, NormalMapType::kDirectX);
  user.RightClick(Control("Image").Below());
  ExpectClick("Reset", material.normal_map, {});
}

TEST_F(MaterialsPage, MapsAllImagesAtOnce) {
  // Both textures are still constants here, so there is no image to map.
  EXPECT_FALSE(user.IsEnabled("Texture Mapping…"));
  const BoxMapping own{.blend = 0.1f};
  const auto& color = Become(material.color_id, ImageTexture()).mapping;
  // Begins with a projection and a blend of its own, to show what the shared panel overwrites and
  // what it leaves alone.
  const auto& roughness = Become(GetPbr().roughness_id, FloatImageTexture{.mapping = own}).mapping;
  edited = *world.GetByUUID(material.color_id);
  user.Click("Texture Mapping…");

  ExpectField(Control("Rotation").Below(), "90", color, UvMapping{{.rotation = 90}});
  EXPECT_EQ(roughness, ImageMapping(own)) << "it has another projection";
  // Brings the colour to the same projection as the roughness, so the edits below apply to the
  // roughness too.
  ExpectClick("Tri-Planar", color, BoxMapping());
  edited = *world.GetByUUID(GetPbr().roughness_id);
  // Only the edited part is passed on: the scale becomes 3 on all axes while the roughness keeps
  // its blend of 0.1. The slider below then changes the blend and keeps the scale.
  ExpectField(Control("Scale").Below().Next(), "3", roughness, BoxMapping{{.scale = {3, 3, 3}}, 0.1f});
  ExpectSlider("Blend", "75", roughness, BoxMapping{{.scale = {3, 3, 3}}, 0.75f});

  // Goes back to the mappings from before the panel was opened, not to defaults: the roughness
  // gets its blend of 0.1 again, and the colour its UV projection.
  ExpectClick("Reset", roughness, own);
  EXPECT_EQ(color, ImageMapping(UvMapping()));
  user.Click("Done");
  EXPECT_TRUE(user.Sees("Material Type"));
}

TEST_F(MaterialsPage, SavesAMaterialOnceTheFormIsFilled) {
  world.ctx().get<config::AppSettings>().asset_author_name = "Ada";
  // This asset supplies the categories and tags that the form suggests below.
  AddAsset(world, {asslib::AssetType::kMaterial, "a", "A", {}, {"Brick", "Bronze", "Wood"}, {"rough", "round"}});
  user.Click("Save Material…");
  // Name and author are already filled in from the entity and the settings, but the category is
  // missing.
  EXPECT_FALSE(user.IsEnabled("Save Material"));

  user.Click(Control("Category").Below());
  user.Type("Br");
  EXPECT_TRUE(user.Sees("Brick Bronze"));
  // "Br" leaves Brick and Bronze. One step down from the first suggestion reaches Bronze, which
  // Enter takes, closing the list.
  user.Press("DownArrow");
  user.Press("Enter");
  EXPECT_FALSE(user.Sees("Brick"));

  user.Click(Control("Tag").Below());
  user.Type("ro");
  user.Choose({"round", "Add Tag"});
  for (const char* tag : {"Blue", "old"}) user.Enter(Control("Tag").Below(), tag);
  // A click on a tag that was added removes it again.
  user.Click("old");
  user.Click(Control("Tag").Below());
  // Left in the field without being added; saving has to include it all the same.
  user.Type("typed only");
  user.Click("Save Material");

  const auto& request = entity.Get<MaterialSaveRequest>();
  EXPECT_EQ(request.material_name + request.author_name + request.category, "OakAdaBronze");
  // The tags come out sorted, not in the order of entry, in which "round" was first.
  EXPECT_THAT(request.tags, testing::ElementsAre("Blue", "round", "typed only"));
  EXPECT_TRUE(user.Sees("Material Type"));
}

}  // namespace
