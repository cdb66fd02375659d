/*
 * Names the tags by which the readers pick records out of model.dat and the metadata. The enum has
 * a fixed 16-bit type, so it can also hold tags without a name here, and readers must expect them.
 * A name alone does not make a record searchable: that takes an entry in kContainerTags as well.
 */
#pragma once

#include <cstdint>

namespace openskp {

// The first two bytes of a record in model.dat. A hundreds' number names a kind of object, those after it its fields.
enum class Tag : std::uint16_t {
  // Blocks may lie within blocks; the units are looked up in the innermost.
  kMetaBlock = 100,
  kMetaUnits = 109,

  kModel = 500,
  kModelEntities = 502,
  kModelMaterials = 503,
  kModelLayers = 504,
  kModelDefinitions = 505,
  kModelCamera = 506,
  kModelStyles = 518,
  kModelPages = 519,

  kEntity = 1500,
  kEntityAttributes = 1501,
  // Mostly read as a number, but in a style as text, the name of its folder.
  kEntityId = 1502,

  kProperties = 2000,
  kMaterialId = 2001,
  kLayerId = 2002,
  // Bits in the first byte, for hidden, soft and smooth.
  kFlags = 2003,

  kVertex = 2500,
  kVertexPosition = 2501,

  kEdge = 3000,
  kEdgeStart = 3001,
  kEdgeEnd = 3002,

  kFace = 3500,
  kFaceNormal = 3501,
  kFaceLoops = 3502,
  kFaceBackMaterialId = 3503,

  kEdgeUse = 4000,
  kEdgeUseEdge = 4001,
  // Zero for an edge used in its own direction.
  kEdgeUseReversed = 4002,

  kLoop = 4500,
  kLoopEdgeUses = 4501,

  kEntities = 5000,

  kDefinition = 5500,
  kDefinitionGuid = 5501,
  kDefinitionName = 5502,
  // A value of 2 marks an image.
  kDefinitionKind = 5507,

  kDefinitionTable = 6000,
  kDefinitionList = 6001,

  kInstance = 6500,
  kInstanceName = 6501,
  // At least 13 doubles, or it is ignored.
  kInstanceTransform = 6502,
  kInstanceDefinition = 6503,
  kInstanceGuid = 6504,

  kBehavior = 7000,
  kBehaviorFlag0 = 7005,
  kBehaviorFlag1 = 7006,

  kTextureCoordinates = 10000,
  kFrontProjection = 10001,
  kBackProjection = 10002,
  kProjection = 10003,
  // Counts only when it has exactly the size of a Projection.
  kProjectionMatrix = 10005,

  kMaterialTable = 12500,
  kMaterialList = 12501,

  kMaterial = 13000,
  kMaterialName = 13004,

  kCamera = 13500,
  kCameraEye = 13501,
  kCameraTarget = 13502,
  kCameraUp = 13503,
  // A first byte of 0 makes the camera orthographic; without the field it is not.
  kCameraPerspective = 13506,
  kCameraHeight = 13507,
  kCameraFieldOfView = 13508,

  kAttributeTable = 14000,
  kAttributeList = 14001,
  kAttribute = 14002,
  kDictionary = 14003,
  kDictionaryName = 14004,
  kDictionaryEntries = 14005,
  kDictionaryKey = 14006,

  kValue = 14500,
  kValueInt = 14503,
  kValueDouble = 14505,
  kValueBool = 14506,
  kValueText = 14509,
  kValueArray = 14510,
  kValueDoubleAlt = 14511,
  kValuePoint = 14516,
  kValueVector = 14517,

  kLayerTable = 15000,
  kLayerList = 15001,

  kLayer = 15500,
  kLayerName = 15501,
  // Only a first byte of 1 hides the layer.
  kLayerHidden = 15502,

  kGuide = 17000,
  kGuideLine = 17001,
  kGuideLineData = 17002,
  kGuidePoint = 17004,
  kGuidePointPosition = 17005,

  kAnchor = 21000,
  kAnchorMode = 21001,
  kAnchorPoint = 21002,
  kAnchorEntity = 21003,

  kReference = 21500,
  kReferenceVertex = 21501,
  kReferencePath = 21502,

  kDimension = 23500,
  kDimensionStart = 23501,
  kDimensionEnd = 23502,

  kStyleTable = 27000,
  kStyleList = 27001,
  kStyleSelected = 27002,
  kStyleNamed = 27003,
  kStyleFlag = 27004,

  kStyle = 27500,
  kStyleKey = 27503,

  kPageTable = 28000,
  kPageList = 28001,
  // Compared byte for byte with the id in a page's head.
  kPageSelected = 28002,

  kPageHead = 28500,
  kPageName = 28501,

  kPage = 29000,
  kPageCamera = 29002,
  // A run of ids, each after a byte with its length.
  kPageHiddenLayers = 29008,
};

// Whether the searches through model.dat look into the payload of such a record.
bool is_container(Tag tag);

}  // namespace openskp
