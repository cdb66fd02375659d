/*
 * Checks how a World becomes JSON text and how such text becomes a World again. Most tests fill a
 * world, serialize it, and then either look at the text or read it into a second world and compare
 * components there. The path of the model counts on both sides: the writer takes it from the
 * SketchUpModel in the world's context, the reader gets it as an argument, and both use its folder
 * to handle image paths. Other tests feed stored or handwritten documents to the reader, to pin
 * down what it converts, skips or refuses.
 */
#include <gmock/gmock.h>

#include "TemporaryFolder.h"
#include "TestFolder.h"
#include "config/AppGlobals.h"
#include "imaging/ImageCache.h"
#include "util/Files.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/Animation.h"
#include "world/documents/Json.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/sketchup/SketchUpModel.h"

namespace world {
namespace {

using nlohmann::json;

// The model path may stay empty for documents without images on disk; tests that check such paths
// have to pass one.
bool Read(const std::string& text, World& world, const util::Path& model = {}) {
  return SketchUpSerializer::Deserialize(text, model, imaging::AggregateImageCache::MakeCache(), world);
}

std::string ReadFile(const char* name) { return util::ReadFile(util::Path(kTestFolder) / "documents" / name).value(); }

// The entity must exist and hold the component, since the result of the lookup isn't checked here.
template <class Component>
const Component& Get(const World& world, std::uint64_t id) {
  return world.GetByUUID(util::UUID(id))->Get<Component>();
}

// One entity of everything that a scene document holds.
void FillScene(World& world) {
  CreateCameraEntity(world, {.ortho_height = 0.8f});
  CreateEnvironmentEntity(world, MakeDefaultEnvironment());
  CreateRenderMethodEntity(world, {});
  CreateToneMappingEntity(world, {.exposure = 0.3f});
  CreateBloomGlareEntity(world, {.enable = true, .bloom_power = 0.1f});
  CreateAutoExposureEntity(world, {});
  // Sets the data but leaves the type at its default, so a caller that compares texts has to set
  // the type first.
  const Entity light = CreateLightEntity(world, "Sun", {.data = SpotLight{}}, {});
  light.Emplace<SketchUpSun>();
  light.Emplace<SketchUpComponentInstanceId>(7);
  // Needs more than 32 bits, so a persistent id that is narrowed on the way would change the text.
  light.Emplace<SketchUpPersistentInstanceId>(1LL << 40);
  // The two images cover both kinds of source: a file on the disk and data that comes from
  // SketchUp.
  CreateImageEntity(world, {.source = DiskImageRef{"wood", "/models/tex/wood.png"}});
  CreateImageEntity(world, MakeImageDataSource("bark", ImageSource::kSketchUp));
  for (std::uint32_t type = 0; type < 4; ++type) {
    Material material;
    material.Init(MaterialType(type), world);
    // The materials share one name; the persistent id, equal to the number of the type, tells them
    // apart.
    CreateMaterialEntity(world, "Material", material).Emplace<SketchUpPersistentMaterialId>(type);
  }
  CreateScatterEntity(world, "Lawn", {.inputs = {{.ref = {.name = "a"}}}});
  CreateObjectEntity(world, {});
}

TEST(SceneDocument, WrittenReadAndWrittenAgainIsTheSameText) {
  World world, copy;
  // Image paths are written relative to the model's folder, so the two texts are comparable only
  // when both worlds name the same model.
  for (World* each : {&world, &copy}) each->ctx().emplace<SketchUpModel>().path = "/models/house.skp";
  FillScene(world);
  // The reader makes the type match.
  world.get<Light>(world.view<Light>().front()).type = LightType::kSpot;
  const std::string text = SketchUpSerializer::Serialize(world);

  ASSERT_TRUE(Read(text, copy, "/models/house.skp"));

  EXPECT_EQ(SketchUpSerializer::Serialize(copy), text);
  // Writing must leave the world as it was, so a second pass over the source gives the same text.
  EXPECT_EQ(SketchUpSerializer::Serialize(world), text);
}

TEST(SceneDocument, ListsEntitiesAsTheyWereMadeUnderSortedKeys) {
  World world;
  // Taken from the running program, so the expected text holds for whatever version number is
  // current.
  const auto version = json(config::AppGlobals::GetVersionNumber()).at("version_number").dump();
  EXPECT_EQ(
      SketchUpSerializer::Serialize(world),
      "{\n    \"entities\": [],\n    \"lumentide_version\": {\n        \"version_number\": " + version + "\n    }\n}");

  // UUID 2 is made before UUID 1, so a writer that sorted by id instead of by creation would fail
  // here.
  world.CreateEntity(util::UUID(2), "b");
  world.CreateEntity(util::UUID(1), "a").Emplace<AutoExposureData>(true, 0.8f);
  const std::string text = SketchUpSerializer::Serialize(world);

  EXPECT_EQ(json::parse(text)["entities"], json::parse(R"([{"name": {"name": "b"}, "uuid": 2},
                            {"auto_exposure_data": {"compensation": 0.800000011920929, "enabled": true},
                             "name": {"name": "a"}, "uuid": 1}])"));
  // 0.8f widened to a double is 0.800000011920929. The comparison of parsed values above can't see
  // how many digits were written, so the text itself is searched too.
  EXPECT_THAT(text, testing::HasSubstr("\"compensation\": 0.800000011920929,"));
}

TEST(SceneDocument, ImagesInTheModelsFolderAreNamedRelativeToIt) {
  // Only what lies below /a/models is shortened. "tex/../wood.png" is first reduced to "wood.png",
  // "/a/modelsX" begins with the same letters but is another folder, and a path that is relative
  // already stays as it is.
  const std::pair<const char*, const char*> cases[] = {
      {"/a/models/tex/wood.png", "tex/wood.png"},       {"/a/models/tex/../wood.png", "wood.png"},
      {"/a/other/wood.png", "/a/other/wood.png"},       {"/a/modelsX/wood.png", "/a/modelsX/wood.png"},
      {"already/relative.png", "already/relative.png"},
  };
  World world;
  world.ctx().emplace<SketchUpModel>().path = "/a/models/house.skp";
  for (const auto& [path, written] : cases) CreateImageEntity(world, {.source = DiskImageRef{"key", path}});

  const json entities = json::parse(SketchUpSerializer::Serialize(world))["entities"];

  // Entities are written in the order they were made, so entity i belongs to case i.
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(entities[i]["image"]["disk_path"], cases[i].second);
    EXPECT_EQ(entities[i]["image"]["path"], cases[i].second);
    EXPECT_EQ(entities[i]["image"]["cache_key"], "key");
  }
}

TEST(SceneDocument, FindsTheImagesOfACopiedFolderThereAndThoseOfAModelSavedElsewhereWhereTheyWere) {
  const TemporaryFolder house, copied, elsewhere;
  // Empty files will do, because the test is about where an image is found and not about its
  // pixels.
  const util::Path original = house.Write("tex/wood.png", ""), copy = copied.Write("tex/wood.png", "");
  World world;
  world.ctx().emplace<SketchUpModel>().path = house / "house.skp";
  CreateImageEntity(world, {.source = DiskImageRef{"wood", original}});
  const std::string text = SketchUpSerializer::Serialize(world);

  // One text is opened as if the model lay in two other folders. In the first, tex/wood.png stands
  // beside the model and is taken from there. The second has no such file, so the reader must come
  // back to the original place.
  for (const auto& [folder, file] : {std::pair(copied.GetPath(), copy), std::pair(elsewhere.GetPath(), original)}) {
    World opened;
    ASSERT_TRUE(Read(text, opened, folder / "house.skp"));
    EXPECT_EQ(std::get<DiskImageRef>(FindNewest<ImageData>(opened)->source).disk_path, file);
  }
}

TEST(SceneDocument, WrittenDuringAnAnimationHoldsWhatTheUserHadSet) {
  const cgmath::LookAt view{{1, 2, 3}, {4, 5, 6}, {0, 0, 1}};
  const cgmath::Size<int> resolution{800, 600};
  World world, copy;
  CreateCameraEntity(world, {.ortho_height = 0.8f});
  CreateRenderMethodEntity(world, {.samples_per_pixel = 16, .ao_distance = 5});
  // While this is in the context, the writer takes view, resolution and samples per pixel from it.
  // So 1000 samples are read back and not the 16 of the render method, while ortho_height and
  // ao_distance, which it isn't given, still come from the components.
  world.ctx().emplace<AnimationRenderMode>(view, resolution, 1000);

  ASSERT_TRUE(Read(SketchUpSerializer::Serialize(world), copy));

  const Camera& camera = *FindNewest<Camera>(copy);
  EXPECT_EQ(camera.look_at, view);
  EXPECT_EQ(camera.resolution, resolution);
  EXPECT_EQ(camera.ortho_height, 0.8f);
  const RenderMethodData& method = *FindNewest<RenderMethodData>(copy);
  EXPECT_EQ(method.samples_per_pixel, 1000);
  EXPECT_EQ(method.ao_distance, 5);
}

// Scenes are stored for years: what this version wrote must stay what later ones read and write.
TEST(SceneDocument, StoredOneIsReadAndWrittenUnchanged) {
  World world;
  world.ctx().emplace<SketchUpModel>().path = "/models/house.skp";
  const std::string text = ReadFile("scene.json");

  ASSERT_TRUE(Read(text, world, "/models/house.skp"));

  // Only the entities are compared, because the writer puts the current version number beside
  // them.
  EXPECT_EQ(json::parse(SketchUpSerializer::Serialize(world))["entities"], json::parse(text)["entities"]);
}

TEST(SceneDocument, OfAnOlderVersionIsBroughtUpToDate) {
  World world;
  ASSERT_TRUE(Read(ReadFile("older_scene.json"), world, "/models/house.skp"));

  EXPECT_EQ(Get<EntityName>(world, 1).name, "Camera");
  EXPECT_EQ(Get<Camera>(world, 1).resolution, (cgmath::Size<int>{800, 600}));
  EXPECT_EQ(Get<EnvironmentData>(world, 2).data,
            decltype(EnvironmentData::data)(NishitaSky{.sun_elevation_degrees = 20, .power = 0.5f}));

  const auto& wall = Get<Material>(world, 3);
  EXPECT_EQ(wall.type, MaterialType::kPBR);
  EXPECT_EQ(wall.color_id, util::UUID(4));
  // The material holds just the id of its roughness, so the texture entity behind it is looked up
  // and must be a float constant of 1.
  EXPECT_EQ(Get<Texture>(world, std::get<PBRMaterial>(wall.data).roughness_id.Value()),
            Texture(FloatConstantTexture{1}));
  // This number doesn't fit into 32 bits either, so the reader must keep the full width.
  EXPECT_EQ(Get<SketchUpPersistentMaterialId>(world, 3).Value(), 12345678901234);
  EXPECT_EQ(std::get<DiskImageRef>(Get<ImageData>(world, 5).source).disk_path, "/models/textures/wood.png");
  EXPECT_EQ(Get<Texture>(world, 7), Texture(ConstantTexture{{0.25f, 0.25f, 0.25f}}));

  EXPECT_TRUE(world.GetByUUID(util::UUID(8))->Has<SketchUpSun>());
  EXPECT_EQ(Get<SketchUpPersistentInstanceId>(world, 8).Value(), 42);
  EXPECT_EQ(Get<ToneMappingData>(world, 9).tonemap_operator_type, ToneMappingOperator::kPbrNeutral);
  EXPECT_EQ(Get<BloomGlareData>(world, 9), BloomGlareData());
  EXPECT_EQ(Get<Scatter>(world, 10).inputs.size(), 2);
  // Entities 1 and 3 account for one camera and one material, which leaves room for exactly one
  // more of the two kinds.
  EXPECT_EQ(world.view<Camera>().size() + world.view<Material>().size(), 3);
}

TEST(SceneDocument, IsRefusedWithoutATrace) {
  World world;
  // The fourth document below brings its own entity with UUID 1. If a refused read left it behind,
  // the count would rise or the lookup would find that one instead.
  const Entity before = world.CreateEntity(util::UUID(1), "before");
  // The cases fail at different stages: broken JSON, no object, none of the known keys, a number
  // where the light's flag needs a boolean, a boolean as UUID, a number too large for floating
  // point, and deep nesting that is never closed. In the fourth, a good entity comes before the
  // bad one, so refusing it means taking back what was read.
  const std::string cases[] = {
      "{",
      "7",
      R"({"nodes": []})",
      R"({"entities": [{"uuid": 1}, {"uuid": 2, "light": {"enabled": 1}}], "lumentide_version": {}})",
      R"({"entities": [{"uuid": true}], "lumentide_version": {}})",
      R"({"entities": [{"uuid": 2, "camera": {"ortho_height": 1e999}}], "lumentide_version": {}})",
      std::string(100'000, '['),
  };
  for (const std::string& text : cases) {
    // The last case has 100'000 characters, so only the start is printed.
    EXPECT_FALSE(Read(text, world)) << text.substr(0, 100);
    EXPECT_EQ(world.view<util::UUID>().size(), 1);
    EXPECT_EQ(world.GetByUUID(util::UUID(1)), before);
  }
}

TEST(SceneDocument, TakesWhatItCan) {
  World world;
  // One of the two top keys is enough: here the entities are absent, further down the version is.
  EXPECT_TRUE(Read(R"({"lumentide_version": "any"})", world));
  // UUID 0, an element that is no object and an object without a UUID are passed over without
  // failing the whole document.
  EXPECT_TRUE(Read(R"({"entities": [{"uuid": 0}, 5, {"name": {}}], "lumentide_version": {}})", world));
  EXPECT_EQ(world.view<util::UUID>().size(), 0);

  // Here the brackets are closed, so this is valid JSON. Since it stands under a key that names no
  // component, the reader has to get past it without running out of stack.
  const std::string deep = std::string(100'000, '[') + std::string(100'000, ']');
  EXPECT_TRUE(Read(R"({"entities": [{"uuid": 9, "unknown": )" + deep + "}]}", world));
  // Leaves the world empty again, so that the count below covers just the two entities with UUID
  // 5.
  world.DeleteEntityByUUID(util::UUID(9));

  // The later of two with one UUID is found by it.
  EXPECT_TRUE(Read(R"({"entities": [{"uuid": 5, "name": {"name": "a"}}, {"uuid": 5, "name": {"name": "b"}}]})", world));
  EXPECT_EQ(world.view<util::UUID>().size(), 2);
  EXPECT_EQ(Get<EntityName>(world, 5).name, "b");
}

TEST(SceneDocument, TypesFollowTheDataThatIsThere) {
  World world;
  // In each entity the outer type contradicts the one beside the data. The inner one names what
  // the data holds and wins: the first is called PBR outside and Water inside, and becomes kWater.
  ASSERT_TRUE(Read(R"({"entities": [
    {"uuid": 1, "material": {"type": "PBR", "data": {"type": "Water", "data": {}}}},
    {"uuid": 2, "texture": {"type": "Image", "data": {"type": "Mix", "data": {}}}},
    {"uuid": 3, "light": {"type": "Area", "data": {"type": "Spot", "data": {}}}},
    {"uuid": 4, "environment": {"type": "Color", "data": {"type": "Texture", "data": {}}}}]})",
                   world));

  EXPECT_EQ(Get<Material>(world, 1).type, MaterialType::kWater);
  EXPECT_EQ(Get<Texture>(world, 2).type, TextureType::kMix);
  EXPECT_EQ(Get<Light>(world, 3).type, LightType::kSpot);
  EXPECT_EQ(Get<EnvironmentData>(world, 4).type, EnvironmentType::kTexture);
}

TEST(SceneDocument, NamesInUnknownEncodingsDontStopIt) {
  World world, copy;
  // The single byte E9 isn't valid UTF-8, which JSON text has to be. It comes back as the
  // replacement character U+FFFD, whose UTF-8 bytes are EF BF BD.
  world.CreateEntity(util::UUID(1), "caf\xe9");

  ASSERT_TRUE(Read(SketchUpSerializer::Serialize(world), copy));

  EXPECT_EQ(Get<EntityName>(copy, 1).name, "caf\xef\xbf\xbd");
}

}  // namespace
}  // namespace world
