/*
 * Writes small scenes of several formats to a temporary folder, imports them and checks the world
 * that results. The fixture holds the folder and the world, and Load chooses an importer by the
 * path and fills the world. Load doesn't clear that world, so tests that load repeatedly either
 * reset it or look at the newest entity. The world has z up and is measured in metres: a point (x,
 * y, z) of a file with y up is expected at (x, -z, y), which explains the swapped coordinates in
 * many expectations.
 */
#include <gmock/gmock.h>

#include "SceneValues.h"
#include "SmallScenes.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "util/Files.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/VerticalFov.h"

namespace importer {
namespace {

using testing::FloatNear;

// Takes whatever has the members x, y and z, so it serves points and vectors alike. Each axis may
// be off by less than 0.0001, and a NaN never matches because its comparison is false.
MATCHER_P3(IsAt, x, y, z, "") {
  *result_listener << arg.x << ", " << arg.y << ", " << arg.z;
  return std::abs(arg.x - x) < 1e-4f && std::abs(arg.y - y) < 1e-4f && std::abs(arg.z - z) < 1e-4f;
}

// GoogleTest makes a new fixture for every test, so each one starts with its own folder and an
// empty world.
class AssimpImport : public testing::Test {
 protected:
  // Every call gets a new importer and a new image cache, so no picture can come from the cache of
  // an earlier load. The path needs a supported extension: for others CreateImporter returns null,
  // which would be dereferenced here.
  bool Load(const std::string& path) {
    return CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world_);
  }

  // One triangle with a material, in a glTF file with more top-level members.
  std::string WriteGltf(const std::string& material, const std::string& more = R"("nodes":[{"mesh":0}])") {
    // The material is pasted behind the name and a comma, so it has to be a non-empty list of JSON
    // members without braces around it. The second argument replaces its default entirely and must
    // bring the nodes itself, as the scene refers to node 0. All calls use the same file name.
    return folder_.Write("scene.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
      "buffers":[{"byteLength":36,"uri":"data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"}],
      "bufferViews":[{"buffer":0,"byteLength":36}],
      "accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[0,0,0],"max":[1,1,0]}],
      "meshes":[{"primitives":[{"attributes":{"POSITION":0},"material":0}]}],
      "materials":[{"name":"Paint",)" + material +
                                           "}]," + more + "}");
  }

  // Needs a loaded material of the name Paint, because the pointer is dereferenced unchecked.
  // Tests whose materials have another name or none use FindNamed or GetNewest directly.
  const world::Material& GetMaterial() const { return *FindNamed<world::Material>(world_, "Paint"); }
  // std::get throws if the material holds another kind of data, which makes the test fail.
  const world::PBRMaterial& GetPbr() const { return std::get<world::PBRMaterial>(GetMaterial().data); }

  TemporaryFolder folder_;
  world::World world_;
};

TEST_F(AssimpImport, StandsYUpFilesOnTheGroundOfTheWorld) {
  const std::string path = folder_.Write("box.obj", "v 0 0 0\nv 0 1 0\nv 0 0 1\nf 1 2 3\n");

  ASSERT_TRUE(Load(path));

  const auto& object = GetNewest<world::Object>(world_);
  // The file's (0, 1, 0) becomes (0, 0, 1) and its (0, 0, 1) becomes (0, -1, 0). The turn is made
  // in the vertices, so the object itself keeps the identity.
  EXPECT_THAT(GetNewest<world::Mesh>(world_).mesh->vertex,
              testing::ElementsAre(IsAt(0, 0, 0), IsAt(0, 0, 1), IsAt(0, -1, 0)));
  EXPECT_EQ(object.object_to_world, cgmath::kIdentityTransform);
  EXPECT_TRUE(object.visible);
}

TEST_F(AssimpImport, CompletesASceneWithWhatARenderNeeds) {
  ASSERT_TRUE(Load(folder_.Write("box.obj", "v 0 0 0\nv 2 0 -2\nv 0 2 0\nf 1 2 3\n")));

  // The file has nothing but a triangle, so camera, sky, render settings and tone mapping all come
  // from the importer.
  const auto& camera = GetNewest<world::Camera>(world_);
  EXPECT_EQ(camera.resolution, (cgmath::Size<int>{1280, 720}));
  // The corners land at (0, 0, 0), (2, 2, 0) and (0, 0, 2). Their bounds reach from 0 to 2 on each
  // axis, and the camera aims at the middle. It looks mainly along +y, from a little to the right
  // and above.
  EXPECT_THAT(camera.look_at.target, IsAt(1, 1, 1));
  const cgmath::Vector3f view = cgmath::Normalize(camera.look_at.target - camera.look_at.position);
  EXPECT_THAT(view, IsAt(-0.4551f, 0.7964f, -0.3982f));
  EXPECT_EQ(GetNewest<world::EnvironmentData>(world_).type, world::EnvironmentType::kProceduralSky);
  EXPECT_EQ(GetNewest<world::RenderMethodData>(world_).samples_per_pixel, 1024);
  EXPECT_EQ(GetNewest<world::ToneMappingData>(world_).tonemap_operator_type, world::ToneMappingOperator::kPbrNeutral);
}

TEST_F(AssimpImport, SharesTheMeshOfSeveralNodes) {
  // Two nodes refer to mesh 0. That has to give two objects but one mesh and one material, so that
  // a file with many copies doesn't multiply its geometry.
  ASSERT_TRUE(Load(WriteGltf(R"("pbrMetallicRoughness":{})", R"("nodes":[{"children":[1,2]},
      {"name":"Chair","mesh":0,"translation":[1,2,3]},{"mesh":0,"scale":[2,2,2]}])")));

  EXPECT_EQ(Count<world::Mesh>(world_), 1);
  EXPECT_EQ(Count<world::Material>(world_), 1);
  ASSERT_EQ(Count<world::Object>(world_), 2);
  const auto* chair = FindNamed<world::Object>(world_, "Chair");
  ASSERT_TRUE(chair);
  // The translation (1, 2, 3) turns with the axes into (1, -3, 2).
  EXPECT_THAT(chair->object_to_world.t, IsAt(1, -3, 2));
}

TEST_F(AssimpImport, ReadsTheAlphaOfGltfOnceAndOnlyWhereItCounts) {
  // Without an alphaMode a glTF material is opaque, so its alpha of 0.5 must be ignored. With
  // BLEND it has to arrive as 0.5: were it applied twice, the result would be 0.25.
  const std::tuple<const char*, float> cases[] = {
      {R"("pbrMetallicRoughness":{"baseColorFactor":[1,1,1,0.5]})", 1.0f},
      {R"("alphaMode":"BLEND","pbrMetallicRoughness":{"baseColorFactor":[1,1,1,0.5]})", 0.5f},
      {R"("alphaMode":"MASK","pbrMetallicRoughness":{"baseColorFactor":[1,1,1,0.25]})", 0.25f},
  };
  for (const auto& [material, opacity] : cases) {
    // All cases call their material Paint, so a world that still held the last one would leave
    // open which of them GetMaterial finds.
    world_ = {};
    ASSERT_TRUE(Load(WriteGltf(material)));
    EXPECT_EQ(GetConstant(world_, GetMaterial().opacity_id), opacity) << material;
  }
}

TEST_F(AssimpImport, ConvertsMaterialsWithTheirTextures) {
  // The smallest PNG there is.
  const std::string png =
      "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC";
  // Texture 0 uses the embedded picture and texture 1 a file that isn't there. The %20 in its name
  // stands for a space and has to be decoded, as the cache key below shows.
  const std::string more = R"("nodes":[{"mesh":0}],"textures":[{"source":0},{"source":1}],
      "images":[{"uri":"data:image/png;base64,)" +
                           png + R"("},{"uri":"lost%20wood.png"}])";
  ASSERT_TRUE(Load(WriteGltf(R"("emissiveFactor":[0.5,0.25,0],"pbrMetallicRoughness":{"baseColorTexture":{"index":1},
      "metallicRoughnessTexture":{"index":0},"metallicFactor":1,"roughnessFactor":0.4},
      "extensions":{"KHR_materials_clearcoat":{"clearcoatFactor":1,"clearcoatRoughnessFactor":0.1},
      "KHR_materials_emissive_strength":{"emissiveStrength":20},
      "KHR_materials_transmission":{"transmissionFactor":0.75}})",
                             more + R"(,"extensionsUsed":["KHR_materials_clearcoat","KHR_materials_transmission"])")));

  const auto* metallic = FindTexture<world::FloatImageTexture>(world_, GetPbr().metallic_id);
  const auto* roughness = FindTexture<world::FloatImageTexture>(world_, GetPbr().roughness_id);
  ASSERT_TRUE(metallic && roughness);
  // glTF packs both values into one picture, metallic in blue and roughness in green. The two
  // textures therefore share an image and differ in their channel.
  EXPECT_EQ(metallic->image_id, roughness->image_id);
  EXPECT_EQ(metallic->channel, world::Channel::kBlue);
  EXPECT_EQ(roughness->channel, world::Channel::kGreen);
  // The roughness factor of the material isn't lost beside the texture but scales it.
  EXPECT_FLOAT_EQ(roughness->multiplier, 0.4f);
  // Roughness is a measure and no colour, so its texture must be read without sRGB decoding.
  EXPECT_EQ(roughness->color_space, world::ColorSpace::kLinear);
  const auto& embedded = world_.GetByUUID(metallic->image_id)->Get<world::ImageData>();
  // Index 0 of the variant is what the missing picture has further down. The embedded one must be
  // at another, which shows that it was loaded.
  EXPECT_NE(embedded.image.index(), 0u);
  EXPECT_EQ(embedded.GetCacheKey().GetFileName(), "Paint.png") << "the file gives it no name, so it has its material's";

  // A missing file keeps its place, so that it can be found later.
  const auto* color = FindTexture<world::ImageTexture>(world_, GetMaterial().color_id);
  ASSERT_TRUE(color);
  const auto& lost = world_.GetByUUID(color->image_id)->Get<world::ImageData>();
  EXPECT_EQ(lost.image.index(), 0u);
  EXPECT_EQ(lost.GetCacheKey().ToString(), (folder_ / "lost wood.png").string());

  EXPECT_EQ(GetConstant(world_, GetPbr().clearcoat_id), 1.0f);
  // The value may differ slightly from 0.1f, so it is compared with a tolerance, unlike 1 and
  // 0.75, which are exact in binary.
  EXPECT_THAT(*GetConstant(world_, GetPbr().clearcoat_roughness_id), FloatNear(0.1f, 1e-6f));
  EXPECT_EQ(GetConstant(world_, GetPbr().transmission_id), 0.75f);
  EXPECT_TRUE(GetMaterial().emission.enabled);
  // The factor (0.5, 0.25, 0) times the strength 20 is (10, 5, 0). The largest channel becomes the
  // power, 10, and the rest the colour (1, 0.5, 0).
  EXPECT_FLOAT_EQ(GetMaterial().emission.power, 10);
  EXPECT_FLOAT_EQ(GetMaterial().emission.color.g, 0.5f);

  // What a full disk has cut short is written anew.
  const util::Path file = embedded.GetCacheKey();
  // The embedded picture lies on disk under its cache key. The path was copied from it above
  // because the reference ends with the world that is reset below. A second import has to notice
  // that only 20 bytes are left and write the file again.
  const std::string whole = util::ReadFile(file).value();
  util::WriteTextToFile(file, whole.substr(0, 20));
  world_ = {};
  ASSERT_TRUE(Load((folder_ / "scene.gltf").string()));
  // Comparing inside EXPECT_TRUE keeps the binary content out of the message of a failure.
  EXPECT_TRUE(util::ReadFile(file) == whole);
}

TEST_F(AssimpImport, ReadsTheOlderMaterialsOfGltf) {
  // The argument goes inside the object of the extension, so it is either empty or begins with a
  // comma. An ASSERT that fails in here leaves only the lambda, not the test.
  const auto load = [&](const std::string& more) {
    world_ = {};
    ASSERT_TRUE(Load(WriteGltf(R"("extensions":{"KHR_materials_pbrSpecularGlossiness":{
        "diffuseFactor":[0.5,0.25,0,1],"glossinessFactor":0.75)" +
                                   more + "}}",
                               R"("nodes":[{"mesh":0}],"images":[{"uri":"a.png"}],"textures":[{"source":0}],
        "extensionsUsed":["KHR_materials_pbrSpecularGlossiness"])")));
  };
  load("");
  EXPECT_EQ(FindTexture<world::ConstantTexture>(world_, GetMaterial().color_id)->rgb,
            (cgmath::RgbColor<float>{0.5f, 0.25f, 0}));
  // This older model has no metallic value, so 0 is expected. Roughness is the opposite of
  // glossiness, 1 - 0.75 = 0.25.
  EXPECT_EQ(GetConstant(world_, GetPbr().metallic_id), 0.0f);
  EXPECT_EQ(GetConstant(world_, GetPbr().roughness_id), 0.25f);

  // The alpha of the picture scales the glossiness.
  load(R"(,"specularGlossinessTexture":{"index":0})");
  // Roughness should be 1 - 0.75 * alpha. The mix reaches that with a = 1 - alpha, b = 1 and a
  // share of 0.25 for b: 0.75 * (1 - alpha) + 0.25. An alpha of 1 gives 0.25 as above, and an
  // alpha of 0 gives 1.
  const auto* roughness = FindTexture<world::BaseMixTexture<true>>(world_, GetPbr().roughness_id);
  ASSERT_TRUE(roughness);
  EXPECT_EQ(roughness->blend_amount, 0.25f);
  EXPECT_EQ(GetConstant(world_, roughness->texture_b_id), 1.0f);
  const auto* matt = FindTexture<world::FloatImageTexture>(world_, roughness->texture_a_id);
  ASSERT_TRUE(matt);
  EXPECT_TRUE(matt->invert && matt->channel == world::Channel::kAlpha);
}

TEST_F(AssimpImport, TurnsShininessIntoRoughness) {
  // The library of materials has to be in the folder before the scene is loaded, since the scene
  // names it in its mtllib line.
  folder_.Write("a.mtl", "newmtl Paint\nNs 98\nKd 0.1 0.2 0.3\n");

  ASSERT_TRUE(Load(folder_.Write("a.obj", "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl Paint\nf 1 2 3\n")));

  // A Phong exponent n corresponds to the roughness sqrt(2 / (n + 2)). For 98 that is sqrt(0.02) =
  // 0.1414.
  EXPECT_THAT(*GetConstant(world_, GetPbr().roughness_id), FloatNear(0.1414f, 1e-3f));
  const auto* color = FindTexture<world::ConstantTexture>(world_, GetMaterial().color_id);
  ASSERT_TRUE(color);
  EXPECT_FLOAT_EQ(color->rgb.b, 0.3f);
}

TEST_F(AssimpImport, PassesOverTexturesThatBelongToNoMaterial) {
  // Both lines stand before the first newmtl, so there is no material they could apply to. They
  // must neither create one nor replace the constant colour of Paint.
  for (const char* line : {"map_Kd lost.png", "bump lost.png"}) {
    world_ = {};
    folder_.Write("a.mtl", std::string("# Materials\n") + line + "\nnewmtl Paint\nKd 0.1 0.2 0.3\n");
    ASSERT_TRUE(Load(folder_.Write("a.obj", "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl Paint\nf 1 2 3\n")));

    EXPECT_EQ(Count<world::Material>(world_), 1) << line;
    const auto* color = FindTexture<world::ConstantTexture>(world_, GetMaterial().color_id);
    ASSERT_TRUE(color) << line;
    EXPECT_FLOAT_EQ(color->rgb.b, 0.3f);
  }
}

// The same green, as the two programs write it.
TEST_F(AssimpImport, ReadsTheColorsOfColladaFilesAsTheirProgramsMeanThem) {
  // The program goes into the authoring tool of the file, which is all that tells the two cases
  // apart besides their numbers. The colour is three numbers, and the text behind it adds an alpha
  // of 1.
  const auto write = [&](const std::string& program, const std::string& color) {
    return folder_.Write("a.dae",
                         R"(<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
        <asset><contributor><authoring_tool>)" +
                             program + R"(</authoring_tool></contributor></asset>
        <library_effects><effect id="e"><profile_COMMON><technique sid="t"><lambert><diffuse><color>)" +
                             color +
                             R"( 1</color></diffuse></lambert></technique></profile_COMMON></effect></library_effects>
        <library_materials><material id="m"><instance_effect url="#e"/></material></library_materials>
        <library_geometries><geometry id="g"><mesh>
        <source id="p"><float_array id="a" count="9">0 0 0 1 0 0 0 1 0</float_array><technique_common>
        <accessor count="3" source="#a" stride="3"><param name="X" type="float"/><param name="Y" type="float"/>
        <param name="Z" type="float"/></accessor></technique_common></source>
        <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
        <triangles count="1" material="M"><input offset="0" semantic="VERTEX" source="#v"/><p>0 1 2</p></triangles>
        </mesh></geometry></library_geometries>
        <library_visual_scenes><visual_scene id="s"><node><instance_geometry url="#g"><bind_material><technique_common>
        <instance_material symbol="M" target="#m"/></technique_common></bind_material></instance_geometry></node>
        </visual_scene></library_visual_scenes><scene><instance_visual_scene url="#s"/></scene></COLLADA>)");
  };
  // SketchUp writes sRGB values and Blender linear ones. Decoding 0.388 gives ((0.388 + 0.055) /
  // 1.055) ^ 2.4 = 0.125, the red that Blender writes as it is. If both were treated alike, one of
  // them would come out too dark or too bright.
  const std::pair<const char*, const char*> cases[] = {{"SketchUp 17.2.2554", "0.388 0.776 0.463"},
                                                       {"Blender 3.4.1", "0.125 0.565 0.182"}};
  for (const auto& [program, color] : cases) {
    SCOPED_TRACE(program);
    ASSERT_TRUE(Load(write(program, color)));
    // The material has an id but no name in this file, so it is looked up as the newest.
    const auto* texture = FindTexture<world::ConstantTexture>(world_, GetNewest<world::Material>(world_).color_id);
    ASSERT_TRUE(texture);
    EXPECT_THAT(texture->rgb,
                testing::FieldsAre(FloatNear(0.125f, 2e-3f), FloatNear(0.565f, 2e-3f), FloatNear(0.182f, 2e-3f)));
  }
}

TEST_F(AssimpImport, FindsPicturesOfAFileThatComesFromAnotherMachine) {
  // Each pair has the name in the material file and the place of the picture relative to the
  // folder of the scene. Windows paths are cut to their last part, which is then sought beside the
  // scene, in its textures folder and in the one next to it. A %20 may belong to the name on disk
  // or stand for a space, so both spellings are tried.
  const std::pair<const char*, const char*> cases[] = {
      {"C:\\Users\\me\\wood.ppm", "wood.ppm"},
      {"C:\\Users\\me\\oak.ppm", "textures/oak.ppm"},
      {"07%20-%20Default.ppm", "07%20-%20Default.ppm"},
      {"08%20-%20Default.ppm", "08 - Default.ppm"},
      {"C:\\Users\\me\\elm.ppm", "../textures/elm.ppm"},
      {"09 Default.ppm", "09%20Default.ppm"},  // Assimp decodes the names of Collada files
  };
  // Pictures of earlier cases stay in the folder, so every case has a name of its own. Otherwise a
  // case could pass with the picture of another.
  for (const auto& [name, place] : cases) {
    // Normalising turns source/../textures into textures. The string is compared with the cache
    // key below, which has to name the same place in the same spelling.
    const std::string picture = (folder_ / "source" / place).lexically_normal().string();
    // One pixel with a byte for each of its three channels is enough for a valid binary PPM, so
    // the picture can really be loaded.
    folder_.Write(picture, "P6 1 1 255 abc");
    folder_.Write("source/a.mtl", std::string("newmtl Paint\nmap_Kd ") + name + "\n");
    ASSERT_TRUE(
        Load(folder_.Write("source/a.obj", "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl Paint\nf 1 2 3\n")));

    const auto& image = GetNewest<world::ImageData>(world_);
    EXPECT_EQ(image.GetCacheKey().ToString(), picture);
    EXPECT_NE(image.image.index(), 0u) << name;
  }
}

// Leaves are pictures whose alpha cuts them out; other pictures of opacity are grey.
TEST_F(AssimpImport, ReadsOpacityFromTheChannelThatHoldsIt) {
  // Leaf uses one picture for colour and opacity, so the opacity must be in its alpha. Veil has a
  // separate picture for opacity, of which the brightness counts.
  folder_.Write("a.mtl",
                "newmtl Leaf\nmap_Kd leaf.png\nmap_d leaf.png\nnewmtl Veil\nmap_Kd leaf.png\nmap_d veil.png\n");
  // Each material needs a face of its own; the second face is the first one turned round.
  ASSERT_TRUE(Load(
      folder_.Write("a.obj", "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl Leaf\nf 1 2 3\nusemtl Veil\nf 3 2 1\n")));

  const auto get_channel = [&](const char* name) {
    const auto& material = *FindNamed<world::Material>(world_, name);
    return FindTexture<world::FloatImageTexture>(world_, material.opacity_id)->channel;
  };
  EXPECT_EQ(get_channel("Leaf"), world::Channel::kAlpha);
  EXPECT_EQ(get_channel("Veil"), world::Channel::kLuminance);
}

// Two walls and a ramp in a file that knows no normals and shares all vertices.
TEST_F(AssimpImport, KeepsSharpEdgesAndSmoothsOthers) {
  // The faces (0, 2, 1) and (0, 1, 3) share the edge between vertices 0 and 1. The argument is the
  // position of vertex 3 and sets the angle at which the second face folds away.
  const auto count_vertices = [&](const char* last_vertices) {
    world_ = {};
    EXPECT_TRUE(Load(folder_.Write("fold.ply", std::string("ply\nformat ascii 1.0\nelement vertex 4\nproperty float x\n"
                                                           "property float y\nproperty float z\nelement face 2\n"
                                                           "property list uchar int vertex_indices\nend_header\n"
                                                           "0 0 0\n0 1 0\n1 0 0\n") +
                                                   last_vertices + "\n3 0 2 1\n3 0 1 3\n")));
    return GetNewest<world::Mesh>(world_).mesh->vertex.size();
  };
  // At a sharp edge both of its ends are needed twice, once for the normal of each face: 4 + 2 =
  // 6. At a smooth one the faces share them and 4 remain. The limit thus lies somewhere between 45
  // and 90 degrees.
  EXPECT_EQ(count_vertices("0 0 1"), 6u);   // 90 degrees
  EXPECT_EQ(count_vertices("-1 0 1"), 4u);  // 45 degrees
}

// The same fold of 90 degrees in a format whose files have smoothing groups, but no normals. This one has neither.
TEST_F(AssimpImport, KeepsSharpEdgesOf3dsFilesWithoutSmoothingGroups) {
  // Appends the bytes of each value as they lie in memory, so the type of an argument decides its
  // size: a plain int would add 4 bytes where a Word adds 2. The format is little-endian, and so
  // must be the machine that runs this.
  const auto pack = [](auto... values) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
  };
  // A chunk is a 2-byte id, a 4-byte length and the content. The length includes these 6 bytes of
  // header, so a content of 10 bytes is announced as 16. Because of that, inner chunks are built
  // before the outer ones.
  const auto chunk = [&](std::uint16_t id, const std::string& content) {
    return pack(id, static_cast<std::uint32_t>(content.size() + 6)) + content;
  };
  using Word = std::uint16_t;
  // The number of vertices comes first, then three floats for each. It must be a Word as the
  // format has it.
  const std::string vertices = pack(Word(4), 0.f, 0.f, 0.f, 0.f, 1.f, 0.f, 1.f, 0.f, 0.f, 0.f, 0.f, 1.f);
  // The number of faces comes first. Each face has four words, three corners and its flags, which
  // are 0 here. The corners are those of the fold above.
  const std::string faces = pack(Word(2), Word(0), Word(2), Word(1), Word(0), Word(0), Word(1), Word(3), Word(0));
  const std::string mesh = chunk(0x4100, chunk(0x4110, vertices) + chunk(0x4120, faces));

  // The name of the object ends with a zero byte and stands before its mesh. The zero has to go
  // through pack, as appending it in a string literal would lose it.
  ASSERT_TRUE(Load(folder_.Write("fold.3ds", chunk(0x4d4d, chunk(0x3d3d, chunk(0x4000, "a" + pack('\0') + mesh))))));

  EXPECT_EQ(GetNewest<world::Mesh>(world_).mesh->vertex.size(), 6u);
}

TEST_F(AssimpImport, KeepsSmallTriangles) {
  // The short sides measure 0.001, so the area is just 0.0000005. Such a face is small but not
  // degenerate and has to survive the import.
  ASSERT_TRUE(Load(folder_.Write("ring.obj", "v 0 0 0\nv 0.001 0 0\nv 0 0.001 0\nf 1 2 3\n")));
  EXPECT_EQ(Count<world::Mesh>(world_), 1);
}

TEST_F(AssimpImport, ConvertsLightsAndTheCamera) {
  // Node 0 only groups the others, since the scene starts from a single node. The meshes, lights
  // and camera are its children, which refer to the lights by index.
  ASSERT_TRUE(Load(WriteGltf(R"("pbrMetallicRoughness":{})", R"("nodes":[{"children":[1,2,3,4,5]},{"mesh":0},
      {"name":"Bulb","translation":[1,2,3],"extensions":{"KHR_lights_punctual":{"light":0}}},
      {"name":"Sun","extensions":{"KHR_lights_punctual":{"light":1}}},
      {"name":"Spot","rotation":[-0.70710678,0,0,0.70710678],"extensions":{"KHR_lights_punctual":{"light":2}}},
      {"name":"View","translation":[0,0,5],"camera":0}],
      "cameras":[{"type":"perspective","perspective":{"yfov":0.8,"aspectRatio":2,"znear":0.1}}],
      "extensionsUsed":["KHR_lights_punctual"],"extensions":{"KHR_lights_punctual":{"lights":[
        {"name":"Bulb","type":"point","intensity":100,"color":[1,1,1]},
        {"name":"Sun","type":"directional","intensity":683,"color":[0.5,1,1]},
        {"name":"Spot","type":"spot","intensity":10,"spot":{"innerConeAngle":0.25,"outerConeAngle":0.5}}]}})")));

  const auto* bulb = FindNamed<world::Light>(world_, "Bulb");
  ASSERT_TRUE(bulb);
  // glTF gives candela. Over the whole sphere 100 cd are 100 * 4 * pi = 1256.6 lumens, and at 683
  // lumens per watt that makes 1.83988.
  EXPECT_THAT(std::get<world::PointLight>(bulb->data).intensity, FloatNear(1.83988f, 1e-4f));
  EXPECT_THAT(FindNamed<world::LightToWorld>(world_, "Bulb")->transform.t, IsAt(1, -3, 2));

  // The frame of a sun points towards it: glTF lights shine along their -z, which is +y here.
  const auto* sun = FindNamed<world::Light>(world_, "Sun");
  ASSERT_TRUE(sun);
  // The sun is divided by 683 too, but without the factor of the sphere: 683 / 683 = 1.
  EXPECT_THAT(std::get<world::DirectionalLight>(sun->data).intensity, FloatNear(1.0f, 1e-5f));
  EXPECT_FLOAT_EQ(sun->color.r, 0.5f);
  EXPECT_THAT(cgmath::Column(FindNamed<world::LightToWorld>(world_, "Sun")->transform.m, 2), IsAt(0, -1, 0));

  // A spot's points along its beam, down in this case.
  const auto* spot = FindNamed<world::Light>(world_, "Spot");
  ASSERT_TRUE(spot);
  // The cone is the outer angle, measured from the axis: 0.5 radians are 28.6479 degrees. The
  // inner angle is half of it, which gives the falloff of 0.5.
  EXPECT_THAT(std::get<world::SpotLight>(spot->data).cone_angle_degrees, FloatNear(28.6479f, 1e-3f));
  EXPECT_THAT(std::get<world::SpotLight>(spot->data).falloff, FloatNear(0.5f, 1e-5f));
  // The file turns the node by -90 degrees around x, which takes the beam from -z to -y. With z up
  // that is straight down.
  EXPECT_THAT(cgmath::Column(FindNamed<world::LightToWorld>(world_, "Spot")->transform.m, 2), IsAt(0, 0, -1));

  const auto& camera = GetNewest<world::Camera>(world_);
  // The camera stands at z = 5 in the file and looks along -z. In the world that is y = -5 with a
  // view along +y, and the target lies one metre ahead.
  EXPECT_THAT(camera.look_at.position, IsAt(0, -5, 0));
  EXPECT_THAT(camera.look_at.target, IsAt(0, -4, 0));
  EXPECT_THAT(camera.look_at.up, IsAt(0, 0, 1));
  // The width stays at 1280, and the aspect ratio of 2 halves it for the height.
  EXPECT_EQ(camera.resolution, (cgmath::Size<int>{1280, 640}));
  // The file has the vertical angle, 0.8 radians. The horizontal one is 2 * atan(2 * tan(0.4)) =
  // 1.4039 radians or 80.44 degrees.
  EXPECT_THAT(camera.perspective_horizontal_fov_deg, FloatNear(80.4400f, 1e-2f));
  EXPECT_EQ(Count<world::VerticalFov>(world_), 0) << "a wider picture doesn't show more than the file wants";
}

TEST_F(AssimpImport, PlacesALampOfGltfWhereverItIsUsed) {
  // Both nodes use the same light of the file and have the same name as well, so neither the light
  // nor the name tells them apart. Each must still get its own place.
  ASSERT_TRUE(Load(WriteGltf(R"("pbrMetallicRoughness":{})", R"("nodes":[{"mesh":0,"children":[1,2]},
      {"name":"Lamp","translation":[1,0,0],"extensions":{"KHR_lights_punctual":{"light":0}}},
      {"name":"Lamp","translation":[2,0,0],"extensions":{"KHR_lights_punctual":{"light":0}}}],
      "extensionsUsed":["KHR_lights_punctual"],
      "extensions":{"KHR_lights_punctual":{"lights":[{"type":"point"}]}})")));

  std::vector<float> places;
  for (const auto& [id, light] : world_.view<world::LightToWorld>().each()) places.push_back(light.transform.t.x);
  // The order in which the view yields its entities is of no concern here.
  EXPECT_THAT(places, testing::UnorderedElementsAre(1, 2));
}

// A wall of 2 by 1 metres and a spot 3 metres up, whose cone of 60 degrees shines along the wall's front.
constexpr const char* kFbxInCentimetres = R"(; FBX 7.3.0 project file
FBXHeaderExtension:  {
  FBXHeaderVersion: 1003
  FBXVersion: 7300
}
GlobalSettings:  {
  Version: 1000
  Properties70:  {
    P: "UpAxis", "int", "Integer", "",1
    P: "UpAxisSign", "int", "Integer", "",1
    P: "FrontAxis", "int", "Integer", "",2
    P: "FrontAxisSign", "int", "Integer", "",1
    P: "CoordAxis", "int", "Integer", "",0
    P: "CoordAxisSign", "int", "Integer", "",1
    P: "UnitScaleFactor", "double", "Number", "",1
  }
}
Objects:  {
  Geometry: 1, "Geometry::", "Mesh" {
    Vertices: *9 {
      a: 0,0,0,200,0,0,0,100,0
    }
    PolygonVertexIndex: *3 {
      a: 0,1,-3
    }
    GeometryVersion: 124
  }
  Model: 2, "Model::Wall", "Mesh" {
    Version: 232
  }
  NodeAttribute: 3, "NodeAttribute::Spot", "Light" {
    Properties70:  {
      P: "LightType", "enum", "", "",2
      P: "InnerAngle", "Number", "", "A",60
      P: "OuterAngle", "Number", "", "A",60
    }
  }
  Model: 4, "Model::Spot", "Light" {
    Version: 232
    Properties70:  {
      P: "Lcl Translation", "Lcl Translation", "", "A",0,300,0
    }
  }
}
Connections:  {
  C: "OO",1,2
  C: "OO",2,0
  C: "OO",3,4
  C: "OO",4,0
}
)";
constexpr const char* kColladaInInches = R"(<?xml version="1.0"?>
<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
  <asset><unit name="inch" meter="0.0254"/><up_axis>Z_UP</up_axis></asset>
  <library_lights><light id="spot" name="Spot"><technique_common><spot>
    <color>1 1 1</color><falloff_angle>60</falloff_angle></spot></technique_common></light></library_lights>
  <library_geometries><geometry id="wall"><mesh>
    <source id="p"><float_array id="a" count="9">0 0 0 78.740157 0 0 0 0 39.370079</float_array>
      <technique_common><accessor source="#a" count="3" stride="3">
        <param name="X" type="float"/><param name="Y" type="float"/><param name="Z" type="float"/>
      </accessor></technique_common></source>
    <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
    <triangles count="1"><input semantic="VERTEX" source="#v" offset="0"/><p>0 1 2</p></triangles>
  </mesh></geometry></library_geometries>
  <library_visual_scenes><visual_scene id="scene">
    <node id="Wall" name="Wall"><instance_geometry url="#wall"/></node>
    <node id="Spot" name="Spot"><translate>0 0 118.110236</translate><instance_light url="#spot"/></node>
  </visual_scene></library_visual_scenes>
  <scene><instance_visual_scene url="#scene"/></scene>
</COLLADA>
)";

TEST_F(AssimpImport, ReadsUnitsAndConesOfOtherFormats) {
  // Both files describe the same scene, so one set of expectations serves them although unit and
  // vertical axis differ.
  for (const auto& [name, text] : {std::pair("a.fbx", kFbxInCentimetres), {"a.dae", kColladaInInches}}) {
    SCOPED_TRACE(name);
    world_ = {};
    ASSERT_TRUE(Load(folder_.Write(name, text)));

    const world::TriangleMesh& wall = *GetNewest<world::Mesh>(world_).mesh;
    EXPECT_THAT(wall.vertex, testing::UnorderedElementsAre(IsAt(0, 0, 0), IsAt(2, 0, 0), IsAt(0, 0, 1)));
    // Any point must stay where it is: units and axes are settled in the vertices, and the object
    // adds neither a scale nor a turn.
    EXPECT_THAT(cgmath::TransformPoint(GetNewest<world::Object>(world_).object_to_world, {1, 2, 3}), IsAt(1, 2, 3));

    const auto& spot = std::get<world::SpotLight>(GetNewest<world::Light>(world_).data);
    // Both files give the full opening of 60 degrees, while the light stores the angle from its
    // axis, 30.
    EXPECT_THAT(spot.cone_angle_degrees, FloatNear(30, 1e-3f));
    EXPECT_THAT(GetNewest<world::LightToWorld>(world_).transform.t, IsAt(0, 0, 3));
  }
}

// Textures are projected onto objects in the objects' own space.
TEST_F(AssimpImport, ObjectsAreUprightAndInMetresWhereverAFileKeepsItsTurnAndUnit) {
  // The files put a turn or a unit in different nodes. In the third case the factors 0.01 * 200
  // and 0.01 * 100 add up to the scale (2, 1, 1) of the first, but spread over parent and child.
  const std::pair<const char*, const char*> cases[] = {
      {"upright in the file", R"([{"mesh":0,"scale":[2,1,1]}])"},
      {"raised by its node", R"([{"children":[1]},{"mesh":0,"rotation":[0.70710678,0,0,0.70710678],"scale":[2,1,1]}])"},
      {"in centimetres", R"([{"children":[1],"scale":[0.01,0.01,0.01]},{"mesh":0,"scale":[200,100,100]}])"},
      {"upside down", R"([{"mesh":0,"rotation":[1,0,0,0],"scale":[2,1,1]}])"},
      {"on its side", R"([{"mesh":0,"rotation":[0,0,0.70710678,0.70710678],"scale":[1,2,1]}])"},
  };
  for (const auto& [what, nodes] : cases) {
    world_ = {};
    ASSERT_TRUE(Load(WriteGltf(R"("pbrMetallicRoughness":{})", std::string(R"("nodes":)") + nodes)));

    // Nothing but quarter turns around the vertical may be left to the object.
    const auto& object = GetNewest<world::Object>(world_);
    // The third column is where the object's own z axis points. If it is (0, 0, 1), the object
    // stands upright, and whatever tilt the file had is in the vertices.
    EXPECT_THAT(cgmath::Column(object.object_to_world.m, 2), IsAt(0, 0, 1)) << what;
    // Lengths of 1 show that the scale went into the vertices as well. A projected texture would
    // otherwise be stretched by it.
    EXPECT_THAT(cgmath::Length(cgmath::Column(object.object_to_world.m, 0)), FloatNear(1, 1e-4f)) << what;
    EXPECT_THAT(cgmath::Length(cgmath::Column(object.object_to_world.m, 1)), FloatNear(1, 1e-4f)) << what;
  }
}

TEST_F(AssimpImport, ReadsBinaryStlUnderItsSecondName) {
  // Binary STL has a header of 80 bytes, a 4-byte count and 50 bytes for each triangle: 12 floats
  // for the normal and three corners, then 2 more bytes. This file thus has 80 + 4 + 48 + 2 = 134
  // bytes. Numbers are little-endian.
  std::string stl(80, ' ');
  const std::uint32_t count = 1;
  const float facet[12] = {0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0};
  stl.append(reinterpret_cast<const char*>(&count), 4).append(reinterpret_cast<const char*>(facet), 48).append(2, '\0');

  ASSERT_TRUE(Load(folder_.Write("part.stlb", stl)));

  // An entry of the index stands for a whole triangle, so there is 1 and not 3.
  EXPECT_EQ(GetNewest<world::Mesh>(world_).mesh->index.size(), 1u);
}

TEST_F(AssimpImport, RefusesFilesWithoutAScene) {
  // These fail for different reasons: text that is no glTF, vertices without a face, a file that
  // doesn't exist, and a valid scene that has only a camera.
  EXPECT_FALSE(Load(folder_.Write("broken.glb", "no glTF")));
  EXPECT_FALSE(Load(folder_.Write("empty.obj", "v 0 0 0\n")));
  EXPECT_FALSE(Load((folder_ / "missing.fbx").string()));
  EXPECT_FALSE(Load(folder_.Write("view.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
    "nodes":[{"camera":0}],"cameras":[{"type":"perspective","perspective":{"yfov":0.8,"znear":0.1}}]})")));
  // The world keeps the reason of a failure in its context. The world isn't reset between the
  // loads, and this is the reason of the last one.
  EXPECT_EQ(world_.ctx().get<ImportFailure>().cause, "the scene contains no geometry");
  // A failed import must not leave the defaults behind that complete a successful one. This covers
  // all four loads, as they share the world.
  EXPECT_EQ(Count<world::EnvironmentData>(world_), 0);
}

TEST(ImporterFactory, ChoosesByTheLastExtensionInAnyCase) {
  // Only what follows the last dot counts, so a.obj.bak isn't supported. A name like .obj is a
  // file without an extension. The last path has bytes outside ASCII, which the comparison
  // regardless of case has to get through.
  const std::pair<const char*, bool> cases[] = {
      {"a.GLTF", true},  {"a.skp", true}, {"b.stlb", true},     {"scene.PBRT", true},        {"a.tar.gz", false},
      {"README", false}, {".obj", false}, {"a.obj.bak", false}, {"\xc3\x84.\xc3\x84", false}};
  for (const auto& [path, supported] : cases) {
    EXPECT_EQ(IsSupportedSceneFile(path), supported) << path;
    // Both functions have to agree, because a caller may ask the first and then use what the
    // second returns without looking.
    EXPECT_EQ(CreateImporter(path, imaging::AggregateImageCache::MakeCache()) != nullptr, supported) << path;
  }
}

TEST_F(AssimpImport, TransformsTextureCoordinatesAsGltfSays) {
  // The corners (0, 0), (1, 0) and (0, 1) are positions and coordinates at once.
  ASSERT_TRUE(Load(folder_.Write("scene.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
    "extensionsUsed":["KHR_texture_transform"],"nodes":[{"mesh":0}],"images":[{"uri":"a.png"}],"textures":[{"source":0}],
    "buffers":[{"byteLength":36,"uri":"data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"}],
    "bufferViews":[{"buffer":0,"byteLength":36,"byteStride":12}],
    "accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[0,0,0],"max":[1,1,0]},
                 {"bufferView":0,"componentType":5126,"count":3,"type":"VEC2"}],
    "meshes":[{"primitives":[{"attributes":{"POSITION":0,"TEXCOORD_0":1},"material":0}]}],
    "materials":[{"pbrMetallicRoughness":{"baseColorTexture":{"index":0,"extensions":{"KHR_texture_transform":
                 {"offset":[0.1,0.2],"rotation":0.5,"scale":[1.5,2]}}}}}]})")));

  const world::TriangleMesh& mesh = *GetNewest<world::Mesh>(world_).mesh;
  ASSERT_EQ(mesh.texture_coord.size(), 3);
  for (std::size_t i = 0; i < 3; ++i) {
    // Positions and coordinates are the same numbers in the file, so the original coordinates can
    // be had from the vertices whatever their order: u is x, and v is the file's y, which is z in
    // the world. The scale is applied here, before the turn.
    const float u = 1.5f * mesh.vertex[i].x, v = 2 * mesh.vertex[i].z;
    // glTF scales first, then rotates, then moves. The corner (1, 0) becomes (1.5, 0), turned by
    // 0.5 radians (1.3164, -0.7191) and with the offset (1.4164, -0.5191).
    EXPECT_NEAR(mesh.texture_coord[i].x, std::cos(0.5f) * u + std::sin(0.5f) * v + 0.1f, 1e-5f);
    EXPECT_NEAR(mesh.texture_coord[i].y, -std::sin(0.5f) * u + std::cos(0.5f) * v + 0.2f, 1e-5f);
  }
}

TEST_F(AssimpImport, HoldsFiguresByTheirJoints) {
  // Of which the node, 5 metres aside, counts as well.
  std::string by_blender = kColladaFigure;
  // The asset goes before the first library, where Collada expects it. Apart from that the two
  // Collada files are the same, so the program's name alone accounts for the different results.
  by_blender.insert(by_blender.find("<library"),
                    "<asset><contributor><authoring_tool>Blender 3.4.1</authoring_tool></contributor></asset>");
  // The number is the expected shift along x. The world isn't reset between the cases, which is
  // why the mesh and the object are looked up as the newest.
  const std::tuple<const char*, std::string, float> cases[] = {
      {"a.gltf", kSmallFigure, 0}, {"a.dae", kColladaFigure, 0}, {"blender.dae", by_blender, 5}};
  for (const auto& [name, text, x] : cases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(Load(folder_.Write(name, text)));

    std::vector<cgmath::Point3f> corners;
    for (const cgmath::Point3f& vertex : GetNewest<world::Mesh>(world_).mesh->vertex) {
      // The corners are compared in the world, so it makes no difference whether the importer puts
      // a move into the vertices or into the object.
      corners.push_back(cgmath::TransformPoint(GetNewest<world::Object>(world_).object_to_world, vertex));
    }
    EXPECT_THAT(corners, testing::UnorderedElementsAre(IsAt(x, 0, 0), IsAt(x + 1, 0, 0), IsAt(x, 0, 4)));
  }
}

TEST_F(AssimpImport, ReadsCoordinatesAndNormalsThatAreSavedAsSmallIntegers) {
  // A vertex takes 12 bytes: three 16-bit numbers for the position, padding up to byte 8, then
  // three 8-bit numbers for the normal and one byte of padding. Since both are normalized, 32767
  // and 127 stand for 1.
  ASSERT_TRUE(Load(folder_.Write("scene.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
    "extensionsRequired":["KHR_mesh_quantization"],"nodes":[{"mesh":0}],
    "buffers":[{"byteLength":36,"uri":"data:application/octet-stream;base64,AAAAAAAAAAAAfwAA/38AAAAAAAAAfwAAAAD/fwAAAAAAfwAA"}],
    "bufferViews":[{"buffer":0,"byteLength":36,"byteStride":12}],
    "accessors":[{"bufferView":0,"componentType":5122,"normalized":true,"count":3,"type":"VEC3"},
                 {"bufferView":0,"byteOffset":8,"componentType":5120,"normalized":true,"count":3,"type":"VEC3"}],
    "meshes":[{"primitives":[{"attributes":{"POSITION":0,"NORMAL":1}}]}]})")));

  const world::TriangleMesh& mesh = *GetNewest<world::Mesh>(world_).mesh;
  EXPECT_THAT(mesh.vertex, testing::UnorderedElementsAre(IsAt(0, 0, 0), IsAt(1, 0, 0), IsAt(0, 0, 1)));
  // These normals lie in the plane of the triangle. Normals computed from its corners would point
  // along the y axis, so this holds only if the ones in the file are used.
  EXPECT_THAT(mesh.normal, testing::Each(IsAt(0, 0, 1)));
}

// With 32-bit indices, as every mesh of more than 65,535 vertices has.
TEST_F(AssimpImport, ReadsMeshesThatDracoHasCompressed) {
  // The accessors have no buffer view of their own. Positions and indices can therefore come only
  // from the compressed block that the extension names.
  ASSERT_TRUE(Load(folder_.Write("scene.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
    "extensionsRequired":["KHR_draco_mesh_compression"],"extensionsUsed":["KHR_draco_mesh_compression"],
    "nodes":[{"mesh":0}],"buffers":[{"byteLength":61,"uri":"data:application/octet-stream;base64,RFJBQ08CAgEAAAABAwEAAQIBAQAJAwAAAAAAAAAAAAAAAAAAAAAAgD8AAAAAAAAAAAAAAAAAAIA/AAAAAA=="}],
    "bufferViews":[{"buffer":0,"byteLength":61}],
    "accessors":[{"componentType":5126,"count":3,"type":"VEC3"},{"componentType":5125,"count":3,"type":"SCALAR"}],
    "meshes":[{"primitives":[{"attributes":{"POSITION":0},"indices":1,
      "extensions":{"KHR_draco_mesh_compression":{"bufferView":0,"attributes":{"POSITION":0}}}}]}]})")));

  EXPECT_THAT(GetNewest<world::Mesh>(world_).mesh->vertex,
              testing::UnorderedElementsAre(IsAt(0, 0, 0), IsAt(1, 0, 0), IsAt(0, 0, 1)));
}

TEST_F(AssimpImport, SaysWhatAGltfFileNeedsThatCannotBeRead) {
  const std::pair<const char*, const char*> cases[] = {
      {"EXT_meshopt_compression", "Save it without meshopt compression."},
      {"KHR_texture_basisu", "Save it with PNG or JPEG textures."},
      {"EXT_something_new", "EXT_something_new"},
  };
  for (const auto& [extension, advice] : cases) {
    // The list begins with an extension the importer can read, so the message must be about the
    // second one. Known extensions get advice on how to save the file, and for an unknown one the
    // message has to contain at least its name.
    EXPECT_FALSE(Load(WriteGltf(R"("pbrMetallicRoughness":{})", std::string(R"("nodes":[{"mesh":0}],
        "extensionsRequired":["KHR_texture_transform",")") + extension +
                                                                    "\"]")));
    EXPECT_THAT(world_.ctx().get<ImportFailure>().cause, testing::HasSubstr(advice));
  }
}

TEST_F(AssimpImport, TakesATextureWithoutANameForNone) {
  ASSERT_TRUE(Load(WriteGltf(R"("pbrMetallicRoughness":{"baseColorTexture":{"index":0}})",
                             R"("nodes":[{"mesh":0}],"images":[{"uri":""}],"textures":[{"source":0}])")));
  // The import goes on without the picture and makes no entity for it. A missing file differs: it
  // keeps an entity with its path so that it can be found later.
  EXPECT_EQ(Count<world::ImageData>(world_), 0);
}

}  // namespace
}  // namespace importer
