/*
 * Answers queries about placed and drawn things by looking up named properties on the object
 * behind a reference. Simple getters hand a property name to Read, Count or Fetch, while
 * transforms and bounding boxes are worked out here. A transform is combined with the model's edit
 * transform. A box is gathered by walking from an element down through its definition's entities,
 * multiplying transforms on the way.
 */
#include <algorithm>
#include <optional>

#include "Call.h"
#include "Space.h"

using namespace sketchup;

namespace {

// Instances and groups have different reference types but keep their placement under the same
// property, hence the template. The caller passes its own __func__, so the call runs under the
// public function's name.
template <class Ref>
SUResult ReadTransform(const char* call, Ref placed, SUTransformation* transform) {
  return Call(call, placed, [&](const Object& object, const Fault&) {
    // The edit transform stands on the left, so it applies after the object's own placement.
    // Swapping the factors would give another result as soon as either one rotates or scales.
    return Deliver(GetEditTransform() * GetTransform(object, "transformation"), transform);
  });
}

// Grows the box by the element's own points, then recurses into its definition. The placement is
// that of the element's surroundings, since its own transformation counts only for its children.
// The recursion ends only if no definition contains itself.
void Extend(std::optional<SUBoundingBox3D>& box, const Object& element, const SUTransformation& placement) {
  for (const SUVector3D& corner : GetPoints(element)) {
    const auto [x, y, z] = TransformPoint(placement, corner);
    // The first corner found starts a box of zero size. Starting from zeros instead would pull the
    // origin into the bounds.
    if (!box) box = {{x, y, z}, {x, y, z}};
    auto& [min, max] = *box;
    min = {std::min(min.x, x), std::min(min.y, y), std::min(min.z, z)};
    max = {std::max(max.x, x), std::max(max.y, y), std::max(max.z, z)};
  }

  const Object* definition = element.GetOrEmpty<Object*>("definition");
  if (!definition) return;
  // An instance moved by 10 along x that holds an edge from x = 0 to x = 1 yields a box from 10 to
  // 11.
  const SUTransformation inner = placement * GetTransform(element, "transformation");
  for (const Object* child : definition->GetOrEmpty<Object*>("entities")->GetOrEmpty<Objects>("elements"))
    Extend(box, *child, inner);
}

}  // namespace

SUResult SUComponentDefinitionGetName(SUComponentDefinitionRef definition, SUStringRef* name) {
  return Read(__func__, definition, "name", name);
}

SUResult SUComponentDefinitionGetDescription(SUComponentDefinitionRef definition, SUStringRef* description) {
  return Read(__func__, definition, "description", description);
}

SUResult SUComponentDefinitionGetEntities(SUComponentDefinitionRef definition, SUEntitiesRef* entities) {
  return Read(__func__, definition, "entities", entities);
}

SUResult SUComponentInstanceGetName(SUComponentInstanceRef instance, SUStringRef* name) {
  return Read(__func__, instance, "name", name);
}

SUResult SUComponentInstanceGetDefinition(SUComponentInstanceRef instance, SUComponentDefinitionRef* definition) {
  return Read(__func__, instance, "definition", definition);
}

SUResult SUComponentInstanceGetTransform(SUComponentInstanceRef instance, SUTransformation* transform) {
  return ReadTransform(__func__, instance, transform);
}

SUResult SUGroupGetName(SUGroupRef group, SUStringRef* name) { return Read(__func__, group, "name", name); }

SUResult SUGroupGetDefinition(SUGroupRef group, SUComponentDefinitionRef* definition) {
  return Read(__func__, group, "definition", definition);
}

SUResult SUGroupGetTransform(SUGroupRef group, SUTransformation* transform) {
  return ReadTransform(__func__, group, transform);
}

SUResult SUDrawingElementGetHidden(SUDrawingElementRef element, bool* hidden) {
  return Read(__func__, element, "hidden", hidden);
}

SUResult SUDrawingElementGetLayer(SUDrawingElementRef element, SULayerRef* layer) {
  return Read(__func__, element, "layer", layer);
}

SUResult SUDrawingElementGetMaterial(SUDrawingElementRef element, SUMaterialRef* material) {
  return Read(__func__, element, "material", material);
}

SUResult SUDrawingElementGetBoundingBox(SUDrawingElementRef element, SUBoundingBox3D* box) {
  return Call(__func__, element, [&](const Object& object, const Fault&) {
    std::optional<SUBoundingBox3D> bounds;
    // Starting at the identity leaves the box in the coordinates of whatever holds the element,
    // without the edit transform.
    Extend(bounds, object, kIdentity);
    // An element without a single point, its nested children included, has no box.
    return bounds ? Deliver(*bounds, box) : SU_ERROR_NO_DATA;
  });
}

SUResult SUFaceGetFrontMaterial(SUFaceRef face, SUMaterialRef* material) {
  // Reads the same property as SUDrawingElementGetMaterial, so both agree for a face.
  return Read(__func__, face, "material", material);
}

SUResult SUFaceGetNumEdges(SUFaceRef face, size_t* count) { return Count(__func__, face, "edges", count); }

SUResult SUFaceGetEdges(SUFaceRef face, size_t room, SUEdgeRef items[], size_t* count) {
  return Fetch(__func__, face, "edges", room, items, count);
}

SUResult SUEdgeGetNumFaces(SUEdgeRef edge, size_t* count) { return Count(__func__, edge, "faces", count); }

SUResult SUEdgeGetFaces(SUEdgeRef edge, size_t room, SUFaceRef items[], size_t* count) {
  return Fetch(__func__, edge, "faces", room, items, count);
}
