#include <gmock/gmock.h>

#include "SceneValues.h"
#include "SmallScenes.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"

namespace importer {
namespace {

using testing::HasSubstr;

// What the user reads; nothing when the file opens.
std::string ErrorOf(const std::string& name, std::string_view content) {
  const TemporaryFolder folder;
  world::World world;
  const std::string path = folder.Write(name, content);
  if (CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world)) return "";
  return world.ctx().get<ImportFailure>().cause;
}

std::string Replace(std::string text, std::string_view old, std::string_view by) {
  return text.replace(text.find(old), old.size(), by);
}

TEST(DamagedFiles, PlyFilesAreRefusedWhereverTheyEnd) {
  const std::string ply = MakeSmallPly();
  EXPECT_EQ(ErrorOf("a.ply", ply), "");
  for (std::size_t size = 0; size < ply.size(); ++size) {
    EXPECT_NE(ErrorOf("a.ply", ply.substr(0, size)), "") << size << " of " << ply.size() << " bytes";
  }
}

TEST(DamagedFiles, EndInAMessage) {
  const std::string picture(4000, 'A');
  // A list of properties with a length below zero.
  const std::string binary_fbx = std::string("Kaydara FBX Binary  \0\x1a\0\x4c\x1d\0\0", 27) +
                                 std::string("\x43\0\0\0\0\0\0\0\1\0\0\0\0\0\0\0", 16) + "\xf7" +
                                 std::string(7, '\xff') + "\1A" + std::string(100, 'D');
  EXPECT_EQ(ErrorOf("a.dae", kSmallCollada), "");
  EXPECT_EQ(ErrorOf("a.gltf", kSmallFigure), "");
  EXPECT_EQ(ErrorOf("a.fbx", MakeSmallFbx(picture + "AA==")), "");

  const std::tuple<const char*, std::string, const char*> cases[] = {
      {"a.dae", Replace(kSmallCollada, "0 1 2", "0 1 z"), "the corners of a face aren't numbers"},
      {"a.dae", Replace(kSmallCollada, R"(count="3")", R"(count="300000000")"), "the list 'a' is too short"},
      {"a.dae", Replace(Replace(kSmallCollada, "<triangles", "<polylist"), "</triangles", "</polylist"),
       "a list of faces doesn't say how many corners they have"},
      {"a.dae",
       Replace(Replace(Replace(kSmallCollada, "<triangles", "<tristrips"), "</triangles", "</tristrips"), "0 1 2", "0"),
       "the file is damaged, or too large for the memory"},
      {"a.dae",
       Replace(kSmallCollada, "<scene>", R"(<vertex_weights count="1"><vcount>1 1 1</vcount></vertex_weights><scene>)"),
       "a skeleton lacks vertices"},
      {"a.fbx", MakeSmallFbx(picture + "!AAA"), "a picture in it can't be decoded"},
      {"a.fbx", MakeSmallFbx(picture + "\"\nlittle_text } \""), "a picture in it can't be decoded"},
      {"a.fbx", Replace(MakeSmallFbx(picture + "!AAA"), "{\n    Content", "{ Content"),
       "a picture in it can't be decoded"},
      {"a.fbx", binary_fbx, "the file is damaged"},
      {"a.ply", Replace(MakeSmallPly(), {"\1\0\0\0\2", 5}, {"\1\0\0\0\3", 5}),
       "a face names a vertex that isn't there"},
      {"a.ply", Replace(MakeSmallPly(), "vertex 3", "vertex 4000000000"), "the file ends too early"},
      {"a.gltf", Replace(kSmallFigure, R"("skin":0)", R"("skin":9)"), "the file is damaged"},
      {"a.gltf", Replace(kSmallFigure, R"("count":3)", R"("count":4)"), "the file is damaged"},
      {"a.gltf", Replace(kSmallFigure, R"("byteLength":36)", R"("byteLength":-9.2e19)"), "the file is damaged"},
      {"a.gltf", Replace(kSmallFigure, R"("byteLength":24)", R"("byteLength":18446744073709551615)"),
       "the file is damaged"},
      {"a.gltf", Replace(kSmallFigure, R"("buffer":1)", R"("buffer":1,"byteOffset":1e300)"), "the file is damaged"},
  };
  for (const auto& [name, content, message] : cases) EXPECT_THAT(ErrorOf(name, content), HasSubstr(message));
}

}  // namespace
}  // namespace importer
