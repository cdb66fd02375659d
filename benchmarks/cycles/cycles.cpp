// How soon a picture is clean, and how soon one follows an edit. ../README.md explains the figures.
//   cycles_benchmark [FOLDER [size [threads [scene]]]]
// The scenes are written into the folder as glTF files, the pictures beside them as linear OpenEXR files, so that
// another renderer can be given the same task: 5 bounces, the sky of scenes.h, a gaussian pixel filter. Long renders
// that are in the folder already are used again.
#include <OpenImageIO/imagebuf.h>
#include <OpenImageIO/imagebufalgo.h>
#include <fmt/format.h>

#include <chrono>
#include <condition_variable>
#include <ctime>
#include <filesystem>
#include <mutex>

#include "gltf_reader.h"
#include "scenes.h"
#include "session/session.h"

namespace {

constexpr int kSamples = 64, kLongSamples = 2048;

using Clock = std::chrono::steady_clock;

double Seconds(Clock::time_point from) { return std::chrono::duration<double>(Clock::now() - from).count(); }

// Keeps the newest picture and counts them.
class Screen final : public ccl::DisplayDriver {
 public:
  void next_tile_begin() override {}
  // Takes the mutex and keeps it until update_end, so that nobody reads the count in the middle of
  // an update. The resize is done under it too, because it may move the storage that
  // map_texture_buffer hands out.
  bool update_begin(const Params& params, int, int) override {
    mutex_.lock();
    pixels.resize(size_t(params.size.x) * params.size.y);
    return true;
  }
  void update_end() override {
    ++pictures_;
    mutex_.unlock();
    changed_.notify_all();
  }
  ccl::half4* map_texture_buffer() override { return pixels.data(); }
  void unmap_texture_buffer() override {}
  void zero() override {}
  void draw(const Params&) override {}

  // Returns at once if the newer picture is already there, since the condition is tested before
  // the first wait: for a count of 3 it returns as soon as pictures_ is 4 or more.
  void WaitForPictureAfter(int count) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return pictures_ > count; });
  }
  int pictures() {
    const std::lock_guard lock(mutex_);
    return pictures_;
  }

  std::vector<ccl::half4> pixels;

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  int pictures_ = 0;
};

struct Render {
  Render(const std::string& path, std::optional<ccl::float3> sky, int width, int height, int threads)
      : session(params, scene_params), buffer{width, height, width, height} {
    params.device.cpu_threads = threads;
    benchmark_scenes::ReadGltf(path, *session.scene, width, height);
    benchmark_scenes::SetSky(*session.scene, sky);
    auto driver = std::make_unique<Screen>();
    // The session owns the driver after the move; this is a borrowed pointer, good for as long as
    // the session keeps that driver.
    screen = driver.get();
    session.set_display_driver(std::move(driver));
    session.scene->film->set("filter_type", ccl::FILTER_GAUSSIAN);
    session.scene->film->set("filter_width", 2.5f);
    for (const char* limit : {"max_bounce", "max_diffuse_bounce", "max_glossy_bounce", "max_transmission_bounce"}) {
      session.scene->integrator->set(limit, 5);
    }
    session.scene->integrator->set("transparent_max_bounce", 64);
    session.scene->integrator->set("filter_glossy", 1.0f);
    session.start();
  }

  // Starts a render and returns without waiting for it. The scene's mutex is held during the
  // reset, as in TimeToPicture, because the session's own thread works on the same scene.
  void Begin(int samples) {
    const std::lock_guard lock(session.scene->mutex);
    params.samples = samples;
    session.reset(params, buffer);
  }

  // Returns the processor time of all threads together, in seconds.
  double Finish(int samples) {
    const std::clock_t start = std::clock();
    // The previous render left "Rendering Done" here; without clearing it the loop below could end
    // before the new render has begun.
    session.progress.set_status("");
    Begin(samples);
    while (session.progress.get_status() != "Rendering Done") {
      if (session.progress.get_error()) throw std::runtime_error("The render failed.");
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  }

  // The inner ImageBuf wraps the screen's pixels without copying them. The flip makes the copy,
  // with the rows in reverse order, so the result stays as it is when the next render overwrites
  // the screen.
  OIIO::ImageBuf Picture() const {
    const OIIO::ImageSpec spec(buffer.width, buffer.height, 4, OIIO::TypeDesc::HALF);
    return OIIO::ImageBufAlgo::flip(OIIO::ImageBuf(spec, screen->pixels.data()));
  }

  ccl::SessionParams params;
  ccl::SceneParams scene_params;
  ccl::Session session;
  ccl::BufferParams buffer;
  Screen* screen = nullptr;
};

// Rendered upside down, so that no pixel has the random numbers that it has in other pictures.
OIIO::ImageBuf LongRender(Render& render) {
  ccl::Camera& camera = *render.session.scene->camera;
  std::swap(camera.viewplane_bottom, camera.viewplane_top);
  render.Finish(kLongSamples);
  // Set back, because MeasureEfficiency goes on with the same Render.
  std::swap(camera.viewplane_bottom, camera.viewplane_top);
  return OIIO::ImageBufAlgo::flip(render.Picture());
}

std::vector<float> Colors(const OIIO::ImageBuf& picture) {
  OIIO::ROI all = picture.roi();
  all.chend = 3;
  std::vector<float> colors(3 * all.npixels());
  picture.get_pixels(all, OIIO::TypeFloat, colors.data());
  return colors;
}

struct Difference {
  double noise;       // mean squared error, as seen through a tone curve
  double brightness;  // ratio of the means
};

Difference Compare(const OIIO::ImageBuf& picture, const OIIO::ImageBuf& reference) {
  // Maps 0 to 0, 1 to about 0.73 and very bright values to nearly 1, so a single extreme value
  // adds at most 1 to the error sum instead of swamping it.
  const auto tone = [](double x) { return std::pow(x / (1 + x), 1 / 2.2); };
  double error = 0, sum = 0, reference_sum = 0;
  const std::vector<float> a = Colors(picture), b = Colors(reference);
  // Both pictures must have the same size, since b is read with a's indices. MeasureEfficiency
  // sees to that by putting the size into the long render's file name.
  for (size_t i = 0; i < a.size(); ++i) {
    error += std::pow(tone(a[i]) - tone(b[i]), 2);
    sum += a[i];
    reference_sum += b[i];
  }
  return {error / static_cast<double>(a.size()), sum / reference_sum};
}

// The means of 8 by 8 pixels: their errors are the blotches that are left when the grain is filtered away.
OIIO::ImageBuf Blocks(const OIIO::ImageBuf& picture) {
  OIIO::ImageBuf blocks(OIIO::ImageSpec(picture.spec().width / 8, picture.spec().height / 8, 4, OIIO::TypeFloat));
  // The filter width counts in pixels of the result, so 1 covers one block. A width of 256 gives
  // 32 blocks; 250 gives 31, each a little wider than 8 pixels.
  OIIO::ImageBufAlgo::resize(blocks, picture, "box", 1);
  return blocks;
}

void MeasureEfficiency(const benchmark_scenes::BenchmarkScene& scene, const std::string& path, int size, int threads) {
  // An existing scene file is used as it is: after a change to a scene's writer the .glb has to be
  // deleted for the change to show.
  if (!std::filesystem::exists(path + ".glb")) scene.write(path + ".glb");
  Render render(path + ".glb", scene.sky, size, size, threads);
  // The name tells the size but neither the sample count nor the sky, so a change to those needs
  // the old file deleted.
  const std::string long_path = fmt::format("{}-{}-long.exr", path, size);
  if (!std::filesystem::exists(long_path)) LongRender(render).write(long_path);

  render.Finish(1);  // builds the hierarchies
  const double first_seconds = render.Finish(kSamples);
  const OIIO::ImageBuf picture = render.Picture();
  picture.write(path + ".exr");
  const OIIO::ImageBuf reference(long_path);
  const Difference difference = Compare(picture, reference);
  const double blotches = Compare(Blocks(picture), Blocks(reference)).noise;
  // Twice the samples minus the first run leaves the cost of 64 samples without the fixed cost of
  // starting. With 1 s to start and 3 s for 64 samples: 7 - 4 = 3.
  const double seconds = render.Finish(2 * kSamples) - first_seconds;
  // The mean squared error falls with the number of samples as the time grows, so 1 / (noise *
  // seconds) hardly depends on kSamples. A noise of 0.001 after 2 s gives 500.
  fmt::print("{:12} {:9.3e} {:9.3e} {:8.2f} {:9.2f} {:10.0f} {:10.4f}\n", scene.name, difference.noise, blotches,
             first_seconds, seconds, 1 / (difference.noise * seconds), difference.brightness);
  std::fflush(stdout);
}

// The longest of a few tries, from the edit to the first picture that shows it.
template <typename Edit>
double TimeToPicture(Render& render, Edit edit) {
  double longest = 0;
  for (int i = 0; i < 5; ++i) {
    const auto start = Clock::now();
    const int before = render.screen->pictures();
    {
      // Held for the edit and the reset together, so that the session can't take up a half-changed
      // scene, and released before the wait so that it can go on.
      const std::lock_guard lock(render.session.scene->mutex);
      edit(*render.session.scene, i);
      render.session.reset(render.params, render.buffer);
    }
    render.screen->WaitForPictureAfter(before);
    longest = std::max(longest, Seconds(start));
  }
  return longest * 1000;
}

void MeasureEdits(const std::string& path, int threads) {
  if (!std::filesystem::exists(path)) benchmark_scenes::WriteLandscape(path);
  Render render(path, ccl::float3{1, 1, 1}, 1280, 720, threads);
  // Many samples, to keep the render busy while the edits arrive. Waiting for the fourth picture
  // keeps the first build out of the measured times.
  render.Begin(1000);
  render.screen->WaitForPictureAfter(3);

  const double camera =
      TimeToPicture(render, [](ccl::Scene& scene, int i) { scene.camera->set("fov", 0.8f + 0.01f * i); });
  const double material = TimeToPicture(render, [](ccl::Scene& scene, int) {
    auto graph = std::make_unique<ccl::ShaderGraph>();
    graph->connect(graph->create_node<ccl::DiffuseBsdfNode>()->output("BSDF"), graph->output()->input("Surface"));
    scene.shaders.back()->set_graph(std::move(graph));
    scene.shaders.back()->tag_update(&scene);
  });
  fmt::print("first picture after an edit, a million triangles at 1280 x 720: camera {:.0f} ms, material {:.0f} ms\n",
             camera, material);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc > 1 && argv[1][0] == '-') {
    fmt::print(stderr, "Usage: cycles_benchmark [FOLDER [size [threads [scene]]]]\n");
    return std::string(argv[1]) == "--help" ? 0 : 1;
  }
  const std::filesystem::path folder = argc > 1 ? argv[1] : std::filesystem::temp_directory_path() / "cycles_benchmark";
  const int size = argc > 2 ? std::atoi(argv[2]) : 256, threads = argc > 3 ? std::atoi(argv[3]) : 0;
  const std::string only = argc > 4 ? argv[4] : "";
  std::filesystem::create_directories(folder);

  fmt::print("scene            noise  blotches  first s further s efficiency brightness\n");
  for (const auto& scene : benchmark_scenes::kScenes) {
    if (only.empty() || only == scene.name) MeasureEfficiency(scene, (folder / scene.name).string(), size, threads);
  }
  // "edits" is no entry of kScenes but selects this measurement. A name that matches nothing
  // leaves just the table's heading.
  if (only.empty() || only == "edits") MeasureEdits((folder / "landscape.glb").string(), threads);
}
