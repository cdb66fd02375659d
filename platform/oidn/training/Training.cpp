// Trains the denoiser's network on random scenes:
//   denoiser_training render VIEWS MINUTES [THREADS]
//   denoiser_training train WEIGHTS VIEWS MINUTES [THREADS]
// The first adds renders to the file VIEWS. WEIGHTS is a file of half floats, weights.bin for example; if it exists,
// training goes on from there.
#include <algorithm>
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
#include <random>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "Examples.h"
#include "Half.h"
#include "Optimizer.h"
#include "Tape.h"
#include "View.h"

namespace oidn::training {
namespace {

constexpr int kExamplesAtOnce = 6;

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
    // The last layers, which have no window, begin by advising the same for all pixels.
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
  for (int i = 0; i < count; ++i) threads.emplace_back([&function, i] { function(i); });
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

// Views with what they show.
struct Lesson {
  View view;
  CleanView clean;
};

std::vector<Lesson> ReadLessons(const std::string& path, int num_threads) {
  std::vector<Lesson> lessons(std::filesystem::file_size(path) / sizeof(View));
  std::ifstream file(path, std::ios::binary);
  for (Lesson& lesson : lessons) file.read(reinterpret_cast<char*>(&lesson.view), sizeof(View));
  RunOnThreads(num_threads, [&](int thread) {
    for (std::size_t i = thread; i < lessons.size(); i += num_threads) lessons[i].clean = RemoveNoise(lessons[i].view);
  });
  return lessons;
}

void Train(const std::vector<Lesson>& lessons, const std::string& path, int num_threads, Clock::time_point end) {
  using Seconds = std::chrono::duration<float>;
  const Clock::time_point start = Clock::now();
  Optimizer optimizer(ReadOrMakeWeights(path));
  std::mutex mutex;
  Clock::time_point last_report = start;
  double loss_since_report = 0;
  int steps_since_report = 0;

  // Each thread works on examples of its own and changes the common weights when it is done with them.
  RunOnThreads(num_threads, [&](int thread) {
    Random random(static_cast<std::uint64_t>(std::time(nullptr)) + thread);
    while (Clock::now() < end) {
      std::vector<float> values = [&] {
        const std::lock_guard lock(mutex);
        return optimizer.GetValues();
      }();
      std::vector<float> slopes(values.size());
      float loss = 0;
      for (int i = 0; i < kExamplesAtOnce; ++i) {
        const Lesson& lesson = lessons[random.Below(static_cast<int>(lessons.size()))];
        const Example example = MakeExample(lesson.view, lesson.clean, random);
        loss += Tape(values.data(), slopes.data()).Learn(example.noisy, example.clean) / kExamplesAtOnce;
      }
      for (float& slope : slopes) slope /= kExamplesAtOnce;

      const std::lock_guard lock(mutex);
      optimizer.Step(slopes, Seconds(end - Clock::now()) / Seconds(end - start));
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
    const std::vector<Lesson> lessons = ReadLessons(arguments[2], num_threads);
    std::printf("%zu views\n", lessons.size());
    Train(lessons, arguments[1], num_threads, Clock::now() + time);
  }
}
