/*
 * Writes models with the test writer, or puts files together from single records, and checks what
 * the parser makes of them. The first part sends whole models through a range of versions and
 * lists the error texts. The later parts build zipped and old files by hand to reach details the
 * writer does not produce: odd XML, linked records, unknown entities, endless nesting and cut
 * files. ErrorOf turns an exception into text so that errors can be compared like values.
 */
#include "openskp/SkpFile.h"

#include <gmock/gmock.h>

#include "SkpWriter.h"
#include "TemporaryFolder.h"
#include "openskp/SkpParseError.h"

namespace openskp {
namespace {

using namespace testing;
namespace w = skp_writer;
using w::Raw, w::Record, w::Text, w::U16, w::U32, w::U8, w::Zeros;

SkpModel Parse(const std::string& file, const ParseOptions& options = {}) {
  return parse_skp_model(w::AsBytes(file), options);
}

// Runs the action and returns the description of what it throws, including the cause after a colon
// where there is one. An action that succeeds gives "no error", which then shows up as a mismatch.
// Exceptions not derived from std::exception pass through.
template <typename Action>
std::string ErrorOf(const Action& action) {
  try {
    action();
  } catch (const std::exception& error) {
    return describe_error(error);
  }
  return "no error";
}

// Resolves the first loop, the outer one, to points in their stored order. Comparing with a
// written square therefore also checks the start and the direction. A face without loops or with
// an unknown vertex makes at() throw.
std::vector<Point> OuterLoop(const GeometryBuilder& geometry, const Face& face) {
  std::vector<Point> points;
  const auto loops = loop_vertices(geometry, face);
  for (const Id id : loops.at(0)) points.push_back(geometry.vertices.at(id));
  return points;
}

// Runs each TEST_P below once for each listed version, and the version becomes the test's name.
class EveryVersion : public TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(SkpFile, EveryVersion, Values(6, 13, 14, 17, 19, 20, 21), PrintToStringParamName());

TEST_P(EveryVersion, GivesTheModelThatWasWritten) {
  const Projection twice = {2, 0, 0, 0, 2, 0, 0, 0, 1};
  // The edge that the two unit squares have in common. It is marked smooth on one face and has to
  // come back as one shared edge, hence the count of 1 below.
  const w::Loop seam = {{1, 0, 0}, {1, 1, 0}};
  const w::Model written{
      .materials = {{"Bob's red", {200, 10, 20}, 0.25}, {.name = "Wood", .picture = "pixels"}},
      .layers = {{"Layer0"}, {"Roof", true}},
      .definitions = {{"Pair",
                       {{.loops = {w::Square(1)}, .material = 1, .smooth = seam, .projection = twice},
                        {.loops = {w::Square(1, 1)}, .layer = 1, .hidden = true}}}},
      .root = {.instances = {{0, "First", {1, 2, 3}, 0.5, 0, 1, {{"dynamic_attributes", {"lenx", "10"}}}}}}};

  const SkpModel model = Parse(w::WriteSkp(written, GetParam()));

  EXPECT_EQ(model.version, "{" + std::to_string(GetParam()) + ".0.1}");
  EXPECT_THAT(model.incomplete_lists, IsEmpty());
  EXPECT_THAT(model.layers, ElementsAre(FieldsAre("Layer0", Rgb{1, 2, 3}, false, _), FieldsAre("Roof", _, true, _)));

  const Instance& instance = model.root.geometry.instances.at(0);
  EXPECT_EQ(instance.name, "First");
  EXPECT_EQ(instance.layer, "Roof");
  // The divisor applies to the whole point: (1 + 1, 2, 3) / 0.5 = (4, 4, 6).
  EXPECT_EQ(transform_point(apply_divisor(instance.transform), {1, 0, 0}), (Point{4, 4, 6}));
  EXPECT_THAT(instance.dynamic_attributes, ElementsAre(Pair("lenx", "10")));
  // The 0.25 given to the writer comes back as its complement, 0.75.
  EXPECT_THAT(*find_material(model, *instance.material_id),
              FieldsAre("Bob's red", 200, 10, 20, 255, 0.75, _, _, false, 0));

  const GeometryBuilder& pair = model.definitions.at(*instance.definition_id).geometry;
  ASSERT_EQ(pair.faces.size(), 2u);
  // Relies on the faces being ordered by id and on the first written face having the lowest.
  const Face &left = pair.faces.begin()->second, &right = pair.faces.rbegin()->second;
  EXPECT_EQ(OuterLoop(pair, left), w::Square(1));
  EXPECT_EQ(OuterLoop(pair, right), w::Square(1, 1));
  EXPECT_EQ(std::ranges::count_if(pair.edges, [](const auto& edge) { return edge.second.smooth; }), 1);
  EXPECT_EQ(left.front.projection, twice);
  EXPECT_THAT(*find_material(model, *left.front.material)->texture,
              FieldsAre(EndsWith("picture.png"), 50, 25, Pointee(SizeIs(6))));
  EXPECT_TRUE(right.hidden && !left.hidden);
  EXPECT_EQ(right.layer, "Roof");
}

TEST_P(EveryVersion, ReadsAModelWithoutMaterialsAndDefinitions) {
  const w::Model written{.layers = {{"A"}, {"B"}}, .root = {.faces = {{.loops = {w::Square(1)}, .layer = 1}}}};

  const SkpModel model = Parse(w::WriteSkp(written, GetParam()));

  ASSERT_EQ(model.root.geometry.faces.size(), 1u);
  EXPECT_EQ(model.root.geometry.faces.begin()->second.layer, "B");
  // The file has no Layer0, so the reader adds one behind the layers it found.
  EXPECT_EQ(model.layers.back().name, "Layer0");
}

TEST(SkpFile, SaysWhyAFileCannotBeRead) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder / "folder.skp");
  // The checks come in order: the file has to exist, then have the right extension in upper or
  // lower case, then open. A folder passes the first two and fails at the last.
  EXPECT_THAT(ErrorOf([&] { read_skp_file(folder / "none.skp"); }), HasSubstr("File not found"));
  EXPECT_EQ(ErrorOf([&] { read_skp_file(folder.Write("a.SKB", "")); }), "Expected a .skp file, got: .skb");
  EXPECT_THAT(ErrorOf([&] { read_skp_file(folder / "folder.skp"); }), StartsWith("Cannot open: "));
  // Reading does not look at the content, so two arbitrary bytes come back as they are.
  EXPECT_THAT(read_skp_file(folder.Write("A.SKP", "ab")), ElementsAre('a', 'b'));

  std::string bomb = w::ZippedFile({{"model.dat", "ab"}});
  // Offset 24 of an entry in the central directory of a ZIP file is the uncompressed size. It now
  // claims 1048576 bytes for an entry that holds 2.
  bomb.replace(bomb.find("PK\1\2") + 24, 4, U32(1 << 20));
  std::string damaged = w::ZippedFile({{"model.dat", "abcd"}});
  // The writer stores entries uncompressed, so the text can be found and changed in place. The
  // checksum of the entry then no longer matches.
  damaged.replace(damaged.find("abcd"), 1, "x");
  // In the MODEL.DAT case the offset 0x10 is 16: the first record takes 2 + 4 + 4 = 10 bytes, and
  // the tag and length of the second another 6. Its nine bytes of content would make a number of
  // 72 bits. The upper-case name is found as well.
  const std::pair<std::string, std::string> cases[] = {
      {"text", "Not a valid SketchUp file (bad header magic) | stage=header"},
      {damaged, "model.dat is damaged | stage=zip_extract"},
      {w::Header(21), "No ZIP container found | stage=zip_extract"},
      {w::Header(21) + "PK\3\4", "Invalid ZIP container | stage=zip_extract"},
      {w::ZippedFile({{"other", ""}}), "model.dat not found in ZIP container | stage=zip_extract"},
      {bomb,
       "ZIP entry 'model.dat' declares an implausible compression ratio (1048576 bytes from 2 bytes compressed) - "
       "likely a decompression bomb | stage=zip_extract"},
      {w::ZippedFile({{"MODEL.DAT", Record("F401", Record("0100", "abcd") + Record("F601 C409 DE05", Zeros(9)))}}),
       "Failed while processing record | stage=tlv_walk | record=1/2 | tag=F601 | offset=0x10: varint exceeds 64 bits"},
      {w::Header(8), "legacy .skp parse failed | stage=legacy_walk: no CMaterial or CLayer class record found"}};
  for (const auto& each : cases) EXPECT_EQ(ErrorOf([&] { Parse(each.first); }), each.second);
}

TEST(SkpFile, WritesATextureOrSaysWhyNot) {
  const TemporaryFolder folder;
  const Texture texture{.name = "a.png", .image_data = std::make_shared<const ByteBuffer>(3, 'x')};
  write_texture(texture, folder / "a.skp");
  EXPECT_EQ(read_skp_file(folder / "a.skp"), *texture.image_data);
  // On Linux /dev/full opens normally but refuses the data. Three bytes fit into a stream's
  // buffer, so the failure may appear only when that is flushed, and the writer has to check after
  // that.
  EXPECT_EQ(ErrorOf([&] { write_texture(texture, "/dev/full"); }), "Failed to write texture: /dev/full");
  EXPECT_EQ(ErrorOf([&] { write_texture({"a.png"}, folder / "b"); }), "Texture 'a.png' has no image data");
}

// The zipped layout

TEST(ZippedLayout, ReadsMaterialsFromLooseXml) {
  // The record in model.dat links the number 7 to the folder name a, and the first material gets
  // its id from it. The XML is deliberately untidy: single quotes, blanks around the equals sign
  // and tags that are never closed.
  const SkpModel model = Parse(w::ZippedFile({
      {"model.dat", Record("C832", Record("DC05", U16(7)) + Record("CC32", "a"))},
      {"materials/a/material.xml",
       "<materials><sk:Material Name = 'say \"&#x1F600;&amp;&#65;&no;\xFF' colorRed=\" 12x\" colorGreen='x' "
       "type='2' colorizeType='1' trans='1.5' useTrans='1'><texture textureFilename='gone.png'/>"},
      {"materials/a/other.jpg", "12"},
      {"materials/b/material.xml", "<material><texture/><image path='../../images/b.png'"},
      {"images/b.png", "345"},
  }));

  ASSERT_EQ(model.materials.size(), 2u);
  // Known and numeric entities are decoded, an unknown one stays as text and the stray byte \xFF
  // becomes U+FFFD. " 12x" reads as 12, while a colour that is no number or is absent becomes 128.
  // A trans of 1.5 is beyond the range and ends up as 0. As gone.png does not exist, the two bytes
  // come from the other picture in the folder.
  EXPECT_THAT(model.materials[0], FieldsAre("say \"\U0001F600&A&no;\uFFFD", 12, 128, 128, 255, 0, Optional(7),
                                            Optional(FieldsAre("gone.png", 0, 0, Pointee(SizeIs(2)))), true, 1));
  EXPECT_EQ(model.materials[1].name, "unknown");
  // The path is taken relative to the folder of the XML file, so two steps up from materials/b
  // lead to images/b.png.
  EXPECT_THAT(*model.materials[1].texture, FieldsAre("b.png", 0, 0, Pointee(SizeIs(3))));
}

TEST(ZippedLayout, ReadsStylesOfAnyLength) {
  // Far longer than a usual attribute, and it has to come back whole.
  const std::string name(200000, 'n');
  // The selection is made in two steps: one record ties key to the style A, and another names key
  // as the selected one.
  const std::string table =
      Record("7969 6C6B", Record("6F6B", "key") + Record("DC05 DE05", "A")) + Record("7A69", "key");
  const SkpModel model = Parse(w::ZippedFile({
      {"model.dat", Record("0602 7869", table + Record("7C69", "\2"))},
      {"styles/A/style.xml",
       "<s:style name='" + name +
           "'><s:item id='2002'><t:variant type='4'> 197121 </t:variant></s:item>"
           "<item id='5001'><variant><screenimage name='&lt;MODEL SPACE&gt;'/>"
           "<screenimage name='Logo' alpha='1'><image path='././logo.png'/></screenimage></variant></item>"},
      {"styles/A/logo.png", "12"},
  }));

  const RawStyle& style = model.styles.at(0);
  EXPECT_EQ(style.name, name);
  // Red is in the lowest byte: 197121 = 1 + 2 * 256 + 3 * 65536.
  EXPECT_EQ(style.color_2002, (Rgb{1, 2, 3}));
  EXPECT_THAT(style.items.at(2002), FieldsAre(4, "197121"));
  // The entry for the model space is left out. The dots in ././logo.png are resolved against the
  // folder of the style, which leads to the two bytes of styles/A/logo.png.
  EXPECT_THAT(style.screen_images,
              ElementsAre(FieldsAre("Logo", ElementsAre(Pair("alpha", "1")), _, _, Optional(SizeIs(2)))));
  EXPECT_TRUE(style.matches_selection && style.matches_selection_flagged && !style.matches_name_record);
}

TEST(ZippedLayout, ReadsViewsUnitsAndDimensions) {
  const std::string camera = Record("BC34", Record("BD34", Raw(1., 2., 3.)) + Record("BE34", Zeros(24)) +
                                                Record("C234", U8(0)) + Record("C334", Raw(80.)));
  const std::string page = Record("4871", Record("546F", Record("556F", "Front") + Record("DC05 DE05", "p")) +
                                              Record("4A71", camera) + Record("5071", "\1\1\1\7"));
  const std::string vertex = Record("C409", Record("DC05 DE05", "v") + Record("C509", Raw(1., 0., 0.)));
  const std::string instance =
      Record("6419", Record("D007 DC05 DE05", "i") + Record("6619", w::Placement({.origin = {0, 5, 0}})));
  // The first end of the dimension has its own point. The second refers to vertex v by way of the
  // instance i, so its place depends on both.
  const std::string dimension =
      Record("CC5B", Record("CD5B 0852", Record("0952", U32(1)) + Record("0A52", Raw(7., 8., 9.))) +
                         Record("CE5B 0852 0B52 FC53", Record("FD53", "v") + Record("FE53", "\1i")));

  const SkpModel model = Parse(w::ZippedFile({
      {"model.dat", Record("FA01", camera) + Record("0702 606D", Record("616D", page) + Record("626D", "p")) +
                        Record("F601", vertex + instance + dimension)},
      {"meta/meta.dat", Record("6400 6D00", "Meter")},
  }));

  // The record has neither an up vector nor an angle, so (0, 0, 1) and 35 are defaults.
  EXPECT_THAT(model.camera, Optional(FieldsAre(Point{1, 2, 3}, Point{}, Point{0, 0, 1}, 35, true, 80)));
  // The page counts as the selected one because its id p is repeated in the record behind it.
  EXPECT_THAT(model.pages, ElementsAre(FieldsAre("Front", _, ElementsAre("Layer0"), true)));
  // Vertex v at (1, 0, 0), moved by the instance to (0, 5, 0), gives (1, 5, 0).
  EXPECT_THAT(model.dimensions, ElementsAre(FieldsAre(_, _, Point{7, 8, 9}, Point{1, 5, 0}, _, _, _)));
  EXPECT_EQ(model.units, "Meter");
}

TEST(ZippedLayout, ReadsEveryKindOfAttribute) {
  const auto entry = [](const std::string& key, const std::string& tags, const std::string& value) {
    return Record("B636", key) + Record("A438 " + tags, value);
  };
  // The integer is read as signed, and a flag of 5 counts as true and prints as 1. The last entry
  // has two bytes where a flag has one, and becomes an empty text instead of stopping the parser.
  const std::string entries = entry("array", "AE38", Record("A438 A738", U32(-7)) + Record("A438 AA38", "\5")) +
                              entry("number", "A938", Raw(0.1)) + entry("point", "B438", Raw(1., 2.5, 1e21)) +
                              entry("wrong", "AA38", "ab");

  const SkpModel model = Parse(w::ZippedFile(
      {{"model.dat", Record("F601 8813 D007 DC05 DD05", Record("B436", "D") + Record("B536", entries))}}));

  EXPECT_THAT(
      attributes_to_strings(model.attribute_dictionaries.at("D")),
      ElementsAre(Pair("array", "-7,1"), Pair("number", "0.1"), Pair("point", "1,2.5,1e+21"), Pair("wrong", "")));
}

TEST(ZippedLayout, LeavesEndlessNestingRaw) {
  const auto nest = [](const std::string& tag) {
    std::string bytes;
    // Each record is a tag of two bytes and a length of four, and contains all the records after
    // it. With left more to come the length is 6 * left, down to an empty one in the middle. A
    // reader that calls itself for each level would go 100000 calls deep.
    for (int left = 100000; left >= 0; --left) bytes += tag + U32(6 * left);
    return bytes;
  };
  const std::string entities = Record("D007 DC05", nest("\xDD\x05")) + nest("\x89\x13") + nest("\xCC\x5B") +
                               Record("C409", Record("DC05 DE05", "v") + Record("C509", Zeros(24)));

  const SkpModel model =
      Parse(w::ZippedFile({{"model.dat", Record("F601 8813", entities)}, {"meta/meta.dat", nest(U16(100))}}));

  // The vertex stands behind the nested records, so it is found only if the reader steps over them
  // by their length.
  EXPECT_EQ(model.root.geometry.vertices.size(), 1u);
}

// The old layout

// A file up to its own entities.
w::OldFile BeginOldFile(int version, int entity_count) {
  w::OldFile file(version);
  file.WriteTables({});
  // The count is only what the file claims; the caller has to write the entities themselves. An
  // old entity has no length to skip it by, so a claim that is not met leaves the list incomplete.
  file.bytes += U32(0) + U32(entity_count);
  return file;
}

TEST(OldLayout, KeepsItsPlaceAcrossAnnotations) {
  for (const int version : {13, 17}) {
    // One wrong size in an annotation would shift all that follows, so the square and the page at
    // the end are the real proof that the reader kept its place.
    w::OldFile file = BeginOldFile(version, 8);
    const int line = file.BeginDrawing("CConstructionLine");
    // A base point, a direction and the range along it. The line starts 2 along x, and 1e21 counts
    // as no end at all, hence the nullopt below.
    file.bytes += Raw(0., 0., 0., 1., 0., 0., 2., 1e21) + Zeros(4) + U16(line);
    file.BeginDrawing("CConstructionPoint");
    file.bytes += Raw(1., 2., 3.) + Zeros(25);
    file.BeginDrawing("CImage");
    file.bytes += U16(0) + Zeros(13 * 8) + Text("") + Zeros(version > 13 ? 16 : 0);
    file.BeginDrawing("CSectionPlane");
    file.bytes += Raw(1., 0., 0., 5.) + Text("Cut") + Text("");
    file.BeginDrawing("CDimensionLinear");
    file.bytes += Text("5 m") + U16(0) + Zeros(37);
    const int vertex = file.WriteVertex({});
    file.bytes += U16(0) + U32(2) + U16(line) + U16(line) + U32(0) + Zeros(32) + U16(vertex) + Zeros(82);
    file.BeginDrawing("CText");
    file.bytes += U16(0) + Zeros(version > 13 ? 48 : 30);
    // Versions 13 and 17 differ in the length of some entities, so both run through the same list.
    if (version > 13) {
      file.WriteVertex({0, 0, 7});  // which the text holds on to
      file.bytes += U16(0) + Zeros(8 + 52);
    }
    file.bytes += U32(1) + U16(0) + U32(3) + U8(1) + Text(u"\U0001F600\xD800") + Zeros(5);
    file.WriteFace({{w::Square(1)}});
    file.bytes += Text("View") + Text("") + U32(0xC20) + Zeros(4) + U16(301) + U32(1);

    const SkpModel model = Parse(file.bytes);

    const GeometryBuilder& root = model.root.geometry;
    EXPECT_THAT(model.incomplete_lists, IsEmpty());
    EXPECT_THAT(root.guide_lines, ElementsAre(FieldsAre(_, _, Point{2, 0, 0}, std::nullopt)));
    EXPECT_THAT(root.guide_points, ElementsAre(Point{1, 2, 3}));
    EXPECT_THAT(root.section_planes, ElementsAre(FieldsAre(ElementsAre(1, 0, 0, 5), "Cut", "", false)));
    EXPECT_EQ(root.dimensions.at(0).text, "5 m");
    // The surrogate pair becomes one character, and the single half after it becomes U+FFFD.
    EXPECT_EQ(root.texts.at(0).text, "\U0001F600\uFFFD");
    ASSERT_EQ(root.faces.size(), 1u);
    EXPECT_EQ(OuterLoop(root, root.faces.begin()->second), w::Square(1));
    EXPECT_THAT(model.pages, ElementsAre(FieldsAre("View", _, ElementsAre("Layer0"), false)));
  }
}

TEST(OldLayout, KeepsWhatPrecedesAnUnknownEntityAndTells) {
  w::OldFile file = BeginOldFile(8, 5);
  file.WriteFace({{w::Square(1)}});
  file.BeginDrawing("CDimensionRadial");

  const SkpModel model = Parse(file.bytes);

  EXPECT_EQ(model.root.geometry.faces.size(), 1u);
  // The first field is empty because the list is the model's own, not that of a definition. One of
  // the five claimed entities was read.
  EXPECT_THAT(model.incomplete_lists,
              ElementsAre(FieldsAre(std::nullopt, 1, 5, "no legacy reader for CDimensionRadial")));
}

TEST(OldLayout, RefusesEndlessNesting) {
  w::OldFile file = BeginOldFile(8, 1);
  // Each edge begins inside the one before. The reader has to give up at a depth of its own
  // choice, before the stack runs out.
  for (int i = 0; i < 100000; ++i) file.BeginDrawing("CEdge");
  EXPECT_THAT(ErrorOf([&] { Parse(file.bytes); }), EndsWith("legacy objects nested too deeply"));
}

TEST(OldLayout, NeverTakesACutFileForWhole) {
  const std::string file = w::WriteSkp({.definitions = {{"A", {{{w::Square(1)}}}}}, .root = {.instances = {{0}}}}, 17);
  // Tries every length short of the whole file. A cut file may either throw SkpParseError or give
  // a model with one incomplete list; another kind of exception fails the test, as does a model
  // that claims to be complete.
  for (std::size_t size = 0; size < file.size(); ++size) {
    try {
      EXPECT_THAT(Parse(file.substr(0, size)).incomplete_lists, SizeIs(1)) << size;
    } catch (const SkpParseError&) {
    }
  }
}

}  // namespace
}  // namespace openskp
