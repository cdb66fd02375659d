/*
 * Renders a small test scene and compares pixels with colours worked out by hand, so that
 * textures, mappings and materials are tested all the way from world entities to the picture. One
 * fixture lets the floor emit its texture and samples the middle of each quarter; the other swaps
 * the floor's material and averages the whole picture. The helpers store textures, values and
 * images as entities and return the ids by which materials and other textures refer to them. Both
 * render helpers mark what they overwrite as dirty before they render.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"
#include "cgmath/Affine3d.h"
#include "world/images/ImageData.h"

namespace engine {
namespace {

using cgmath::RgbColor;

constexpr RgbColor<float> kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1}, kWhite{1, 1, 1}, kBlack{};

constexpr std::uint8_t kUp = 218;  // cos 45 degrees in a normal map, where 128 is nothing

void ExpectNear(const RgbColor<float>& actual, const RgbColor<float>& expected, float tolerance, const char* what) {
  EXPECT_NEAR(actual.r, expected.r, tolerance) << what;
  EXPECT_NEAR(actual.g, expected.g, tolerance) << what;
  EXPECT_NEAR(actual.b, expected.b, tolerance) << what;
}

util::UUID AddTexture(world::World& world, const world::Texture& texture) {
  return world::CreateTextureEntity(world, texture).Get<util::UUID>();
}

util::UUID AddColor(world::World& world, const RgbColor<float>& color) {
  return world::CreateConstantTextureEntity(world, color).Get<util::UUID>();
}

util::UUID AddValue(world::World& world, float value) {
  return world::CreateFloatConstantTextureEntity(world, value).Get<util::UUID>();
}

util::UUID AddImage(world::World& world, std::shared_ptr<std::vector<std::uint8_t>> rgb, int size) {
  world::ImageData image = world::MakeImageDataSource("image.png", world::ImageSource::kSketchUp);
  // The stride of 3 * size means rows without padding, so the vector must hold exactly 3 * size *
  // size bytes.
  image.image = std::make_shared<const imaging::Image<unsigned char>>(std::move(rgb), cgmath::Size<int>{size, size},
                                                                      3 * size, imaging::PixelFormat::Channels::kRGB);
  return world::CreateImageEntity(world, image).Get<util::UUID>();
}

// Red and green in the upper half of the picture, blue and mid-grey in the lower one.
util::UUID AddQuarters(world::World& world) {
  constexpr int kSize = 16;
  constexpr std::uint8_t kColors[2][2][3] = {{{255, 0, 0}, {0, 255, 0}}, {{0, 0, 255}, {128, 128, 128}}};
  auto pixels = std::make_shared<std::vector<std::uint8_t>>();
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      // The integer division gives 0 for the pixels 0 to 7 and 1 for 8 to 15, so each colour fills
      // a block of 8 × 8.
      const auto& color = kColors[2 * y / kSize][2 * x / kSize];
      pixels->insert(pixels->end(), std::begin(color), std::end(color));
    }
  }
  return AddImage(world, pixels, kSize);
}

// The floor shines in the colours of a texture, and nothing else does: the picture is the texture.
class TexturePictures : public testing::Test {
 protected:
  TexturePictures() {
    // With the environment off, no other light can add to the emitted colours.
    scene_.environment.Get<world::EnvironmentData>().enabled = false;
    auto& material = scene_.floor_material.Get<world::Material>();
    material.emission = {.enabled = true, .two_sided = true, .mode = world::EmissionMode::kTexture, .power = 1};
    scene_.Start();
  }

  // The colours at the middles of the quarters: above left, above right, below left, below right.
  void ExpectQuarters(const world::Texture& texture, const RgbColor<float> (&expected)[4], const char* what) {
    // Overwrites the entity in place, so its id and everything that refers to it stay valid. A
    // texture that refers to floor_color therefore ends up referring to itself.
    scene_.floor_color.Get<world::Texture>() = texture;
    scene_.floor_color.MarkDirty();
    // A failed assertion leaves this helper but not the calling test, which goes on with its next
    // case.
    ASSERT_TRUE(scene_.Render()) << what;
    // The y of a pixel counts from the bottom, so 24 lies in the upper half.
    ExpectNear(scene_.Pixel(8, 24), expected[0], 0.005f, what);
    ExpectNear(scene_.Pixel(24, 24), expected[1], 0.005f, what);
    ExpectNear(scene_.Pixel(8, 8), expected[2], 0.005f, what);
    ExpectNear(scene_.Pixel(24, 8), expected[3], 0.005f, what);
  }

  world::World& world() { return scene_.world; }

  TestScene scene_{1};
};

TEST_F(TexturePictures, Images) {
  constexpr float kMidGrey = 0.2158605f;  // what 128 stands for in sRGB
  constexpr RgbColor<float> kGrey{kMidGrey, kMidGrey, kMidGrey};
  constexpr RgbColor<float> kPlainGrey{128 / 255.0f, 128 / 255.0f, 128 / 255.0f};
  const util::UUID image = AddQuarters(world());
  const world::ImageTexture plain{.image_id = image};

  // Texture coordinates begin at the image's first row, which is the upper one.
  ExpectQuarters(plain, {kBlue, kGrey, kRed, kGreen}, "as it is");

  world::ImageTexture texture = plain;
  texture.color_space = world::ColorSpace::kLinear;
  ExpectQuarters(texture, {kBlue, kPlainGrey, kRed, kGreen}, "linear");

  texture = plain;
  texture.invert = true;
  // The inversion comes after the conversion from sRGB: grey gives 1 - 0.216 = 0.784. Inverting
  // the stored 128 first would give about 0.212 instead.
  ExpectQuarters(texture, {{1, 1, 0}, {1 - kMidGrey, 1 - kMidGrey, 1 - kMidGrey}, {0, 1, 1}, {1, 0, 1}}, "inverted");

  texture = plain;
  texture.mapping = world::UvMapping{{.translation = {0.5f, 0}}};
  // The shift is added to u. The left half, around 0.25, reads the image at 0.75; the right half
  // reads it at 1.25, which wraps round to 0.25.
  ExpectQuarters(texture, {kGrey, kBlue, kGreen, kRed}, "moved, and repeated");

  texture.wrap_mode = world::WrapMode::kBlack;
  // Now 1.25 lies outside the image and is black, while 0.75 is still inside.
  ExpectQuarters(texture, {kGrey, kBlack, kGreen, kBlack}, "moved, and cut off");

  texture = plain;
  texture.mapping = world::UvMapping{{.translation = {1, 0}, .rotation = 90}};
  // The point (u, v) reads the image at (1 - v, u). The upper left quarter at (0.25, 0.75) thus
  // gets (0.25, 0.25), which is red.
  ExpectQuarters(texture, {kRed, kBlue, kGreen, kGrey}, "turned");

  texture.mapping = world::BoxMapping{};
  texture = plain;
  texture.colorize_params = {.mode = world::ColorizeMode::kShift, .hls_delta = {.hue = 120}};
  // Blue moves from 240 to 360 degrees, which is red again. Grey has no saturation, so a new hue
  // does not change it.
  ExpectQuarters(texture, {kRed, kGrey, kGreen, kBlue}, "shifted by a third of the hues");

  texture.colorize_params = {.mode = world::ColorizeMode::kTint, .hls_delta = {.hue = 120}};
  // A tint sets the hue instead of adding to it, so all three colours turn green.
  ExpectQuarters(texture, {kGreen, kGrey, kGreen, kGreen}, "tinted green");

  // Blue and green have no red and become black. The other two are halved by the multiplier, grey
  // after its conversion from sRGB.
  ExpectQuarters(world::FloatImageTexture{.image_id = image, .multiplier = 0.5f, .channel = world::Channel::kRed},
                 {kBlack, {kMidGrey / 2, kMidGrey / 2, kMidGrey / 2}, {0.5f, 0.5f, 0.5f}, kBlack}, "the red channel");
  ExpectQuarters(world::FloatImageTexture{.image_id = image, .channel = world::Channel::kAlpha},
                 {kWhite, kWhite, kWhite, kWhite}, "an image without alpha is opaque");

  // A document from elsewhere may hold numbers that mean nothing here.
  constexpr float kRedLuminance = 0.2126f, kGreenLuminance = 0.7152f, kBlueLuminance = 0.0722f;
  // An unknown channel falls back to the luminance. Its three weights add up to 1, so grey keeps
  // its value.
  ExpectQuarters(
      world::FloatImageTexture{
          .image_id = image, .wrap_mode = static_cast<world::WrapMode>(9), .channel = static_cast<world::Channel>(9)},
      {{kBlueLuminance, kBlueLuminance, kBlueLuminance},
       kGrey,
       {kRedLuminance, kRedLuminance, kRedLuminance},
       {kGreenLuminance, kGreenLuminance, kGreenLuminance}},
      "unknown settings");
}

TEST_F(TexturePictures, ProjectedImagesStandUprightInTheirRealSize) {
  const util::UUID image = AddQuarters(world());
  const world::ImageTexture square{
      .image_id = image, .color_space = world::ColorSpace::kLinear, .mapping = world::BoxMapping{}};
  world::ImageTexture wide = square;
  wide.texture_size_meters = {1, 1};
  constexpr RgbColor<float> kGrey{128 / 255.0f, 128 / 255.0f, 128 / 255.0f};

  // The right of the image lies along -y there, and its top along x.
  ExpectQuarters(square, {kBlue, kRed, kGrey, kGreen}, "on the floor");
  // The image is now 2 m wide and 1 m high, so the floor, 1 m across, shows half of its width.
  world().GetByUUID(image)->Get<world::ImageData>().dimensions_mm = {2000, 1000};
  world().GetByUUID(image)->MarkDirty();
  // The image runs along -y, so its coordinate goes from 0 down to -0.5 across the floor.
  // Repeated, that is the half from 0.5 to 1.
  ExpectQuarters(wide, {kGrey, kGreen, kGrey, kGreen}, "the right half on the floor");

  scene_.PutUpAWall();
  ExpectQuarters(square, {kRed, kGreen, kBlue, kGrey}, "on a wall");
  // Here the image runs along x from 0 to 0.5, which is its left half. The texture without a size
  // in metres still shows the whole image, whatever the image's dimensions are.
  ExpectQuarters(wide, {kRed, kRed, kBlue, kBlue}, "the left half on a wall");
}

TEST_F(TexturePictures, AnObjectScalesThemOnlyWhereItsMaterialShows) {
  const world::ImageTexture texture{.image_id = AddQuarters(world()), .invert = true};
  constexpr RgbColor<float> kYellow{1, 1, 0}, kCyan{0, 1, 1}, kMagenta{1, 0, 1}, kPale{0.784f, 0.784f, 0.784f};
  scene_.floor.Get<world::Object>().texture_scale = {0.5f, 1};
  // A scale of 0.5 in u stretches the left half of the image over the whole floor.
  ExpectQuarters(texture, {kYellow, kYellow, kCyan, kCyan}, "inherited");

  world::TriangleMesh painted = MakeSquare();
  // The triangles now carry the same material themselves. The object's own material no longer
  // shows, and its texture scale must go with it.
  painted.triangle_material.assign(2, scene_.floor_material.Get<util::UUID>());
  const util::UUID mesh_id = world::CreateMeshEntity(world(), MakeMesh(painted)).Get<util::UUID>();
  scene_.floor.Get<world::Object>().mesh_id = mesh_id;
  scene_.floor.MarkDirty();
  ExpectQuarters(texture, {kYellow, kPale, kCyan, kMagenta}, "its own");
}

TEST_F(TexturePictures, Patterns) {
  const util::UUID red = AddColor(world(), kRed), green = AddColor(world(), kGreen);
  const util::UUID one = AddValue(world(), 1), half = AddValue(world(), 0.5f);
  constexpr RgbColor<float> kHalf{0.5f, 0.5f, 0.5f};

  // The cell at the origin is an even one for colours and an odd one for values.
  const world::Transform2D twice{.scale = {2, 2}};
  // Doubling the coordinates makes each quarter one cell. The one at the origin, below left, takes
  // the second input here, green, but the first input in the float version, 1.
  ExpectQuarters(world::BaseCheckersTexture<false>{red, green, twice}, {kRed, kGreen, kGreen, kRed}, "checkers");
  ExpectQuarters(world::BaseCheckersTexture<true>{one, half, twice}, {kHalf, kWhite, kWhite, kHalf}, "float checkers");

  constexpr RgbColor<float> kMostlyRed{0.75f, 0.25f, 0}, kMix{0.875f, 0.875f, 0.875f};
  // The amount is the share of the second input: 0.75 of red and 0.25 of green.
  ExpectQuarters(world::BaseMixTexture<false>{red, green, 0.25f}, {kMostlyRed, kMostlyRed, kMostlyRed, kMostlyRed},
                 "a mix");
  // 0.75 * 1 + 0.25 * 0.5 = 0.875.
  ExpectQuarters(world::BaseMixTexture<true>{one, half, 0.25f}, {kMix, kMix, kMix, kMix}, "a float mix");
}

TEST_F(TexturePictures, ATextureThatRefersToItselfIsCutOff) {
  const world::BaseMixTexture<false> mix{AddColor(world(), kRed), scene_.floor_color.Get<util::UUID>(), 0.5f};
  constexpr RgbColor<float> kHalfRed{0.5f, 0, 0};
  // The inner reference is replaced by black, so half of the red is left, and the translation ends
  // instead of recursing forever.
  ExpectQuarters(mix, {kHalfRed, kHalfRed, kHalfRed, kHalfRed}, "black is mixed in");
}

// Each mix takes the one before it twice.
TEST_F(TexturePictures, ChainsOfMixesDoNotDouble) {
  util::UUID last = AddColor(world(), kRed);
  // Followed separately, the two references at each of 100 levels would make 2^100 paths. The test
  // can end only if a texture used twice is translated once.
  for (int i = 0; i < 100; ++i) last = AddTexture(world(), world::BaseMixTexture<false>{last, last, 0.5f});
  ExpectQuarters(world::BaseMixTexture<false>{last, last, 0.5f}, {kRed, kRed, kRed, kRed}, "a long chain");
}

// The floor of the test scene in a material of its own.
class MaterialPictures : public testing::Test {
 protected:
  // The mean colour of the picture.
  RgbColor<float> Render(const world::Material& material, int samples = 1) {
    scene_.method.Get<world::RenderMethodData>().samples_per_pixel = samples;
    scene_.method.MarkDirty();
    scene_.floor_material.Get<world::Material>() = material;
    scene_.floor_material.MarkDirty();
    scene_.Start();
    // An EXPECT and not an ASSERT, because ASSERT macros return without a value and so need a void
    // function.
    EXPECT_TRUE(scene_.Render());

    RgbColor<float> sum;
    const auto [width, height] = scene_.Output().size;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const RgbColor<float> pixel = scene_.Pixel(x, y);
        sum = {sum.r + pixel.r, sum.g + pixel.g, sum.b + pixel.b};
      }
    }
    const float count = static_cast<float>(width * height);
    return {sum.r / count, sum.g / count, sum.b / count};
  }

  world::World& world() { return scene_.world; }

  TestScene scene_;
};

TEST_F(MaterialPictures, EmissionShinesToTheFrontUnlessItIsTwoSided) {
  scene_.environment.Get<world::EnvironmentData>().enabled = false;
  for (const bool is_plastic : {true, false}) {
    world::Material material;
    if (is_plastic) material.data = world::PBRMaterial{};
    if (!is_plastic) material.data = world::MetalMaterial{};
    material.emission = {.enabled = true, .mode = world::EmissionMode::kColor, .color = {1, 0.5f, 0}, .power = 2};
    ExpectNear(Render(material), {2, 1, 0}, 0.01f, "from the front");

    // Half a turn about the x axis with a shift by 1 in y: y becomes 1 - y and z becomes -z. The
    // floor covers the same square but shows its back.
    scene_.floor.Get<world::Object>().object_to_world = {{1, 0, 0, 0, -1, 0, 0, 0, -1}, {0, 1, 0}};
    scene_.floor.MarkDirty();
    ExpectNear(Render(material), kBlack, 0.01f, "from behind");
    material.emission.two_sided = true;
    ExpectNear(Render(material), {2, 1, 0}, 0.01f, "two-sided, from behind");

    // Turned back, so that the second kind of material starts from the front again.
    scene_.floor.Get<world::Object>().object_to_world = cgmath::kIdentityTransform;
    scene_.floor.MarkDirty();
  }
}

TEST_F(MaterialPictures, OpacityLetsTheBackgroundThrough) {
  scene_.environment.Get<world::EnvironmentData>().data = world::ColorEnvironment{.rgb = {0, 0, 1}, .power = 1};
  scene_.environment.MarkDirty();
  for (const bool is_plastic : {true, false}) {
    world::Material material;
    if (is_plastic) material.data = world::PBRMaterial{};
    if (!is_plastic) material.data = world::MetalMaterial{};
    material.opacity_id = AddValue(world(), 0.25f);
    material.emission = {.enabled = true, .mode = world::EmissionMode::kColor, .color = kRed, .power = 1};
    const RgbColor<float> color = Render(material, 16);
    // The emission counts with the opacity, 0.25 * 1. The other 0.75 is the blue background; blue
    // light reflected by the surface may add to it, so blue has just a lower limit.
    EXPECT_NEAR(color.r, 0.25f, 0.02f);
    EXPECT_GT(color.b, 0.73f);
  }
}

// A map that leans a surface by 45 degrees, towards the right or the upper edge of the map. The first row of an image,
// its upper one, lies at v = 0, which is y = 0 in the test scene.
TEST_F(MaterialPictures, NormalMapsLeanTheSurface) {
  const auto add_map = [&](std::uint8_t red, std::uint8_t green) {
    return AddImage(world(), std::make_shared<std::vector<std::uint8_t>>(std::initializer_list{red, green, kUp}), 1);
  };
  // The picture now holds the normals themselves, negative components included, so the expected
  // colours are directions.
  scene_.method.Get<world::RenderMethodData>().method = world::RenderMethod::kShadingNormals;
  const util::UUID right = add_map(kUp, 128), green = add_map(128, kUp);
  using enum world::NormalMapType;
  constexpr float kLean = 0.707f;
  struct Case {
    const char* what;
    util::UUID image;
    world::NormalMap map;
    world::ImageMapping mapping;
    RgbColor<float> expected;
  };
  const auto expect = [&](std::initializer_list<Case> cases) {
    for (const auto& [what, image, map, mapping, expected] : cases) {
      world::Material material;
      material.data = world::PBRMaterial{};
      material.normal_map = map;
      material.normal_map.normal_id = AddTexture(world(), world::ImageTexture{.image_id = image, .mapping = mapping});
      ExpectNear(Render(material), expected, 0.01f, what);
    }
  };
  constexpr world::UvMapping kUv;
  expect({
      {"right", right, {}, kUv, {kLean, 0, kLean}},
      {"right, flipped", right, {.flip_red = true}, kUv, {-kLean, 0, kLean}},
      {"up", green, {.type = kOpenGL}, kUv, {0, -kLean, kLean}},
      {"down", green, {.type = kDirectX}, kUv, {0, kLean, kLean}},
      {"swapped", green, {.type = kDirectX, .swap_red_and_green = true}, kUv, {kLean, 0, kLean}},
      {"right on a turned map", right, {}, world::UvMapping{{.rotation = 90}}, {0, -kLean, kLean}},
  });

  // On the floor the right of a projected map lies along -y and its top along x.
  constexpr world::BoxMapping kBox;
  expect({
      {"right of a projection", right, {}, kBox, {0, -kLean, kLean}},
      {"up in a projection", green, {.type = kOpenGL}, kBox, {kLean, 0, kLean}},
      {"down in a projection", green, {.type = kDirectX}, kBox, {-kLean, 0, kLean}},
      {"right of a turned projection", right, {}, world::BoxMapping{{.rotation = {0, 0, 90}}}, {-kLean, 0, kLean}},
  });
  scene_.PutUpAWall();
  expect({
      {"right on a wall", right, {}, kBox, {kLean, 0, kLean}},
      {"up on a wall", green, {.type = kOpenGL}, kBox, {0, kLean, kLean}},
  });
}

// White ground a metre below the surface, under a white sky.
TEST_F(MaterialPictures, WaterSwallowsTheLightThatReachesItsGround) {
  world::TriangleMesh wide = MakeSquare();
  // Stretches the unit square to 200 m, from -100 to 100. Light that comes in at a flat angle then
  // still passes through the surface and reaches the ground.
  for (cgmath::Point3f& vertex : wide.vertex) vertex = {200 * vertex.x - 100, 200 * vertex.y - 100, 0};
  const util::UUID mesh = world::CreateMeshEntity(world(), MakeMesh(wide)).Get<util::UUID>();
  scene_.floor.Get<world::Object>().mesh_id = mesh;
  scene_.floor.MarkDirty();
  world::CreateObjectEntity(world(), MakeObject(mesh, cgmath::Translation({0, 0, -1})));

  world::Material material;
  // Without waves and roughness the surface is a flat mirror, which the formula below relies on.
  material.data = world::WaterMaterial{
      .tint = {0.5f, 1, 0}, .clarity_m = 2, .wave_strength = 0, .surface_roughness = 0, .reflection = 1};
  const RgbColor<float> color = Render(material, 64);

  // The surface reflects 2 %, the ground 80 %. Light that comes in at the angle θ is left with tint^(1 / cos θ).
  const auto ground = [](float tint) {
    double sum = 0;
    constexpr int kSteps = 10'000;
    for (int i = 0; i < kSteps; ++i) {
      // Taking the middle of each step keeps the cosine above 0, so that 1 / cosine stays finite.
      const double cosine = (i + 0.5) / kSteps;
      // Adds up over the cosine from 0 to 1. The weight 2 * cosine is the share of an even sky's
      // light that arrives at that angle, and these weights sum to 1.
      sum += 2 * cosine * std::pow(std::max(tint, 0.001f), 1 / cosine) / kSteps;
    }
    // A tint of 1 gives 0.02 + 0.784 = 0.804, and 0.5 gives about 0.28. A tint of 0, raised to
    // 0.001, leaves little more than the 0.02 from the surface.
    return static_cast<float>(0.02 + 0.98 * 0.8 * sum);
  };
  ExpectNear(color, {ground(0.5f), ground(1), ground(0)}, 0.03f, "below the water");
}

}  // namespace
}  // namespace engine
