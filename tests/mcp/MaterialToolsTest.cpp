/*
 * Checks the tools that read, change and restore materials and those that find and apply library
 * assets, by sending them JSON as an agent would. MaterialTools holds one PBR material named "Oak"
 * and compares its settings before and after a call, mostly through the answers of the tools.
 * AssetTools adds a library of fake assets and a task system, because applying an asset takes
 * several polls with task updates in between. Much of this is about taking changes back, either
 * with restore or by sending the "previous" of an answer as new arguments.
 */
#include "ToolTest.h"
#include "assetlibrary/AssetLibrary.h"
#include "imaging/ImageCache.h"
#include "tools/Entities.h"
#include "tools/materials/MaterialSettings.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/materials/Texture.h"
#include "world/scene/Environment.h"
#include "world/systems/TaskSystem.h"

namespace mcp {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class MaterialTools : public ToolTest {
 protected:
  MaterialTools() { material_.Init(world::MaterialType::kPBR, world_); }

  util::UUID AddImageTexture(const char* file) {
    const auto image = world::CreateImageEntity(world_, world::MakeImageDataSource(file, world::ImageSource::kDisk));
    return world::CreateTextureEntity(world_, world::ImageTexture{image.Get<util::UUID>()}).Get<util::UUID>();
  }

  // Settings as they stand between the braces.
  static std::string Arguments(const std::string& settings) { return R"({"material": "Oak", )" + settings + "}"; }
  json Set(const std::string& settings) { return Ask("set_material", Arguments(settings)); }
  json Get() { return Ask("get_material", R"({"material": "Oak"})"); }
  // The list is taken by value, as each entry is rewritten into full arguments. The material is
  // compared once after all of them, so a refused call may not have applied even its valid
  // settings.
  void ExpectRefused(Refusals refusals) {
    const json before = Get();
    for (auto& [settings, error] : refusals) settings = Arguments(settings);
    ExpectRefusals("set_material", refusals);
    EXPECT_EQ(Get(), before);
  }

  const world::Entity entity_ = world::CreateMaterialEntity(world_, "Oak", {});
  world::Material& material_ = entity_.Get<world::Material>();
};

TEST_F(MaterialTools, EachSettingOfEachTypeHasAPlaceOfItsOwn) {
  for (const auto& [type, key_count] : {std::pair{"Glass", 15u}, {"Metal", 15u}, {"Water", 19u}, {"PBR", 24u}}) {
    EXPECT_EQ(Set(fmt::format(R"("type": "{}")", type))["material"].size(), key_count);
    for (const MaterialSetting& setting : GetMaterialSettings()) {
      if (!setting.AppliesTo(material_.type)) continue;
      json expected = Get();
      json& value = expected[setting.key];
      // Picks a value that differs from the current one: booleans flip, colours get a fixed one,
      // and numbers go to three quarters of their maximum, rounded to thousandths. A maximum of 1
      // gives round(750) / 1000 = 0.75.
      value = value.is_boolean()  ? json(!value.get<bool>())
              : value.is_object() ? R"({"r": 0.1, "g": 0.2, "b": 0.3})"_json
                                  : json(std::round(setting.schema["maximum"].get<double>() * 750) / 1000);

      world_.clear<world::Dirty>();
      json changed = Set(fmt::format(R"("{}": {})", setting.key, value.dump()))["material"];
      // Presets are left out, since changing a single setting can turn their name into "Custom".
      // Everything else has to match, which shows that no two settings share a place.
      for (const char* preset : {"finish", "metal", "water_preset"}) changed.erase(preset), expected.erase(preset);
      EXPECT_EQ(changed, expected) << type << " " << setting.key;
      EXPECT_TRUE(entity_.Has<world::Dirty>());
    }
  }
}

TEST_F(MaterialTools, ApplyTypeThenPresetThenSettings) {
  EXPECT_THAT(Set(R"("type": "Metal", "metal": "Copper")")["material"],
              Holds(R"({"type": "Metal", "metal": "Copper"})"));
  // Mirror sets metallic to 1, and the roughness given in the same call wins over that of the
  // preset. The result no longer matches Mirror, so the finish reads "Custom".
  EXPECT_THAT(Set(R"("type": "PBR", "finish": "Mirror", "roughness": 0.2)")["material"],
              Holds(R"({"metallic": 1, "roughness": 0.2, "finish": "Custom"})"));
  EXPECT_EQ(Set(R"("type": "Water", "water_preset": "Spa")")["material"]["water_preset"], "Spa");
  EXPECT_THAT(Set(R"("emission_power": 5)")["notes"].dump(), HasSubstr("Emission is off"));
  EXPECT_FALSE(Set(R"("emission_power": 5, "emission": true)").contains("notes"));

  // The material is Water by now. The second case is judged by the type it asks for, Metal, and
  // not by the present one.
  ExpectRefused({{R"("finish": "Matte")", "finish doesn't apply to a Water material. Nothing was changed."},
                 {R"("type": "Metal", "ior": 2)", "ior doesn't apply to a Metal material, only to Glass, PBR."},
                 {R"("texture_offset": [0, 0], "texture_mapping": "UV")",
                  "texture_mapping only applies to a material with image textures"},
                 {R"("normal_strength": 1)", "normal_strength only applies to a material with a normal map image"},
                 {R"("restore": true, "thin": true)", "Give restore on its own, not with thin."},
                 {R"("asset": "a", "restore": false)",
                  "Give asset on its own, it decides the type and settings of the material. Change restore in"}});

  // Comes last, because the helpers find the material by its name, which is ambiguous from here
  // on.
  world::CreateMaterialEntity(world_, "Oak", {});
  ExpectRefusals("get_material",
                 {{R"({"material": "Oak"})", "There are 2 materials named 'Oak', use the id of one: "}});
}

TEST_F(MaterialTools, ReplaceImagesOnlyWhenToldToAndRestoreThem) {
  material_.color_id = AddImageTexture("/maps/oak.png");
  const util::UUID roughness = std::get<world::PBRMaterial>(material_.data).roughness_id = AddImageTexture("/r.png");
  const json original = Get();
  ExpectRefused(
      {{R"("roughness": 0.3, "color": {"r": 0, "g": 0, "b": 0})", "color, roughness of this material is a texture"},
       {R"("restore": true)", "This material wasn't changed with set_material"}});

  EXPECT_EQ(Set(R"("color": {"r": 0, "g": 0, "b": 0}, "replace_textures": true)")["notes"][0],
            R"(color replaced the texture {"image":"oak.png","texture":"Image"}.)");
  EXPECT_EQ(Set(R"("type": "Glass", "roughness": 0.3)")["material"]["roughness"], 0.3);
  // Removes the texture from the world altogether. Restore still has to match the original in
  // full, roughness texture included, so it can't rely on the old entity being there.
  world_.DeleteEntityByUUID(roughness);

  world_.clear<world::Dirty>();
  EXPECT_EQ(Set(R"("restore": true)")["material"], original);
  EXPECT_TRUE(entity_.Has<world::Dirty>() && world_.GetByUUID(material_.color_id)->Has<world::Dirty>());
  // A restore uses up what was remembered, so a second one has nothing to go back to.
  ExpectRefused({{R"("restore": true)", "This material wasn't changed with set_material"}});
}

TEST_F(MaterialTools, TakeBackEachStepWithItsTextures) {
  material_.color_id = AddImageTexture("/maps/oak.png");
  material_.normal_map.normal_id = AddImageTexture("/normal.png");
  const char* changes[] = {R"("finish": "Mirror")", R"("color": {"r": 0, "g": 0, "b": 0}, "replace_textures": true)",
                           R"("type": "Glass", "roughness": 0.12345)"};
  // Each "previous" is the state before its change and already a full set of arguments, so it's
  // sent without Arguments(). Going from the newest to the oldest undoes one step at a time.
  std::vector<json> states;
  for (const char* change : changes) states.push_back(Set(change)["previous"]);
  for (auto state = states.rbegin(); state != states.rend(); ++state) {
    EXPECT_EQ(Ask("set_material", state->dump())["material"], *state);
  }

  // However many changes there were before.
  for (int i = 0; i < 250; ++i) Set(fmt::format(R"("metallic": {})", i / 1000.0));
  const json newest = Set(R"("color": {"r": 1, "g": 0, "b": 0}, "replace_textures": true)")["previous"];
  EXPECT_EQ(Ask("set_material", newest.dump())["material"], newest);
  // Goes back to the state before the very first change, after more than 250 others.
  Ask("set_material", states.front().dump());

  // Also with a change of the agent's own: what is still there stays.
  json rougher = states.front();
  // The color given here describes the texture the material already has, so it's kept and there's
  // nothing to note.
  EXPECT_FALSE(Set(fmt::format(R"("metallic": 0.5, "color": {})", rougher["color"].dump())).contains("notes"));
  rougher["roughness"] = 0.9, rougher["finish"] = "Custom";
  EXPECT_EQ(Ask("set_material", rougher.dump())["material"], rougher);
  Set(R"("color": {"r": 0, "g": 0, "b": 0}, "replace_textures": true)");
  // With another roughness this is no longer a state the material was in. Its color names a
  // texture that black has replaced by now, so the call is refused, while an unedited "previous"
  // would bring the texture back.
  rougher["roughness"] = 0.8;
  ExpectRefusals("set_material", {{rougher.dump(), R"(The texture {"image":"oak.png","texture":"Image"} of color)"}});
}

TEST_F(MaterialTools, HaveTheBoundsOfWaterAsFloatsHoldThem) {
  const json settings = registry_.Find("set_material")->input_schema["properties"];
  // The nearest float to 0.1 is slightly above it, and the same goes for 0.3. With a plain 0.3 as
  // the maximum, the largest value a float setting can hold would lie outside its own range.
  EXPECT_EQ(settings["clarity"]["minimum"], 0.10000000149011612);
  EXPECT_EQ(settings["wave_size"]["minimum"], 0.05000000074505806);
  EXPECT_EQ(settings["surface_roughness"]["maximum"], 0.30000001192092896);
}

TEST_F(MaterialTools, LeaveAMaterialWithTheSameTexturesAlone) {
  material_.normal_map.normal_id = AddImageTexture("/normal.png");
  // Twin is a copy with the same texture id. The scale belongs to the texture, so changing that
  // texture in place would change Twin too; Oak has to get one of its own.
  world::CreateMaterialEntity(world_, "Twin", material_);
  const json twin = Ask("get_material", R"({"material": "Twin"})");
  EXPECT_EQ(Set(R"("finish": "Mirror", "opacity": 0.5, "texture_scale": 2)")["material"]["texture_scale"], 2);
  EXPECT_EQ(Ask("get_material", R"({"material": "Twin"})"), twin);
}

TEST_F(MaterialTools, PlaceAllImagesAndRememberTheOtherMapping) {
  material_.color_id = AddImageTexture("/oak.png");
  material_.normal_map.normal_id = AddImageTexture("/normal.png");
  // The last two values don't fit a float: 1e39 is above its largest, about 3.4e38, and 1e-60
  // would become 0. They come with a valid metallic to show that it isn't applied either.
  ExpectRefused({{R"("triplanar_blend": 0.2)", "triplanar_blend only applies to TriPlanar"},
                 {R"("texture_offset": [1, 2, 3])", "A UV texture_offset has two values"},
                 {R"("metallic": 1, "texture_scale": 1e39)", "1e+39 is too large for texture_scale."},
                 {R"("metallic": 1, "texture_scale": [1, 1e-60])", "[1,1e-60] is too small for texture_scale."}});

  Set(R"("texture_scale": 2, "texture_rotation": 30, "normal_format": "DirectX")");
  // TriPlanar has three axes, so [2, 3] becomes [2, 3, 2] and the offset [1, 2] becomes [1, 2, 0].
  // The rotation of 30 isn't carried over, but it's back with the scale of 2 once the mapping is
  // UV again.
  EXPECT_THAT(Set(R"("texture_mapping": "TriPlanar", "texture_scale": [2, 3], "texture_offset": [1, 2])")["material"],
              Holds(
                  R"({"texture_mapping": "TriPlanar", "texture_scale": [2, 3, 2],
              "texture_offset": [1, 2, 0], "texture_rotation": 0, "triplanar_blend": 0.5})"));
  EXPECT_THAT(
      Set(R"("texture_mapping": "UV")")["material"],
      Holds(R"({"texture_mapping": "UV", "texture_scale": 2, "texture_rotation": 30, "normal_format": "DirectX"})"));

  // Changes the mapping of the normal map alone, behind the back of the tools. The color image is
  // still UV, so no single mapping describes the material.
  std::get<world::ImageTexture>(FindComponent<world::Texture>(world_, material_.normal_map.normal_id)->data).mapping =
      world::BoxMapping{};
  EXPECT_EQ(Get()["texture_mapping"], "Mixed");
}

// Makes a material glass and an environment its image. Those with the ids "offline" and "broken" fail.
class FakeAsset : public asslib::Asset {
 public:
  FakeAsset(asslib::AssetInfo info, std::string source)
      : Asset(info, "/cache/" + info.id), source_(std::move(source)) {}

  std::string GetSource() const override { return source_; }
  asslib::FilePtr GetThumbnail() const override { return nullptr; }
  // The id "offline" fails here, before anything is loaded. For the others the list is empty, so
  // there's nothing to download.
  asslib::FileList GetFilesToResolve(std::stop_token) const override {
    if (GetId() == "offline") throw std::runtime_error("No network");
    return {};
  }
  // One class serves both kinds of asset and goes by the components the entity has. The
  // environment is replaced as a whole, so whatever it held before is lost and other settings have
  // to be applied after this.
  bool Configure(world::World& world, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>&) const override {
    if (GetId() == "broken") throw std::runtime_error("Not an image");
    if (auto* material = entity.TryGet<world::Material>()) material->Init(world::MaterialType::kGlass, world);
    if (auto* environment = entity.TryGet<world::EnvironmentData>()) {
      const auto image = world::CreateImageEntity(
          world, world::MakeImageDataSource(GetPath() / (GetId() + ".exr"), world::ImageSource::kDisk));
      *environment = {.type = world::EnvironmentType::kTexture,
                      .data = world::TextureEnvironment{image.Get<util::UUID>()}};
    }
    return true;
  }

 private:
  std::string source_;
};

class AssetTools : public MaterialTools {
 protected:
  AssetTools() {
    using enum asslib::AssetType;
    const auto add = [&](asslib::AssetInfo info, const char* source) {
      Context<asslib::AssetLibrary>().index.AddAsset(std::make_shared<FakeAsset>(std::move(info), source));
    };
    add({.type = kHdri, .id = "dusk", .name = "Dusk"}, "Poly Haven");
    add({.type = kHdri, .id = "noon", .name = "Noon"}, "Poly Haven");
    add({.type = kMaterial, .id = "pane", .name = "Window", .categories = {"Glass"}, .tags = {"clear"}}, "My Library");
    add({.type = kMaterial, .id = "offline", .name = "bottle", .categories = {"Things"}, .tags = {"glass"}},
        "Poly Haven");
    add({.type = kMaterial, .id = "broken", .name = "Brick"}, "Poly Haven");
    Context<asslib::AssetLibraryRuntimeState>().state = asslib::AssetLibraryLoadState::kReady;
    world::SetImageCache(world_, cache_);
    tasks_.OnInit(world_);
  }

  // Polls first and updates the tasks only while there's no answer. The call needs these updates
  // to get on, as nothing else here runs them.
  std::optional<ToolResult> Finish(Call& call) {
    std::optional<ToolResult> result;
    while (!(result = call.Poll())) tasks_.OnUpdate(world_);
    return result;
  }

  std::shared_ptr<imaging::AggregateImageCache> cache_ = imaging::AggregateImageCache::MakeNullCache();
  world::TaskSystem tasks_{1};
};

TEST_F(AssetTools, FindByAllWords) {
  // Case and the blanks around the word don't matter. Window matches by its category and bottle by
  // its tag, so the total is 2 although the limit lets only one through. In the next query each
  // word has to match: "glass" the tag and "bott" a part of the name.
  const json glass = Ask("find_materials", R"({"query": " GLASS\t", "limit": 1})");
  EXPECT_THAT(glass, Holds(R"({"total_matches": 2, "sources": ["My Library", "Poly Haven"], "materials": [
      {"id": "pane", "name": "Window", "source": "My Library", "categories": ["Glass"], "tags": ["clear"]}]})"));
  EXPECT_EQ(Ask("find_materials", R"({"query": "glass bott"})")["total_matches"], 1);
  EXPECT_THAT(Ask("find_materials", R"({"source": "Poly Haven"})"),
              Holds(R"({"total_matches": 2, "categories": ["Things"]})"));
  ExpectRefusals("find_hdris", {{R"({"source": "My Library"})",
                                 R"(There's no source 'My Library', the sources are ["Poly Haven"].)"}});

  Context<asslib::AssetLibraryRuntimeState>() = {.state = asslib::AssetLibraryLoadState::kLoading};
  ExpectRefusals("find_hdris", {{"{}", "The asset library is still loading"}});
  // A failed load is only a note as long as there are assets to list. With the library emptied
  // below, the same failure becomes an error.
  Context<asslib::AssetLibraryRuntimeState>() = {.state = asslib::AssetLibraryLoadState::kFailed,
                                                 .error = "No network"};
  EXPECT_THAT(Ask("find_materials")["note"].dump(), testing::HasSubstr("No network"));
  Context<asslib::AssetLibrary>() = {};
  ExpectRefusals("find_hdris", {{"{}", "The asset library failed to load, maybe the computer is offline: No network"}});
}

TEST_F(AssetTools, ApplyAnHdriAndThenTheOtherSettings) {
  Call call = Start("set_environment", R"({"hdri": "dusk", "hdri_rotation": 90})");
  EXPECT_THAT(GetAnswer(Finish(call))["environment"],
              Holds(R"({"type": "HDRI", "hdri_id": "dusk", "hdri_rotation": 90})"));
  EXPECT_EQ(call.progress.text, "loading the HDRI 'Dusk'");
  EXPECT_FALSE(Ask("set_environment", R"({"type": "Sky"})").contains("notes"));

  ExpectRefusals("set_environment", {{R"({"type": "HDRI"})", "Give the id of an HDRI as hdri, find_hdris lists them."},
                                     {R"({"type": "HDRI", "hdri": "dawn"})", "There's no HDRI with the id 'dawn'"}});
  Call found = Start("set_environment", R"({"type": "HDRI", "hdri": "dusk"})");
  EXPECT_EQ(GetAnswer(Finish(found))["environment"]["hdri_id"], "dusk");

  json previous;
  // Both rounds use the same rotation and power, so the last "previous" differs from the present
  // state only in its HDRI. Taking it back loads dusk anew, after which the shared settings have
  // to be there as well.
  for (const char* hdri : {"dusk", "noon"}) {
    Call set = Start("set_environment", json{{"hdri", hdri}, {"hdri_rotation", 90}, {"power", 3}}.dump());
    previous = GetAnswer(Finish(set))["previous"];
  }
  Call taken_back = Start("set_environment", previous.dump());
  EXPECT_EQ(GetAnswer(Finish(taken_back))["environment"], previous) << "with the settings that both had";
}

TEST_F(AssetTools, TellWhyAMaterialWasNotApplied) {
  const json original = Get();
  // The three fail at different points: dusk is an HDRI and no material, offline fails while its
  // files are resolved, and broken fails in Configure. Only the download error passes on the text
  // of the exception.
  for (const auto& [id, error] :
       Refusals{{"dusk", "There's no material with the id 'dusk', find_materials lists them."},
                {"offline", "Failed to download the material 'bottle': No network"},
                {"broken", "Failed to load the material 'Brick'."}}) {
    Call call = Start("set_material", Arguments(fmt::format(R"("asset": "{}")", id)));
    EXPECT_EQ(GetError(Finish(call)), error);
  }

  // The copy is made before either call is polled. Once slow has been polled as well, overtaken
  // can no longer succeed and ends with an error.
  Call overtaken = Start("set_material", Arguments(R"("asset": "pane")")), slow = overtaken;
  EXPECT_FALSE(overtaken.Poll());
  EXPECT_EQ(GetAnswer(slow.Poll(301))["timed_out"], true);
  EXPECT_EQ(GetError(Finish(overtaken)), "Failed to load the material 'Window'.");
  while (tasks_.GetActiveTaskCount() > 0) tasks_.OnUpdate(world_);
  // The call that timed out has answered already, but its load went on and made the material
  // glass. Restore takes that back too, and the match with the original shows that the failed
  // calls above left nothing behind.
  EXPECT_EQ(Get()["type"], "Glass");
  EXPECT_EQ(Set(R"("restore": true)")["material"], original);
}

}  // namespace
}  // namespace mcp
