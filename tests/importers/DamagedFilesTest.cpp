/*
 * Feeds damaged and odd scene files to the importers and checks the message that the user would
 * get. ErrorOf takes a file through a fresh folder and a fresh world and gives back the cause of
 * the failure, or an empty text when the file opens. The inputs are small seed scenes with a piece
 * swapped by Replace, or binary records put together by hand. Seeds are opened unharmed in the
 * tests too, so that a refusal can be put down to the edit.
 */
#include <gmock/gmock.h>

#include <cstdint>
#include <cstring>
#include <functional>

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
  // Reached when the import fails, so the importer must have left an ImportFailure in the context
  // by then. Its cause must not be empty, as an empty text means success to the callers.
  return world.ctx().get<ImportFailure>().cause;
}

// Swaps the first match only, in a copy, so the seed stays whole. The old text must occur:
// otherwise find gives npos and replace throws std::out_of_range, which fails the test instead of
// letting it run on an unchanged file.
std::string Replace(std::string text, std::string_view old, std::string_view by) {
  return text.replace(text.find(old), old.size(), by);
}

// Adds a record of a binary FBX file, and those in it.
void AddFbxRecord(std::string& file, const std::string& name, char property_count, const std::string& properties,
                  const std::function<void()>& add_records = {}) {
  const std::size_t begin = file.size();
  // The fixed part takes 13 bytes: 4 for the end offset, 4 for the property count, 4 for the size
  // of the properties and 1 for the length of the name. Sizes are written as a single byte plus
  // zeros, so properties and names must stay below 256 bytes.
  file += std::string(4, '\0') + property_count + std::string(3, '\0') + static_cast<char>(properties.size()) +
          std::string(3, '\0') + static_cast<char>(name.size()) + name + properties;
  if (add_records) {
    add_records();
    // A list of nested records ends with an empty one, which is 13 zero bytes, as long as the
    // fixed part above.
    file.append(13, '\0');
  }
  // The end is counted from the start of the file and is known only once the nested records are
  // in, so it is filled in last. The place is kept as an index because appending can move the
  // string's memory.
  const auto end = static_cast<std::uint32_t>(file.size());
  std::memcpy(&file[begin], &end, sizeof(end));
}

// With a model that stands in itself.
std::string MakeBinaryFbxLoop() {
  // The lengths are passed along because the texts hold zero bytes, at which a plain literal would
  // be cut off.
  const std::string id("L\2\0\0\0\0\0\0\0", 9), type("S\2\0\0\0OO", 7);
  std::string file("Kaydara FBX Binary  \0\x1a\0\xe8\x1c\0\0", 27);
  AddFbxRecord(file, "Objects", 0, "", [&] { AddFbxRecord(file, "Model", 1, id); });
  // The same id stands for both ends of the connection, so object 2 becomes its own parent. An
  // importer that walks up or down the tree without a check would never come to an end.
  AddFbxRecord(file, "Connections", 0, "", [&] { AddFbxRecord(file, "C", 3, type + id + id); });
  return file;
}

TEST(DamagedFiles, PlyFilesAreRefusedWhereverTheyEnd) {
  const std::string ply = MakeSmallPly();
  EXPECT_EQ(ErrorOf("a.ply", ply), "");
  // Tries each shorter length from an empty file to one that lacks just its last byte, so cuts
  // fall inside the header as well as the data.
  for (std::size_t size = 0; size < ply.size(); ++size) {
    EXPECT_NE(ErrorOf("a.ply", ply.substr(0, size)), "") << size << " of " << ply.size() << " bytes";
  }
}

TEST(DamagedFiles, GltfFilesOpenWithFaultsThatDoNoHarm) {
  // Parts refer to each other by name here, not by index. The sizes agree, as 3 corners of 3
  // floats of 4 bytes make 36 bytes, which leaves the version as the thing under test.
  constexpr const char* kOldGltf = R"({"asset":{"version":1},"scene":"s","scenes":{"s":{"nodes":["n"]}},
    "nodes":{"n":{"meshes":["m"]}},"meshes":{"m":{"primitives":[{"attributes":{"POSITION":"a"}}]}},
    "accessors":{"a":{"bufferView":"v","byteOffset":0,"componentType":5126,"count":3,"type":"VEC3"}},
    "bufferViews":{"v":{"buffer":"b","byteOffset":0,"byteLength":36}},"buffers":{"b":{"byteLength":36,
      "uri":"data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"}}})";
  EXPECT_EQ(ErrorOf("a.gltf", kOldGltf), "") << "with its version as a number";
  EXPECT_EQ(ErrorOf("a.gltf", Replace(kSmallFigure, R"("byteLength":24}],)",
                                      R"("byteLength":24},{"buffer":1,"byteLength":99}],)")),
            "")
      << "with an unused view that reaches too far";
}

TEST(DamagedFiles, EndInAMessage) {
  const std::string picture(4000, 'A');
  // A list of properties with a length below zero.
  const std::string binary_fbx = std::string("Kaydara FBX Binary  \0\x1a\0\x4c\x1d\0\0", 27) +
                                 std::string("\x43\0\0\0\0\0\0\0\1\0\0\0\0\0\0\0", 16) + "\xf7" +
                                 std::string(7, '\xff') + "\1A" + std::string(100, 'D');
  EXPECT_EQ(ErrorOf("a.dae", kSmallCollada), "");
  // Shared with another list, whose values lie before its own.
  EXPECT_EQ(ErrorOf("a.dae", Replace(Replace(kSmallCollada, R"("9">0 0 0 1 0 0 0 1 0)",
                                             R"("18">7 7 7 0 0 0 7 7 7 1 0 0 7 7 7 0 1 0)"),
                                     R"(stride="3")", R"(offset="3" stride="6")")),
            "");
  EXPECT_EQ(ErrorOf("a.gltf", kSmallFigure), "");
  const std::string fbx = MakeSmallFbx(picture + "AA=="), parent = R"("OO",2,0)";
  EXPECT_EQ(ErrorOf("a.fbx", fbx), "");
  // As a mesh that stands in the bone that bends it.
  EXPECT_EQ(ErrorOf("a.fbx", Replace(fbx, parent, parent + "\nC: \"OO\",2,4\nC: \"OO\",3,2")), "");

  // Holds the file name, the content and a part of the expected message. Several numbers are
  // chosen to break arithmetic: 18446744073709551615 is the largest unsigned 64-bit value, so
  // adding an offset wraps around, while -9.2e19 and 1e300 fit no 64-bit integer. 4000000000
  // vertices exceed a signed 32-bit count. The changed PLY face names vertex 3 of 3, one past the
  // end as they count from 0.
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
      {"a.dae", Replace(kColladaFigure, "</COLLADA>", ""), "malformed XML"},
      {"a.fbx", MakeSmallFbx(picture + "!AAA"), "a picture in it can't be decoded"},
      {"a.fbx", MakeSmallFbx(picture + "\"\nlittle_text } \""), "a picture in it can't be decoded"},
      {"a.fbx", Replace(MakeSmallFbx(picture + "!AAA"), "{\n    Content", "{ Content"),
       "a picture in it can't be decoded"},
      {"a.fbx", binary_fbx, "the file is damaged"},
      {"a.fbx", Replace(fbx, parent, parent + "\nC: \"OO\",2,2"), "an object in it contains itself"},
      {"a.fbx", Replace(Replace(fbx, "Texture: 3", "Model: 3"), parent, parent + "\nC: \"OO\",2,3\nC: \"OO\",3,2"),
       "an object in it contains itself"},
      {"a.fbx", MakeBinaryFbxLoop(), "an object in it contains itself"},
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
  // A file that opens by mistake fails here too, since its empty text contains none of the
  // messages.
  for (const auto& [name, content, message] : cases) EXPECT_THAT(ErrorOf(name, content), HasSubstr(message));
}

}  // namespace
}  // namespace importer
