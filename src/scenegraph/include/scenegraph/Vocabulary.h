/*
 * Lists the ids by which the schema, the graph and the documents name node types, inputs,
 * parameters and their types. Each enumeration has a `ToString` and a function that leads back
 * from the name. The enumerations are separate number spaces that share many words: `kFloat` is 25
 * as a node type, 9 as an input type and 5 as a parameter type. A cast from one to another
 * therefore compiles but yields an unrelated id.
 */
#pragma once

#include <cstdint>
#include <string_view>

// The words of node documents, which spell them like the enumerators. The format is closed: neither a name nor a number
// may change.
namespace scenegraph {

// clang-format off
enum class NodeTypeId : std::int32_t {
  // Only the first number is written out and the others count on from it. Inserting, removing or
  // moving a name renumbers all that follow. A `std::set<NodeTypeId>`, as in `InputInfo`, is
  // sorted by these numbers.
  k3dTransformationMapping = 1, kAlbedo, kAlpha, kAmbientOcclusion, kAmbientOcclusionFakeGi, kApproxGlobalIllumination,
  kBlackbodyEmission, kBool, kBoxFilter, kCheckersBackplate, kCheckersTexture, kCoatedMaterial, kColor,
  kComposite2dTransformation, kComposite3dTransformation, kConstantTexture, kDiffuseEmission, kDiffuseMaterial,
  kDirectionalLight, kDisableDenoise, kDisableEmission, kDisableEnvironment, kDisneyMaterial, kEnvironmentLightFakeGi,
  kFloat, kFloatCheckersTexture, kFloatConstantTexture, kFloatImageTexture, kFloatMixTexture, kFloatPerlinNoiseTexture,
  kGaussianFilter, kGeometricNormals, kGeometryGroup, kGlassMaterial, kGlobalIllumination, kImageTexture,
  kInstanceConfiguration, kInt, kIntelOpenImageDenoise, kLightGroup, kLinear, kMetalMaterial, kMirrorMaterial,
  kMixTexture, kNoBackplate, kNoFakeGi, kNoFilter, kNoNormalMap, kNormalMap, kPerlinNoiseTexture, kPerspectiveCamera,
  kPlasticMaterial, kRaw2dTransformation, kRaw3dTransformation, kReinhard, kRender, kScatter, kShadingDpdu,
  kShadingDpdv, kShadingIncidence, kShadingNormals, kShadingNormalsWithoutBump, kSphere, kSphereLight, kSpotLight,
  kString, kTest, kTextureCoordinates, kTextureEnvironment, kTonemapping, kTriangleMesh, kUvMapping, kUvTexture,
  kWorldCoordinates
};

// One id may stand for inputs of different types on different node types.
enum class InputId : std::int32_t {
  // To learn the type of an input on a certain node, look among the inputs of that node type's
  // `NodeInfo`. `NodeFactory::GetInputInfo` knows only the id and answers for the first node type
  // that has it.
  kAbsorptionCoefficient = 1, kAiDenoiser, kAngle, kAnisotropic, kAoDistance, kAoStrength, kAutofocus, kBackplate,
  kBlendAmount, kCamera, kCenter, kChannel, kCheckSize, kClearcoat, kClearcoatGloss, kCoatingColor, kColor, kColorA,
  kColorB, kColorMode, kColorSpace, kConeAngle, kDenoiseThreshold, kDiffuseTransmission, kDirection, kEmission,
  kEnableDof, kEngine, kEnvironment, kEnvironmentStrength, kEvenTexture, kExposure, kFakeEmission, kFakeGi,
  kFallbackMaterial, kFalloff, kFilterSize, kFlatness, kFlipGreen, kFlipNormals, kFlipRed, kFocalDistance, kFrequency,
  kGeometry, kGlossyColor, kHighQuality, kHighlightClamp, kHorizontalFieldOfView, kIndexOfRefraction, kInputA, kInputB,
  kInstanceConfiguration, kIntensity, kInvert, kLensRadius, kLight, kLightSampleStrategy, kMaterial, kMaxDepth,
  kMetallic, kMetallicIor, kNearClipDepth, kNormalMap, kOddTexture, kOn, kOpacity, kOrthographicHeight,
  kOverrideHorizontalFieldOfView, kOverrideOrthographicHeight, kPixelFilter, kPower, kProjection, kRadius,
  kRayPacketSize, kRenderMethod, kResolution, kRgbRemap, kRotation, kRotationOrder, kRoughness, kSamplesPerPixel,
  kScale, kShear, kSheen, kSheenTint, kSpace, kSpecularTint, kSpecularTransmission, kStrength, kSubSample,
  kSwapRedAndGreen, kTemperature, kTestBool1, kTestBool2, kTestBoolDynamic, kTestFloatConstraint,
  kTestFloatNoConstraint, kTestIntConstraint, kTestIntNoConstraint, kTestString1, kTestString2, kTestTransform2d,
  kTestTransform3d, kTexture, kTextureA, kTextureB, kTextureMapping, kThin, kTonemapOperator, kTonemapping,
  kTransformation, kTransformationOrder, kTranslate, kTransmissionColor, kTransparent, kTransparentShadows, kTwoSided,
  kType, kUnit, kUvTransformation, kValue, kVignette, kWhitePoint, kWrapMode, kXRotation, kYRotation, kZRotation
};

// What flows along a connection: a node has one as its output, and an input accepts one.
enum class InputTypeId : std::int32_t {
  // Similar words are still different types: an output of type `kFloat` doesn't fit an input of
  // type `kFloatTexture`, nor `kColor` one of type `kTexture`.
  kBackplate = 1, kBool, kCamera, kColor, kDenoiser, kEmission, kEnvironment, kFakeGiMode, kFloat, kFloatTexture,
  kGeometry, kInstanceConfiguration, kInt, kLight, kMaterial, kNormalMap, kPixelFilter, kRender, kRenderMethod, kString,
  kTexture, kTextureMapping2d, kTextureMapping3d, kTonemapOperator, kTonemapping, kTransform2d, kTransform3d
};

// Names the data that a node stores itself, while an `InputId` names a place where another node is
// connected. `kValue` occurs in both. As a parameter it is the one that makes up a value node.
enum class ParamId : std::int32_t {
  kImagePath = 1, kIndices, kInstanceConfigurationIndices, kMaterialIndices, kNormals, kObjectToWorldTransformations,
  kSketchupTextureScale, kTestAffine2d, kTestAffine3d, kTestAffine3dArray, kTestBoolArray, kTestByteArray, kTestFloat,
  kTestFloatArray, kTestInt, kTestIntArray, kTestPath, kTestString, kTestStringArray, kTextureCoordinates, kValue,
  kVertices
};

// Says what the elements are, not how many: a pair of ints has the type `kInt`, and whether a
// parameter is an array stands in `ParamInfo::is_array`.
enum class ParamTypeId : std::int32_t {
  kAffine2d = 1, kAffine3d, kBool, kByte, kFloat, kInt, kPath, kString
};
// clang-format on

const char* ToString(NodeTypeId id);
// The enumerations are scoped and don't convert to integers, so the argument's type alone picks
// the overload.
const char* ToString(InputId id);
const char* ToString(InputTypeId id);
const char* ToString(ParamId id);
const char* ToString(ParamTypeId id);

// A name that is none of the enumeration's yields ...
NodeTypeId ToNodeTypeId(std::string_view name);    // kFloat
// The result can't tell an unknown name from the fallback's own: "kCamrea" and "kCamera" both give
// `kCamera`. A caller that must know can compare `ToString` of the result with the name it passed.
InputId ToInputId(std::string_view name);          // kCamera
InputTypeId ToInputTypeId(std::string_view name);  // kFloat
// The fallback is a parameter in real use, so a misspelt name is taken for the content of a value
// node.
ParamId ToParamId(std::string_view name);          // kValue
ParamTypeId ToParamTypeId(std::string_view name);  // kFloat

// As people read them.
const char* GetDisplayName(InputTypeId id);
// There is no such function for node types, as their display name is `NodeInfo::name`. These texts
// are for presentation, while `ToString` gives the spelling of the documents.
const char* GetDisplayName(ParamTypeId id);

}  // namespace scenegraph
