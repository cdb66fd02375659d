// How many camera paths a second the renderer traces, and how soon a picture follows an edit.
//   cycles_benchmark [FOLDER [samples [size [scene]]]]
// The scenes are written into the folder as glTF files, the pictures beside them as linear OpenEXR files, so that
// another renderer can be given the same task: 5 bounces, an even sky of the colour that is printed, a gaussian pixel
// filter.
#include <OpenImageIO/imagebuf.h>
#include <fmt/format.h>

#include <chrono>
#include <condition_variable>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <mutex>

#include "gltf_reader.h"
#include "scenes.h"
#include "session/session.h"

namespace {

using Clock = std::chrono::steady_clock;

double Seconds(Clock::time_point from) { return std::chrono::duration<double>(Clock::now() - from).count(); }

// Keeps the newest picture and counts them.
class Screen final : public ccl::DisplayDriver {
 public:
  void next_tile_begin() override {}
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
  Render(const std::string& path, ccl::float3 environment, int samples, int width, int height)
      : session(params, scene_params), buffer{width, height, width, height} {
    params.samples = samples;
    benchmark_scenes::ReadGltf(path, *session.scene, environment, width, height);
    auto driver = std::make_unique<Screen>();
    screen = driver.get();
    session.set_display_driver(std::move(driver));
    session.scene->film->set("filter_type", ccl::FILTER_GAUSSIAN);
    session.scene->film->set("filter_width", 2.5f);
    for (const char* limit : {"max_bounce", "max_diffuse_bounce", "max_glossy_bounce", "max_transmission_bounce"}) {
      session.scene->integrator->set(limit, 5);
    }
    session.scene->integrator->set("transparent_max_bounce", 64);
    session.scene->integrator->set("filter_glossy", 1.0f);
  }

  void Reset() {
    const std::lock_guard lock(session.scene->mutex);
    session.reset(params, buffer);
  }

  void WaitUntilDone() {
    while (session.progress.get_status() != "Rendering Done") std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  ccl::SessionParams params;
  ccl::SceneParams scene_params;
  ccl::Session session;
  ccl::BufferParams buffer;
  Screen* screen = nullptr;
};

void Save(const std::vector<ccl::half4>& pixels, int width, int height, const std::string& path) {
  OIIO::ImageBuf image(OIIO::ImageSpec(width, height, 4, OIIO::TypeDesc::HALF));
  for (int y = 0; y < height; ++y) {
    std::memcpy(image.pixeladdr(0, height - 1 - y), &pixels[size_t(y) * width], sizeof(ccl::half4) * width);
  }
  image.write(path);
}

// The longest of a few tries, from the edit to the first picture that shows it.
template <typename Edit>
double TimeToPicture(Render& render, Edit edit) {
  double longest = 0;
  for (int i = 0; i < 5; ++i) {
    const auto start = Clock::now();
    const int before = render.screen->pictures();
    {
      const std::lock_guard lock(render.session.scene->mutex);
      edit(*render.session.scene, i);
      render.session.reset(render.params, render.buffer);
    }
    render.screen->WaitForPictureAfter(before);
    longest = std::max(longest, Seconds(start));
  }
  return longest * 1000;
}

void MeasureEdits(const std::string& path) {
  Render render(path, {1, 1, 1}, 1000, 1280, 720);
  render.session.start();
  render.Reset();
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
  const std::filesystem::path folder = argc > 1 ? argv[1] : std::filesystem::temp_directory_path() / "cycles_benchmark";
  const int samples = argc > 2 ? std::atoi(argv[2]) : 32, size = argc > 3 ? std::atoi(argv[3]) : 512;
  const std::string only = argc > 4 ? argv[4] : "";
  std::filesystem::create_directories(folder);

  for (const auto& scene : benchmark_scenes::kScenes) {
    if (!only.empty() && only != scene.name) continue;
    const std::string path = (folder / scene.name).string();
    if (!std::filesystem::exists(path + ".glb")) scene.write(path + ".glb");
    Render render(path + ".glb", scene.environment, samples, size, size);
    render.session.start();
    const auto start = Clock::now();
    const std::clock_t cpu_start = std::clock();
    render.Reset();
    render.WaitUntilDone();
    const double seconds = Seconds(start), cpu = static_cast<double>(std::clock() - cpu_start) / CLOCKS_PER_SEC;
    const double paths = 1e-6 * samples * size * size;
    fmt::print("{:10} {:6.2f} s, million camera paths: {:5.2f} a second, {:5.2f} a second of one core (sky {} {} {})\n",
               scene.name, seconds, paths / seconds, paths / cpu, scene.environment.x, scene.environment.y,
               scene.environment.z);
    std::fflush(stdout);
    Save(render.screen->pixels, size, size, path + ".exr");
  }
  if (only.empty()) MeasureEdits((folder / "landscape.glb").string());
}
