/*
 * Builds a new background shader graph from the scene's environment on each update and puts it
 * into the scene's default background shader. A visitor picks the Add overload for the kind of
 * environment, which leaves its colour and strength in the one background node. An environment
 * that is disabled or has zero power gets a black background and no light. The light and its
 * object are deleted and made anew each time, and the light uses the same shader, so what is
 * sampled agrees with what rays see.
 */
#include "updater/EnvironmentUpdater.h"

#include <spdlog/spdlog.h>

#include <cmath>
#include <memory>
#include <utility>
#include <variant>

#include "CachedImageLoader.h"
#include "cgmath/Angle.h"
#include "scene/scene.h"
#include "scene/shader_nodes.h"
#include "updater/NishitaGround.h"
#include "updater/ToCcl.h"
#include "updater/materials/MathNodes.h"
#include "updater/materials/NormalOutput.h"

namespace engine {

namespace {

using cgmath::DegreesToRadians;

// Each of these connects the colour of one kind of environment to the background.
class BackgroundGraph {
 public:
  BackgroundGraph(const world::RenderData& render_data, ccl::Scene& scene)
      : render_data_(render_data), scene_(scene), graph_(std::make_unique<ccl::ShaderGraph>()) {
    // The node is wired to the surface output before any colour is known, so an Add has only to
    // fill in the colour and the strength.
    background_ = graph_->create_node<ccl::BackgroundNode>();
    graph_->connect(background_->output("Background"), graph_->output()->input("Surface"));
  }

  // Sets the value of the colour input, which counts only while nothing is connected to it.
  void SetBlack() { background_->set("color", ccl::make_float3(0)); }

  void Add(const world::ColorEnvironment& environment) {
    background_->set("strength", environment.power);
    background_->set("color", ToCcl(environment.rgb));
  }

  void Add(const world::TextureEnvironment& environment) {
    background_->set("strength", environment.power);

    // Without its image it is dark: the colour of a missing image would light the scene.
    const ccl::ImageHandle image = AddImage(environment.image_id);
    // Returns before a texture is connected, as a connection would override the black.
    if (image.empty()) return SetBlack();

    auto* texture = graph_->create_node<ccl::EnvironmentTextureNode>();
    texture->handle = image;
    texture->set("interpolation", ccl::INTERPOLATION_LINEAR);
    texture->set("projection", ccl::ENVIRONMENT_EQUIRECTANGULAR);
    graph_->connect(texture->output("Color"), background_->input("Color"));

    // Images have their top row first, the library expects the bottom one.
    auto* mapping = graph_->create_node<ccl::MappingNode>();
    // Only the turn about the vertical axis is used; the other angles of the transform have no
    // effect here.
    mapping->set("rotation", ccl::make_float3(0, 0, DegreesToRadians(environment.transform.rotation.z)));
    // Mirrors up and down: a direction with z = 0.5 reads the texture at -0.5.
    mapping->set("scale", ccl::make_float3(1, 1, -1));
    graph_->connect(AddViewDirection(), mapping->input("Vector"));
    graph_->connect(mapping->output("Vector"), texture->input("Vector"));
  }

  void Add(const world::NishitaSky& sky) {
    // Brings the radiance of the sky model into the range of other lights.
    background_->set("strength", sky.power * 0.05f);

    auto* texture = graph_->create_node<ccl::SkyTextureNode>();
    texture->set("sky_type", ccl::SKY_MULTIPLE_SCATTERING);
    texture->set("ground_albedo", sky.ground_albedo);
    texture->set("sun_disc", sky.sun_disk);
    // The scene gives its angles in degrees, the sky node takes radians.
    texture->set("sun_size", DegreesToRadians(sky.sun_size_degrees));
    texture->set("sun_intensity", sky.sun_intensity);
    texture->set("sun_elevation", DegreesToRadians(sky.sun_elevation_degrees));
    texture->set("sun_rotation", DegreesToRadians(sky.sun_rotation_degrees));
    texture->set("altitude", sky.altitude);
    texture->set("air_density", sky.air_density);
    texture->set("aerosol_density", sky.dust_density);
    texture->set("ozone_density", sky.ozone_density);

    ccl::ShaderOutput* color = texture->output("Color");
    // The ground is mixed in before the background node, so the strength above scales sky and
    // ground alike.
    if (sky.ground) color = AddGround(sky, color);
    graph_->connect(color, background_->input("Color"));
  }

  // The background has no surface: it shows no normal.
  void AddNormal() {
    auto* zero = graph_->create_node<ccl::ColorNode>();
    zero->set("value", ccl::make_float3(0));
    AddNormalOutput(*graph_, zero->output("Color"));
  }

  // Hands the graph over. The builder holds none afterwards, so this has to be the last call.
  std::unique_ptr<ccl::ShaderGraph> Take() { return std::move(graph_); }

 private:
  ccl::ShaderOutput* AddViewDirection() {
    return graph_->create_node<ccl::TextureCoordinateNode>()->output("Generated");
  }

  // An image that is missing or still loading gives an empty handle.
  ccl::ImageHandle AddImage(util::UUID image_id) {
    // Only an unknown id is worth a warning. An image that is still loading is known but has no
    // pixels, and passes silently.
    const world::ImageData* image = render_data_.images->Find(image_id);
    if (!image) {
      spdlog::warn("Could not find image with id: {}", image_id);
      return {};
    }
    if (std::holds_alternative<std::monostate>(image->image)) return {};
    return scene_.image_manager->add_image(std::make_unique<CachedImageLoader>(*image), ccl::ImageParams());
  }

  // Blends from the sky to a flat ground just below the horizon.
  ccl::ShaderOutput* AddGround(const world::NishitaSky& sky, ccl::ShaderOutput* sky_color) {
    auto* direction = graph_->create_node<ccl::SeparateXYZNode>();
    graph_->connect(AddViewDirection(), direction->input("Vector"));

    constexpr float kBlendHeight = 0.005f;
    // The sine of the elevation can be compared with the z of a unit direction.
    const float horizon = std::sin(CalcNishitaGroundElevation(sky));
    // The depth below the upper edge of the blend. With the horizon at 0, z = 0.005 gives 0, z =
    // 0.0025 gives 0.0025 and z = 0 gives 0.005.
    ccl::ShaderOutput* depth = AddMath(*graph_, ccl::MATH_SUBTRACT, {horizon + kBlendHeight, direction->output("Z")});
    // Scales these depths to 0, 0.5 and 1, from pure sky to pure ground.
    ccl::ShaderOutput* factor = AddMath(*graph_, ccl::MATH_MULTIPLY, {depth, 1 / kBlendHeight});
    // Without the clamp, and with the horizon at 0, the factor would be -199 straight up and 201
    // straight down.
    factor->parent->set("use_clamp", true);

    auto* mix = graph_->create_node<ccl::MixNode>();
    mix->set("mix_type", ccl::MIX_BLEND);
    mix->set("color2", ToCcl(CalcNishitaGroundRadiance(sky)));
    graph_->connect(factor, mix->input("Fac"));
    graph_->connect(sky_color, mix->input("Color1"));
    return mix->output("Color");
  }

  const world::RenderData& render_data_;
  ccl::Scene& scene_;
  std::unique_ptr<ccl::ShaderGraph> graph_;
  ccl::BackgroundNode* background_ = nullptr;
};

}  // namespace

// The nodes are deleted through the scene, so it must outlive this updater.
EnvironmentUpdater::~EnvironmentUpdater() { DeleteBackgroundLight(); }

void EnvironmentUpdater::Update(const world::RenderData& render_data) {
  const world::EnvironmentData& environment = *render_data.environment;
  // Each kind of environment must have a `power` member for this to compile.
  const float power = std::visit([](const auto& data) { return data.power; }, environment.data);
  const bool shines = environment.enabled && power != 0;

  BackgroundGraph graph(render_data, scene_);
  if (shines) {
    std::visit([&](const auto& data) { graph.Add(data); }, environment.data);
  } else {
    graph.SetBlack();
  }
  // Added to a black background too, since rays that leave the scene still end there.
  if (render_data.render_method->method == world::RenderMethod::kGeometricNormals) graph.AddNormal();

  ccl::Shader* shader = scene_.default_background;
  shader->name = ccl::ustring("lumentide_environment");
  shader->set_graph(graph.Take());
  shader->tag_update(&scene_);

  ccl::Background& background = *scene_.background;
  background.set("transparent", environment.transparent);
  background.set("shader", shader);
  background.set("use_shader", true);
  background.tag_update(&scene_);

  // The old pair goes even if the environment still shines; otherwise each update would add
  // another light.
  DeleteBackgroundLight();
  if (shines) CreateBackgroundLight();
}

void EnvironmentUpdater::CreateBackgroundLight() {
  background_light_ = scene_.create_node<ccl::Light>();
  background_light_->name = ccl::ustring("lumentide_environment_background_light");
  background_light_->set("light_type", ccl::LIGHT_BACKGROUND);
  // Multiple importance sampling weighs samples of the light against rays that reach the
  // background by chance.
  background_light_->set("use_mis", true);
  background_light_->set("is_enabled", true);
  background_light_->set("used_shaders", ccl::array<ccl::Shader*>{scene_.default_background});

  background_object_ = scene_.create_node<ccl::Object>();
  background_object_->name = ccl::ustring("lumentide_environment_background_object");
  background_object_->set("geometry", background_light_);
  background_object_->set("visibility", ccl::Object::kVisibleToAll);
}

void EnvironmentUpdater::DeleteBackgroundLight() {
  // The object goes first, since the light is its geometry. The exchange leaves null behind, so a
  // further call does nothing, as in the destructor after an update without a light.
  if (background_object_) scene_.delete_node(std::exchange(background_object_, nullptr));
  if (background_light_) scene_.delete_node(std::exchange(background_light_, nullptr));
}

}  // namespace engine
