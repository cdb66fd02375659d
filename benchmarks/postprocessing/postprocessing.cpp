// The post-processing chain for a new frame of 1920 x 1080 pixels, until its picture is back in main memory.
#include "world/rendering/PostProcessing.h"

#include <benchmark/benchmark.h>

#include "graphics/HiddenDevice.h"
#include "imaging/Image.h"
#include "postprocessing/AutoExposureSystem.h"
#include "postprocessing/BloomAndGlareSystem.h"
#include "postprocessing/PathTraceResultUploadSystem.h"
#include "postprocessing/SaveRenderResult.h"
#include "postprocessing/ToneMapSystem.h"
#include "world/World.h"

namespace {

// Times four systems that run one after the other: upload, exposure, bloom and glare, tone
// mapping. RunChain puts a DenoiseOutput into the world's context, updates the systems and fetches
// the ToneMappedResult from the same context. The systems are given nothing but the world, so the
// array that lists them sets the order of the chain.
constexpr cgmath::Size<int> kSize{1920, 1080};

// A grey room with a few lamps, in half floats.
std::shared_ptr<const imaging::Image<unsigned short>> MakeFrame() {
  constexpr unsigned short kGrey = 0x3400, kBright = 0x4c00, kOne = 0x3c00;  // 0.25, 16, 1
  // Four channels of two bytes make 8 bytes a pixel, 16,588,800 in all.
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(static_cast<std::size_t>(kSize.width * kSize.height) * 8);
  auto* channel = reinterpret_cast<unsigned short*>(bytes->data());
  for (int y = 0; y < kSize.height; ++y) {
    for (int x = 0; x < kSize.width; ++x) {
      // Lamps of 20 by 20 pixels, every 400 across and every 300 down: five in a row and four
      // rows.
      const unsigned short light = x % 400 < 20 && y % 300 < 20 ? kBright : kGrey;
      for (const unsigned short value : {light, light, light, kOne}) *channel++ = value;
    }
  }
  return std::make_shared<imaging::Image<unsigned short>>(bytes, kSize, std::size_t{kSize.width} * 8,
                                                          imaging::PixelFormat::Channels::kRGBA);
}

void RunChain(benchmark::State& state, const world::BloomGlareData& bloom_glare, bool auto_exposure) {
  // Declared first, so that it exists before the systems are initialised and is destroyed after
  // them.
  const graphics::HiddenDevice device;
  world::World world;
  world::CreateBloomGlareEntity(world, bloom_glare);
  world::CreateAutoExposureEntity(world, {.enabled = auto_exposure});

  postprocessing::PathTraceResultUploadSystem upload;
  postprocessing::AutoExposureSystem exposure;
  postprocessing::BloomAndGlareSystem bloom_and_glare;
  postprocessing::ToneMapSystem tone_map;
  const std::array<ISystem*, 4> systems{&upload, &exposure, &bloom_and_glare, &tone_map};
  for (ISystem* system : systems) system->OnInit(world);

  // Two images with equal contents. Taking them in turn, with a rising sample count, gives each
  // iteration another image than the one before.
  const std::array frames{MakeFrame(), MakeFrame()};
  std::uint64_t samples = 0;
  for ([[maybe_unused]] auto _ : state) {
    ++samples;
    world.ctx().insert_or_assign(
        world::DenoiseOutput{.image = frames[samples % 2], .stats = {.samples = samples}, .size = kSize});
    for (ISystem* system : systems) system->OnUpdate(world);
    postprocessing::RequestRenderResultDownload(world.ctx().get<world::ToneMappedResult>().output);
    // The request alone doesn't bring the picture back; finishing the readbacks puts the transfer
    // into the measured time.
    graphics::sokol::FinishReadbacks();
  }
  // Runs while the world and the device still exist.
  for (ISystem* system : systems) system->OnDestroy(world);
}

// Variadic because the settings have commas within braces, which the preprocessor would split.
#define CHAIN(name, ...) BENCHMARK_CAPTURE(RunChain, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()

CHAIN(tone_mapping, {}, false);
CHAIN(with_auto_exposure, {}, true);
CHAIN(with_bloom, {.enable = true, .bloom_power = 0.5f}, false);
CHAIN(with_glare, {.enable = true, .glare_power = 0.5f}, false);

}  // namespace

BENCHMARK_MAIN();
