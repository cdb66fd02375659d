#pragma once

#include <cstdint>
#include <optional>

#include "world/Entity.h"

namespace world {

// The place of an entity in the object tree. The children of a parent form a list, the newest first.
struct Relationship {
  std::optional<Entity> parent;
  std::uint64_t child_count = 0;
  std::optional<Entity> first_child;
  std::optional<Entity> previous_sibling;
  std::optional<Entity> next_sibling;
};

struct ParentChild {
  Entity parent;
  Entity child;
};

std::uint64_t GetChildCount(ConstEntity entity);
bool IsChildOf(const ParentChild& pair);

// Puts the child first in the parent's list, taking it from a former parent. It keeps its own children.
void AddChild(ParentChild&& pair);

// Takes the child out of its parent's list. It keeps its own children.
void DeleteChild(Entity child);

// Takes an entity that is about to go out of the tree: out of its parent's list, and its children become roots.
void Unlink(Entity entity);

}  // namespace world
