/*
 * Renders small previews of materials and lights and compares single pixels. The fixture keeps a
 * world, a material and the options. A test changes the material or the options, and Render turns
 * the material into an entity, serializes that to JSON and hands the text with the entity's id to
 * the renderer. Results are compared with margins, as rendering is noisy, and places are given as
 * fractions of the picture. The environments behind the previews are checked on their own, by the
 * direction one looks in.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "LogLines.h"
#include "materialpreview/IesLightPreview.h"
#include "materialpreview/MaterialPreview.h"
#include "resources/IesProfileCatalog.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "worlds/PreviewEnvironments.h"

using materialpreview::PreviewImage;
using testing::HasSubstr;

namespace {

struct Pixel {
  int r, g, b, a;
};

// The place as fractions of the picture, from its top left corner.
Pixel GetPixel(const PreviewImage& image, float x, float y) {
  // The width serves for both sides, so the picture must be square, and x and y must be below 1. A
  // pixel takes four bytes. At 32 pixels, 0.3 falls on row or column 9.
  const int size = image->GetSize().width;
  const unsigned char* p = image->GetData() + 4 * (static_cast<int>(y * size) * size + static_cast<int>(x * size));
  return {p[0], p[1], p[2], p[3]};
}

// Looks up a direction, of any length, in a picture that spans the whole sphere. The x axis is in
// the middle column, the y axis a quarter of the width from the left, and straight up is the top
// row. Each pixel has four floats.
const float* GetRadiance(const imaging::Image<float>& image, float x, float y, float z) {
  constexpr float kPi = std::numbers::pi_v<float>;
  const auto [width, height] = image.GetSize();
  const int column = static_cast<int>((0.5f - std::atan2(y, x) / (2 * kPi)) * width);
  const int row = static_cast<int>((0.5f - std::atan2(z, std::hypot(x, y)) / kPi) * height);
  // Straight down gives a row equal to the height, one past the end, so it is held at the last
  // row.
  return image.GetData() + 4 * (std::min(row, height - 1) * width + column);
}

class PreviewPictureTest : public testing::Test {
 protected:
  PreviewPictureTest() {
    options_.app_settings.number_of_render_threads = 2;
    material_.Init(world::MaterialType::kPBR, world_);
  }

  // Makes a new entity from the current material_ on each call, so changes between two calls take
  // effect.
  PreviewImage Render(std::stop_token stop = {}) {
    const world::Entity entity = world::CreateMaterialEntity(world_, "Preview", material_);
    return materialpreview::RenderMaterialPreviewBlocking(world::SerializeMaterialToJson(world_, entity),
                                                          entity.Get<util::UUID>(), options_, stop)
        .image;
  }

  world::World world_;
  world::Material material_;
  materialpreview::PreviewRenderOptions options_ = {{32, 32}, 16, imaging::AggregateImageCache::MakeCache()};
};

}  // namespace

TEST(PreviewEnvironments, HaveTheirLightsInPlace) {
  const auto studio = materialpreview::MakeStudioImage();
  EXPECT_NEAR(GetRadiance(*studio, 0, 0, -1)[0], 0.4573f, 0.001f);
  EXPECT_NEAR(GetRadiance(*studio, 0, 10, 1)[0], 0.123f + 0.35f, 0.002f);
  EXPECT_NEAR(GetRadiance(*studio, -0.62f, -0.55f, 0.56f)[0], 0.18f + 3.6f, 0.01f);

  const auto sky = materialpreview::MakeWaterSkyImage();
  EXPECT_NEAR(GetRadiance(*sky, 0, 0, 1)[2], 0.36f, 0.001f);
  EXPECT_EQ(GetRadiance(*sky, 1, 0, -0.1f)[2], 0.09f);
  EXPECT_NEAR(GetRadiance(*sky, 0, 0.927f, 0.375f)[0], 1394, 1);
}

TEST_F(PreviewPictureTest, ShowsAMaterialWithItsImagesOnASphere) {
  const auto green = std::make_shared<std::vector<std::uint8_t>>(std::vector<std::uint8_t>{0, 200, 0});
  // The picture is put into the cache under the name that its source has, so no file is needed. It
  // is a single pixel in green.
  options_.image_cache->byte_cache->Put(
      "green", std::make_shared<imaging::Image<unsigned char>>(green, cgmath::Size<int>{1, 1}, 3,
                                                               imaging::PixelFormat::Channels::kRGB));
  world::ImageTexture texture;
  texture.image_id =
      world::CreateImageEntity(world_, world::MakeImageDataSource("green", world::ImageSource::kSketchUp))
          .Get<util::UUID>();
  material_.color_id = world::CreateTextureEntity(world_, texture).Get<util::UUID>();

  const PreviewImage image = Render();

  ASSERT_TRUE(image);
  // The light comes from the upper left, so the first place is brighter than the second. Both must
  // be clearly green.
  const Pixel lit = GetPixel(image, 0.3f, 0.3f), shaded = GetPixel(image, 0.7f, 0.8f);
  EXPECT_GT(shaded.g, shaded.r + 40);
  EXPECT_GT(lit.g, shaded.g + 20);
  // At half height the sphere reaches almost to the edge. The corners lie outside it and stay
  // transparent.
  EXPECT_EQ(GetPixel(image, 0.05f, 0.5f).a, 255);
  EXPECT_EQ(GetPixel(image, 0.05f, 0.05f).a, 0);
}

TEST_F(PreviewPictureTest, ShowsEmittersOfAnyPowerAlike) {
  material_.emission = {.enabled = true, .mode = world::EmissionMode::kColor, .color = {1, 0.2f, 0.2f}, .power = 0.5f};
  const PreviewImage dim = Render();
  material_.emission.power = 50;
  const PreviewImage bright = Render();
  material_.emission.fake_emission = true;
  const PreviewImage screen = Render();

  // The powers differ by a factor of 100, yet the pictures may differ by no more than 3 of 255
  // steps.
  for (const float y : {0.05f, 0.5f, 0.95f}) EXPECT_NEAR(GetPixel(dim, 0.5f, y).r, GetPixel(bright, 0.5f, y).r, 3);
  // Unlike with the plain sphere, the corner of an emitter's picture is filled.
  EXPECT_EQ(GetPixel(dim, 0, 0).a, 255);
  // The screen is wider than the sphere, and lights nothing.
  EXPECT_GT(GetPixel(screen, 0.23f, 0.35f).r, GetPixel(bright, 0.23f, 0.35f).r + 20);
  EXPECT_LT(GetPixel(screen, 0.5f, 0.95f).r, GetPixel(bright, 0.5f, 0.95f).r - 10);
}

TEST_F(PreviewPictureTest, ShowsWaterAsALakeEvenWhenItGlows) {
  material_.Init(world::MaterialType::kWater, world_);
  // The faint glow must not turn the picture into that of an emitter.
  material_.emission = {.enabled = true, .power = 0.0001f};

  const Pixel corner = GetPixel(Render(), 0.1f, 0.9f);

  // On a sphere this corner would be empty. More blue than red shows that the lake fills it.
  EXPECT_EQ(corner.a, 255);
  EXPECT_GT(corner.b, corner.r + 10);
}

TEST_F(PreviewPictureTest, TellsWhyThereIsNone) {
  // Has to exist before the calls, so that it catches their messages.
  LogLines log;
  EXPECT_EQ(materialpreview::RenderMaterialPreviewBlocking("no JSON", {}, options_, {}).error,
            "Failed to deserialize scene data for material preview.");
  EXPECT_THAT(log.Take(), HasSubstr("Failed to deserialize scene data for material preview."));

  const std::string document = world::MaterialSerializer::Serialize(world_);
  // The document can be read, but the id is that of a texture and not of a material.
  EXPECT_FALSE(materialpreview::RenderMaterialPreviewBlocking(document, material_.color_id, options_, {}).image);
  EXPECT_THAT(log.Take(), HasSubstr("not found for preview rendering."));
}

TEST_F(PreviewPictureTest, IsTakenAsFarAsItHasComeWhenItsTimeIsUp) {
  // So many samples can't be done within a millisecond. The time limit ends the work, and the
  // picture so far is returned.
  options_.samples = 1'000'000'000;
  options_.timeout = std::chrono::milliseconds(1);
  EXPECT_TRUE(Render());

  // A stop means that nobody waits for it, unless the options say otherwise.
  std::stop_source stop;
  // The stop is asked for before the rendering even begins. By default that gives no picture, and
  // with is_needed_when_stopped it still does.
  stop.request_stop();
  EXPECT_FALSE(Render(stop.get_token()));
  options_.is_needed_when_stopped = true;
  EXPECT_TRUE(Render(stop.get_token()));
}

TEST_F(PreviewPictureTest, ShowsTheBeamOfALightOnTheWall) {
  // The shape of the beam comes from the built-in default profile, so the test needs no file. The
  // light is reddish, so that its own colour can be told on the wall.
  const world::SpotLight spot = {.distribution = world::SpotLightDistribution::kIES,
                                 .ies_profile = resources::GetDefaultBuiltinIesProfile().profile};
  const world::Light light = {world::LightType::kSpot, spot, "", false, world::LightMode::kColor, 0, {1, 0.3f, 0.3f}};

  const PreviewImage image = materialpreview::RenderIesLightPreviewBlocking(light, options_, {});

  ASSERT_TRUE(image);
  const Pixel beam = GetPixel(image, 0.5f, 0.35f);
  // More red than green shows the light's colour. The other two places, at the left edge and at
  // the top, must be clearly darker than the beam.
  EXPECT_GT(beam.r, beam.g + 20);
  EXPECT_GT(beam.r, GetPixel(image, 0.05f, 0.35f).r + 50);
  EXPECT_GT(beam.r, GetPixel(image, 0.5f, 0.01f).r + 50);
}
