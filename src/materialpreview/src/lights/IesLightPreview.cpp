/*
 * Draws the preview of a spot light with an IES profile and computes the key under which such a
 * picture can be reused. The key and the render belong together: both take the same light, and
 * what changes the picture has to change the key.
 */
#include "materialpreview/IesLightPreview.h"

#include <spdlog/spdlog.h>
#include <spdlog/stopwatch.h>

#include <cstdint>

#include "PreviewKernel.h"
#include "logging/Check.h"
#include "resources/IesProfileCatalog.h"
#include "util/MD5Hash.h"
#include "world/Find.h"
#include "worlds/PreviewWorlds.h"

namespace materialpreview {

bool IsRenderableIesLight(const world::Light& light) {
  if (light.type != world::LightType::kSpot) return false;
  // The type is checked first because std::get throws when the variant holds another kind of
  // light.
  const auto& spot = std::get<world::SpotLight>(light.data);
  return spot.distribution == world::SpotLightDistribution::kIES && spot.ies_profile &&
         !spot.ies_profile->content.empty();
}

std::string MakeIesLightPreviewCacheKey(const world::Light& light) {
  CHECK(IsRenderableIesLight(light), "");
  const auto& spot = std::get<world::SpotLight>(light.data);

  std::string bytes;
  const auto append = [&](auto... values) {
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof(values)), ...);
  };
  // A new scene version changes every key, so pictures of the former scene are no longer found.
  append(static_cast<std::uint32_t>(resources::GetIesPreviewSceneVersion()), light.mode);
  // Only the colour setting in effect counts. In temperature mode a change of the RGB colour
  // leaves the key, and so the picture, as it was.
  if (light.mode == world::LightMode::kTemperature) {
    append(light.temperature);
  } else {
    append(light.color.r, light.color.g, light.color.b);
  }
  append(spot.ies_strength, spot.radius);
  return util::MD5Hash::CalculateHash(bytes + spot.ies_profile->content);
}

PreviewImage RenderIesLightPreviewBlocking(const world::Light& light, const PreviewRenderOptions& options,
                                           std::stop_token stop) {
  CHECK(IsRenderableIesLight(light), "");
  const spdlog::stopwatch watch;
  world::World scene = CopyMasterWorld(BuildIesPreviewWorld);
  auto& shown = world::FindNewestEntity<world::Light>(scene)->Get<world::Light>();
  shown = light;
  // A light that is switched off still gets a lit preview. The key can therefore leave this flag
  // out.
  shown.enabled = true;

  const PreviewResult result = RenderPreviewWorld(scene, options, stop);
  if (result.image) {
    spdlog::debug("Finished IES light preview in {:0.2f} seconds.", watch.elapsed().count());
  } else if (result.completion != engine::RenderCompletion::kStopped) {
    // A stop also ends without a picture but is no failure, so it isn't logged as one.
    spdlog::error("IES light preview rendering failed.");
  }
  return result.image;
}

}  // namespace materialpreview
