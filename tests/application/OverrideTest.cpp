/*
 * Checks how options from the command line and JSON documents change a world that already has a
 * scene. The CliOverrides tests fill in a few fields of an options struct, pass it to
 * ApplyCliOverrides and read the newest component of the kind concerned. The JsonOverrides tests
 * apply documents to a material named Oak and a light named Lamp and compare both the world and
 * the log. A document that names something unknown or contradicts itself is logged and changes
 * nothing, while one of the wrong shape throws.
 */
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "LogLines.h"
#include "command_line/ApplyCliOverrides.h"
#include "command_line/JsonOverride.h"
#include "resources/IesProfileCatalog.h"
#include "util/ParseJson.h"
#include "world/Find.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessing.h"
#include "world/scene/Light.h"
#include "world/scene/VerticalFov.h"

namespace application {
namespace {

using testing::HasSubstr;

// ---- Single settings

class CliOverrides : public testing::Test {
 protected:
  // There is no bloom entity among these, so MarkWhatTheyChange can see one being made.
  CliOverrides() {
    world::CreateCameraEntity(world_, {});
    world::CreateRenderMethodEntity(world_, {});
    world::CreateEnvironmentEntity(world_, world::MakeDefaultEnvironment());
    world::CreateToneMappingEntity(world_, {});
  }

  // The result of the search is dereferenced unchecked, so the world must hold an environment. The
  // reference leads into the world and shows later changes.
  const world::EnvironmentData& GetEnvironment() { return *world::FindNewest<world::EnvironmentData>(world_); }

  world::World world_;
};

TEST_F(CliOverrides, ChangeTheEnvironmentStepByStep) {
  // A colour environment has no sun, so the elevation is dropped and the default ColorEnvironment
  // is left.
  ApplyCliOverrides({.env_type = world::EnvironmentType::kColor, .env_sun_elevation = 5.0f}, world_);
  EXPECT_EQ(GetEnvironment().data, decltype(world::EnvironmentData::data)(world::ColorEnvironment()));

  // A colour environment keeps its power, and a sky gives way to one with the usual power.
  ApplyCliOverrides({.env_color = cgmath::RgbColor<float>{1, 0, 0}, .env_power = 3.0f}, world_);
  // No power is given here, so the 3 from the call before has to survive the change from red to
  // green.
  ApplyCliOverrides({.env_color = cgmath::RgbColor<float>{0, 1, 0}}, world_);
  EXPECT_EQ(std::get<world::ColorEnvironment>(GetEnvironment().data), (world::ColorEnvironment{{0, 1, 0}, 3}));
  // Here the same elevation counts, because the type given along with it makes a sky first.
  ApplyCliOverrides({.env_type = world::EnvironmentType::kProceduralSky, .env_sun_elevation = 5.0f}, world_);
  EXPECT_EQ(std::get<world::NishitaSky>(GetEnvironment().data).sun_elevation_degrees, 5);
  ApplyCliOverrides({.env_color = cgmath::RgbColor<float>{0, 0, 1}}, world_);
  EXPECT_EQ(std::get<world::ColorEnvironment>(GetEnvironment().data), (world::ColorEnvironment{{0, 0, 1}, 0.8f}));

  // The image comes after the type.
  ApplyCliOverrides({.env_type = world::EnvironmentType::kProceduralSky, .env_hdri = "sky.exr"}, world_);
  EXPECT_EQ(GetEnvironment().type, world::EnvironmentType::kTexture);
  // The environment knows its image by UUID alone. The path is checked on the image's load
  // request, so there need not be a file of that name.
  const auto image = world_.GetByUUID(std::get<world::TextureEnvironment>(GetEnvironment().data).image_id);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->Get<world::ImageLoadRequest>().path, "sky.exr");

  // This has to be a copy: a reference would follow the change and the comparison would hold
  // whatever happened. A type that the overrides don't know must leave the environment alone.
  const world::EnvironmentData before = GetEnvironment();
  ApplyCliOverrides({.env_type = world::EnvironmentType(7)}, world_);
  EXPECT_EQ(GetEnvironment(), before);
}

TEST_F(CliOverrides, MarkWhatTheyChange) {
  // Clears the marks from the setup, so that one found below comes from the overrides.
  world_.clear<world::Dirty>();
  ApplyCliOverrides({.camera_fov = 60.0f, .post_bloom = true}, world_);

  const world::Entity camera = *world::FindNewestEntity<world::Camera>(world_);
  EXPECT_TRUE(camera.Get<world::Camera>().perspective_override_fov);
  EXPECT_TRUE(camera.Has<world::Dirty>());
  // No option concerned the render method, so it must not be marked along with the camera.
  EXPECT_FALSE(world::FindNewestEntity<world::RenderMethodData>(world_)->Has<world::Dirty>());
  const world::Entity bloom = *world::FindNewestEntity<world::BloomGlareData>(world_);
  EXPECT_EQ(bloom.Get<world::BloomGlareData>(), (world::BloomGlareData{.enable = true}));
}

TEST_F(CliOverrides, CutNothingOffTheViewOfASketchUpFile) {
  // This camera is newer than the fixture's, so it is the one that the overrides find.
  const world::Entity camera =
      world::CreateCameraEntity(world_, {.perspective_horizontal_fov_deg = 90, .resolution = {100, 100}});
  ApplyCliOverrides({.camera_resolution = cgmath::Size<int>{200, 100}}, world_);
  EXPECT_EQ(camera.Get<world::Camera>().perspective_horizontal_fov_deg, 90) << "other files say how wide they look";

  camera.Emplace<world::VerticalFov>();
  ApplyCliOverrides({.camera_resolution = cgmath::Size<int>{400, 100}}, world_);
  // At 200 x 100, 90 degrees across mean a half width of tan 45 = 1 and a half height of 0.5. With
  // VerticalFov the height is kept, so at 400 x 100 the half width is 4 * 0.5 = 2, and 2 * atan(2)
  // is 126.87 degrees.
  EXPECT_NEAR(camera.Get<world::Camera>().perspective_horizontal_fov_deg, 126.87f, 0.01f);

  // An angle given together with a resolution is taken as it is. Keeping the height instead would
  // give 2 * atan(0.5), about 53.13 degrees.
  ApplyCliOverrides({.camera_fov = 60.0f, .camera_resolution = cgmath::Size<int>{100, 100}}, world_);
  EXPECT_EQ(camera.Get<world::Camera>().perspective_horizontal_fov_deg, 60);
}

TEST_F(CliOverrides, MakeTheSettingsThatASceneLacks) {
  // Takes these components out of the world, so the overrides find nothing to change and have to
  // make both. What the options don't name gets its default.
  world_.clear<world::EnvironmentData>();
  world_.clear<world::ToneMappingData>();
  ApplyCliOverrides({.env_power = 3.0f, .post_exposure = -1.0f}, world_);

  EXPECT_EQ(GetEnvironment(), (world::EnvironmentData{.data = world::ColorEnvironment{.power = 3}}));
  EXPECT_EQ(*world::FindNewest<world::ToneMappingData>(world_), (world::ToneMappingData{.exposure = -1}));
}

TEST_F(CliOverrides, CompensateAnExposureThatIsMetered) {
  for (const bool enabled : {false, true}) {
    const world::Entity entity = world::CreateAutoExposureEntity(world_, {.enabled = enabled});
    ApplyCliOverrides({.post_exposure = -1.0f}, world_);

    // The exposure of -1 reaches the metering data only where metering is enabled; otherwise the
    // value there stays 0.
    EXPECT_EQ(entity.Get<world::AutoExposureData>(), (world::AutoExposureData{enabled, enabled ? -1.0f : 0.0f}));
  }
}

// ---- Documents

class JsonOverrides : public testing::Test {
 protected:
  JsonOverrides() {
    world::Material material;
    // Init comes first because std::get throws unless the data already holds a PBRMaterial. The
    // 1.7 lets ChangeWhatTheyNameOfAMaterial tell a material that was changed in place from one
    // that was built anew.
    material.Init(world::MaterialType::kPBR, world_);
    std::get<world::PBRMaterial>(material.data).specular_ior = 1.7f;
    oak_ = world::CreateMaterialEntity(world_, "Oak", material);
    lamp_ = world::CreateLightEntity(world_, "Lamp", {}, {});
  }

  void Apply(const char* json) { ApplyJsonOverrideDocument(world_, nlohmann::json::parse(json)); }

  world::World world_;
  world::Entity oak_, lamp_;
  LogLines log_;
};

TEST_F(JsonOverrides, ReplaceSettingsAsAWhole) {
  const world::Entity camera = world::CreateCameraEntity(world_, {.near_clip_depth = 2, .resolution = {10, 10}});
  Apply(R"({"camera": {"perspective_horizontal_fov_deg": 60}, "bloom_glare_data": {"enable": true}})");
  // The document names neither the clip depth nor the resolution, so the 2 and the 10 x 10 are
  // lost to the defaults instead of being merged.
  EXPECT_EQ(camera.Get<world::Camera>(), (world::Camera{.perspective_horizontal_fov_deg = 60}));
  EXPECT_TRUE(world::FindNewest<world::BloomGlareData>(world_)->enable);
  EXPECT_EQ(log_.Take(), "JSON override applied: camera\nJSON override applied: bloom_glare_data\n");

  // A document that is an array is passed over without a message or an exception.
  Apply("[1]");
  EXPECT_EQ(log_.Take(), "");
}

TEST_F(JsonOverrides, ChangeWhatTheyNameOfAMaterial) {
  // A texture can be written as a colour, as a bare number, as an object with a type, or as one
  // with further textures inside, which again may be bare numbers.
  Apply(R"({"materials": [{"name": "Oak", "emission": {"enabled": true}, "textures": {
              "color": {"r": 1, "g": 0.5, "b": 0}, "roughness": 0.25, "normal": {"type": "Image", "image": "n.png"},
              "opacity": {"type": "FloatCheckers", "textures": {"even": 0, "odd": 1}}}}]})");
  EXPECT_EQ(log_.Take(), "JSON override applied: material 'Oak'\n");

  const auto& oak = oak_.Get<world::Material>();
  const auto& pbr = std::get<world::PBRMaterial>(oak.data);
  // Textures are entities of their own, and a material holds their UUIDs. The checkers hold UUIDs
  // in turn, so their odd texture takes a second lookup.
  const auto get = [&](util::UUID id) { return world_.GetByUUID(id)->Get<world::Texture>(); };
  EXPECT_TRUE(oak.emission.enabled);
  EXPECT_EQ(pbr.specular_ior, 1.7f);
  EXPECT_EQ(get(oak.color_id), world::Texture(world::ConstantTexture{{1, 0.5f, 0}}));
  EXPECT_EQ(get(pbr.roughness_id), world::Texture(world::FloatConstantTexture{0.25f}));
  const auto image_id = std::get<world::ImageTexture>(get(oak.normal_map.normal_id).data).image_id;
  EXPECT_EQ(world_.GetByUUID(image_id)->Get<world::ImageLoadRequest>().path, "n.png");
  // This must be a copy, since get returns the texture by value and a reference into it would
  // dangle.
  const auto checkers = std::get<world::BaseCheckersTexture<true>>(get(oak.opacity_id).data);
  EXPECT_EQ(get(checkers.odd_texture_id), world::Texture(world::FloatConstantTexture{1}));
}

TEST_F(JsonOverrides, TakeSettingsAtBothDepths) {
  for (const bool is_deep : {false, true}) {
    // The rounds use different values, 1.25 and then 2, so the second can't pass on what the first
    // has left.
    const float value = is_deep ? 2 : 1.25f;
    // Gives the setting itself in the first round and wraps it in an object under "data" in the
    // second. The callers put the result under a "data" of their own, so the value lies one or two
    // levels down.
    const auto data = [&](const char* key) {
      const nlohmann::json settings = {{key, value}};
      return is_deep ? nlohmann::json{{"data", settings}} : settings;
    };
    const nlohmann::json roughness = {{"type", "FloatConstant"}, {"data", data("value")}};
    // The JSON library takes a braced list for an object if each element is a pair that starts
    // with a string, and else for an array. The extra braces around the material and the light
    // therefore make arrays of one element.
    ApplyJsonOverrideDocument(
        world_,
        {{"materials", {{{"name", "Oak"}, {"data", data("specular_ior")}, {"textures", {{"roughness", roughness}}}}}},
         {"lights", {{{"name", "Lamp"}, {"data", data("radius")}}}}});

    const auto& pbr = std::get<world::PBRMaterial>(oak_.Get<world::Material>().data);
    EXPECT_EQ(pbr.specular_ior, value);
    EXPECT_EQ(world_.GetByUUID(pbr.roughness_id)->Get<world::Texture>(),
              world::Texture(world::FloatConstantTexture{value}));
    EXPECT_EQ(std::get<world::PointLight>(lamp_.Get<world::Light>().data).radius, value);
  }
}

TEST_F(JsonOverrides, AreRefusedWhenNestedWithoutEnd) {
  // The brackets match, so the depth alone is the reason to refuse the text. Following it by
  // recursion could use up the stack.
  EXPECT_THROW(util::ParseJson(std::string(200'000, '[') + std::string(200'000, ']')), std::invalid_argument);
}

TEST_F(JsonOverrides, ChangeKinds) {
  // The materials are an object here instead of an array; its key "a" doesn't matter, as the name
  // inside picks the material. A new type starts from its own defaults, so turbidity is all that
  // differs from a plain WaterMaterial.
  Apply(R"({"materials": {"a": {"name": "Oak", "type": "Water", "data": {"data": {"turbidity": 0.5}}}},
            "lights": [{"name": "Lamp", "type": "Spot", "data": {"data": {"cone_angle_degrees": 10}}}]})");
  EXPECT_EQ(std::get<world::WaterMaterial>(oak_.Get<world::Material>().data),
            (world::WaterMaterial{.turbidity = 0.5f}));
  EXPECT_EQ(std::get<world::SpotLight>(lamp_.Get<world::Light>().data), (world::SpotLight{.cone_angle_degrees = 10}));
}

TEST_F(JsonOverrides, FindLightProfilesByTheirId) {
  const auto& profile = resources::GetDefaultBuiltinIesProfile().profile;
  const nlohmann::json spot = {{"distribution", "IES"}, {"ies_profile", {{"builtin_id", *profile.builtin_id}}}};
  // The document carries just the id, and the light must end up with the whole profile. The type
  // is stated twice, which is accepted as long as both agree.
  ApplyJsonOverrideDocument(
      world_, {{"lights", {{{"name", "Lamp"}, {"type", "Spot"}, {"data", {{"type", "Spot"}, {"data", spot}}}}}}});
  EXPECT_EQ(std::get<world::SpotLight>(lamp_.Get<world::Light>().data).ies_profile, profile);
}

TEST_F(JsonOverrides, LeaveWhatTheyCantChange) {
  // In the case with "bark" the colour is valid, and still the material must not get it: an
  // override is applied in full or not at all.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"materials": [{"name": "Elm"}]})", "no material named 'Elm' in the scene"},
      {R"({"lights": [{"name": "Moon"}]})", "no light named 'Moon' in the scene"},
      {R"({"materials": [{"name": "Oak", "type": "Glass", "data": {"type": "Metal"}}]})",
       "material 'Oak' has conflicting type discriminators"},
      {R"({"materials": [{"name": "Oak", "data": null}]})", "material 'Oak' produced inconsistent type data"},
      {R"({"materials": [{"name": "Oak", "textures": {"color": {"r": 1, "g": 1, "b": 1}, "bark": 1}}]})",
       "material 'Oak' has no texture 'bark'"},
      {R"({"materials": [{"name": "Oak", "textures": {"color": "red"}}]})", "unsupported texture \"red\""},
      {R"({"materials": [{"name": "Oak", "textures": {"color": {"type": "Marble"}}}]})",
       R"(unsupported texture {"type":"Marble"})"},
      {R"({"lights": [{"name": "Lamp", "data": {"type": "Area"}}]})", "light 'Lamp' has conflicting"},
      {R"({"lights": [{"name": "Lamp", "type": "Spot", "data": {"data": {"ies_profile": {"builtin_id": "x"}}}}]})",
       "light 'Lamp' references unknown IES profile 'x'"},
  };
  // Copies, because references into the world would change along with it and hide the difference.
  const auto oak = oak_.Get<world::Material>();
  const auto lamp = lamp_.Get<world::Light>();
  for (const auto& [json, message] : cases) {
    Apply(json);
    EXPECT_THAT(log_.Take(), HasSubstr(message));
    EXPECT_EQ(oak_.Get<world::Material>(), oak) << json;
    EXPECT_EQ(lamp_.Get<world::Light>(), lamp) << json;
  }
  // These two throw instead of logging: a material without a name can't be looked up, and a camera
  // must be an object.
  EXPECT_THROW(Apply(R"({"materials": [{}]})"), nlohmann::json::exception);
  EXPECT_THROW(Apply(R"({"camera": 60})"), std::invalid_argument);
}

}  // namespace
}  // namespace application
