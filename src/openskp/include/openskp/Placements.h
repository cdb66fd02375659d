#pragma once

#include <cstdint>
#include <unordered_set>

#include "openskp/Definition.h"

namespace openskp {

// A few kilobytes of definitions, each placed twice in the next, describe more objects than any machine holds.
constexpr std::uint64_t kMaxPlacements = 10'000'000;
constexpr int kMaxDefinitionNesting = 500;

struct Placements {
  std::uint64_t count = 0;
  // The instances that would put a definition into itself. Without them there is no circle; they are not counted.
  std::unordered_set<const Instance*> recursive;
};

// What expanding the root would give, found with one visit to each definition. Throws a SkpParseError beyond the
// limits.
Placements count_placements(const Definition& root, const Definitions& definitions);

}  // namespace openskp
