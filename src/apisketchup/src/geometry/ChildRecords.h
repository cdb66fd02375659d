#pragma once

#include <cstddef>
#include <unordered_map>
#include <vector>

#include "world/Entity.h"
#include "world/sketchup/SketchUpComponents.h"

namespace su {

// Edits the instances inside one definition by their ids. The host reports them one by one, thousands in a row, so no
// edit searches or shifts the list: erased records leave gaps until `CloseGaps`.
class ChildRecords {
 public:
  explicit ChildRecords(world::Entity definition);

  // A new one goes to the end, a known one is replaced.
  void Add(const world::SketchUpInstanceOrGroup& instance);
  // Both tell whether the id was there.
  bool Replace(const world::SketchUpInstanceOrGroup& instance);
  bool Erase(world::SketchUpInstanceOrGroupId id);

  // Ends the editing.
  void CloseGaps() &&;

 private:
  std::vector<world::SketchUpInstanceOrGroup>& GetRecords() const;

  world::Entity definition_;
  std::unordered_map<world::SketchUpInstanceOrGroupId, std::size_t> positions_;
};

}  // namespace su
