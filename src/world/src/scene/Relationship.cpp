/*
 * Keeps the children of an entity as a doubly linked list threaded through the Relationship
 * components of the entities themselves. AddChild detaches the child from its former parent and
 * then links it in, while DeleteChild takes it out again. Unlink uses DeleteChild both for the
 * entity and for its children, so the counts and links are mended in one place.
 */
#include "world/scene/Relationship.h"

namespace world {

std::uint64_t GetChildCount(ConstEntity entity) {
  const auto* relationship = entity.TryGet<Relationship>();
  return relationship ? relationship->child_count : 0;
}

bool IsChildOf(const ParentChild& pair) {
  const auto* relationship = pair.child.TryGet<Relationship>();
  return relationship && relationship->parent == pair.parent;
}

void AddChild(ParentChild&& pair) {
  const auto& [parent, child] = pair;
  if (IsChildOf(pair)) return;
  DeleteChild(child);

  auto& of_child = child.GetOrEmplace<Relationship>();
  auto& of_parent = parent.GetOrEmplace<Relationship>();

  of_child.parent = parent;
  // New children go to the front: after adding A and then B, the list reads B, A.
  of_child.next_sibling = of_parent.first_child;
  if (of_parent.first_child) of_parent.first_child->Get<Relationship>().previous_sibling = child;

  of_parent.first_child = child;
  ++of_parent.child_count;
}

void DeleteChild(Entity child) {
  auto* of_child = child.TryGet<Relationship>();
  if (!of_child || !of_child->parent) return;

  auto& of_parent = of_child->parent->Get<Relationship>();
  // What points at the child is its previous sibling or, for the first child, the parent; writing
  // through this reference serves both cases.
  auto& link_before =
      of_child->previous_sibling ? of_child->previous_sibling->Get<Relationship>().next_sibling : of_parent.first_child;
  link_before = of_child->next_sibling;
  if (of_child->next_sibling) {
    of_child->next_sibling->Get<Relationship>().previous_sibling = of_child->previous_sibling;
  }
  --of_parent.child_count;

  // A child with children of its own keeps the component, because it still heads their list.
  if (of_child->child_count == 0) {
    child.Remove<Relationship>();
  } else {
    of_child->parent = of_child->previous_sibling = of_child->next_sibling = std::nullopt;
  }
}

void Unlink(Entity entity) {
  // This may remove the component of a childless entity, whose count then reads as 0; otherwise
  // each pass of the loop lowers the count by one.
  DeleteChild(entity);
  while (GetChildCount(entity) > 0) DeleteChild(*entity.Get<Relationship>().first_child);
}

}  // namespace world
