/*
 * Counts the objects a model places once its nested components are expanded, and collects the
 * instances that would put a definition inside itself. One depth-first visit does both and
 * remembers its result for each definition, so a shared one is walked only once. Too deep a
 * nesting or too many objects ends in a SkpParseError.
 */
#include "openskp/Placements.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

#include "Find.h"
#include "openskp/SkpParseError.h"

namespace openskp {
namespace {

struct Content {
  std::uint64_t count = 0;  // stops just above the limit
  int levels = 0;
  bool is_complete = false;  // not while the visit is inside it
};

struct Counter {
  const Definitions& definitions;
  std::unordered_set<const Instance*>& recursive;
  std::unordered_map<const Definition*, Content> contents = {};

  Content visit(const Definition& definition, int depth) {
    const auto [entry, is_new] = contents.try_emplace(&definition);
    // This reference outlives the inserts of the inner visits, because std::unordered_map does not
    // move its elements when it grows.
    Content& content = entry->second;
    // A finished definition is not walked again, so its remembered levels count here: 4 levels met
    // at depth 3 reach 7.
    if (depth + (content.is_complete ? content.levels : 0) > kMaxDefinitionNesting) {
      throw SkpParseError(fmt::format("Components are nested more than {} deep", kMaxDefinitionNesting),
                          {.stage = ParseStage::kBuildScene, .definition_id = definition.id});
    }
    // An entry that is present but incomplete is still being visited further up, and returning it
    // as it is tells the caller of the circle.
    if (!is_new) return content;

    for (const Instance& instance : definition.geometry.instances) {
      const Definition* placed = instance.definition_id ? find(definitions, *instance.definition_id) : nullptr;
      const Content inner = placed ? visit(*placed, depth + 1) : Content{.is_complete = true};
      if (!inner.is_complete) {
        recursive.insert(&instance);
        continue;
      }
      // One for the instance and the rest for what it holds: ten instances of a definition with 10
      // objects make 110. Capping at each step keeps repeated nesting from overflowing the sum.
      content.count = std::min(content.count + 1 + inner.count, kMaxPlacements + 1);
      content.levels = std::max(content.levels, 1 + inner.levels);
    }
    content.is_complete = true;
    return content;
  }
};

}  // namespace

Placements count_placements(const Definition& root, const Definitions& definitions) {
  Placements placements;
  Counter counter{definitions, placements.recursive};
  placements.count = counter.visit(root, 0).count;
  if (placements.count > kMaxPlacements) {
    throw SkpParseError(fmt::format("The model places more than {} objects", kMaxPlacements),
                        {.stage = ParseStage::kBuildScene});
  }
  // Those that nobody places may have circles too.
  for (const auto& [id, definition] : definitions) counter.visit(definition, 0);
  return placements;
}

}  // namespace openskp
