// The time that one denoising pass takes, by size of the picture.
#include <OpenImageDenoise/oidn.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <thread>
#include <vector>

// Times the CPU denoiser on random half floats, once for each pair of width and height in the
// Args. Pictures, device and filter are set up before the clock starts, so an iteration is only
// the run of the filter and the wait for its end. The filter works directly on the two vectors
// through shared buffers, so they must keep their size and place until it is released.
static void DenoisePicture(benchmark::State& state) {
  const auto width = static_cast<std::size_t>(state.range(0)), height = static_cast<std::size_t>(state.range(1));
  // Four channels of two bytes. HALF3 takes the first three and the stride skips the fourth; a row
  // of 640 pixels is 5,120 bytes.
  constexpr std::size_t kPixelStride = 8;
  std::mt19937 random(1);
  std::vector<std::uint16_t> noisy(width * height * 4), result(noisy.size());
  std::ranges::generate(noisy, [&] { return static_cast<std::uint16_t>(0x3000 + random() % 0xc00); });  // 1/8 to 1

  const OIDNDevice device = oidnNewDevice(OIDN_DEVICE_TYPE_CPU);
  // As the renderer does.
  oidnSetDeviceInt(device, "numThreads", std::max(static_cast<int>(std::thread::hardware_concurrency()), 3) - 2);
  oidnCommitDevice(device);
  const OIDNFilter filter = oidnNewFilter(device, "RT");
  const auto set_image = [&](const char* name, std::vector<std::uint16_t>& pixels) {
    const OIDNBuffer buffer = oidnNewSharedBuffer(device, pixels.data(), pixels.size() * sizeof(std::uint16_t));
    oidnSetFilterImage(filter, name, buffer, OIDN_FORMAT_HALF3, width, height, 0, kPixelStride, width * kPixelStride);
    // The filter keeps its own reference to the buffer.
    oidnReleaseBuffer(buffer);
  };
  set_image("color", noisy);
  set_image("output", result);
  oidnSetFilterBool(filter, "hdr", true);
  oidnCommitFilter(filter);

  for (auto _ : state) {
    oidnExecuteFilterAsync(filter);
    // The call above may return before the picture is done, so the wait belongs to the measured
    // time.
    oidnSyncDevice(device);
  }

  oidnReleaseFilter(filter);
  oidnReleaseDevice(device);
}
BENCHMARK(DenoisePicture)
    ->Args({640, 360})
    ->Args({1920, 1080})
    ->Args({3840, 2160})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

BENCHMARK_MAIN();
