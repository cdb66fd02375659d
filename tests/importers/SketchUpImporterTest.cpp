/*
 * Builds small SketchUp models in memory, writes them out as files and imports them, then checks
 * the world that results. A test describes a w::Model, WriteSkp turns it into the bytes of a given
 * file version, and Load puts these into a temporary folder and runs the importer on world_.
 * GetCorners flattens the visible objects into triangle corners, so that tests can ask by place
 * for normals, texture coordinates and materials. Models are in inches and the world is in metres.
 * Several tests of stored scenes import once, change the world, serialize it into the model's
 * scene_document and import again.
 */
#include <gmock/gmock.h>

#include "HomeFolder.h"
#include "LogLines.h"
#include "SceneValues.h"
#include "SkpWriter.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "util/Base64.h"
#include "world/Find.h"
#include "world/app/Notifications.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/VerticalFov.h"

namespace importer {
namespace {

using namespace testing;
namespace w = skp_writer;

// Metres in an inch. Positions expected in the world are multiplied by it, as models are written
// in inches.
constexpr float kInch = 0.0254f;

// A grey picket beside a white gap, which is transparent.
std::string GetFencePng() {
  // Decoded to the raw bytes of the file, which serve both as the picture of a material and as a
  // file on disk.
  const auto bytes = util::FromBase64(
      "iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAD0lEQVR42mMwNjb+DwQMABIqBJY1BW9IAAAAAElFTkSuQmCC");
  return {bytes.begin(), bytes.end()};
}

// Compares by distance, not by component, and takes whatever has x, y and z: points, normals and
// vectors alike. For positions the tolerance is a tenth of a millimetre.
MATCHER_P3(IsNear, x, y, z, "") { return std::hypot(arg.x - x, arg.y - y, arg.z - z) < 1e-4; }

class SketchUpImport : public Test {
 protected:
  // One corner of one triangle. Corners at the same place are not merged, so a square gives six of
  // them.
  struct Corner {
    cgmath::Point3f position;
    cgmath::Normal3f normal;
    cgmath::Point2f uv;
    // Stays 0 if neither the triangle nor its object has a material.
    util::UUID material{0};
  };

  // Overwrites the same file on each call. The extension is in capitals, so these loads also need
  // the factory to accept it in that form.
  bool Load(const std::string& file) {
    const util::Path path = folder_.Write("model.SKP", file);
    return CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world_);
  }

  // Of all triangles that show, where they stand.
  std::vector<Corner> GetCorners() const {
    std::vector<Corner> corners;
    for (const auto id : world_.view<world::Object>()) {
      const auto& object = world_.get<world::Object>(id);
      if (!object.visible) continue;
      // The mesh id is followed without a check, so a visible object must refer to a mesh that
      // exists.
      const world::TriangleMesh& mesh = *world_.GetByUUID(object.mesh_id)->Get<world::Mesh>().mesh;
      for (std::size_t t = 0; t < mesh.index.size(); ++t) {
        // A material of the triangle's own wins. The id 0 means that it has none, and then the
        // object's material counts.
        const util::UUID own = mesh.triangle_material[t];
        for (const int i : {mesh.index[t].x, mesh.index[t].y, mesh.index[t].z}) {
          // Only the position is carried into the world. The normal and the texture coordinates
          // are those of the mesh.
          corners.push_back({TransformPoint(object.object_to_world, mesh.vertex[i]), mesh.normal[i],
                             mesh.texture_coord[i], own == util::UUID{0} ? object.material_id.value_or(own) : own});
        }
      }
    }
    return corners;
  }

  // Gives the first match where several corners share a place, so tests ask for places where the
  // faces that meet agree on what is checked.
  Corner GetCornerAt(float x_inches, float y_inches, float z_inches) const {
    for (const Corner& corner : GetCorners()) {
      if (Value(corner.position, IsNear(x_inches * kInch, y_inches * kInch, z_inches * kInch))) return corner;
    }
    // A missing corner ends the test with an exception, as there is no value that could stand for
    // it.
    throw std::runtime_error("no such corner");
  }

  // Needs a corner that has a material, since the entity is used without a check.
  const world::Material& GetMaterial(const Corner& corner) const {
    return world_.GetByUUID(corner.material)->Get<world::Material>();
  }

  HomeFolder home_;
  TemporaryFolder folder_;
  LogLines log_;
  world::World world_;
};

// Runs a test once for each of two file versions, 17 and 21. The test passes the number on to
// WriteSkp, and it becomes part of the test's name.
class BothLayouts : public SketchUpImport, public WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(SketchUpImport, BothLayouts, Values(17, 21), PrintToStringParamName());

TEST_P(BothLayouts, ShowWhatIsNeitherHiddenNorOnAHiddenTag) {
  // Materials, layers and definitions are referred to by their index in these lists. The Holder
  // has no faces of its own, only a Tile 10 inches up the y axis.
  const w::Model model{
      .materials = {{"Glass", {255, 0, 0}, 0.75}},
      .layers = {{"Layer0"}, {"Off", true}},
      .definitions = {{"Tile", {{{w::Square(1)}}}}, {"Holder", {}, {{.origin = {0, 10, 0}}}}},
      .root = {
          .faces = {{.loops = {w::Square(1, 50)}, .hidden = true}, {.loops = {w::Square(1, 60)}, .layer = 1}},
          .instances = {
              {.definition = 1, .origin = {5, 0, 0}, .divisor = 0.5, .material = 0}, {.layer = 1}, {.hidden = true}}}};

  ASSERT_TRUE(Load(w::WriteSkp(model, GetParam())));

  // Just one square, of two triangles, is left. The others are hidden themselves or lie on the
  // hidden layer 1.
  EXPECT_EQ(GetCorners().size(), 6u);
  // The far corner of the tile is at (1, 1), in the holder at (1, 11), and with the origin at (6,
  // 11). The divisor 0.5 applies to the whole sum, which gives (12, 22). The tile has no material,
  // so it takes the one of the instance around it, and a transparency of 0.75 becomes an opacity
  // of 0.25.
  EXPECT_EQ(GetConstant(world_, GetMaterial(GetCornerAt(12, 22, 0)).opacity_id), 0.25f);
}

TEST_P(BothLayouts, LayTexturesAsTheirFacesSay) {
  const w::Model model{
      .materials = {{.name = "Wood", .picture = "P6 1 1 255 abc"}, {.name = "Broken", .picture = "no picture"}},
      .root = {.faces = {{.loops = {w::Square(100)}, .material = 0},
                         {.loops = {w::Square(100, 200)}, .material = 0, .projection = {{2, 0, 0, 0, 2, 0, 50, 0, 1}}},
                         {.loops = {w::Square(100, 400)}, .normal = {0, 0, -1}, .material = 1}}}};

  ASSERT_TRUE(Load(w::WriteSkp(model, GetParam())));

  // The numbers fit a tile of 50 by 25 inches, with v running downwards: 100 / 50 = 2 and -100 /
  // 25 = -4.
  EXPECT_THAT(GetCornerAt(100, 100, 0).uv, FieldsAre(2, -4));
  // The projection leads from the picture to the face, so it is inverted here: (300 - 50) / 2 =
  // 125 and 100 / 2 = 50, which are 2.5 and 2 tiles.
  EXPECT_THAT(GetCornerAt(300, 100, 0).uv, FieldsAre(2.5, -2));
  // A face that looks down is seen from the other side, so u is mirrored: -500 / 50 = -10.
  EXPECT_THAT(GetCornerAt(500, 100, 0).uv, FieldsAre(-10, -4));
  EXPECT_TRUE(FindTexture<world::ImageTexture>(world_, GetMaterial(GetCornerAt(0, 0, 0)).color_id));
  // A picture that can't be decoded costs only the picture. The material falls back to a plain
  // colour, and the log names both.
  EXPECT_TRUE(FindTexture<world::ConstantTexture>(world_, GetMaterial(GetCornerAt(400, 0, 0)).color_id));
  EXPECT_THAT(log_.Take(), HasSubstr("Failed to decode texture 'picture.png' of material 'Broken'"));
}

TEST_P(BothLayouts, TintOnlyThePicturesThatAskForIt) {
  // Two grey pixels, 17 and 85. Their mean is 51, or 0.2 of 255.
  const std::string greys = "P5 2 1 255 \x11\x55";
  const w::Model model{.materials = {{"Plain", {51, 51, 51}, 0, greys},
                                     {"Blue", {0, 0, 255}, 0, greys, true},
                                     {"Fence", {0, 0, 255}, 0, GetFencePng(), true}},
                       .root = {.faces = {{.loops = {w::Square(1)}, .material = 0},
                                          {.loops = {w::Square(1, 5)}, .material = 1},
                                          {.loops = {w::Square(1, 9)}, .material = 2}}}};

  ASSERT_TRUE(Load(w::WriteSkp(model, GetParam())));

  const auto colorize_at = [&](float x) {
    return FindTexture<world::ImageTexture>(world_, GetMaterial(GetCornerAt(x, 0, 0)).color_id)->colorize_params;
  };
  EXPECT_EQ(colorize_at(0).mode, world::ColorizeMode::kNone);
  // Pure blue has hue 240, saturation 1 and lightness 0.5. The last value fits the difference to
  // the picture's mean: 0.5 - 0.2 = 0.3.
  EXPECT_THAT(colorize_at(5), FieldsAre(world::ColorizeMode::kTint, FieldsAre(240, 1, FloatEq(0.3f)), _));
  // Were the white of the gap counted, the mean would rise and the last value would fall below
  // 0.3.
  EXPECT_THAT(colorize_at(9), FieldsAre(_, FieldsAre(240, 1, FloatEq(0.3f)), _)) << "what is transparent has no say";
}

// A roof of two slopes and a gable. Only the ridge is smooth, and it is enough that one of the two
// slopes says so.
TEST_P(BothLayouts, SmoothOnlyAcrossSmoothEdgesAndWindAsTheNormalSays) {
  const double slope = std::sqrt(0.5);
  const w::Loop ridge = {{0, 0, 1}, {0, 1, 1}};
  const w::Model model{
      .root = {
          .faces = {
              {.loops = {{{-1, 1, 0}, {-1, 0, 0}, ridge[0], ridge[1]}}, .normal = {-slope, 0, slope}, .smooth = ridge},
              {.loops = {{{1, 0, 0}, {1, 1, 0}, ridge[1], ridge[0]}}, .normal = {slope, 0, slope}},
              {.loops = {{{-1, 0, 0}, ridge[0], {1, 0, 0}}}, .normal = {0, -1, 0}}}}};

  ASSERT_TRUE(Load(w::WriteSkp(model, GetParam())));

  // The far end of the ridge belongs to the slopes alone. Their normals cancel out in x, which
  // leaves straight up.
  EXPECT_THAT(GetCornerAt(0, 1, 1).normal, IsNear(0, 0, 1));
  // The foot of the slope is on no smooth edge, so it keeps the normal of its face.
  EXPECT_THAT(GetCornerAt(1, 1, 0).normal, IsNear(slope, 0, slope));
  const std::vector<Corner> corners = GetCorners();
  // The gable touches the ridge at (0, 0, 1), but its edges are sharp, so all three of its corners
  // keep the flat normal.
  EXPECT_THAT(corners, Contains(Field(&Corner::normal, IsNear(0, -1, 0))).Times(3));
  // The order of the corners and the stored normal must agree on which side is the front, for each
  // triangle.
  for (std::size_t i = 0; i < corners.size(); i += 3) {
    const cgmath::Vector3f facing =
        Cross(corners[i + 1].position - corners[i].position, corners[i + 2].position - corners[i].position);
    EXPECT_GT(Dot(facing, ToVector(corners[i].normal)), 0);
  }
}

TEST_P(BothLayouts, FrameAModelWithoutAViewJustWhole) {
  // Whatever is 900 inches large or far away is hidden, by itself or by its layer. What shows is
  // one square from 100 to 200 in x and from 0 to 100 in y, with its centre at (150, 50).
  const w::Model model{.layers = {{"Layer0"}, {"Terrain", true}},
                       .definitions = {{"A", {{{w::Square(100)}}, {.loops = {w::Square(900)}, .hidden = true}}}},
                       .root = {.faces = {{.loops = {w::Square(900)}, .layer = 1}},
                                .instances = {{.origin = {100, 0, 0}}, {.origin = {900, 0, 0}, .layer = 1}}}};
  ASSERT_TRUE(Load(w::WriteSkp(model, GetParam())));

  const auto& camera = GetNewest<world::Camera>(world_);
  EXPECT_THAT(camera.look_at.target, IsNear(150 * kInch, 50 * kInch, 0));
  const cgmath::Vector3f forward = Normalize(camera.look_at.target - camera.look_at.position);
  const cgmath::Vector3f right = Normalize(Cross(forward, camera.look_at.up));
  float widest = 0;
  for (const Corner& corner : GetCorners()) {
    const cgmath::Vector3f ray = corner.position - camera.look_at.position;
    // How far to the side a corner appears, as the tangent of its angle from the middle of the
    // view.
    widest = std::max(widest, std::abs(Dot(ray, right)) / Dot(ray, forward));
  }
  // Dividing the angle by 360 instead of 180 halves it as well. The outermost corner reaches 95
  // percent of the way to the edge of the picture, which leaves a small margin.
  EXPECT_NEAR(widest / std::tan(camera.perspective_horizontal_fov_deg * std::numbers::pi / 360), 0.95, 1e-3);
}

TEST_F(SketchUpImport, ShowsMoreAtTheSidesOfAWiderPicture) {
  ASSERT_TRUE(Load(w::WriteSkp({.root = {.faces = {{{w::Square(100)}}}}}, 21)));
  const world::Entity entity = *world::FindNewestEntity<world::Camera>(world_);
  auto& camera = entity.Get<world::Camera>();
  // Half the width of the view at distance 1. It grows in proportion to the width of the picture
  // when the height of the view stays, which the angle itself does not.
  const auto slope = [&] { return std::tan(camera.perspective_horizontal_fov_deg * std::numbers::pi / 360); };
  const double before = slope();
  const cgmath::Size<int> square = std::exchange(camera.resolution, {1920, 1080});

  // Gets the size from before the change, as the camera already has the new one.
  world::KeepVerticalFov(entity, square);
  EXPECT_NEAR(slope() / before, 16.0 / 9, 1e-4);

  camera.perspective_override_fov = true;
  // Called again with the old square size, this would widen the view by 16 / 9 once more if the
  // override did not hold it.
  world::KeepVerticalFov(entity, square);
  EXPECT_NEAR(slope() / before, 16.0 / 9, 1e-4) << "the user's own angle stays";
}

TEST_F(SketchUpImport, TakesTheViewOfTheFile) {
  w::Entries entries = w::ZippedEntries({});
  // Adds a view to an otherwise empty model. The three doubles of the first inner record come back
  // as the camera's position, the 42 of the last one as its angle in degrees.
  entries["model.dat"] += w::Record("FA01 BC34", w::Record("BD34", w::Raw(0., -300., 100.)) +
                                                     w::Record("BE34", w::Zeros(24)) + w::Record("C434", w::Raw(42.)));

  ASSERT_TRUE(Load(w::ZippedFile(entries)));

  const auto& camera = GetNewest<world::Camera>(world_);
  EXPECT_THAT(camera.look_at.position, IsNear(0, -300 * kInch, 100 * kInch));
  EXPECT_NEAR(camera.perspective_horizontal_fov_deg, 42, 1e-3);
  EXPECT_EQ(camera.resolution.width, camera.resolution.height);
}

TEST_F(SketchUpImport, KeepsTheFilesViewWhereAnOldSceneHasNone) {
  w::Model model{.root = {.faces = {{{w::Square(100)}}}}};
  ASSERT_TRUE(Load(w::WriteSkp(model, 21)));
  const cgmath::LookAt view = GetNewest<world::Camera>(world_).look_at;

  // A stored camera without any values, so there is nothing in it that could replace the view.
  model.scene_document =
      R"({"Camera": {"Nodes": [{"Id": 1, "Type": "kPerspectiveCamera", "Name": "", "Inputs": {}, "Params": {}}]}})";
  // Starts from an empty world, so that the newest camera can only come from the second load.
  world_ = {};
  ASSERT_TRUE(Load(w::WriteSkp(model, 21)));

  EXPECT_EQ(GetNewest<world::Camera>(world_).look_at, view);
}

TEST_F(SketchUpImport, BringsBackLightsAndTheStoredScene) {
  // The definition has no faces. Its name alone makes the instance a light.
  w::Model model{.definitions = {{"Lumentide-spot-light"}}, .root = {.instances = {{.origin = {0, 0, 100}}}}};
  ASSERT_TRUE(Load(w::WriteSkp(model, 21)));
  // Values that the model itself does not hold, so they can return only by way of the stored
  // scene.
  for (const auto id : world_.view<world::Light>()) world_.get<world::Light>(id).temperature = 2700;
  world::FindNewestEntity<world::Camera>(world_)->Get<world::Camera>().resolution = {640, 480};
  model.scene_document = world::SketchUpSerializer::Serialize(world_);

  world::World reopened;
  const util::Path path = folder_.Write("stored.skp", w::WriteSkp(model, 21));
  ASSERT_TRUE(CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, reopened));

  EXPECT_EQ(GetNewest<world::Light>(reopened).type, world::LightType::kSpot);
  EXPECT_EQ(GetNewest<world::Light>(reopened).temperature, 2700);
  EXPECT_EQ(GetNewest<world::Camera>(reopened).resolution.height, 480);
  EXPECT_THAT(GetNewest<world::LightToWorld>(reopened).transform.t, IsNear(0, 0, 100 * kInch));
}

TEST_F(SketchUpImport, FindsTheImagesOfAStoredSceneFromAnyWorkingFolder) {
  w::Model model{.root = {.faces = {{{w::Square(100)}}}}};
  ASSERT_TRUE(Load(w::WriteSkp(model, 21)));
  const world::DiskImageRef sky{"sky", folder_.Write("sky.png", GetFencePng())};
  const util::UUID image_id = world::CreateImageEntity(world_, {.source = sky}).Get<util::UUID>();
  world::FindNewestEntity<world::EnvironmentData>(world_)->Get<world::EnvironmentData>().data =
      world::TextureEnvironment{image_id};
  model.scene_document = world::SketchUpSerializer::Serialize(world_);

  const TemporaryFolder moved;
  const util::Path image = moved.Write("sky.png", GetFencePng());
  // The model is opened by a path relative to the working folder, while the result has to be the
  // full path of the picture beside it.
  const util::Path path = std::filesystem::relative(moved.Write("house.skp", w::WriteSkp(model, 21)));
  world::World reopened;
  ASSERT_TRUE(CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, reopened));
  // The first sky.png still exists in folder_, so only comparing the path shows that the copy next
  // to the moved model was taken.
  EXPECT_EQ(std::get<world::DiskImageRef>(GetNewest<world::ImageData>(reopened).source).disk_path.GetNormalized(),
            image);
}

TEST_F(SketchUpImport, KeepsTheFilesViewAndTellsOfTheSunThatAStoredSceneCannotPlace) {
  w::Model model{.root = {.faces = {{{w::Square(100)}}}}};
  ASSERT_TRUE(Load(w::WriteSkp(model, 21)));
  auto& camera = world::FindNewestEntity<world::Camera>(world_)->Get<world::Camera>();
  // Empties the view in the stored scene, so that the reopened one can only get it from the model.
  const cgmath::LookAt view = std::exchange(camera.look_at, {});
  // The picture is square at this point, so the horizontal and the vertical angle are the same.
  const float vertical_fov = camera.perspective_horizontal_fov_deg;
  camera.resolution = {800, 400};
  world::CreateLightEntity(world_, "Sun", {}, cgmath::kIdentityTransform).Emplace<world::SketchUpSun>();
  model.scene_document = world::SketchUpSerializer::Serialize(world_);

  world::World reopened;
  const util::Path path = folder_.Write("stored.skp", w::WriteSkp(model, 21));
  ASSERT_TRUE(CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, reopened));

  const auto& own = GetNewest<world::Camera>(reopened);
  const auto slope = [](float degrees) { return std::tan(degrees * std::numbers::pi / 360); };
  EXPECT_EQ(own.look_at, view);
  // The height of the view is kept at the stored size of 800 by 400, so its width is 800 / 400 = 2
  // times as large.
  EXPECT_NEAR(slope(own.perspective_horizontal_fov_deg), 2 * slope(vertical_fov), 1e-4);
  // The model has no sun to put the stored light in place, so the light is left out and the user
  // is told.
  EXPECT_EQ(Count<world::Light>(reopened), 0);
  EXPECT_THAT(reopened.ctx().get<world::DisplayNotificationRequests>().notifications.at(0).message,
              StartsWith("The sun is missing"));
}

TEST_F(SketchUpImport, LeavesOutInstancesThatCannotBePlaced) {
  // The definition contains itself, which would never end, and index 7 does not exist. The rest
  // still loads, so one square remains. In the log, index 7 appears as the id 1007.
  ASSERT_TRUE(Load(w::WriteSkp(
      {.definitions = {{"A", {{{w::Square(1)}}}, {{0, "Itself"}}}}, .root = {.instances = {{0}, {7, "Lost"}}}}, 21)));

  EXPECT_EQ(GetCorners().size(), 6u);
  EXPECT_THAT(log_.Take(), AllOf(HasSubstr("Skipping instance 'Itself'"),
                                 HasSubstr("Skipping instance 'Lost' of unknown component definition 1007.")));
}

TEST_F(SketchUpImport, WarnsOfAFileThatWasReadInPart) {
  const std::string file = w::WriteSkp({.root = {.faces = {{{w::Square(1)}}, {{w::Square(1, 5)}}}}}, 8);

  // Without its last byte the second face can't be read. The load still succeeds, with the first
  // face and a warning in both the log and the notifications.
  ASSERT_TRUE(Load(file.substr(0, file.size() - 1)));

  const std::string warning =
      "'model.SKP' is incomplete: 1 of 2 entities of the model were read: binary read exceeds buffer";
  EXPECT_EQ(GetCorners().size(), 6u);
  EXPECT_THAT(log_.Take(), HasSubstr(warning));
  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.at(0).message, warning);
}

TEST_F(SketchUpImport, RefusesAFileWithTheCauseAndLeavesTheWorldAlone) {
  w::Model doubling{.definitions = {{"0"}}, .root = {.instances = {{40}}}};
  // Each definition holds the one before it twice, so number 40 stands for 2^40 objects, far above
  // the limit of 10000000. A few bytes of file must not lead to that much work.
  for (int i = 0; i < 40; ++i) doubling.definitions.push_back({"", {}, {{i}, {i}}});
  struct Case {
    std::string file, cause, log;
  };
  const Case cases[] = {
      {"text", "this is not a SketchUp file", "Not a valid SketchUp file (bad header magic) | stage=header"},
      {w::Header(8), "the file is damaged, or holds something that can't be read yet (its version is {8.0.1})",
       "legacy .skp parse failed | stage=legacy_walk: no CMaterial or CLayer class record found (file version "
       "{8.0.1})"},
      {w::WriteSkp(doubling, 21), "The model places more than 10000000 objects",
       "The model places more than 10000000 objects | stage=build_scene (file version {21.0.1})"}};

  // All cases share one world, so each failure has to replace the cause of the one before and
  // leave no entity behind.
  for (const auto& [file, cause, log] : cases) {
    EXPECT_FALSE(Load(file));
    EXPECT_EQ(world_.ctx().get<ImportFailure>().cause, cause);
    EXPECT_THAT(log_.Take(), HasSubstr("model.SKP': " + log));
    EXPECT_EQ(Count<util::UUID>(world_), 0);
  }
}

}  // namespace
}  // namespace importer
