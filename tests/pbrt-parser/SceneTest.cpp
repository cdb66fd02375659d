/*
 * Reads small scenes through importPBRT and checks the objects that come out: views, meshes,
 * materials, lamps, instances and colours. The fixture writes each text to scene.pbrt in a
 * temporary folder, and a test that needs PLY or included files writes them to the same folder
 * before it reads the scene. Successful reads are checked on the returned Scene, mostly through
 * GetShape, which finds shapes by their order in the text. Failures go through ErrorOf, which
 * turns the exception into its message.
 */
#include "pbrtParser/Scene.h"

#include <gmock/gmock.h>

#include <cstring>

#include "TemporaryFolder.h"

namespace pbrt {

// GoogleTest looks for a function of this name to print a value, so a failed IsVector shows the
// coordinates.
void PrintTo(const vec3f& v, std::ostream* out) { *out << '(' << v.x << ", " << v.y << ", " << v.z << ')'; }

namespace {

// Compares with a tolerance, since transforms and conversions round. A NaN component fails the
// match, because its comparison is false.
MATCHER_P3(IsVector, x, y, z, "") {
  return std::abs(arg.x - x) < 1e-5f && std::abs(arg.y - y) < 1e-5f && std::abs(arg.z - z) < 1e-5f;
}

// Exact and in order, because the order of the corners is the winding: (1, 2, 0) doesn't match (0,
// 1, 2), though it is the same triangle.
MATCHER_P3(IsTriangle, a, b, c, "") { return arg.x == a && arg.y == b && arg.z == c; }

class PbrtScene : public testing::Test {
 protected:
  // The name matters twice: the reader goes by the extension, and the expected messages begin with
  // "scene.pbrt:" and a line.
  Scene::SP Read(const std::string& text) const { return importPBRT(folder_.Write("scene.pbrt", text)); }

  // A text that reads without trouble gives "no error", so a case that should fail shows up as a
  // wrong message. Exceptions of other types pass through and fail the test.
  std::string ErrorOf(const std::string& text) const {
    try {
      Read(text);
    } catch (const std::runtime_error& error) {
      return error.what();
    }
    return "no error";
  }

  // Gives null when the shape has another type, and throws when there are too few shapes, which
  // fails the test instead of reading past the end.
  template <class T = TriangleMesh>
  static std::shared_ptr<T> GetShape(const Scene::SP& scene, std::size_t index = 0) {
    return std::dynamic_pointer_cast<T>(scene->world->shapes.at(index));
  }

  const TemporaryFolder folder_;
};

// Its first corner is the origin, so vertex[0] shows the translation alone. It has no normals or
// texture coordinates.
constexpr char kTriangle[] = R"(Shape "trianglemesh" "integer indices" [0 1 2] "point P" [0 0 0  1 0 0  0 1 0] )";

// Single values stand both with and without brackets here, as in fov 40 and lensradius [0.1], and
// have to read the same.
TEST_F(PbrtScene, ReadsTheViewAndItsSettings) {
  const auto scene = Read(R"(
    LookAt 0 0 5  0 0 0  0 1 0   # from +z towards the origin
    Camera "perspective" "float fov" 40 "float lensradius" [0.1] "float focaldistance" 3
    Film "image" "integer xresolution" [640] "integer yresolution" [480] "string filename" "a.exr"
    PixelFilter "gaussian" "float xwidth" 1.5
    Sampler "stratified" "integer xsamples" 3 "integer ysamples" 5
    Integrator "path" "integer maxdepth" 5
    WorldBegin WorldEnd)");

  ASSERT_EQ(scene->cameras.size(), 1u);
  const Camera& camera = *scene->cameras[0];
  EXPECT_EQ(camera.fov, 40);
  EXPECT_EQ(camera.lensRadius, 0.1f);
  EXPECT_EQ(camera.focalDistance, 3);
  EXPECT_THAT(camera.frame.p, IsVector(0, 0, 5));
  // The direction from the eye to the target: (0, 0, 0) - (0, 0, 5), made unit length.
  EXPECT_THAT(camera.frame.l.vz, IsVector(0, 0, -1));
  EXPECT_THAT(camera.frame.l.vy, IsVector(0, 1, 0));
  EXPECT_EQ(scene->film->resolution.x, 640);
  EXPECT_EQ(scene->film->resolution.y, 480);
  EXPECT_EQ(scene->pixelFilter->type, PixelFilter::Gaussian);
  EXPECT_EQ(scene->pixelFilter->radius.x, 1.5f);
  // A stratified sampler takes a grid for each pixel: 3 * 5 = 15.
  EXPECT_EQ(scene->sampler->samplesPerPixel, 15);
}

// What is absent comes back as a null pointer or an empty list and not as a default, so callers
// have to check before use. The filter is null as well, though the text names one: "mitchell"
// gives neither a filter nor an error.
TEST_F(PbrtScene, LeavesOutWhatTheFileDoesNotHave) {
  const auto scene = Read(R"(PixelFilter "mitchell")");

  EXPECT_TRUE(scene->cameras.empty());
  EXPECT_FALSE(scene->film || scene->sampler || scene->pixelFilter || scene->world);
}

TEST_F(PbrtScene, PlacesMeshesInTheWorldWithTheirOutsideOut) {
  const std::string mesh =
      R"(Shape "trianglemesh" "integer indices" [0 1 2] "point P" [0 0 0 1 0 0 0 1 0] "normal N" [0 0 1 0 0 1 0 0 1])";
  // Four copies of the mesh: moved and scaled, mirrored, mirrored and reversed, only reversed. The
  // last shows that AttributeEnd restores both the transform and the orientation: its results come
  // from its own ReverseOrientation alone.
  const auto scene = Read("WorldBegin AttributeBegin Translate 1 2 3 Scale 2 2 2 " + mesh +
                          " AttributeEnd AttributeBegin Scale -1 1 1 " + mesh + " ReverseOrientation " + mesh +
                          " AttributeEnd ReverseOrientation " + mesh);

  const auto placed = GetShape(scene, 0), mirrored = GetShape(scene, 1), both = GetShape(scene, 2),
             turned = GetShape(scene, 3);
  // The directive closest to the shape acts first: (1, 0, 0) is scaled to (2, 0, 0), then moved by
  // (1, 2, 3) to (3, 2, 3).
  EXPECT_THAT(placed->vertex[1], IsVector(3, 2, 3));
  EXPECT_THAT(placed->index[0], IsTriangle(0, 1, 2));
  // Still of unit length, though the scale is 2.
  EXPECT_THAT(placed->normal[0], IsVector(0, 0, 1));
  // A mirror leaves the outside where it was, so the winding turns.
  EXPECT_THAT(mirrored->index[0], IsTriangle(0, 2, 1));
  EXPECT_THAT(mirrored->normal[0], IsVector(0, 0, 1));
  // The mirror and ReverseOrientation each swap the winding, so together they leave it alone. Only
  // ReverseOrientation turns the normal. With x negated, the corners 0, 1, 2 face (0, 0, -1),
  // which agrees with the normal below.
  EXPECT_THAT(both->index[0], IsTriangle(0, 1, 2));
  EXPECT_THAT(both->normal[0], IsVector(0, 0, -1));
  EXPECT_THAT(turned->index[0], IsTriangle(0, 2, 1));
  EXPECT_THAT(turned->normal[0], IsVector(0, 0, -1));
}

TEST_F(PbrtScene, SharesMaterialsAndLampsOfOneDirective) {
  const std::string triangle = kTriangle;
  // The shapes come in this order: 0 before any material, 1 and 2 inside the attribute block, 3
  // with the named material, 4 with "uber".
  const auto scene = Read("WorldBegin " + triangle + R"(
    Texture "wood" "spectrum" "imagemap" "string filename" "textures/wood.png" "float uscale" 2 "float vscale" 4
    MakeNamedMaterial "wall" "string type" "matte" "texture Kd" "wood"
    AttributeBegin
      Material "metal" "spectrum eta" [400 1 500 2] "rgb k" [3 2 1] "float roughness" 0.2
      AreaLightSource "diffuse" "blackbody L" [3000 5]
      )" + triangle + triangle +
                          R"(
    AttributeEnd
    NamedMaterial "wall" AreaLightSource "diffuse" "rgb L" [4 2 1] "rgb scale" [2 2 2]
    )" + triangle + R"( Material "uber" )" +
                          triangle);

  EXPECT_FALSE(GetShape(scene, 0)->material);
  // Compares pointers: the shapes hold the same object, not equal copies. A change to it through
  // one shape would show on the other.
  EXPECT_EQ(GetShape(scene, 1)->material, GetShape(scene, 2)->material);
  EXPECT_EQ(GetShape(scene, 1)->areaLight, GetShape(scene, 2)->areaLight);
  const auto metal = std::dynamic_pointer_cast<MetalMaterial>(GetShape(scene, 1)->material);
  ASSERT_TRUE(metal);
  // A spectrum stays a list of pairs of wavelength and value, while an rgb value goes to the plain
  // field. Eta and k use one form each, and spectrum_k stays empty.
  EXPECT_THAT(metal->spectrum_eta.spd, testing::ElementsAre(std::pair(400.f, 1.f), std::pair(500.f, 2.f)));
  EXPECT_TRUE(metal->spectrum_k.spd.empty());
  EXPECT_THAT(metal->k, IsVector(3, 2, 1));
  const auto ember = std::dynamic_pointer_cast<DiffuseAreaLightBB>(GetShape(scene, 1)->areaLight);
  ASSERT_TRUE(ember);
  // A black body on an area light keeps its temperature and scale apart; it isn't turned into a
  // colour.
  EXPECT_EQ(ember->temperature, 3000);
  EXPECT_EQ(ember->scale, 5);

  const auto wall = std::dynamic_pointer_cast<MatteMaterial>(GetShape(scene, 3)->material);
  ASSERT_TRUE(wall);
  EXPECT_EQ(wall->name, "wall");
  const auto wood = std::dynamic_pointer_cast<ImageTexture>(wall->map_kd);
  ASSERT_TRUE(wood);
  EXPECT_EQ(wood->fileName, "textures/wood.png");
  EXPECT_EQ(wood->vscale, 4);
  const auto lamp = std::dynamic_pointer_cast<DiffuseAreaLightRGB>(GetShape(scene, 3)->areaLight);
  ASSERT_TRUE(lamp);
  // The scale is already multiplied in, component by component: (4, 2, 1) * (2, 2, 2).
  EXPECT_THAT(lamp->L, IsVector(8, 4, 2));
  EXPECT_TRUE(std::dynamic_pointer_cast<UberMaterial>(GetShape(scene, 4)->material));
}

TEST_F(PbrtScene, KeepsObjectsAndWhereTheyStand) {
  const auto scene = Read("WorldBegin Translate 1 0 0 ObjectBegin \"tree\" " + std::string(kTriangle) + R"(ObjectEnd
    Translate 0 5 0 ObjectInstance "tree" ObjectInstance "bush"
    LightSource "point" LightSource "infinite" "string mapname" "sky.exr" "rgb scale" [2 3 4])");

  // A shape between ObjectBegin and ObjectEnd belongs to the object and isn't in the world by
  // itself.
  EXPECT_TRUE(scene->world->shapes.empty());
  // "bush" was never defined. Its instance is left out without an error.
  ASSERT_EQ(scene->world->instances.size(), 1u);
  const Instance& instance = *scene->world->instances[0];
  // The whole transform at the instance, (1, 0, 0) + (0, 5, 0). The vertices below already hold
  // the one from ObjectBegin, so the first corner ends up at (2, 5, 0) in the world.
  EXPECT_THAT(instance.xfm.p, IsVector(1, 5, 0));
  EXPECT_THAT(std::dynamic_pointer_cast<TriangleMesh>(instance.object->shapes.at(0))->vertex[0], IsVector(1, 0, 0));
  ASSERT_EQ(scene->world->lightSources.size(), 2u);
  const auto sky = std::dynamic_pointer_cast<InfiniteLightSource>(scene->world->lightSources[1]);
  ASSERT_TRUE(sky);
  EXPECT_EQ(sky->mapName, "sky.exr");
  EXPECT_THAT(sky->scale, IsVector(2, 3, 4));
}

// Writes one square in three encodings and expects the same mesh from each.
TEST_F(PbrtScene, ReadsPlyFilesInEveryFormat) {
  const std::string elements =
      "element vertex 4\nproperty float x\nproperty float y\nproperty float z\nproperty float u\nproperty float v\n"
      "element face 1\nproperty list uchar int vertex_indices\nend_header\n";
  const float corners[4][5] = {{0, 0, 0, 0, 0}, {1, 0, 0, 1, 0}, {1, 1, 0, 1, 1}, {0, 1, 0, 0, 1}};
  std::string text, little, big;
  // Appends a value to all three bodies at once. The bytes in memory serve as the little-endian
  // form, so this needs a little-endian machine; reversed, they are the big-endian form.
  const auto add = [&](const auto& value) {
    std::string bytes(reinterpret_cast<const char*>(&value), sizeof value);
    little += bytes;
    big.append(bytes.rbegin(), bytes.rend());
    text += std::to_string(value) + " ";
  };
  for (const auto& corner : corners) std::ranges::for_each(corner, add);
  // The header declares the count as uchar, so it has to take one byte; as an int it would take
  // four and shift the indices after it. In the text it still reads "4", since to_string gets it
  // as a number.
  add(static_cast<unsigned char>(4));
  for (const int index : {0, 1, 2, 3}) add(index);
  folder_.Write("text.ply", "ply\nformat ascii 1.0\n" + elements + text);
  folder_.Write("little.ply", "ply\nformat binary_little_endian 1.0\n" + elements + little);
  folder_.Write("big.ply", "ply\nformat binary_big_endian 1.0\n" + elements + big);

  const auto scene = Read(R"(WorldBegin Shape "plymesh" "string filename" "text.ply"
    Shape "plymesh" "string filename" "little.ply" Shape "plymesh" "string filename" "big.ply")");

  for (std::size_t i = 0; i < 3; ++i) {
    const auto mesh = GetShape(scene, i);
    ASSERT_TRUE(mesh);
    ASSERT_EQ(mesh->vertex.size(), 4u) << i;
    EXPECT_THAT(mesh->vertex[2], IsVector(1, 1, 0));
    EXPECT_EQ(mesh->texcoord.at(3).y, 1);
    // A face of four corners is split as a fan around its first: 0, 1, 2, 3 gives (0, 1, 2) and
    // (0, 2, 3).
    EXPECT_THAT(mesh->index, testing::ElementsAre(IsTriangle(0, 1, 2), IsTriangle(0, 2, 3)));
  }
}

TEST_F(PbrtScene, SaysWhatIsWrongAndWhere) {
  folder_.Write("loop.pbrt", "Include \"loop.pbrt\"");
  // Promises four billion vertices and holds one number. The reader has to notice the end of the
  // data rather than trust the count, which is also more than a 32-bit int can hold.
  folder_.Write("cut.ply", "ply\nformat ascii 1.0\nelement vertex 4000000000\nproperty float x\nend_header\n1");
  const std::pair<const char*, const char*> cases[] = {
      {"WorldBegin\nShpe \"sphere\"", "scene.pbrt:2: unknown directive 'Shpe'"},
      {"Film \"image\" \"integer xresolution\" [640", "the values of 'xresolution' do not end"},
      {"\n\nTranslate 1 x 2", "scene.pbrt:3: expected 3 numbers, found 'x'"},
      {"Film \"image\" \"float diagonal\" nan", "expected a number, found 'nan'"},
      {"Camera \"perspective", "a quoted text does not end on its line"},
      {"AttributeEnd", "AttributeEnd without AttributeBegin"},
      {"Shape \"sphere\"", "Shape before WorldBegin"},
      {"Include \"missing.pbrt\"", "scene.pbrt:1: could not open file"},
      {"Include \"loop.pbrt\"", "files include each other without end"},
      {"WorldBegin Shape \"plymesh\" \"string filename\" \"cut.ply\"", "the file ends too early"},
  };
  // Looks for a part of the message, as the full text can also name the file and line.
  for (const auto& [text, message] : cases) EXPECT_THAT(ErrorOf(text), testing::HasSubstr(message));

  EXPECT_THROW(
      {
        try {
          // Extensions are case-sensitive, so the name alone is refused.
          importPBRT(folder_.Write("scene.PBRT", ""));
        } catch (const std::runtime_error& error) {
          EXPECT_THAT(error.what(),
                      testing::StartsWith("could not detect input file format!? (unknown extension in '"));
          // Thrown again so that EXPECT_THROW sees it; without this the outer check would fail.
          throw;
        }
      },
      std::runtime_error);
}

TEST_F(PbrtScene, TurnsSpectraIntoColors) {
  const auto scene = Read("WorldBegin Material \"matte\" \"spectrum Kd\" [300 0.5 900 0.5] " + std::string(kTriangle) +
                          "LightSource \"infinite\" \"blackbody L\" [2700 1]");

  // Equal energy is a little redder than the white of the RGB primaries, with luminance 0.5.
  const vec3f kd = std::dynamic_pointer_cast<MatteMaterial>(GetShape(scene)->material)->kd;
  // The weights add up to 1, so a flat reflectance of 0.5 has to keep a luminance of 0.5.
  EXPECT_NEAR(0.2126f * kd.x + 0.7152f * kd.y + 0.0722f * kd.z, 0.5f, 0.01f);
  EXPECT_GT(kd.x, kd.y);
  // Unlike on an area light, the black body here arrives as a colour.
  const vec3f warm = std::dynamic_pointer_cast<InfiniteLightSource>(scene->world->lightSources[0])->L;
  EXPECT_GT(warm.x, 1.5f * warm.y);
  EXPECT_GT(warm.y, warm.z);
}

}  // namespace
}  // namespace pbrt
