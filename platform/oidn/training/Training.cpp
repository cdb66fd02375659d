// Trains the denoiser's network on renders of random scenes and on collages:
//   denoiser_training render VIEWS MINUTES [THREADS]
//   denoiser_training train WEIGHTS VIEWS MINUTES [THREADS]
// The first adds renders to the file VIEWS. WEIGHTS is a file of half floats, weights.bin for example; if it exists,
// training goes on from there.
#include <oneapi/tbb/task_arena.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <mutex>
#include <numeric>
#include <random>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "Examples.h"
#include "Half.h"
#include "Loss.h"
#include "Optimizer.h"
#include "SimulatedNoise.h"
#include "Tape.h"
#include "View.h"

namespace oidn::training {
namespace {

constexpr int kBatchSize = 8;
// The other examples are collages. Views are too few to be all: the network would learn their noise by heart.
constexpr float kRenderedShare = 0.6f;

using Clock = std::chrono::steady_clock;

std::vector<float> ReadOrMakeWeights(const std::string& path) {
  std::vector<float> values(kNumWeights);
  if (std::ifstream file(path, std::ios::binary); file) {
    std::vector<std::uint16_t> halves(kNumWeights);
    if (std::filesystem::file_size(path) != halves.size() * 2) throw std::runtime_error(path + " fits another network");
    file.read(reinterpret_cast<char*>(halves.data()), std::ssize(halves) * 2);
    std::ranges::transform(halves, values.begin(), HalfToFloat);
    return values;
  }

  std::mt19937 random(1);
  ForEachLayer(ArrangeWeights(values.data()), [&](const Layer& layer) {
    // He initialisation (He et al., 2015); the heads begin by predicting the same for all pixels.
    const auto num_inputs = static_cast<float>(layer.in_channels * layer.size * layer.size);
    std::normal_distribution<float> distribution(0, layer.size == 1 ? 0.01f : std::sqrt(2 / num_inputs));
    const std::ptrdiff_t begin = layer.weights - values.data(), end = layer.bias - values.data();
    std::generate(values.begin() + begin, values.begin() + end, [&] { return distribution(random); });
  });
  return values;
}

void WriteWeights(const std::string& path, const std::vector<float>& values) {
  std::vector<std::uint16_t> halves(values.size());
  std::ranges::transform(values, halves.begin(), FloatToHalf);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(halves.data()), std::ssize(halves) * 2);
  if (!file.flush()) throw std::runtime_error(path + " can't be written");
}

template <typename Function>
void RunOnThreads(int count, const Function& function) {
  std::vector<std::jthread> threads;
  for (int i = 0; i < count; ++i)
    threads.emplace_back([&function, i] {
      // All cores are busy already: loops that would be parallel are better left to their thread.
      tbb::task_arena(1).execute([&] { function(i); });
    });
}

void RenderViews(const std::string& path, int num_threads, Clock::time_point end) {
  std::ofstream file(path, std::ios::binary | std::ios::app);
  std::mutex mutex;
  std::uint64_t next_seed = static_cast<std::uint64_t>(std::time(nullptr)) << 20;
  int num_views = 0;
  RunOnThreads(num_threads, [&](int) {
    const auto view = std::make_unique<View>();
    while (Clock::now() < end) {
      const std::uint64_t seed = [&] {
        const std::lock_guard lock(mutex);
        return next_seed++;
      }();
      if (!RenderRandomView(seed, *view)) continue;
      const std::lock_guard lock(mutex);
      file.write(reinterpret_cast<const char*>(view.get()), sizeof(View));
      ++num_views;
    }
  });
  std::printf("%d views\n", num_views);
}

std::vector<View> ReadViews(const std::string& path) {
  std::vector<View> views(std::filesystem::file_size(path) / sizeof(View));
  std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(views.data()), std::ssize(views) * sizeof(View));
  if (views.empty()) throw std::runtime_error(path + " holds no views");
  return views;
}

// What one thread needs to find the gradients of batch after batch.
class Worker {
 public:
  Worker(const std::vector<View>& views, std::uint64_t seed) : views_(views), random_(seed) {}

  // Adds the gradients of a batch of examples and returns its loss.
  float AddBatch(const std::vector<float>& values, std::vector<float>& sum) {
    float loss = 0;
    for (int i = 0; i < kBatchSize; ++i) {
      const Example example = Augment(NextExample(), random_);
      std::vector<float> gradients(values.size());
      Tape tape(values.data(), gradients.data());
      const float example_loss = ComputeLoss(tape.Forward(example.noisy), example.noisy, example.target);
      tape.Backward();

      // Gradient clipping keeps one wild example from outweighing the others.
      const float norm = std::sqrt(std::transform_reduce(gradients.begin(), gradients.end(), gradients.begin(), 0.0f));
      if (!std::isfinite(norm) || norm == 0) continue;
      if (usual_norm_ == 0) usual_norm_ = norm;
      const float clipped = std::min(norm, 2 * usual_norm_), scale = clipped / norm / kBatchSize;
      usual_norm_ = std::lerp(usual_norm_, clipped, 0.02f);
      for (std::size_t k = 0; k < sum.size(); ++k) sum[k] += scale * gradients[k];
      loss += example_loss / kBatchSize;
    }
    return loss;
  }

 private:
  Example NextExample() {
    if (random_.Chance(kRenderedShare)) return SplitRenders(views_[random_.Below(std::ssize(views_))], random_);

    // A collage serves a few times, in other light and with other noise.
    Collage& collage = collages_[random_.Below(std::ssize(collages_))];
    if (collage.points.empty() || random_.Chance(0.25f)) collage = PaintCollage(kCollageSize, random_);
    return SimulateRender(collage, random_);
  }

  const std::vector<View>& views_;
  Random random_;
  std::array<Collage, 40> collages_;
  float usual_norm_ = 0;  // of an example's gradients
};

void Train(const std::vector<View>& views, const std::string& path, int num_threads, Clock::time_point end) {
  using Seconds = std::chrono::duration<float>;
  const Clock::time_point start = Clock::now();
  Optimizer optimizer(ReadOrMakeWeights(path));
  std::mutex mutex;
  Clock::time_point last_report = start;
  double loss_since_report = 0;
  int steps_since_report = 0;

  // Asynchronous gradient descent: each thread works on a batch of its own and then changes the common weights.
  RunOnThreads(num_threads, [&](int thread) {
    Worker worker(views, static_cast<std::uint64_t>(std::time(nullptr)) + thread);
    while (Clock::now() < end) {
      std::vector<float> values = [&] {
        const std::lock_guard lock(mutex);
        return optimizer.GetValues();
      }();
      std::vector<float> gradients(values.size());
      const float loss = worker.AddBatch(values, gradients);

      const std::lock_guard lock(mutex);
      optimizer.Step(gradients, Seconds(end - Clock::now()) / Seconds(end - start));
      loss_since_report += loss;
      ++steps_since_report;
      if (Clock::now() - last_report < std::chrono::seconds(30)) continue;

      std::printf("%.0f s: %d steps, loss %.4f\n", Seconds(Clock::now() - start).count(), steps_since_report,
                  loss_since_report / steps_since_report);
      std::fflush(stdout);
      WriteWeights(path, optimizer.GetAverage());
      last_report = Clock::now();
      loss_since_report = steps_since_report = 0;
    }
  });
  WriteWeights(path, optimizer.GetAverage());
}

}  // namespace
}  // namespace oidn::training

int main(int argc, char** argv) {
  using namespace oidn::training;
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  const std::size_t first = arguments.empty() ? 0 : arguments[0] == "render" ? 2 : arguments[0] == "train" ? 3 : 0;
  if (first == 0 || arguments.size() <= first) {
    std::fputs(
        "denoiser_training render VIEWS MINUTES [THREADS]\n"
        "denoiser_training train WEIGHTS VIEWS MINUTES [THREADS]\n",
        stderr);
    return 2;
  }
  const std::chrono::duration<double, std::ratio<60>> minutes(std::stod(arguments[first]));
  const auto time = std::chrono::duration_cast<Clock::duration>(minutes);
  const int num_threads = arguments.size() > first + 1 ? std::stoi(arguments[first + 1])
                                                       : static_cast<int>(std::thread::hardware_concurrency());
  if (arguments[0] == "render") {
    RenderViews(arguments[1], num_threads, Clock::now() + time);
  } else {
    const std::vector<View> views = ReadViews(arguments[2]);
    std::printf("%zu views\n", views.size());
    Train(views, arguments[1], num_threads, Clock::now() + time);
  }
}
