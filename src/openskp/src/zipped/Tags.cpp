/*
 * Decides which records the searches enter, with a table built at compile time that has a flag for
 * each of the 65,536 possible tags, so a lookup needs no range check. A tag left out of
 * kContainerTags hides all below it from children(); records() still reaches it.
 */
#include "zipped/Tags.h"

#include <array>

namespace openskp {
namespace {

using enum Tag;

constexpr std::array<Tag, 41> kContainerTags = {
    kModel, kModelEntities, kModelMaterials, kModelLayers, kModelDefinitions, kProperties, kVertex, kEdge, kFace,
    kFaceLoops, kLoop, kLoopEdgeUses, kEntities, kDefinition, kDefinitionTable, kDefinitionList, kInstance,
    kMaterialTable, kMaterialList, kMaterial, kLayerTable, kLayerList, kLayer, kLayerName, kGuide, kGuideLine,
    kGuidePoint,
    // The lists of each kind of entity.
    Tag{5001}, Tag{5002}, Tag{5003}, Tag{5004}, Tag{5005}, Tag{5008}, Tag{5009}, Tag{5010}, Tag{5015},
    // What wraps an instance or other entities.
    Tag{271}, Tag{7500}, Tag{8000}, Tag{19000}, Tag{19500}};

constexpr auto kIsContainer = [] {
  std::array<bool, 1 << 16> table = {};
  for (const Tag tag : kContainerTags) table[static_cast<std::size_t>(tag)] = true;
  return table;
}();

}  // namespace

bool is_container(Tag tag) { return kIsContainer[static_cast<std::size_t>(tag)]; }

}  // namespace openskp
