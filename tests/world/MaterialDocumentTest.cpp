/*
 * Checks the JSON documents that carry materials between worlds: which entities are written and in
 * what order, whether a material survives the trip, and where image paths lead after reading. Most
 * tests build a document, by serializing a world or by hand as JSON, read it into a world and look
 * the entities up by their UUIDs, which the document preserves. The folder given to Read decides
 * how relative image paths are resolved.
 */
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/scene/Light.h"

namespace world {
namespace {

using nlohmann::json;
using testing::ElementsAre;
using testing::IsEmpty;

// Every call gets a cache of its own, so no image can carry over from one document to the next.
bool Read(const std::string& text, World& world, const util::Path& folder = {}) {
  return MaterialSerializer::Deserialize(text, folder, imaging::AggregateImageCache::MakeCache(), world);
}

std::vector<std::uint64_t> GetIds(const std::string& document) {
  // The array is copied out, because the parsed document is a temporary that is gone after this
  // statement.
  const json entities = json::parse(document)["entities"];
  std::vector<std::uint64_t> ids;
  for (const json& entity : entities) ids.push_back(entity["uuid"]);
  return ids;
}

TEST(MaterialDocument, HoldsTheEntitiesThatAreAskedForInThatOrder) {
  World world;
  const util::UUID a(1), b(2), missing(3);
  const Entity first = world.CreateEntity(a, "first");
  first.Emplace<Light>();
  world.CreateEntity(b, "second");

  // The unknown id 3 is dropped without an error, while b, asked for twice, is written twice: 2,
  // 1, 2.
  EXPECT_THAT(GetIds(MaterialSerializer::Serialize(world, std::vector{b, a, missing, b})), ElementsAre(2, 1, 2));
  EXPECT_THAT(GetIds(MaterialSerializer::Serialize(world)), ElementsAre(2, 1));
  // Entity 1 is the second in the list and has a Light in the world, but a material document
  // leaves that component out.
  EXPECT_FALSE(json::parse(MaterialSerializer::Serialize(world))["entities"][1].contains("light"));
}

TEST(MaterialDocument, CarriesAMaterialWithAllThatItIsMadeOf) {
  World world, library;
  const util::UUID image =
      CreateImageEntity(world, {.source = DiskImageRef{"wood", "/far/away/wood.png"}}).Get<util::UUID>();
  Material material;
  // The colour is set before Init, which keeps it and makes only the textures that are still
  // absent.
  material.color_id = CreateTextureEntity(world, ImageTexture{.image_id = image}).Get<util::UUID>();
  material.Init(MaterialType::kGlass, world);
  const Entity entity = CreateMaterialEntity(world, "Window", material);
  world.CreateEntity("somebody else's");

  const std::string text = SerializeMaterialToJson(world, entity);
  ASSERT_TRUE(Read(text, library));

  // The five are the image, the colour texture, the opacity and roughness textures from Init, and
  // the material. The unrelated entity stays behind.
  EXPECT_EQ(library.view<util::UUID>().size(), 5);
  EXPECT_EQ(library.GetByUUID(entity.Get<util::UUID>())->Get<Material>(), material);
  EXPECT_EQ(library.GetByUUID(image)->Get<ImageData>(), world.GetByUUID(image)->Get<ImageData>());
  // Writing the copy again has to give the same text, which also covers ids, names and order.
  EXPECT_EQ(SerializeMaterialToJson(library, *library.GetByUUID(entity.Get<util::UUID>())), text);
}

TEST(MaterialDocument, FindsItsImagesFromItsOwnPathAndFromARelativeFolder) {
  const TemporaryFolder pack;
  const util::Path image = pack.Write("wood.png", "");
  const util::Path file = pack.Write("material.json", "");
  // A braced list of name and value pairs becomes a JSON object, and one more pair of braces
  // around it makes an array with that single entity.
  const json document = {{"lumentide_version", {{"version_number", 1}}},
                         {"entities", {{{"uuid", 1}, {"image", {{"source", "Disk"}, {"path", "wood.png"}}}}}}};

  // The first path is that of the document, whose folder then counts; the second is the folder
  // itself, relative to the working directory. Both must lead to the same full image path.
  for (const util::Path& path : {file, util::Path(std::filesystem::relative(pack.GetPath()))}) {
    World world;
    ASSERT_TRUE(Read(document.dump(), world, path));
    EXPECT_EQ(std::get<DiskImageRef>(world.GetByUUID(util::UUID(1))->Get<ImageData>().source).disk_path, image)
        << path.ToString();
  }
}

TEST(MaterialDocument, OfAPackReadsNoImageFromElsewhere) {
  const TemporaryFolder pack;
  const util::Path folder = pack.GetPath();
  const util::Path own = folder / "images/wood.png";
  // A path that stays inside the pack is kept. One that is absolute or climbs out is cut down to
  // its file name and looked up in images, so ../../wood.png becomes images/wood.png. No image is
  // written here, as only the paths are compared.
  const struct {
    const char* path;
    util::Path read_from;
  } cases[] = {
      {"images/wood.png", own}, {"wood.png", folder / "wood.png"}, {"/etc/wood.png", own},
      {"../../wood.png", own},  {"images/../../wood.png", own},    {"C:/wood.png", own},
  };
  for (const auto& [path, read_from] : cases) {
    // The second entity names no source, so the rule for paths is checked for that form too.
    const json document = {
        {"lumentide_version", {{"version_number", 1}}},
        {"entities",
         {{{"uuid", 1}, {"image", {{"source", "Disk"}, {"path", path}}}}, {{"uuid", 2}, {"image", {{"path", path}}}}}}};
    World world;
    ASSERT_TRUE(Read(document.dump(), world, folder));

    const ImageData& disk = world.GetByUUID(util::UUID(1))->Get<ImageData>();
    EXPECT_EQ(std::get<DiskImageRef>(disk.source).disk_path.GetNormalized(), read_from);
    for (const std::uint64_t id : {1, 2}) {
      const util::Path& key = world.GetByUUID(util::UUID(id))->Get<ImageData>().GetCacheKey();
      // Normalizing resolves the .. steps, so a key that merely begins inside the folder and then
      // leaves it would not match.
      EXPECT_EQ((folder / key).GetNormalized(), read_from) << path;
    }
  }
}

TEST(MaterialDocument, NeedsItsVersion) {
  World world;
  EXPECT_TRUE(Read(R"({"lumentide_version": {}, "entities": []})", world));
  EXPECT_FALSE(Read(R"({"lumentide_version": {"version_number": "x"}, "entities": [{"uuid": 1}]})", world));
  EXPECT_FALSE(Read(R"({"entities": [{"uuid": 1}]})", world));
  // All three documents were read into this one world, so it also shows that a refused document
  // adds none of its entities.
  EXPECT_THAT(world.view<util::UUID>(), IsEmpty());
}

}  // namespace
}  // namespace world
