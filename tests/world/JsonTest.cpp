/*
 * Fixes the JSON form of the components of a scene, both as it is written now and as older
 * documents have it. Values go through the conversions of nlohmann::json, mostly by way of text,
 * and are compared with the component expected. The later tests pin down what reading does with
 * missing keys, unknown names, wrong kinds and numbers that JSON cannot express. These results
 * decide how saved documents look when opened, so a changed default here changes existing scenes.
 */
#include "world/documents/Json.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

namespace world {
namespace {

using nlohmann::json;
using testing::HasSubstr;
using testing::ThrowsMessage;

// The highest bit is set and the value is beyond 2^53, so an id that passed through a signed
// integer or a double would not come back the same.
const util::UUID kId(0xFEDCBA9876543210);

// The value is compared first and then its text. The second check also finds differences in the
// written form that operator== of the type does not see.
template <class T>
void ExpectRoundTrip(const T& value) {
  const std::string text = json(value).dump();
  const T read = json::parse(text).template get<T>();
  EXPECT_EQ(read, value) << text;
  EXPECT_EQ(json(read).dump(), text);
}

TEST(Json, EveryComponentComesBackAsItWas) {
  ExpectRoundTrip(EntityName{"Stuhl №1"});
  // Floats such as 0.3f and 1e-30f have to be equal to the last bit after passing through decimal
  // text, since the comparison has no tolerance.
  ExpectRoundTrip(Camera{.projection_type = ProjectionType::kPanoramic,
                         .ortho_height = 0.3f,
                         .near_clip_depth = 1e-30f,
                         .resolution = {800, 600},
                         .look_at = {{1, 2, 3}, {4, 5, 6}, {0, 0, 1}}});
  ExpectRoundTrip(RenderMethodData{.method = RenderMethod::kAmbientOcclusion, .samples_per_pixel = 7});
  ExpectRoundTrip(BloomGlareData{.enable = true, .glare_ray_count = 8});
  ExpectRoundTrip(AutoExposureData{.enabled = true, .compensation = -1.5f});
  ExpectRoundTrip(ToneMappingData{.denoise = true, .tonemap_operator_type = ToneMappingOperator::kFilmic});

  // The type and the variant in data are separate fields, so a case that leaves the default kind
  // sets both.
  ExpectRoundTrip(EnvironmentData{.enabled = false, .data = ColorEnvironment{{0.1f, 0.2f, 0.3f}, 2}});
  ExpectRoundTrip(EnvironmentData{.type = EnvironmentType::kTexture,
                                  .data = TextureEnvironment{.image_id = kId, .transform = {.rotation = {0, 0, 90}}}});
  ExpectRoundTrip(EnvironmentData{.type = EnvironmentType::kProceduralSky,
                                  .data = NishitaSky{.sun_disk = false, .altitude = 1},
                                  .transparent = true});

  ExpectRoundTrip(Light{.type = LightType::kArea, .data = AreaLight{.size = {2, 3}}, .name = "Panel"});
  ExpectRoundTrip(Light{.type = LightType::kDirectional, .data = DirectionalLight{.angle_degrees = 1}});
  ExpectRoundTrip(Light{.data = PointLight{.radius = 0.1f}, .mode = LightMode::kColor});
  ExpectRoundTrip(Light{.type = LightType::kSpot,
                        .data = SpotLight{.distribution = SpotLightDistribution::kIES,
                                          .ies_profile = IesProfile{"Wall", "IESNA:LM-63", "wall-1"}}});
  ExpectRoundTrip(LightToWorld{cgmath::Translation({1, 2, 3})});

  const ImageMapping box = BoxMapping{.transform = {.scale = {1, 2, 3}}, .blend = 0.25f};
  // The bool argument of the Base textures tells single numbers (true) from colours (false). Both
  // are covered because each has to be recognised again from the text alone.
  ExpectRoundTrip(Texture(ConstantTexture{{0.1f, 0.2f, 0.3f}}));
  ExpectRoundTrip(Texture(FloatConstantTexture{0.1f}));
  ExpectRoundTrip(Texture(ImageTexture{.image_id = kId, .colorize_params = {ColorizeMode::kShift, {1, 2, 3}, {}}}));
  ExpectRoundTrip(Texture(FloatImageTexture{.mapping = box, .texture_size_meters = cgmath::Tuple2<float>{1, 2}}));
  ExpectRoundTrip(Texture(BaseCheckersTexture<false>{kId, util::UUID(2), {.rotation = 45}}));
  ExpectRoundTrip(Texture(BaseCheckersTexture<true>{kId, util::UUID(2), {}}));
  ExpectRoundTrip(Texture(BaseNoiseTexture<true>{.frequency = 3}));
  ExpectRoundTrip(Texture(BaseMixTexture<false>{.blend_amount = 0.1f}));

  // The rotation is not brought into a full turn: 400 degrees must come back as 400 and not as 40.
  ExpectRoundTrip(Material{.color_id = kId,
                           .data = PBRMaterial{.sheen_id = kId, .aniso_rotation_degrees = 400},
                           .normal_map = {.type = NormalMapType::kDirectX, .normal_id = kId},
                           .emission = {.mode = EmissionMode::kTexture}});
  ExpectRoundTrip(Material{.type = MaterialType::kGlass, .data = GlassMaterial{.thin = true}});
  ExpectRoundTrip(Material{.type = MaterialType::kMetal, .data = MetalMaterial{.tint = {1, 0, 0}}});
  ExpectRoundTrip(Material{.type = MaterialType::kWater, .data = WaterMaterial{.turbidity = 0.1f}});

  // The second input names its own material and the first does not, so both states of that field
  // are written and read.
  ExpectRoundTrip(Scatter{.mode = ScatterMode::kWrap,
                          .inputs = {{.ref = {ScatterRefType::kModelRoot, 5, "a"}, .materials = {{6, "b"}, {-1, "c"}}},
                                     {.role = ScatterInputRole::kObject, .material = ScatterMaterialRef{7, "d"}}}});
  ExpectRoundTrip(Object{.mesh_id = kId, .object_to_world = cgmath::kIdentityTransform, .visible = false});
}

// Mesh holds a shared pointer that other code dereferences. For null, for a missing key and for a
// null mesh, reading therefore makes an empty TriangleMesh instead of leaving the pointer null.
TEST(Json, MeshesAreNeverWithoutGeometry) {
  const TriangleMesh triangle{
      .vertex = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, .index = {{0, 1, 2}}, .triangle_material = {kId}};
  const Mesh mesh{std::make_shared<const TriangleMesh>(triangle)};

  EXPECT_EQ(*json(mesh).get<Mesh>().mesh, triangle);
  for (const char* text : {"null", "{}", R"({"mesh": null})"}) {
    EXPECT_EQ(*json::parse(text).get<Mesh>().mesh, TriangleMesh());
  }
}

TEST(Json, ImagesKeepTheirKeyAndTheirFile) {
  const ImageData disk{.source = DiskImageRef{"wood", "/a/wood.png"}, .dimensions_mm = cgmath::Tuple2<int>{300, 200}};
  // The disk path is written twice, as disk_path and as path, the one key that older documents
  // have. The key of the image stands apart in cache_key. The names come in alphabetical order
  // because nlohmann::json sorts them.
  EXPECT_EQ(json(disk).dump(),
            R"({"cache_key":"wood","dimensions_mm":{"x":300,"y":200},"disk_path":"/a/wood.png","path":"/a/wood.png",)"
            R"("source":"Disk"})");
  ExpectRoundTrip(disk);
  ExpectRoundTrip(MakeImageDataSource("bark", ImageSource::kSketchUpColorized));
}

TEST(Json, OlderImagesHaveOnlyAPath) {
  // With "source": "Disk" the one path serves as key and as file. Without a source it can only be
  // a key, so the image becomes an embedded one of kind kNone. Backslashes turn into slashes in
  // both cases.
  const auto read = [](const char* text) { return json::parse(text).get<ImageData>().source; };
  const decltype(ImageData::source) disk = DiskImageRef{"C:/a.png", "C:/a.png"};
  const decltype(ImageData::source) embedded = EmbeddedImageRef{"C:/a.png", ImageSource::kNone};

  EXPECT_EQ(read(R"({"path": "C:\\a.png", "source": "Disk"})"), disk);
  EXPECT_EQ(read(R"({"path": "C:\\a.png"})"), embedded);
}

// A missing key, an unknown name and an incomplete value each mean something else.
TEST(Json, DefaultsDependOnWhatIsMissing) {
  // The component to read is taken from the type of the expected value.
  const auto expect = [](const char* text, const auto& expected) {
    EXPECT_EQ(json::parse(text).get<std::decay_t<decltype(expected)>>(), expected) << text;
  };
  expect("{}", Camera{});
  // An unknown name does not give the default of the field: a missing projection type means
  // perspective, but the name in lower case is not known and gives kOrthographic.
  expect(R"({"projection_type": "perspective"})", Camera{.projection_type = ProjectionType::kOrthographic});
  // Once the resolution is there, a missing part of it is 0 and not the default height.
  expect(R"({"resolution": {"width": 800}})", Camera{.resolution = {800, 0}});
  // A document that does not mention denoise has it off, whereas a ToneMappingData made in code
  // has it on, as the third case shows.
  expect("{}", ToneMappingData{.denoise = false});
  expect("null", ToneMappingData{.denoise = false});
  expect(R"({"denoise": true})", ToneMappingData{});

  expect("null", Light{});
  // A colour that lacks a channel is dropped as a whole, so even the red given here becomes 0. The
  // unknown type gives kArea.
  expect(R"({"type": "Lamp", "color": {"r": 1}})", Light{.type = LightType::kArea, .color = {0, 0, 0}});
  expect(R"({"shape": "Disk"})", AreaLight{.shape = AreaLight::Shape::kEllipse});
  // A negative strength is raised to 0, and a null profile is the same as none.
  expect(R"({"ies_strength": -3, "ies_profile": null})", SpotLight{.ies_strength = 0});

  expect("7", Texture{});
  // An empty size still counts as a size, with both sides zero. It differs from a missing key,
  // which the next case reads as no size.
  expect(R"({"wrap_mode": "repeat", "texture_size_meters": {}})",
         ImageTexture{.wrap_mode = WrapMode::kBlack, .texture_size_meters = cgmath::Tuple2<float>{}});
  expect("{}", ImageTexture{});

  // The type is kept even when there is no data for it, and data then holds a GlassMaterial.
  expect(R"({"type": "Metal"})", Material{.type = MaterialType::kMetal, .data = GlassMaterial{}});
  // Without z the whole value is reset, so x and y are lost as well.
  expect(R"({"metallic_ior": {"x": 0.2, "y": 0.4}})", MetalMaterial{.metallic_ior = {}});
  // The rotation is read as an integer, which cuts 45.9 down to 45.
  expect(R"({"aniso_rotation_degrees": 45.9})", MetalMaterial{.aniso_rotation_degrees = 45});

  // A type that is not a name is ignored without an error, and the rest of the reference is still
  // read.
  expect(R"({"type": 1, "name": "a"})", ScatterRef{.name = "a"});
  expect(R"({"material": null})", ScatterInput{.material = ScatterMaterialRef{}});
}

TEST(Json, OlderFormsAreUnderstood) {
  const auto environment = [](const char* text) { return json::parse(text).get<EnvironmentData>().data; };
  // In older documents the power stands beside the data. It is used when the data has no power of
  // its own, so the outer 2 counts in the first case and gives way to 0.5 in the second.
  const decltype(EnvironmentData::data) color = ColorEnvironment{.power = 2}, own = ColorEnvironment{.power = 0.5f};
  const decltype(EnvironmentData::data) sky = NishitaSky{.altitude = 3, .power = 2}, default_sky = NishitaSky{};
  EXPECT_EQ(environment(R"({"power": 2, "data": {"type": "Color", "data": {}}})"), color);
  EXPECT_EQ(environment(R"({"power": 2, "data": {"type": "Color", "data": {"power": 0.5}}})"), own);
  EXPECT_EQ(environment(R"({"power": 2, "data": {"type": "ProceduralSky", "data": {"data":
                            {"type": "Nishita", "data": {"altitude": 3}}}}})"),
            sky);
  // Without the inner layer that names the sky, neither the altitude nor the outer power is taken
  // over, and the result is a default sky.
  EXPECT_EQ(environment(R"({"power": 2, "data": {"type": "ProceduralSky", "data": {"altitude": 3}}})"), default_sky);
  EXPECT_EQ(environment(R"({"power": 2, "type": "ProceduralSky"})"), default_sky);

  // A lone uv_transform is the oldest form and becomes a UvMapping. The word "Box" under mapping
  // wins over it, with a blend of 0. As soon as mapping_type is there, mapping has to be an
  // object, so a word in that place gives a default UvMapping.
  const auto mapping = [](const char* text) { return json::parse(text).get<ImageTexture>().mapping; };
  const ImageMapping turned = UvMapping{{.rotation = 30}}, box = BoxMapping{.blend = 0};
  EXPECT_EQ(mapping(R"({"uv_transform": {"rotation": 30}})"), turned);
  EXPECT_EQ(mapping(R"({"uv_transform": {"rotation": 30}, "mapping": "Box"})"), box);
  EXPECT_EQ(mapping(R"({"mapping_type": "Box", "mapping": "Box"})"), ImageMapping(UvMapping{}));

  const auto emission = [](const char* text) { return json::parse(text).get<Emission>().mode; };
  // The old flag turns the mode Color into kTexture. Without a mode it has no effect, and
  // kTemperature remains.
  EXPECT_EQ(emission(R"({"mode": "Color", "use_color_texture": true})"), EmissionMode::kTexture);
  EXPECT_EQ(emission(R"({"use_color_texture": true})"), EmissionMode::kTemperature);
}

TEST(Json, NumbersThatJsonLacksBecomeDefaults) {
  constexpr float kNan = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
  // No text is made here. The json object is read back directly, so the replacement has to come
  // from the conversions themselves and not from dump, which writes null for such numbers.
  const auto written = [](const auto& value) { return json(value).template get<std::decay_t<decltype(value)>>(); };

  // A lone number falls back to the default of its field, but a part of a vector becomes 0, as the
  // y of the first point shows.
  EXPECT_EQ(written(Camera{.ortho_height = kNan, .look_at = {{1, kInfinity, 3}, {}, {}}}),
            (Camera{.look_at = {{1, 0, 3}, {}, {}}}));
  // Colours are repaired by channel: red gets its default of 0.93 and the others keep their 0.5.
  EXPECT_EQ(written(Light{.color = {kNan, 0.5f, 0.5f}}), (Light{.color = {0.93f, 0.5f, 0.5f}}));
  EXPECT_EQ(written(WaterMaterial{.clarity_m = -kInfinity}), WaterMaterial{});
  EXPECT_EQ(written(BoxMapping{.blend = kNan}), BoxMapping{});
}

TEST(Json, WrongKindsAreErrorsThatSayWhatIsWrong) {
  // The result is a function and not a value, because ThrowsMessage calls it and catches what it
  // throws. The component passed in is used for its type alone.
  const auto read = [](const char* text, auto component) {
    return [text] { json::parse(text).get<decltype(component)>(); };
  };
  const auto says = [](const char* text) { return ThrowsMessage<std::exception>(HasSubstr(text)); };

  EXPECT_THAT(read(R"({"ortho_height": "1"})", Camera{}), says("type must be number, but is string"));
  EXPECT_THAT(read(R"({"enabled": 1})", Light{}), says("type must be boolean, but is number"));
  EXPECT_THAT(read(R"({"inputs": {}})", Scatter{}), says("type must be array, but is object"));
  // Null is an error here, although a null Light or ToneMappingData is read as defaults above.
  EXPECT_THAT(read("null", EnvironmentData{}), says("cannot use value() with null"));
  EXPECT_THAT(read(R"({"data": {}})", EnvironmentData{}), says("Missing 'type' field in environment JSON"));
  EXPECT_THAT(read(R"({"data": {}})", Light{}), says("Missing 'type' field in light JSON"));
  // Naming the type is not enough: the inner object must also have its own data.
  EXPECT_THAT(read(R"({"data": {"type": "Spot"}})", Light{}), says("key 'data' not found"));
  EXPECT_THAT(read(R"({"data": {}})", Texture{}), says("does not contain 'type' or 'data' fields for texture"));
  EXPECT_THAT(read(R"({"data": {}})", Material{}), says("does not contain 'type' field for material"));
}

}  // namespace
}  // namespace world
