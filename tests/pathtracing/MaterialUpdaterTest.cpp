/*
 * Checks how materials become Cycles shader graphs, and which of them are rebuilt when something
 * changes. The fixture keeps materials, textures and images in plain maps; a test edits a map,
 * calls Update, and then reads the update's result or the finished graph. References run from
 * material to texture to image by id, so a change at the far end has to find its way back to the
 * material. The colour space, environment and image size tests run TextureConversion on a graph of
 * their own, without the updater. The last test checks a conductor conversion against known
 * reflectances.
 */
#include "updater/materials/MaterialUpdater.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "TestMeshes.h"
#include "scene/shader_nodes.h"
#include "updater/materials/F82TintConductor.h"
#include "updater/materials/TextureConversion.h"

namespace engine {
namespace {

constexpr util::UUID kMaterial{42}, kTexture{1}, kOtherTexture{2}, kImage{3};

class MaterialUpdaterTest : public testing::Test {
 protected:
  MaterialUpdaterTest() {
    materials_[kMaterial].data = world::PBRMaterial{};
    images_[kImage] = world::MakeImageDataSource("wood.png", world::ImageSource::kSketchUp);
    textures_[kTexture] = world::ImageTexture{.image_id = kImage};
  }

  world::Material& material() { return materials_[kMaterial]; }

  MaterialUpdateResult Update(bool force = false,
                              world::RenderMethod method = world::RenderMethod::kGlobalIllumination) {
    return updater_.Update(MakeRenderData(method), force);
  }

  // Builds the graph of the material anew and returns the node that is its surface.
  ccl::ShaderNode& BuildSurface(const world::MaterialData& data) {
    // Only data is replaced: color_id and normal_map sit on the material itself and survive, so a
    // test may set them before it calls this. The update is forced so that equal data still gives
    // a fresh graph. The node belongs to that graph, so read it before the next build.
    material().data = data;
    Update(true);
    return *graph().output()->input("Surface")->link->parent;
  }

  // Needs an Update that has built kMaterial, because the result of Find is dereferenced
  // unchecked.
  const ccl::ShaderGraph& graph() const { return *updater_.GetShaders().Find(kMaterial)->graph; }

  std::ptrdiff_t CountNodes(std::string_view type) const {
    return std::ranges::count_if(graph().nodes, [&](const auto& node) { return node->type->name == type; });
  }

  // Tables are made from the maps at each call. No edit is announced to the updater, which has to
  // work out for itself what differs from the last update.
  world::RenderData MakeRenderData(world::RenderMethod method = world::RenderMethod::kGlobalIllumination) const {
    world::RenderData data;
    data.materials = MakeTable(materials_);
    data.textures = MakeTable(textures_);
    data.images = MakeTable(images_);
    data.render_method = std::make_shared<world::RenderMethodData>(world::RenderMethodData{.method = method});
    return data;
  }

  std::unordered_map<util::UUID, world::Material> materials_;
  std::unordered_map<util::UUID, world::Texture> textures_;
  std::unordered_map<util::UUID, world::ImageData> images_;
  ccl::Scene scene_{ccl::SceneParams()};
  // Constructed from scene_, so it has to be declared after it; members are destroyed in reverse
  // order, and the updater goes first.
  MaterialUpdater updater_{scene_};
};

// The second material, 43, uses no texture and is never edited. It shows up in the results if an
// update rebuilds too much.
TEST_F(MaterialUpdaterTest, RebuildsWhatChangedAndNothingElse) {
  materials_[util::UUID(43)] = {};
  // The material reaches the image only through this mix: 42 to texture 2, to texture 1, to image
  // 3. The mix also refers to itself, so following the references must come to an end despite the
  // cycle.
  textures_[kOtherTexture] = world::BaseMixTexture<false>{kTexture, kOtherTexture, 0.5f};  // it mixes itself in, too
  material().color_id = kOtherTexture;

  const MaterialUpdateResult first = Update();
  EXPECT_EQ(first.rebuilt_materials.size(), 2u);
  EXPECT_TRUE(first.shader_created);
  EXPECT_EQ(updater_.GetShaders().Find(kMaterial)->name.string(), "42");
  EXPECT_TRUE(Update().rebuilt_materials.empty());

  // The cases run in order on the same maps, and each starts from what the previous one left. The
  // texture that comes back is a constant, so from then on the image is no longer in use.
  const struct {
    const char* what;
    std::function<void()> change;
  } cases[] = {
      {"the material", [&] { material().emission.power = 3; }},
      {"a texture at some depth",
       [&] { textures_[kTexture] = world::ImageTexture{.image_id = kImage, .invert = true}; }},
      {"its image",
       [&] {
         images_[kImage].dimensions_mm = {100, 100};
       }},
      {"a texture that is gone", [&] { textures_.erase(kTexture); }},
      {"... and back", [&] { textures_[kTexture] = world::ConstantTexture{}; }},
  };
  for (const auto& [what, change] : cases) {
    change();
    const MaterialUpdateResult result = Update();
    EXPECT_EQ(result.rebuilt_materials, std::unordered_set{kMaterial}) << what;
    EXPECT_FALSE(result.shader_created) << what;
  }
  // Nothing has changed since the last case; force alone brings both materials back.
  EXPECT_EQ(Update(true).rebuilt_materials.size(), 2u);
}

// The update between removal and return sees a world without the material. Its shader must outlive
// that gap, because the same pointer is expected afterwards, although the graph is rebuilt.
TEST_F(MaterialUpdaterTest, AMaterialThatComesBackGetsItsOldShader) {
  Update();
  const ccl::Shader* shader = updater_.GetShaders().Find(kMaterial);
  const auto removed = materials_.extract(kMaterial);
  Update();
  materials_[kMaterial] = removed.mapped();
  const MaterialUpdateResult result = Update();
  EXPECT_EQ(result.rebuilt_materials.size(), 1u);
  EXPECT_FALSE(result.shader_created);
  EXPECT_EQ(updater_.GetShaders().Find(kMaterial), shader);
}

// Each round adds a material with an image of its own, updates, and takes all three entries out
// again. The next round's update is the first to see them gone.
TEST_F(MaterialUpdaterTest, TheImagesOfMaterialsThatAreGoneLeaveTheMemory) {
  std::vector<std::weak_ptr<const imaging::Image<unsigned char>>> images;
  for (std::uint64_t i = 0; i < 100; ++i) {
    const util::UUID id(100 + i);
    // 8 by 8 pixels of three channels make 192 bytes. This local pointer ends with the round, so
    // after the erasures only the updater or the scene could still hold the image.
    const auto image = std::make_shared<const imaging::Image<unsigned char>>(
        std::make_shared<std::vector<std::uint8_t>>(3 * 8 * 8), cgmath::Size<int>{8, 8}, 3 * 8,
        imaging::PixelFormat::Channels::kRGB);
    images.push_back(image);
    images_[id] = world::MakeImageDataSource(fmt::format("{}.png", i), world::ImageSource::kSketchUp);
    images_[id].image = image;
    textures_[id] = world::ImageTexture{.image_id = id};
    materials_[id].color_id = id;
    Update();
    images_.erase(id);
    textures_.erase(id);
    materials_.erase(id);
  }
  // The last material was erased after the last update in the loop, so one more is needed to let
  // go of its image.
  Update();
  EXPECT_TRUE(std::ranges::all_of(images, [](const auto& image) { return image.expired(); }));
}

TEST_F(MaterialUpdaterTest, SurfacesGiveTheirNormalWhileItIsShown) {
  Update();
  EXPECT_EQ(CountNodes("aov_output"), 0);
  // Forced, so the graph is built for the new method even though no material changed.
  Update(true, world::RenderMethod::kGeometricNormals);
  EXPECT_EQ(CountNodes("aov_output"), 1);
}

TEST_F(MaterialUpdaterTest, AMissingImageLeavesTheInputAtItsDefault) {
  // The texture entry stays and now refers to an image that doesn't exist.
  images_.clear();
  material().color_id = kTexture;
  material().normal_map.normal_id = kTexture;
  ccl::ShaderNode& surface = BuildSurface(world::PBRMaterial{.roughness_id = kTexture});
  for (const char* input : {"Base Color", "Roughness", "Normal"}) {
    EXPECT_EQ(surface.input(input)->link, nullptr) << input;
  }
  // Constants come in through a value node, so this link shows that the rest of the surface was
  // still built.
  EXPECT_EQ(surface.input("IOR")->link->parent->get<float>("value"), 1.5f);
}

TEST_F(MaterialUpdaterTest, GlassLetsShadowRaysThrough) {
  // Transparent shadows put a mix on top of the glass, so the surface node is the mix and no
  // longer the glass itself.
  const ccl::ShaderNode& mix = BuildSurface(world::GlassMaterial{.ior = 2, .thin = true, .transparent_shadows = true});
  EXPECT_EQ(mix.type->name, "mix_closure");
  EXPECT_EQ(CountNodes("transparent_bsdf"), 1);

  const ccl::ShaderNode& glass = BuildSurface(world::GlassMaterial{.ior = 2, .transparent_shadows = false});
  EXPECT_EQ(glass.type->name, "glass_bsdf");
  EXPECT_EQ(glass.get<float>("IOR"), 2);
  // Thin glass gets an IOR of 1 whatever the material says, so rays pass through it unbent.
  EXPECT_EQ(BuildSurface(world::GlassMaterial{.ior = 2, .thin = true, .transparent_shadows = false}).get<float>("IOR"),
            1);
}

TEST_F(MaterialUpdaterTest, AnisotropyFollowsTheTextureCoordinates) {
  textures_[kOtherTexture] = world::FloatConstantTexture{0.5f};
  ccl::ShaderNode& unturned = BuildSurface(world::MetalMaterial{.anisotropy_id = kOtherTexture});
  EXPECT_NE(unturned.input("Tangent")->link, nullptr);
  EXPECT_EQ(unturned.input("Rotation")->link, nullptr);

  ccl::ShaderNode& turned =
      BuildSurface(world::PBRMaterial{.anisotropic_id = kOtherTexture, .aniso_rotation_degrees = -90});
  // Cycles counts rotation in full turns: -90 / 360 = -0.25.
  EXPECT_EQ(turned.input("Anisotropic Rotation")->link->parent->get<float>("value"), -0.25f);
}

// The green channel points down in some maps, and up in those of the library.
TEST_F(MaterialUpdaterTest, NormalMapsAreTurnedUpright) {
  world::ImageTexture box{.image_id = kImage, .mapping = world::BoxMapping{}};
  // The rotation turns the picture on the surface, so the directions stored in it need the same
  // turn. The box mapping above has none, and expects no vector_rotate node.
  world::ImageTexture uv{.image_id = kImage, .mapping = world::UvMapping{{.rotation = 30}}};
  const struct {
    world::NormalMapType type;
    world::ImageTexture texture;
    bool inverts_green;
    bool turns;
  } cases[] = {
      {world::NormalMapType::kOpenGL, uv, true, true},
      {world::NormalMapType::kOpenGL, box, false, false},
      {world::NormalMapType::kDirectX, uv, false, true},
  };
  for (const auto& [type, texture, inverts_green, turns] : cases) {
    textures_[kTexture] = texture;
    material().normal_map = {.type = type, .normal_id = kTexture};
    ccl::ShaderNode& surface = BuildSurface(world::PBRMaterial{});
    EXPECT_EQ(surface.input("Normal")->link->parent->type->name, "normal_map");
    EXPECT_EQ(CountNodes("invert"), inverts_green ? 2 : 1) << "one belongs to the texture";
    EXPECT_EQ(CountNodes("vector_rotate"), turns ? 1 : 0);
  }

  // The map of the last case is still assigned; zero strength alone must keep it out of the graph.
  material().normal_map.strength = 0;
  EXPECT_EQ(BuildSurface(world::PBRMaterial{}).input("Normal")->link, nullptr);
}

TEST_F(MaterialUpdaterTest, CalmWaterHasNoWavesToCompute) {
  BuildSurface(world::WaterMaterial{.wave_strength = 0});
  // Counts can't be negative, so a sum of 0 means that none of the three kinds is there.
  EXPECT_EQ(CountNodes("noise_texture") + CountNodes("bump") + CountNodes("translucent_bsdf"), 0);
  BuildSurface(world::WaterMaterial{.turbidity = 0.5f, .wave_strength = 1, .wave_detail = 0});
  // Two noise textures are expected even at zero detail. These exact counts have to be adapted
  // whenever the waves are built from other nodes.
  EXPECT_EQ(CountNodes("noise_texture"), 2);
  EXPECT_EQ(CountNodes("vector_math"), 6);
  EXPECT_EQ(CountNodes("bump"), 1);
  EXPECT_EQ(CountNodes("translucent_bsdf"), 1);
}

// How an image is read when its texture doesn't say it.
TEST_F(MaterialUpdaterTest, TheUseOfAnImageDecidesItsColourSpace) {
  const struct {
    const char* file;
    TextureUsage usage;
    ccl::ustring expected;
  } cases[] = {
      {"wood.png", TextureUsage::kColor, ccl::u_colorspace_srgb},
      {"wood.exr", TextureUsage::kColor, ccl::u_colorspace_raw},
      {"wood.hdr", TextureUsage::kColor, ccl::u_colorspace_raw},
      {"wood.png", TextureUsage::kRoughness, ccl::u_colorspace_raw},
      {"wood.png", TextureUsage::kNormalMap, ccl::u_colorspace_raw},
      {"wood.png", TextureUsage::kOpacity, ccl::u_colorspace_raw},
  };
  for (const auto& [file, usage, expected] : cases) {
    images_[kImage] = world::MakeImageDataSource(file, world::ImageSource::kSketchUp);
    const world::RenderData data = MakeRenderData();
    ccl::ShaderGraph graph;
    TextureConversion(data, scene_, graph, usage).Convert(*data.textures->Find(kTexture));
    // A new Cycles graph already holds its output node at index 0, so index 1 is the first node
    // the conversion adds.
    EXPECT_EQ(graph.nodes[1]->get<ccl::ustring>("colorspace"), expected) << file;
  }
}

TEST_F(MaterialUpdaterTest, ImagesOfTheSurroundingsAreReadByDirection) {
  const world::RenderData data = MakeRenderData();
  ccl::ShaderGraph graph;
  TextureConversion(data, scene_, graph, TextureUsage::kEnvironment).Convert(*data.textures->Find(kTexture));
  EXPECT_EQ(graph.nodes[1]->type->name, "environment_texture");
  // Surface textures get a mapping node here. Without a link, the node falls back to its own
  // default, the direction.
  EXPECT_EQ(graph.nodes[1]->input("Vector")->link, nullptr);
}

TEST_F(MaterialUpdaterTest, ImagesOfKnownSizeRepeatInTheirRealSize) {
  images_[kImage].dimensions_mm = {1000, 500};
  const auto get_scale = [&](cgmath::Tuple2<float> size_meters, const world::ImageMapping& mapping) {
    textures_[kTexture] =
        world::ImageTexture{.image_id = kImage, .mapping = mapping, .texture_size_meters = size_meters};
    const world::RenderData data = MakeRenderData();
    ccl::ShaderGraph graph;
    TextureConversion(data, scene_, graph, TextureUsage::kColor).Convert(*data.textures->Find(kTexture));
    return graph.nodes[1]->input("Vector")->link->parent->get<ccl::float3>("scale");
  };
  // The texture covers 2 m each way and the image measures 1 m by 0.5 m, so it repeats 2 / 1 = 2
  // times across and 2 / 0.5 = 4 times up.
  EXPECT_EQ(get_scale({2, 2}, world::UvMapping{}), ccl::make_float3(2, 4, 1));
  // One side of zero makes the whole size unknown: x goes back to 1 as well, and not to 2.
  EXPECT_EQ(get_scale({2, 0}, world::UvMapping{}), ccl::make_float3(1, 1, 1));
  images_[kImage].dimensions_mm.reset();
  EXPECT_EQ(get_scale({2, 2}, world::UvMapping{}), ccl::make_float3(1, 1, 1));
}

TEST(F82TintConductor, HasTheReflectanceOfTheFresnelEquations) {
  const struct {
    float ior, extinction, base_color, edge_tint;
  } cases[] = {{1.5f, 0, 0.04f, 0.93981f}, {1, 1, 0.2f, 1}, {2, 0, 0.11111111f, 0.93267f}};
  // Base colour is the reflectance seen head-on, ((n - 1)² + k²) / ((n + 1)² + k²): 0.25 / 6.25 =
  // 0.04 for the first case and 1 / 5 = 0.2 for the second. All channels get the same input, so
  // one of each result is enough.
  for (const auto& [n, k, base_color, edge_tint] : cases) {
    const F82TintConductor conductor = ToF82TintConductor({n, n, n}, {k, k, k});
    EXPECT_NEAR(conductor.base_color.x, base_color, 1e-6f);
    EXPECT_NEAR(conductor.edge_tint.z, edge_tint, 1e-5f);
  }
}

}  // namespace
}  // namespace engine
