/*
 * Writes short pbrt scenes as text, imports them and checks how their statements turn into
 * cameras, materials, meshes, objects and environments. Load puts the text into the fixture's
 * folder and reads it into the fixture's world, where the tests find the results by type, by name
 * or as the newest of their kind. Material names are made of the kind and a number that counts
 * from 1 within that kind, and the tests rely on that.
 */
#include <gmock/gmock.h>

#include "SceneValues.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace importer {
namespace {

using testing::FloatNear;

class PbrtImport : public testing::Test {
 protected:
  // A further call overwrites the file but reads into the same world, so what an earlier scene
  // brought is still there.
  bool Load(const std::string& text) {
    const std::string path = folder_.Write("scene.pbrt", text);
    return CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world_);
  }

  // The spaces at both ends let it be joined to other statements without running into their words.
  const std::string triangle_ = R"( Shape "trianglemesh" "integer indices" [0 1 2] "point P" [0 0 0 1 0 0 0 1 0] )";
  TemporaryFolder folder_;
  world::World world_;
};

TEST_F(PbrtImport, TakesTheViewAsItStands) {
  ASSERT_TRUE(Load(R"(Camera "perspective" "float fov" 45 "float lensradius" 0.1 "float focaldistance" 3
    Film "image" "integer xresolution" 1920 "integer yresolution" 1080 PixelFilter "triangle" "float xwidth" 2
    Sampler "halton" "integer pixelsamples" 16 WorldBegin LightSource "infinite" "rgb L" [0.5 0.5 0.5] "rgb scale" [2 3 4])"));

  const auto& camera = GetNewest<world::Camera>(world_);
  // The format gives the angle of the shorter side, here the height, and the camera wants that of
  // the width. Half of 45 degrees has a tangent of 0.4142; times 1920 / 1080 that is 0.7364, the
  // tangent of 36.37 degrees, which doubles to 72.73.
  EXPECT_THAT(camera.perspective_horizontal_fov_deg, FloatNear(72.73f, 0.01f));
  EXPECT_TRUE(camera.perspective_enable_dof);
  EXPECT_EQ(camera.pixel_filter_type, world::PixelFilterType::kBox);
  EXPECT_EQ(camera.pixel_filter_size, 2);
  // The scene sets no view, so the camera keeps the format's default: at the origin, looking along
  // positive z.
  EXPECT_EQ(camera.look_at.target, (cgmath::Point3f{0, 0, 1}));
  EXPECT_EQ(GetNewest<world::RenderMethodData>(world_).samples_per_pixel, 16);
  const auto& sky = std::get<world::ColorEnvironment>(GetNewest<world::EnvironmentData>(world_).data);
  // The scale has three values and the power is one number, so the first is taken. The colour
  // stays as given, without the scale multiplied into it.
  EXPECT_EQ(sky.power, 2);
  EXPECT_EQ(sky.rgb.g, 0.5f);
}

TEST_F(PbrtImport, KeepsSizesWithinWhatCanBeRendered) {
  ASSERT_TRUE(Load(R"(Camera "perspective" Film "image" "integer xresolution" 100000 "integer yresolution" -5)"));

  // Each side is limited by itself: 100000 comes down to 16384 and -5 goes up to 1.
  EXPECT_EQ(GetNewest<world::Camera>(world_).resolution, (cgmath::Size<int>{16384, 1}));
}

TEST_F(PbrtImport, TellsLampsFromWallsOfTheSameMaterial) {
  ASSERT_TRUE(Load("WorldBegin Material \"matte\"" + triangle_ +
                   "AttributeBegin AreaLightSource \"diffuse\" \"rgb L\" [4 2 1]" + triangle_ + triangle_ +
                   "AttributeEnd AreaLightSource \"diffuse\" \"blackbody L\" [3000 5]" + triangle_));

  // Four triangles share one matte material in the file but give three here, because the light is
  // part of the material. The two in the attribute block shine alike and share theirs. Its light
  // ends with the block, so the last triangle has the blackbody alone.
  ASSERT_EQ(Count<world::Material>(world_), 3);
  EXPECT_FALSE(FindNamed<world::Material>(world_, "Matte-1")->emission.enabled);
  const world::Emission& colored = FindNamed<world::Material>(world_, "Matte-2")->emission;
  // The largest part of the light becomes the power and the colour is divided by it: 4 2 1 turns
  // into power 4 and colour 1, 0.5, 0.25.
  EXPECT_EQ(colored.power, 4);
  EXPECT_EQ(colored.color, (cgmath::RgbColor<float>{1, 0.5f, 0.25f}));
  const world::Emission& body = FindNamed<world::Material>(world_, "Matte-3")->emission;
  EXPECT_EQ(body.mode, world::EmissionMode::kTemperature);
  EXPECT_EQ(body.temperature_K, 3000);
}

TEST_F(PbrtImport, ConvertsMaterialsAndLooksForTexturesBesideTheScene) {
  ASSERT_TRUE(Load(R"(WorldBegin Texture "wood" "spectrum" "imagemap" "string filename" "tex/wood.png" "float uscale" 2
    Material "plastic" "texture Kd" "wood" "float roughness" 0.3)" +
                   triangle_ + R"(Material "glass" "float index" 1.33)" + triangle_ + R"(Material "hair")" +
                   triangle_));

  const auto* plastic = FindNamed<world::Material>(world_, "Plastic-1");
  ASSERT_TRUE(plastic);
  const auto* wood = FindTexture<world::ImageTexture>(world_, plastic->color_id);
  ASSERT_TRUE(wood);
  EXPECT_EQ(std::get<world::UvMapping>(wood->mapping).transform.scale.x, 2);
  EXPECT_LT(std::get<world::UvMapping>(wood->mapping).transform.scale.y, 0) << "v = 0 is the lower edge";
  // No such picture was written, yet the scene loads: the image carries the full path, made from
  // the scene's folder and the relative name.
  EXPECT_EQ(world_.GetByUUID(wood->image_id)->Get<world::ImageData>().GetCacheKey().ToString(),
            (folder_ / "tex/wood.png").string());
  EXPECT_EQ(GetConstant(world_, std::get<world::PBRMaterial>(plastic->data).roughness_id), 0.3f);
  EXPECT_EQ(std::get<world::GlassMaterial>(FindNamed<world::Material>(world_, "Glass-1")->data).ior, 1.33f);
  EXPECT_TRUE(FindNamed<world::Material>(world_, "Fallback-1"));
}

TEST_F(PbrtImport, PlacesInstancesAndLeavesOutBrokenMeshes) {
  ASSERT_TRUE(Load("WorldBegin ObjectBegin \"tree\"" + triangle_ + R"(ObjectEnd
    Translate 1 2 3 ObjectInstance "tree" Translate 1 0 0 ObjectInstance "tree"
    Shape "trianglemesh" "integer indices" [0 1 7] "point P" [0 0 0 1 0 0 0 1 0])"));

  // The tree is stored once and used by two objects. The last shape names vertex 7 of 3, so it
  // adds neither mesh nor object, and the rest still loads.
  EXPECT_EQ(Count<world::Mesh>(world_), 1);
  ASSERT_EQ(Count<world::Object>(world_), 2);
  // Translations add up: 1 2 3 for the first tree, then 1 0 0 on top of it puts the second at 2 2
  // 3.
  EXPECT_EQ(GetNewest<world::Object>(world_).object_to_world.t, (cgmath::Vector3f{2, 2, 3}));
}

// A roof: its halves share an edge, but not the light.
TEST_F(PbrtImport, KeepsTexturesAndEdgesOfMeshesWithoutNormals) {
  ASSERT_TRUE(Load(R"(WorldBegin Shape "trianglemesh" "integer indices" [0 1 2 2 1 3]
    "point P" [-1 0 0 0 0 1 0 1 1 1 0 0] "float uv" [0 0 0.5 0 0.5 1 1 0])"));

  const world::TriangleMesh& mesh = *GetNewest<world::Mesh>(world_).mesh;
  ASSERT_EQ(mesh.index.size(), 2u);
  // Four corners become six because the two on the ridge are doubled, giving each half its own
  // normals. With shared corners the normals there would be averaged to an x of 0 and the edge
  // would look round. Their x is about -0.71 on one half and 0.71 on the other. Texture
  // coordinates have to be copied along, so the last entry is that of corner 3.
  ASSERT_EQ(mesh.vertex.size(), 6u);
  EXPECT_EQ(mesh.texture_coord[5], (cgmath::Point2f{1, 0}));
  EXPECT_LT(mesh.normal[0].x, -0.5f);
  EXPECT_GT(mesh.normal[3].x, 0.5f);
}

// "Shpe" is no statement of the format, so reading has to fail instead of passing over it.
TEST_F(PbrtImport, FailsWithoutASceneFile) { EXPECT_FALSE(Load("WorldBegin Shpe")); }

TEST_F(PbrtImport, StandsInTheDarkWhereItHasLampsOfItsOwn) {
  ASSERT_TRUE(Load(R"(WorldBegin Material "matte")" + triangle_));
  // Has to be checked before the second load, which adds an environment to the same world. Without
  // lamps the importer sets none; with a lamp it sets a black one, so that no other light mixes
  // in.
  EXPECT_EQ(Count<world::EnvironmentData>(world_), 0);

  ASSERT_TRUE(Load(R"(WorldBegin Material "matte" AreaLightSource "diffuse" "rgb L" [5 5 5])" + triangle_));
  EXPECT_EQ(std::get<world::ColorEnvironment>(GetNewest<world::EnvironmentData>(world_).data).rgb.g, 0);
}

}  // namespace
}  // namespace importer
