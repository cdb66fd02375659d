// Trains the denoiser's network on random scenes:
//   denoiser_training WEIGHTS MINUTES [THREADS]
// WEIGHTS is a file of half floats, weights.bin for example. If it exists, training goes on from there. Of the time, a
// third goes into rendering examples.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <iterator>
#include <mutex>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "Examples.h"
#include "Half.h"
#include "Tape.h"

namespace oidn::training {
namespace {

constexpr int kExamplesAtOnce = 6;
constexpr float kLearningRate = 1e-3f;
constexpr float kLargestSlope = 0.06f;   // of all weights together; not much more than the usual one
constexpr float kSmallestSlope = 1e-6f;  // of one weight; what is below is noise, and must not be amplified

using Clock = std::chrono::steady_clock;

std::vector<float> ReadOrMakeWeights(const std::string& path) {
  std::vector<float> values(kNumWeights);
  if (std::ifstream file(path, std::ios::binary); file) {
    std::vector<std::uint16_t> halves(kNumWeights);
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
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(halves.data()), std::ssize(halves) * 2);
}

// Adam, with an average of the weights over the last steps as the result.
class Optimizer {
 public:
  explicit Optimizer(std::vector<float> values)
      : values_(std::move(values)),
        average_(values_),
        mean_(values_.size()),
        square_(values_.size()),
        change_(values_.size()) {}

  const std::vector<float>& GetValues() const { return values_; }
  const std::vector<float>& GetAverage() const { return average_; }

  void Step(const std::vector<float>& slopes, float time_left) {
    double length = 0;
    for (const float slope : slopes) length += static_cast<double>(slope) * slope;
    length = std::sqrt(length);
    if (!std::isfinite(length)) return;

    ++num_steps_;
    const auto steps = static_cast<float>(num_steps_);
    const float scale = std::min(1.0f, kLargestSlope / (static_cast<float>(length) + 1e-12f));
    const float rate = kLearningRate * std::min(1.0f, steps / 100) * std::max(time_left, 0.01f);
    const float mean_so_far = 1 - std::pow(0.9f, steps), square_so_far = 1 - std::pow(0.99f, steps);
    for (std::size_t i = 0; i < values_.size(); ++i) {
      const float slope = slopes[i] * scale;
      mean_[i] += 0.1f * (slope - mean_[i]);
      square_[i] += 0.01f * (slope * slope - square_[i]);
      change_[i] = mean_[i] / mean_so_far / (std::sqrt(square_[i] / square_so_far) + kSmallestSlope);
    }
    ForEachLayer(ArrangeWeights(values_.data()), [&](const Layer& layer) { Center(layer); });
    for (std::size_t i = 0; i < values_.size(); ++i) {
      values_[i] -= rate * change_[i];
      average_[i] += (num_steps_ < 300 ? 0.02f : 0.003f) * (values_[i] - average_[i]);
    }
  }

 private:
  // Features are never negative: if all weights of an output grew together, so would all features, layer by layer. So
  // the weights of each output keep their sum.
  void Center(const Layer& layer) {
    float* change = change_.data() + (layer.weights - values_.data());
    const std::ptrdiff_t num_inputs = (layer.bias - layer.weights) / layer.out_channels;
    for (int output = 0; output < layer.out_channels; ++output) {
      float sum = 0;
      for (std::ptrdiff_t i = 0; i < num_inputs; ++i) sum += change[i * layer.out_channels + output];
      const float mean = sum / static_cast<float>(num_inputs);
      for (std::ptrdiff_t i = 0; i < num_inputs; ++i) change[i * layer.out_channels + output] -= mean;
    }
  }

  std::vector<float> values_, average_, mean_, square_, change_;
  long num_steps_ = 0;
};

template <typename Function>
void RunOnThreads(int count, const Function& function) {
  std::vector<std::jthread> threads;
  for (int i = 0; i < count; ++i) threads.emplace_back([&function, i] { function(i); });
}

Examples RenderExamples(int num_threads, Clock::time_point end) {
  std::vector<Examples> parts(num_threads);
  const RTCDevice device = rtcNewDevice("threads=1,set_affinity=0");
  const auto first_seed = static_cast<std::uint64_t>(std::time(nullptr)) << 20;
  RunOnThreads(num_threads, [&](int thread) {
    for (std::uint64_t i = 0; Clock::now() < end || parts[thread].Count() == 0; ++i) {
      parts[thread].Render(first_seed + i * num_threads + thread, device);
    }
  });
  rtcReleaseDevice(device);

  Examples all;
  for (Examples& part : parts) all.Take(std::move(part));
  return all;
}

void Train(const Examples& examples, const std::string& path, int num_threads, Clock::time_point end) {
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
        const Example example = examples.Pick(random);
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
  if (argc < 3) {
    std::fputs("denoiser_training WEIGHTS MINUTES [THREADS]\n", stderr);
    return 2;
  }
  const auto time =
      std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double, std::ratio<60>>(std::atof(argv[2])));
  const int num_threads = argc > 3 ? std::atoi(argv[3]) : static_cast<int>(std::thread::hardware_concurrency());
  const Clock::time_point start = Clock::now();

  const Examples examples = RenderExamples(num_threads, start + time / 3);
  std::printf("%zu examples\n", examples.Count());
  Train(examples, argv[1], num_threads, start + time);
}
