/*
 * Reads documents in the older form, where settings, lights and materials are trees of numbered
 * nodes, and checks the components they turn into. Small builders make such trees, and stored
 * example documents cover the broad cases. Input passes through text into the scene or the
 * material serializer, and the results are then looked up in the World by name and by texture id.
 * Other tests cover the limits on size and depth, the confinement of image paths to the pack, and
 * the rule that a refused document leaves the World unchanged.
 */
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "LogLines.h"
#include "TemporaryFolder.h"
#include "TestFolder.h"
#include "imaging/ImageCache.h"
#include "util/Files.h"
#include "world/Find.h"
#include "world/documents/Json.h"
#include "world/documents/MaterialSerializer.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/LoadImages.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpShadows.h"

namespace world {
namespace {

using nlohmann::json;
using testing::HasSubstr;

// This is a complete picture in the plain text form of PPM: one pixel wide and high, a highest
// value of 255, then red 200, green 100 and blue 50.
constexpr std::string_view kPicture = "P3 1 1 255 200 100 50\n";

json Load(const char* name) { return json::parse(*util::ReadFile(util::Path(kTestFolder) / "documents" / name)); }

// Each call makes its own cache, so no picture is carried over from one read to the next. Without
// a model path there is no folder in which relative images could be found.
bool ReadScene(const json& document, World& world, const util::Path& model = {}) {
  return SketchUpSerializer::Deserialize(document.dump(), model, imaging::AggregateImageCache::MakeCache(), world);
}

bool ReadPack(const json& document, World& world, const util::Path& folder = {}) {
  return MaterialSerializer::Deserialize(document.dump(), folder, imaging::AggregateImageCache::MakeCache(), world);
}

// An entry of Inputs maps the name of an input to the Id of another node, with 0 for an input that
// is not connected. Params holds plain values by name. Inputs left out are null, which turns into
// an object on the first write by key.
json MakeNode(int id, const char* type, json inputs = {}, json params = json::object()) {
  return {{"Id", id}, {"Type", type}, {"Name", ""}, {"Inputs", std::move(inputs)}, {"Params", std::move(params)}};
}

json MakeTree(std::vector<json> nodes) { return {{"Nodes", std::move(nodes)}}; }

// A material on top of mixes, each of which takes the next at the given inputs.
json MakeMixes(int count, const std::vector<const char*>& inputs) {
  // The material has id 1 and takes its colour from the first mix, so the mixes are numbered from
  // 2 to count + 1.
  std::vector<json> nodes = {MakeNode(1, "kDiffuseMaterial", {{"kColor", 2}})};
  for (int id = 2; id < count + 2; ++id) {
    nodes.push_back(MakeNode(id, "kMixTexture"));
    // With a count of 3, mix 2 takes 3, mix 3 takes 4, and mix 4 gets 0, which ends the chain. If
    // two inputs name the same next mix, the number of paths doubles at each level while the
    // document stays small.
    for (const char* input : inputs) nodes.back()["Inputs"][input] = id <= count ? id + 1 : 0;
  }
  return MakeTree(nodes);
}

// Returns the first match and needs an EntityName on each entity that has the component. An absent
// name throws, so the test fails with that name instead of using a bad reference.
template <class Component>
const Component& GetNamed(const World& world, const std::string& name) {
  for (const auto id : world.view<const Component>()) {
    if (world.get<EntityName>(id).name == name) return world.get<Component>(id);
  }
  throw std::out_of_range(name);
}

// An unknown id and a texture of another kind both throw, so each lookup also checks the kind of
// the texture.
template <class Kind>
const Kind& GetTexture(const World& world, util::UUID id) {
  return std::get<Kind>(world.GetByUUID(id).value().Get<Texture>().data);
}

float GetValue(const World& world, util::UUID id) { return GetTexture<FloatConstantTexture>(world, id).value; }
auto GetColor(const World& world, util::UUID id) { return GetTexture<ConstantTexture>(world, id).rgb; }

constexpr cgmath::RgbColor<float> Grey(float value) { return {value, value, value}; }

TEST(LegacyScene, BringsItsSettingsAndLights) {
  const TemporaryFolder folder;
  // The picture lies beside the model, where the relative path of the document leads. That is why
  // the key checked below is the full path of this file.
  const util::Path picture = folder.Write("images/wood.ppm", kPicture);
  World world;
  ASSERT_TRUE(ReadScene(Load("node_scene.json"), world, folder / "house.skp"));

  EXPECT_EQ(*FindNewest<Camera>(world), (Camera{.projection_type = ProjectionType::kOrthographic,
                                                .ortho_height = 12,
                                                .perspective_horizontal_fov_deg = 60,
                                                .perspective_enable_dof = true,
                                                .perspective_lens_radius = 0.5f,
                                                .resolution = {640, 4000},
                                                .pixel_filter_size = 2,
                                                .look_at = {{1, -5, 3}, {1, -4, 3}, {0, 0, 1}}}));
  EXPECT_EQ(*FindNewest<RenderMethodData>(world), (RenderMethodData{.samples_per_pixel = 64, .highlight_clamp = 4}));
  EXPECT_EQ(*FindNewest<ToneMappingData>(world), (ToneMappingData{.denoise = false,
                                                                  .exposure = 2,
                                                                  .vignette = 0.5f,
                                                                  .reinhard_white_point = 2,
                                                                  .backplate_type = BackplateType::kCheckers,
                                                                  .checkers_size = 8}));

  ASSERT_EQ(world.view<ImageData>().size(), 1) << "the environment and a material share it";
  const Entity image = *FindNewestEntity<ImageData>(world);
  EXPECT_EQ(image.Get<ImageData>().GetCacheKey(), picture);
  EXPECT_TRUE(std::holds_alternative<std::monostate>(image.Get<ImageData>().image)) << "the pixels come later";
  const TextureEnvironment sky = {image.Get<util::UUID>(), ColorSpace::kSRGB, {.rotation = {0, 0, 90}}, 1.5f};
  EXPECT_EQ(*FindNewest<EnvironmentData>(world), (EnvironmentData{true, EnvironmentType::kTexture, sky, true}));

  EXPECT_EQ(GetNamed<Light>(world, "Bulb"),
            (Light{.data = PointLight{60, 2}, .mode = LightMode::kColor, .temperature = 2000, .color = {1, 0.5f, 0}}));
  // The id does not fit in 32 bits, so a narrower type anywhere on the way would change it.
  EXPECT_EQ(GetNamed<SketchUpPersistentInstanceId>(world, "Bulb").Value(), 5'000'000'000);
  // It has no colour, so it keeps its temperature.
  EXPECT_EQ(GetNamed<Light>(world, "Spot"), (Light{.type = LightType::kSpot,
                                                   .data = SpotLight{.cone_angle_degrees = 45},
                                                   .enabled = false,
                                                   .temperature = 3200,
                                                   .color = {}}));
  EXPECT_EQ(std::get<DirectionalLight>(GetNamed<Light>(world, "SketchUp Sun").data), (DirectionalLight{3, 2}));
  // The sun carries a mark of its own besides its name, by which a later read finds it again.
  EXPECT_EQ(world.view<SketchUpSun>().size(), 1);
  EXPECT_TRUE(world.ctx().get<SketchUpShadows>().enabled);
}

TEST(LegacyScene, BringsEveryKindOfMaterialAndTexture) {
  // The log has to be caught before reading starts, since the messages come from the read itself.
  LogLines log;
  World world;
  // No model path is given here, so the picture cannot be found. Like the unknown nodes, this is
  // logged and does not make the read fail.
  ASSERT_TRUE(ReadScene(Load("node_scene.json"), world));
  EXPECT_EQ(world.view<Material>().size(), 7);
  EXPECT_THAT(log.Take(), testing::AllOf(HasSubstr("not a material node: kGeometryGroup"),
                                         HasSubstr("Unknown texture type: kUvTexture"),
                                         HasSubstr("Failed to load image from file 'images/wood.ppm'.")));
  // The return type is spelled out because auto alone would copy the Material. The lambda below
  // does return a copy, and it throws if the material is of another type.
  const auto material = [&](const char* name) -> const Material& { return GetNamed<Material>(world, name); };
  const auto pbr = [&](const char* name) { return std::get<PBRMaterial>(material(name).data); };

  EXPECT_EQ(GetNamed<SketchUpPersistentMaterialId>(world, "Varnish").Value(), 21);
  EXPECT_EQ(GetValue(world, pbr("Varnish").clearcoat_roughness_id), 0.25f);
  // Textures refer to each other by id, so a tree of nodes is followed one lookup at a time: from
  // the material to its checkers, and from there to the constant colour of the odd fields.
  const auto checkers = GetTexture<BaseCheckersTexture<false>>(world, material("Varnish").color_id);
  EXPECT_EQ(GetColor(world, checkers.odd_texture_id), Grey(0.1f));
  EXPECT_EQ(checkers.uv_transform, (Transform2D{.scale = {4, 2}}));

  EXPECT_EQ(material("Lamp").emission,
            (Emission{.enabled = true, .mode = EmissionMode::kColor, .color = {1, 0.5f, 0.25f}, .power = 2}));
  EXPECT_FALSE(material("Lamp").normal_map.enabled);

  EXPECT_EQ(GetValue(world, pbr("Mirror").metallic_id), 1);
  EXPECT_EQ(material("Mirror").emission, (Emission{.temperature_K = 3000}));
  EXPECT_EQ(GetValue(world, GetTexture<BaseCheckersTexture<true>>(world, material("Mirror").opacity_id).odd_texture_id),
            1);

  EXPECT_EQ(pbr("Toy").specular_ior, 2.7f);
  // The chain is roughness, then noise, then its second texture, which has to be a constant of
  // 0.5.
  EXPECT_EQ(GetValue(world, GetTexture<BaseNoiseTexture<true>>(world, pbr("Toy").roughness_id).texture_b_id), 0.5f);
  const auto mix = GetTexture<BaseMixTexture<false>>(world, material("Toy").color_id);
  const auto noise = GetTexture<BaseNoiseTexture<false>>(world, mix.texture_b_id);
  EXPECT_EQ(mix.blend_amount, 0.75f);
  EXPECT_EQ(noise.frequency, 3);
  EXPECT_EQ(noise.uvw_transform, (Transform3D{.scale = {2, 3, 4}}));

  const auto glass = std::get<GlassMaterial>(material("Pane").data);
  EXPECT_EQ(material("Pane").type, MaterialType::kGlass);
  // The roughness id is made during the read and cannot be known here. It is taken from the result
  // so that the other fields can be compared at once, and the texture behind it is checked next.
  EXPECT_EQ(glass, (GlassMaterial{glass.roughness_id, 1.5f, true, false}));
  EXPECT_EQ(GetTexture<BaseMixTexture<true>>(world, glass.roughness_id).blend_amount, 0.125f);

  EXPECT_EQ(std::get<MetalMaterial>(material("Copper").data).metallic_ior, (cgmath::Tuple3<float>{0.25f, 1, 1.25f}));

  EXPECT_EQ(GetValue(world, pbr("Velvet").clearcoat_roughness_id), 0.75f);
  EXPECT_EQ(GetColor(world, pbr("Velvet").sheen_tint_id), Grey(0.5f));
  EXPECT_EQ(GetColor(world, pbr("Velvet").specular_tint_id), Grey(1)) << "0 is no tint";
}

// The first read takes the older nodes and the second takes what Serialize wrote. Comparing the
// two texts covers whatever is saved, ids included, without listing the components.
TEST(LegacyScene, IsTheSameAfterSavingAndOpeningAgain) {
  World world, again;
  ASSERT_TRUE(ReadScene(Load("node_scene.json"), world));
  const std::string saved = SketchUpSerializer::Serialize(world);

  ASSERT_TRUE(ReadScene(json::parse(saved), again));
  EXPECT_EQ(SketchUpSerializer::Serialize(again), saved);
}

TEST(LegacyScene, MigratesOnlyWhatItHoldsAndOnlyWhenItIsOldEnough) {
  // Below version 9015 the exposure is converted to stops: 0.5 becomes -1, its logarithm to base
  // 2, while 0 and -3 have none and end at -10. An exposure that is not connected stays 0 and is
  // not converted. The sun uses its colour up to version 9016 and its temperature from 9017 on.
  const struct {
    int version;
    std::optional<float> stored;
    float exposure;
    LightMode mode;
  } cases[] = {
      {0, 0.5f, -1, LightMode::kColor},
      {9014, 0.0f, -10, LightMode::kColor},
      {9014, -3.0f, -10, LightMode::kColor},
      {9014, std::nullopt, 0, LightMode::kColor},
      {9015, 0.5f, 0.5f, LightMode::kColor},
      {9016, 4.0f, 4, LightMode::kColor},
      {9017, 0.5f, 0.5f, LightMode::kTemperature},
  };
  for (const auto& [version, stored, exposure, mode] : cases) {
    // Even a single number is stored with three parts, of which x is the one that counts.
    const json value = MakeNode(2, "kFloat", {}, {{"kValue", {{"x", stored.value_or(0)}, {"y", 0}, {"z", 0}}}});
    // Exposure and vignette share node 2. The vignette must show the stored number, limited to 0
    // to 1, so converting the exposure may not change the node itself: with -3 the exposure is -10
    // and the vignette 0.
    const json tone_mapping = MakeNode(1, "kTonemapping", {{"kExposure", stored ? 2 : 0}, {"kVignette", 2}});
    const json sun = MakeTree({MakeNode(3, "kDirectionalLight", {{"kColor", 4}}), MakeNode(4, "kColor")});
    World world;
    // A sun is already there before the read. The one in the document has to update it, which is
    // why the name stays and the count of lights is still 1 at the end.
    CreateLightEntity(world, "my sun", {}, {}).Emplace<SketchUpSun>();
    ASSERT_TRUE(ReadScene({{"LumentideVersion", version},
                           {"ToneMapping", MakeTree({tone_mapping, value})},
                           {"Lights", {{"SketchUpShadowNode", sun}}}},
                          world));

    EXPECT_EQ(FindNewest<ToneMappingData>(world)->exposure, exposure) << version;
    EXPECT_EQ(FindNewest<ToneMappingData>(world)->vignette, std::clamp(stored.value_or(0), 0.0f, 1.0f));
    EXPECT_EQ(GetNamed<Light>(world, "my sun").mode, mode) << version;
    EXPECT_EQ(world.view<Light>().size(), 1);
  }
}

TEST(LegacyScene, TakesEveryKindOfSetting) {
  // The document has this one section and no others, which also shows that no section depends on
  // another being there.
  const auto read = [](const char* section, std::vector<json> nodes) {
    World world;
    EXPECT_TRUE(ReadScene({{section, MakeTree(std::move(nodes))}}, world));
    return world;
  };
  for (const std::string name :
       {"Albedo", "AmbientOcclusion", "GeometricNormals", "GlobalIllumination", "ShadingNormals", "TextureCoordinates",
        "WorldCoordinates", "Alpha", "ShadingDpdu", "ShadingDpdv", "ShadingIncidence", "ShadingNormalsWithoutBump"}) {
    // A method that no longer has a name in RenderMethod is expected to fall back to global
    // illumination. Without a stored number of samples the result is 1000.
    const RenderMethod method = FindByName<RenderMethod>(name).value_or(RenderMethod::kGlobalIllumination);
    EXPECT_EQ(*FindNewest<RenderMethodData>(read("RenderMethod", {MakeNode(1, ("k" + name).c_str())})),
              (RenderMethodData{.method = method, .samples_per_pixel = 1000}));
  }

  const json camera = MakeNode(1, "kPerspectiveCamera", {{"kPixelFilter", 2}});
  // The camera is copied, because the World returned by read is gone at the end of this statement.
  const Camera boxed = *FindNewest<Camera>(read("Camera", {camera, MakeNode(2, "kBoxFilter")}));
  EXPECT_EQ(boxed, (Camera{.ortho_height = 40,
                           .perspective_horizontal_fov_deg = 90,
                           .pixel_filter_type = PixelFilterType::kBox,
                           .pixel_filter_size = 0.5f,
                           .look_at = {}}))
      << "a document without a transformation has no view";
  EXPECT_EQ(FindNewest<Camera>(read("Camera", {camera, MakeNode(2, "kNoFilter")}))->pixel_filter_type,
            PixelFilterType::kNone);

  EXPECT_FALSE(FindNewest<EnvironmentData>(read("Environment", {MakeNode(1, "kDisableEnvironment")}))->enabled);
  // A texture environment without a texture turns into a plain colour, since there is no image to
  // refer to.
  EXPECT_EQ(*FindNewest<EnvironmentData>(read("Environment", {MakeNode(1, "kTextureEnvironment")})),
            (EnvironmentData{.data = ColorEnvironment{{0.8f, 0.8f, 0.7f}, 1}}));
}

TEST(LegacyMaterial, IsReadFromItsPack) {
  const TemporaryFolder pack;
  // For a pack, relative image paths start at its folder and not at a model file.
  const util::Path picture = pack.Write("images/wood.ppm", kPicture);
  World world;
  ASSERT_TRUE(ReadPack(Load("node_material.json"), world, pack.GetPath()));

  const Material& oak = GetNamed<Material>(world, "Oak");
  const auto& pbr = std::get<PBRMaterial>(oak.data);
  const Entity image = *FindNewestEntity<ImageData>(world);
  EXPECT_EQ(image.Get<ImageData>().GetCacheKey(), picture);
  EXPECT_EQ(GetTexture<ImageTexture>(world, oak.color_id),
            (ImageTexture{.image_id = image.Get<util::UUID>(),
                          .wrap_mode = WrapMode::kClamp,
                          .color_space = ColorSpace::kLinear,
                          .mapping = UvMapping{{{2, 3}, {0.5f, 0.25f}, 360}}}));
  // The colour and the roughness refer to the same image entity. How it is read, such as by
  // channel or inverted, belongs to the texture and not to the image.
  EXPECT_EQ(GetTexture<FloatImageTexture>(world, pbr.roughness_id),
            (FloatImageTexture{.image_id = image.Get<util::UUID>(), .invert = true, .channel = Channel::kGreen}));
  // The id is taken from the result because it is made during the read. The loop below checks that
  // it and the other texture ids belong to entities that exist.
  EXPECT_EQ(oak.normal_map, (NormalMap{true, 2, true, NormalMapType::kDirectX, false, oak.normal_map.normal_id}));
  EXPECT_EQ(GetColor(world, pbr.specular_tint_id), Grey(1));
  for (const util::UUID id : oak.GetTextureIds()) EXPECT_TRUE(world.HasEntityUUID(id));
}

// Whatever path a document gives, just its file name is kept and looked for in the images folder
// of the pack. The three paths are an absolute one, one that climbs with slashes and one that
// climbs with backslashes, which must be treated alike on each platform.
TEST(LegacyMaterial, OpensNoImageOutsideOfItsPack) {
  const TemporaryFolder disk;
  const std::string secret = disk.Write("secret.ppm", kPicture);
  const util::Path pack = disk / "pack";
  // This file makes the pack folder exist, so that a path climbing out of it would really lead to
  // secret.ppm.
  disk.Write("pack/other.ppm", kPicture);

  for (const std::string& path : {secret, std::string("../secret.ppm"), std::string("images\\..\\..\\secret.ppm")}) {
    const json tree = MakeTree(
        {MakeNode(1, "kDiffuseMaterial", {{"kColor", 2}}), MakeNode(2, "kImageTexture", {}, {{"kImagePath", path}})});
    const json scene = {{"Materials", {{"Materials", {{{"MaterialId", 1}, {"MaterialData", tree}}}}}}};
    // The material is tried alone and inside a scene, because the two forms reach the image path
    // by different ways.
    for (const json& document : {tree, scene}) {
      // A fresh cache in each round keeps a picture loaded earlier from hiding or causing a
      // failure.
      const auto cache = imaging::AggregateImageCache::MakeCache();
      World world;
      ASSERT_TRUE(MaterialSerializer::Deserialize(document.dump(), pack, cache, world));

      const util::Path own = pack / "images/secret.ppm";
      EXPECT_EQ(*FindNewest<ImageData>(world), (ImageData{.source = DiskImageRef{own, own}})) << path;
      LoadImages(world, cache);
      // Even after loading, the cache has no pixels under the path that the document asked for.
      EXPECT_TRUE(std::holds_alternative<std::monostate>(cache->Get(pack / path))) << path;
    }
  }
}

TEST(LegacyDocument, IsRefusedWithoutATrace) {
  json late_fault = Load("node_scene.json");
  // The other sections stay valid, so whatever was read from them has to be dropped again. The id
  // 999 avoids the check for duplicates, which spans all sections, as the case with the same
  // camera tree in two of them shows.
  late_fault["Lights"]["SketchUpShadowNode"] = MakeTree({MakeNode(999, "kLightGroup")});
  const json camera = MakeTree({MakeNode(1, "kPerspectiveCamera")});
  // With two inputs each, 40 mixes are just 41 nodes but about 2^40 paths, so the limit has to
  // count the textures made and not the nodes. With one input, 200 mixes stay far below that limit
  // and fail by depth instead.
  const std::pair<json, const char*> cases[] = {
      {json::array(), "No entities found"},
      {json::object(), "No entities found"},
      {MakeTree({}), "Failed to deserialize material pack: Could not find a root node!"},
      {MakeTree({MakeNode(1, "kConstantTexture")}), "has no static input with id kMetallic."},
      {MakeMixes(40, {"kTextureA", "kTextureB"}), "more than 100000 textures"},
      {MakeMixes(200, {"kTextureA"}), "more than 200 levels"},
      {{{"Camera", 1}}, "Unexpected error during deserialization: Could not find nodes."},
      {{{"Camera", camera}, {"Environment", camera}}, "Found node with duplicate id: 1"},
      {late_fault, "Node of type kLightGroup has no static input with id kOn."},
  };
  for (const auto& [document, message] : cases) {
    LogLines log;
    World world;
    // This entity must survive. A count of 1 afterwards shows that the failed read neither added
    // to the World nor cleared it.
    world.CreateEntity("before");
    EXPECT_FALSE(ReadScene(document, world)) << message;
    EXPECT_THAT(log.Take(), HasSubstr(message));
    EXPECT_EQ(world.view<util::UUID>().size(), 1) << message;
    EXPECT_FALSE(world.ctx().contains<SketchUpShadows>());
  }

  World world;
  // One level fewer than the refused chain of 200 is still accepted, which fixes the limit
  // exactly.
  EXPECT_TRUE(ReadPack(MakeMixes(199, {"kTextureA"}), world));
}

}  // namespace
}  // namespace world
