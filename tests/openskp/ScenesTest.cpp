/*
 * Builds scenes from models that the writer puts into a file and the parser reads back. The
 * instanced scene keeps the tree and shares meshes, while the flat scene lists a mesh for each
 * occurrence. Both turn inches with z up into metres with y up, and both have to refuse models
 * whose expansion would not end or would grow too large.
 */
#include <gmock/gmock.h>

#include "SkpWriter.h"
#include "openskp/SkpFile.h"
#include "openskp/SkpParseError.h"
#include "openskp/scenes/FlatScene.h"
#include "openskp/scenes/InstancedScene.h"

namespace openskp {
namespace {

using namespace testing;
namespace w = skp_writer;

RawParsed Parse(const w::Model& model) { return parse_skp_buffer(w::AsBytes(w::WriteSkp(model, 21))); }

// A table, twice its size, with three legs.
const w::Model kTable{
    .materials = {{"Red", {255, 0, 0}}},
    .layers = {{"Layer0"}, {"Furniture", true}},
    .definitions = {{"Group#1", {{{w::Square(10)}}}},
                    {"Table",
                     {},
                     {{.name = "Leg 1", .origin = {0, 10, 0}, .dictionaries = {{"dynamic_attributes", {"name", "a"}}}},
                      {.name = "Leg 1", .dictionaries = {{"Info", {"label", "Left"}}}},
                      {.material = 0}}}},
    .root = {.instances = {{.definition = 1, .origin = {5, 0, 0}, .divisor = 0.5, .layer = 1}}}};

TEST(InstancedScene, SharesAMeshAmongInstancesOfOneColour) {
  // The divisor 0.5 doubles the table and its origin: 5 / 0.5 = 10 inches, or 0.254 m. The first
  // leg stands 10 inches along y inside it, which becomes 20 inches, or 508 mm.
  const InstancedScene scene = build_instanced_scene_raw(Parse(kTable));

  const InstancedNode& table = scene.root.children.at(0);
  EXPECT_EQ(table.name, "Table");
  EXPECT_FALSE(table.mesh_id);
  EXPECT_THAT(table.transform, ElementsAre(2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, DoubleEq(0.254), 0, 0, 1));
  // The legs are given no layer of their own and report Furniture, that of the table.
  const auto leg = [](const char* name, bool generated, const char* mesh) {
    return FieldsAre(name, generated, "Group#1", "Furniture", _, _, _, _, _, Optional(StrEq(mesh)), IsEmpty());
  };
  // The label from Info replaces the name of the second leg, while the third has no name and gets
  // one made from its definition. Its red paint also asks for a mesh of its own.
  ASSERT_THAT(table.children, ElementsAre(leg("Leg 1", false, "mesh_0"), leg("Left", false, "mesh_0"),
                                          leg("Component_1000", true, "mesh_1")));
  EXPECT_EQ(table.children[0].world_origin_mm, (Point{254, 508, 0}));
  EXPECT_EQ(scene.meshes.at(0).cache_key, "1000|1,2,3,255");
  EXPECT_THAT(scene.materials.at(scene.meshes.at(1).sub_meshes.at(0).material_index).base_color,
              ElementsAre(1, 0, 0, 1));
  // File y becomes -z, so the far end at 40 inches is the minimum, -1.016.
  EXPECT_THAT(scene.bounds->min, FieldsAre(DoubleEq(0.254), 0, DoubleEq(-1.016)));
  EXPECT_THAT(scene.bounds->size, FieldsAre(DoubleEq(0.508), 0, DoubleEq(1.016)));
  EXPECT_TRUE(scene.layer_flags.at("Furniture"));
}

TEST(FlatScene, PlacesEveryOccurrenceWithItsOwnProperties) {
  std::string last_line;
  const FlatScene scene =
      build_scene_raw(Parse(kTable), {.log = [&](int, std::string_view line) { last_line = line; }});

  // The table and its three legs make four instances, but only the legs have faces.
  EXPECT_EQ(last_line, "Scene build complete: 4 instances, 3 meshes, 3 primitives");
  // Two legs have the same path, so the number in front keeps their keys apart. The path has the
  // instance name even where the label replaces it.
  const SceneMesh& first = scene.meshes.at("mesh_0_ROOT__Table__Leg_1_Furniture");
  const SceneMesh& second = scene.meshes.at("mesh_1_ROOT__Table__Leg_1_Furniture");
  EXPECT_EQ(first.path, "ROOT / Table / Leg 1");
  EXPECT_THAT(first.properties, ElementsAre(Pair("name", "a")));
  EXPECT_THAT(second.properties, IsEmpty());
  EXPECT_EQ(second.name, "Left");
  EXPECT_THAT(scene.primitives[0].positions, Pointwise(FloatEq(), {0.254f, 0.f, -0.508f, 0.762f, 0.f, -0.508f, 0.762f,
                                                                   0.f, -1.016f, 0.254f, 0.f, -1.016f}));
  EXPECT_EQ(scene.materials.size(), 2u);
}

TEST(FlatScene, TurnsBacksAndMirroredFacesRound) {
  RawParsed raw = Parse({.materials = {{"Red", {255, 0, 0}}},
                         .definitions = {{"A", {{.loops = {w::Square(1)}, .material = 0}}}},
                         .root = {.instances = {{0}, {0}}}});
  // Mirrors the second instance in x. That reverses the winding of its triangles, so their indices
  // must be turned round to agree with the normals again.
  raw.root.geometry.instances[1].transform[0] = -1;

  const FlatScene scene = build_scene_raw(raw);

  ASSERT_EQ(scene.primitives.size(), 4u);
  for (const ScenePrimitive& primitive : scene.primitives) {
    const auto corner = [&](int i) {
      const float* p = &primitive.positions[3 * primitive.indices[i]];
      return Point{p[0], p[1], p[2]};
    };
    // Only the front is red, so the name tells front from back.
    const int up = primitive.mesh_name.ends_with("_255_0_0_255_ss") ? 1 : -1;
    EXPECT_EQ(primitive.normals[1], up);
    EXPECT_GT(cross(corner(1) - corner(0), corner(2) - corner(0)).y * up, 0);
  }
}

TEST(Scenes, ShareATextureOnlyWhenAllItsBytesAreEqual) {
  const std::string head = "\x89PNG\r\n\x1A\n" + w::Zeros(20);
  w::Model model{
      .materials = {
          {"A", {}, 0, head + "1"}, {"B", {}, 0, head + "2"}, {"C", {}, 0, head + "1"}, {"D", {}, 0, "no picture"}}};
  for (int i = 0; i < 4; ++i) model.root.faces.push_back({.loops = {w::Square(100, 200 * i)}, .material = i});

  const InstancedScene scene = parse_skp_instanced_scene(w::AsBytes(w::WriteSkp(model, 21)));

  // A and C share a texture, B differs in its last byte only, and the bytes of D are no image and
  // give none.
  EXPECT_THAT(scene.textures, ElementsAre(FieldsAre(_, "image/png", "picture.png"), _));
  // These belong to the face from 200 to 300 along x. With a texture of 50 by 25, u runs from 200
  // / 50 = 4 to 300 / 50 = 6 and v up to 100 / 25 = 4.
  EXPECT_THAT(scene.meshes.at(0).sub_meshes.at(2).uvs, ElementsAre(4, 0, 6, 0, 6, 4, 4, 4));
}

TEST(Scenes, RefuseWhatCannotBeExpanded) {
  // Definition i + 1 holds the given number of copies of definition i, and the root places the
  // last. With 40 levels of 2 copies that makes 2^40 objects from a tiny file, so the limit must
  // take effect without placing them all.
  const auto chain = [](int length, int copies) {
    w::Model model{.definitions = {{"0"}}, .root = {.instances = {{length}}}};
    for (int i = 0; i < length; ++i) model.definitions.push_back({"", {}, std::vector<w::Instance>(copies, {i})});
    return model;
  };
  const std::pair<w::Model, const char*> cases[] = {
      {{.definitions = {{"A", {}, {{1}}}, {"B", {}, {{0}}}}, .root = {.instances = {{0}}}},
       "Recursive component definition | stage=build_scene | definitionId=1000"},
      {chain(40, 2), "The model places more than 10000000 objects"},
      {chain(1000, 1), "Components are nested more than 500 deep"}};
  for (const auto& [model, message] : cases) {
    const RawParsed raw = Parse(model);
    EXPECT_THAT([&] { build_scene_raw(raw); }, ThrowsMessage<SkpParseError>(StartsWith(message)));
    EXPECT_THAT([&] { build_instanced_scene_raw(raw); }, ThrowsMessage<SkpParseError>(StartsWith(message)));
  }
}

}  // namespace
}  // namespace openskp
