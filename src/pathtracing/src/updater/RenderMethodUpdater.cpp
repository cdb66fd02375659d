/*
 * Applies a render method to the film, the integrator and the session parameters. The method
 * decides which pass the film displays and whether light is followed beyond the first surface. The
 * pass for geometric normals is a scene node of its own, made and deleted here as the method
 * changes.
 */
#include "updater/RenderMethodUpdater.h"

#include <algorithm>

#include "logging/Check.h"
#include "session/session.h"
#include "updater/materials/NormalOutput.h"

namespace engine {

namespace {

int GetDisplayPass(world::RenderMethod method) {
  switch (method) {
    case world::RenderMethod::kAlbedo:
      return ccl::PASS_DENOISING_ALBEDO;
    case world::RenderMethod::kAmbientOcclusion:
      return ccl::PASS_AO;
    case world::RenderMethod::kGeometricNormals:
      // The same type as the pass that UpdateNormalPass creates, which has to exist while this is
      // displayed.
      return ccl::PASS_AOV_COLOR;
    case world::RenderMethod::kGlobalIllumination:
      return ccl::PASS_COMBINED;
    case world::RenderMethod::kShadingNormals:
      return ccl::PASS_NORMAL;
    case world::RenderMethod::kTextureCoordinates:
      return ccl::PASS_UV;
    case world::RenderMethod::kWorldCoordinates:
      return ccl::PASS_POSITION;
  }
  // Reached only by a value outside the enumerators.
  return ccl::PASS_COMBINED;
}

}  // namespace

void RenderMethodUpdater::Update(const world::RenderMethodData& render_method, ccl::SessionParams& session_params) {
  scene_.film->set("display_pass", GetDisplayPass(render_method.method));
  UpdateNormalPass(render_method.method == world::RenderMethod::kGeometricNormals);

  CHECK(scene_.integrator != nullptr, "");
  ccl::Integrator& integrator = *scene_.integrator;
  // Starts from the defaults, so that no setting of an earlier method lingers. All settings have
  // to follow this line, or they would be lost.
  integrator = ccl::Integrator();

  // An information view shows the first surface only.
  const bool follows_light = render_method.method == world::RenderMethod::kGlobalIllumination;
  const int diffuse = follows_light ? render_method.gi_max_diffuse_depth : 0;
  const int glossy = follows_light ? render_method.gi_max_glossy_depth : 0;
  const int transmission = follows_light ? render_method.gi_max_transmission_depth : 0;
  integrator.set("max_diffuse_bounce", diffuse);
  integrator.set("max_glossy_bounce", glossy);
  integrator.set("max_transmission_bounce", transmission);
  // The limit on the whole path is the largest of the three, so it cuts none of them short: depths
  // of 4, 2 and 8 give 8.
  integrator.set("max_bounce", std::max({diffuse, glossy, transmission}));
  integrator.set("transparent_max_bounce", render_method.max_transparent_depth);

  integrator.set("ao_distance", render_method.ao_distance);
  integrator.set("sample_clamp_direct", render_method.highlight_clamp);
  integrator.set("sample_clamp_indirect", render_method.highlight_clamp);
  integrator.set("filter_glossy", 1.0f);
  integrator.set("caustics_reflective", true);
  integrator.set("caustics_refractive", true);
  integrator.set("use_adaptive_sampling", false);
  integrator.set("use_denoise", false);
  integrator.set("denoiser_type", 0);

  session_params.samples = std::max(render_method.samples_per_pixel, 1);  // none would never be done
  session_params.shadingsystem = ccl::SHADINGSYSTEM_SVM;
}

// Compares the wish with the pointer, so repeated calls with the same value neither add a second
// pass nor delete one twice.
void RenderMethodUpdater::UpdateNormalPass(bool needed) {
  if (needed && !normal_pass_) {
    normal_pass_ = scene_.create_node<ccl::Pass>();
    normal_pass_->set("type", ccl::PASS_AOV_COLOR);
    normal_pass_->set("name", kNormalOutputName);
  } else if (!needed && normal_pass_) {
    scene_.delete_node(normal_pass_);
    // Null again, so that the next switch to geometric normals creates a new pass instead of using
    // the deleted one.
    normal_pass_ = nullptr;
  }
}

}  // namespace engine
