#pragma once

#include <algorithm>
#include <cstddef>
#include <thread>
#include <vector>

namespace scatter {

// Calls `body(begin, end)` for parts of the range from 0 to `count`, on several threads when there is enough to do.
template <class Body>
void ParallelFor(std::size_t count, const Body& body) {
  constexpr std::size_t kLeastItemsPerThread = 20'000;
  constexpr std::size_t kMostThreads = 16;

  const std::size_t cores = std::clamp<std::size_t>(std::thread::hardware_concurrency(), 1, kMostThreads);
  const std::size_t threads = std::min(count / kLeastItemsPerThread, cores);
  if (threads <= 1) return body(std::size_t{0}, count);

  std::vector<std::jthread> workers;
  for (std::size_t k = 1; k < threads; ++k) {
    workers.emplace_back([&body, begin = k * count / threads, end = (k + 1) * count / threads] { body(begin, end); });
  }
  body(std::size_t{0}, count / threads);
}

}  // namespace scatter
