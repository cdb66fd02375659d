/*
 * Checks how a render method is translated into the film's pass, the integrator's bounces and the
 * session's samples. Full lighting needs bounces, while the views of surface data need only what
 * the first ray hits.
 */
#include "updater/RenderMethodUpdater.h"

#include <gtest/gtest.h>

#include "session/session.h"

namespace engine {
namespace {

TEST(RenderMethodUpdater, OnlyGlobalIlluminationFollowsTheLight) {
  ccl::Scene scene{ccl::SceneParams()};
  RenderMethodUpdater updater(scene);
  ccl::SessionParams session;
  world::RenderMethodData method{.samples_per_pixel = 33,
                                 .gi_max_diffuse_depth = 4,
                                 .gi_max_glossy_depth = 8,
                                 .gi_max_transmission_depth = 2,
                                 .max_transparent_depth = 12};

  updater.Update(method, session);
  EXPECT_EQ(session.samples, 33);
  EXPECT_EQ(scene.film->display_pass, ccl::PASS_COMBINED);
  // The largest of the three depths 4, 8 and 2.
  EXPECT_EQ(scene.integrator->max_bounce, 8);

  const struct {
    world::RenderMethod method;
    int pass;
  } cases[] = {{world::RenderMethod::kAlbedo, ccl::PASS_DENOISING_ALBEDO},
               {world::RenderMethod::kAmbientOcclusion, ccl::PASS_AO},
               {world::RenderMethod::kGeometricNormals, ccl::PASS_AOV_COLOR},
               {world::RenderMethod::kShadingNormals, ccl::PASS_NORMAL},
               {world::RenderMethod::kTextureCoordinates, ccl::PASS_UV},
               {world::RenderMethod::kWorldCoordinates, ccl::PASS_POSITION}};
  for (const auto& [view, pass] : cases) {
    method.method = view;
    updater.Update(method, session);
    // The second update must change nothing. A pass added each time would pile up and show in the
    // count below.
    updater.Update(method, session);
    EXPECT_EQ(scene.film->display_pass, pass);
    EXPECT_EQ(scene.integrator->max_bounce, 0);
    // Transparent surfaces are still looked through, even where light isn't followed.
    EXPECT_EQ(scene.integrator->transparent_max_bounce, 12);
    // Only geometric normals need a pass made by the updater itself.
    EXPECT_EQ(scene.passes.size(), view == world::RenderMethod::kGeometricNormals ? 1u : 0u);
  }
}

}  // namespace
}  // namespace engine
