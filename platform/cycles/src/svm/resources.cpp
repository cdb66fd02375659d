/*
 * Hands out skies and IES files so that shaders asking for the same one share it. The caches hold
 * weak references: a result lives while some caller keeps it and is made again after the last one
 * lets go. One mutex guards both caches and stays locked while a result is made, so a second
 * caller waits and then finds it ready.
 */
#include <tbb/task_arena.h>

#include "scene/shader_nodes.h"
#include "sky/sky_texture.h"
#include "svm/compiler.h"
#include "util/ies.h"

namespace ccl {

std::shared_ptr<const SkyTexture> ShaderResources::GetSky(const SkyTextureNode& node) {
  const SkySettings settings{.sun_elevation = node.sun_elevation,
                             .sun_rotation = node.sun_rotation,
                             .altitude = node.altitude,
                             .air_density = node.air_density,
                             .aerosol_density = node.aerosol_density,
                             .ozone_density = node.ozone_density,
                             .sun_size = node.sun_size,
                             .sun_intensity = node.sun_intensity,
                             .has_sun_disc = node.sun_disc && node.sun_size > 0};
  const std::lock_guard lock(mutex_);
  std::shared_ptr<const SkyTexture> sky = sky_.lock();
  if (!sky || sky->settings != settings) {
    // The sky is computed on several threads. This one must not pick up another shader meanwhile that waits for the
    // lock.
    tbb::this_task_arena::isolate([&] { sky = std::make_shared<const SkyTexture>(settings, sky.get()); });
    // Only the latest sky is remembered. Holders of an earlier one keep theirs.
    sky_ = sky;
  }
  return sky;
}

std::shared_ptr<const IESFile> ShaderResources::GetIes(const std::string& text) {
  const std::lock_guard lock(mutex_);
  // Drops files that nobody holds any more, and the empty entries left by texts that failed to
  // load.
  std::erase_if(ies_files_, [](const auto& entry) { return entry.second.expired(); });
  std::weak_ptr<const IESFile>& known = ies_files_[text];
  std::shared_ptr<const IESFile> file = known.lock();
  if (!file) {
    auto loaded = std::make_shared<IESFile>();
    if (!loaded->load(text)) return nullptr;
    file = std::move(loaded);
    known = file;
  }
  return file;
}

}  // namespace ccl
