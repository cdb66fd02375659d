/*
 * Gives each enabled light of the scene a light node and an object, and a spot with a profile also
 * a shader of its own. Colour and intensity go into the strength of the light, which lets the
 * other lights share one shader. Update writes the enabled lights anew each time and then sweeps:
 * what wasn't asked for, such as the nodes of a disabled light or the shader of a spot that lost
 * its profile, is deleted.
 */
#include "updater/LightUpdater.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <variant>

#include "cgmath/Angle.h"
#include "cgmath/Spectrum.h"
#include "scene/shader_nodes.h"
#include "updater/ToCcl.h"

namespace engine {

namespace {

using cgmath::DegreesToRadians;

// Lights shine on surfaces and show in reflections, but not in the picture itself.
constexpr int kVisibleToAllButCamera = ccl::Object::kVisibleToAll & ~ccl::Object::kVisibleToCamera;

ccl::Shader* CreateLightShader(ccl::Scene& scene) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* emission = graph->create_node<ccl::EmissionNode>();
  emission->set("color", ccl::make_float3(0.8f));  // stored scenes count on this factor
  emission->set("strength", 1.0f);
  graph->connect(emission->output("Emission"), graph->output()->input("Surface"));

  auto* shader = scene.create_node<ccl::Shader>();
  shader->name = ccl::ustring("lumentide_light");
  shader->set_graph(std::move(graph));
  // Counts the updater itself as a user of the shader, whether or not a light uses it.
  shader->reference();
  shader->tag_update(&scene);
  return shader;
}

cgmath::RgbColor<float> GetColor(const world::Light& light) {
  if (light.mode == world::LightMode::kColor) return light.color;
  // In this mode the light's own colour is ignored: the temperature gives a spectrum at the CIE
  // wavelengths, which is then turned into RGB.
  std::array<float, cgmath::kCieSampleCount> spectrum;
  cgmath::BlackbodyNormalized(cgmath::kCieWavelengths.data(), spectrum.size(), light.temperature, spectrum.data());
  return cgmath::FromSampledSpectrum(cgmath::kCieWavelengths.data(), spectrum.data(), spectrum.size());
}

// The renderer's area and spot lights shine against their z axis, ours along it.
cgmath::Affine3d FlipZ(const cgmath::Affine3d& transform) { return transform * cgmath::Scaling({1, 1, -1}); }

// `size` metres along an axis of the light, whatever length the transform gives that axis.
float RemoveScale(float size, const cgmath::Vector3f& axis) {
  // The transform multiplies by the length again, so size 2 on an axis of length 4 becomes 0.5. An
  // axis of length zero gives 0 instead of a division by zero.
  const float length = Length(axis);
  return length > 0 ? size / length : 0.0f;
}

// Sets what is particular to each kind of light.
struct LightSetter {
  const cgmath::Affine3d& transform;
  // Held by value, since it is computed for this one visit, while the references point at things
  // that outlive it.
  const cgmath::RgbColor<float> color;
  ccl::Light& light;
  ccl::Object& object;

  void operator()(const world::AreaLight& area) const {
    light.set("light_type", ccl::LIGHT_AREA);
    light.set("spread", DegreesToRadians(area.spread_degrees));
    // A factor on both sides, kept at 1 so that sizeu and sizev alone decide the extent.
    light.set("size", 1.0f);
    light.set("sizeu", RemoveScale(area.size.width, Column(transform.m, 0)));
    light.set("sizev", RemoveScale(area.size.height, Column(transform.m, 1)));
    light.set("normalize", area.normalize);
    light.set("ellipse", area.shape == world::AreaLight::Shape::kEllipse);
    // The flip is applied in the light's own space, before the transform, so it reverses the
    // direction and leaves the position alone.
    Place(area.intensity, FlipZ(transform));
  }

  void operator()(const world::DirectionalLight& sun) const {
    light.set("light_type", ccl::LIGHT_DISTANT);
    light.set("angle", DegreesToRadians(sun.angle_degrees));
    Place(sun.intensity, transform);
  }

  void operator()(const world::PointLight& point) const {
    light.set("light_type", ccl::LIGHT_POINT);
    light.set("size", point.radius);
    Place(point.intensity, transform);
  }

  // A profile shapes the light of a point by itself.
  void operator()(const world::SpotLight& spot) const {
    const bool ies = spot.distribution == world::SpotLightDistribution::kIES;
    light.set("light_type", ies ? ccl::LIGHT_POINT : ccl::LIGHT_SPOT);
    light.set("size", spot.radius);
    // The scene's angle is doubled to get the whole cone: 30 degrees become 60. A light with a
    // profile is a point and has no use for it.
    light.set("spot_angle", DegreesToRadians(2 * spot.cone_angle_degrees));
    light.set("spot_smooth", spot.falloff);
    // A negative profile strength counts as 0.
    Place(ies ? std::max(spot.ies_strength, 0.0f) : spot.intensity, FlipZ(transform));
  }

  void Place(float intensity, const cgmath::Affine3d& tfm) const {
    // The strength has three channels and so carries the colour as well as the intensity.
    light.set("strength", ToCcl(color) * intensity);
    object.set("tfm", ToCcl(tfm));
  }
};

}  // namespace

LightUpdater::LightUpdater(ccl::Scene& scene)
    : scene_(scene), light_shader_(CreateLightShader(scene)), lights_(scene), objects_(scene), ies_shaders_(scene) {}

void LightUpdater::Update(const world::RenderData::Table<world::LightRenderData>& lights) {
  for (const auto& [id, data] : lights.GetEntries()) {
    // Skipping before GetOrCreate leaves the light's nodes unasked for, so the sweep below deletes
    // them.
    if (!data.light.enabled) continue;

    ccl::Light* light = lights_.GetOrCreate(id);
    ccl::Object* object = objects_.GetOrCreate(id);
    ccl::Shader* shader = ChooseShader(id, data.light);

    // A profile spot without data still gets a valid shader, but the next line switches it off.
    light->set("used_shaders", ccl::array<ccl::Shader*>{shader ? shader : light_shader_});
    light->set("is_enabled", shader != nullptr);
    object->set("geometry", light);
    object->set("visibility", kVisibleToAllButCamera);
    std::visit(LightSetter{data.light_to_world.transform, GetColor(data.light), *light, *object}, data.light.data);

    light->tag_update(&scene_);
    object->tag_update(&scene_);
  }

  lights_.Sweep(true);
  objects_.Sweep(true);
  ies_shaders_.Sweep(true);
}

ccl::Shader* LightUpdater::ChooseShader(util::UUID id, const world::Light& light) {
  const auto* spot = std::get_if<world::SpotLight>(&light.data);
  if (!spot || spot->distribution != world::SpotLightDistribution::kIES) return light_shader_;

  if (spot->ies_profile && !spot->ies_profile->content.empty()) return UpdateIesLightShader(id, *spot->ies_profile);
  spdlog::error("IES spotlight {} has no embedded profile data.", id);
  return nullptr;
}

ccl::Shader* LightUpdater::UpdateIesLightShader(util::UUID id, const world::IesProfile& profile) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* ies = graph->create_node<ccl::IESLightNode>();
  ies->set("ies", profile.content);
  auto* emission = graph->create_node<ccl::EmissionNode>();
  // White, since the colour is already in the light's strength. The factor 0.8 of the shared
  // shader doesn't apply to these lights.
  emission->set("color", ccl::make_float3(1));
  // The profile's value for a direction scales the light emitted that way.
  graph->connect(ies->output("Fac"), emission->input("Strength"));
  graph->connect(emission->output("Emission"), graph->output()->input("Surface"));

  ccl::Shader* shader = ies_shaders_.GetOrCreate(id);
  shader->name = ccl::ustring(fmt::format("lumentide_ies_light_{}", id));
  shader->set_graph(std::move(graph));
  // Later updates get the same node back, and the check keeps them from adding a reference each
  // time.
  if (shader->reference_count() == 0) shader->reference();
  shader->tag_update(&scene_);
  return shader;
}

}  // namespace engine
