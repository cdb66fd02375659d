/*
 * Edits a definition's list of instances through an index from id to position, so each edit goes
 * straight to its slot. An erased record only loses its id, which keeps the positions of the
 * others right. `CloseGaps` finally removes the emptied slots in one pass.
 */
#include "geometry/ChildRecords.h"

namespace su {
namespace {

const world::SketchUpInstanceOrGroupId kGap;

}  // namespace

ChildRecords::ChildRecords(world::Entity definition) : definition_(definition) {
  const auto& records = GetRecords();
  positions_.reserve(records.size());
  for (std::size_t i = 0; i < records.size(); ++i) positions_.emplace(records[i].id, i);
}

void ChildRecords::Add(const world::SketchUpInstanceOrGroup& instance) {
  if (Replace(instance)) return;
  // Read before the push, the size is the position that the new record gets.
  positions_.emplace(instance.id, GetRecords().size());
  GetRecords().push_back(instance);
}

bool ChildRecords::Replace(const world::SketchUpInstanceOrGroup& instance) {
  const auto found = positions_.find(instance.id);
  if (found == positions_.end()) return false;
  GetRecords()[found->second] = instance;
  return true;
}

bool ChildRecords::Erase(world::SketchUpInstanceOrGroupId id) {
  const auto erased = positions_.extract(id);
  if (erased) GetRecords()[erased.mapped()].id = kGap;
  return !erased.empty();
}

void ChildRecords::CloseGaps() && {
  // This shifts records without updating `positions_`, so the object must not be used afterwards.
  std::erase_if(GetRecords(), [](const auto& record) { return record.id == kGap; });
}

std::vector<world::SketchUpInstanceOrGroup>& ChildRecords::GetRecords() const {
  return definition_.Get<world::SketchUpComponentDefinition>().instances;
}

}  // namespace su
