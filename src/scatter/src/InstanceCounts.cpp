#include "InstanceCounts.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numeric>
#include <utility>

#include "HashedRandom.h"

namespace scatter {

namespace {

// The area times the density, rounded up or down by chance, so that small triangles get their share of copies too.
std::uint32_t CountOnTriangle(const PreparedTriangle& triangle, std::uint32_t seed, double density) {
  const float chance = Unit(Mix64(Mix64(GetTriangleKey(seed, triangle.id)) + kGamma));
  const double count = std::fma(double{triangle.area}, density, double{chance});
  constexpr std::uint32_t kMost = std::numeric_limits<std::uint32_t>::max();
  return count < kMost ? static_cast<std::uint32_t>(count) : kMost;
}

struct TriangleById {
  std::uint64_t id;
  std::size_t index;
};

// Triangles with equal ids stay in order. A radix sort, because there may be millions.
std::vector<TriangleById> SortById(std::span<const PreparedTriangle> triangles) {
  constexpr int kDigitBits = 11;
  constexpr std::size_t kDigits = std::size_t{1} << kDigitBits;

  std::vector<TriangleById> sorted(triangles.size()), other(triangles.size());
  for (std::size_t t = 0; t < triangles.size(); ++t) sorted[t] = {triangles[t].id, t};

  for (int shift = 0; shift < 64; shift += kDigitBits) {
    const auto digit = [shift](const TriangleById& entry) { return entry.id >> shift & (kDigits - 1); };
    std::array<std::size_t, kDigits> start{};
    for (const TriangleById& entry : sorted) ++start[digit(entry)];
    std::exclusive_scan(start.begin(), start.end(), start.begin(), std::size_t{0});
    for (const TriangleById& entry : sorted) other[start[digit(entry)]++] = entry;
    std::swap(sorted, other);
  }
  return sorted;
}

}  // namespace

std::vector<std::uint32_t> CountInstances(std::span<const PreparedTriangle> triangles, const world::Scatter& settings,
                                          double density) {
  std::vector<std::uint32_t> counts(triangles.size());
  std::uint64_t total = 0;
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    const PreparedTriangle& triangle = triangles[t];
    const bool takes_part =
        settings.mode == world::ScatterMode::kProjection ? FacesUpOrDown(triangle) : triangle.area > 0;
    if (!takes_part) continue;
    counts[t] = CountOnTriangle(triangle, settings.seed, density);
    total += counts[t];
  }
  if (total <= settings.max_instances) return counts;

  // Every triangle gives up one copy in turn, in an order that has nothing to do with where it lies.
  const std::vector<TriangleById> order = SortById(triangles);
  while (total > settings.max_instances) {
    for (const TriangleById& entry : order) {
      if (total == settings.max_instances) break;
      if (counts[entry.index] == 0) continue;
      --counts[entry.index];
      --total;
    }
  }
  return counts;
}

}  // namespace scatter
