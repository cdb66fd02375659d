/*
 * Checks when SelectGpusForRendering turns on the GPUs it finds and what it changes in the
 * settings.
 */
#include "world/rendering/RenderDevice.h"

#include <gmock/gmock.h>

#include "config/AppSettings.h"

namespace world {
namespace {

TEST(RenderDevice, NewGpusAreEnabledUnlessTheUserHasChosen) {
  using Ids = std::set<std::string>;
  // GPUs are selected if nothing was ever enabled, or if GPU rendering is on but none of the
  // enabled devices is found. With it off and a device enabled, the user's choice stands.
  const struct {
    bool use_gpu;
    Ids enabled;
    Ids found;
    bool selects;
  } cases[] = {
      {false, {}, {}, false},     {false, {}, {"a", "b"}, true},    {false, {"a"}, {"b"}, false},
      {true, {"a"}, {"b"}, true}, {true, {"a"}, {"a", "b"}, false},
  };
  for (const auto& [use_gpu, enabled, found, selects] : cases) {
    config::AppSettings settings;
    settings.use_gpu_rendering = use_gpu;
    settings.enabled_gpu_device_ids = enabled;
    std::set<engine::RenderDevice> gpus;
    for (const std::string& id : found) gpus.insert({.id = id, .type = engine::RenderDeviceType::kGpu});

    Ids expected = enabled;
    // Ids are added and not replaced: with a enabled and b found, both are enabled afterwards.
    if (selects) expected.insert(found.begin(), found.end());
    EXPECT_EQ(SelectGpusForRendering(settings, gpus), selects);
    EXPECT_EQ(settings.enabled_gpu_device_ids, expected);
    EXPECT_EQ(settings.use_gpu_rendering, use_gpu || selects);
  }
}

}  // namespace
}  // namespace world
