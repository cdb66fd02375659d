/*
 * Translates the ids of node types, inputs, input types, parameters and parameter types to names
 * and back. Each table lists its names in the order of the enumeration, whose values count from 1,
 * so an id is the position in the table plus 1. NameOf and IdOf do the work for all the tables,
 * and the public functions only choose the table and the fallback. Documents are read by these
 * names, so changing one makes existing documents lose what they stored under it.
 */
#include "scenegraph/Vocabulary.h"

#include <algorithm>
#include <cstddef>
#include <span>

namespace scenegraph {

namespace {

// Each in the order of its enumeration.
// clang-format off
constexpr const char* kNodeTypeNames[] = {
  "k3dTransformationMapping", "kAlbedo", "kAlpha", "kAmbientOcclusion", "kAmbientOcclusionFakeGi",
  "kApproxGlobalIllumination", "kBlackbodyEmission", "kBool", "kBoxFilter", "kCheckersBackplate", "kCheckersTexture",
  "kCoatedMaterial", "kColor", "kComposite2dTransformation", "kComposite3dTransformation", "kConstantTexture",
  "kDiffuseEmission", "kDiffuseMaterial", "kDirectionalLight", "kDisableDenoise", "kDisableEmission",
  "kDisableEnvironment", "kDisneyMaterial", "kEnvironmentLightFakeGi", "kFloat", "kFloatCheckersTexture",
  "kFloatConstantTexture", "kFloatImageTexture", "kFloatMixTexture", "kFloatPerlinNoiseTexture", "kGaussianFilter",
  "kGeometricNormals", "kGeometryGroup", "kGlassMaterial", "kGlobalIllumination", "kImageTexture",
  "kInstanceConfiguration", "kInt", "kIntelOpenImageDenoise", "kLightGroup", "kLinear", "kMetalMaterial",
  "kMirrorMaterial", "kMixTexture", "kNoBackplate", "kNoFakeGi", "kNoFilter", "kNoNormalMap", "kNormalMap",
  "kPerlinNoiseTexture", "kPerspectiveCamera", "kPlasticMaterial", "kRaw2dTransformation", "kRaw3dTransformation",
  "kReinhard", "kRender", "kScatter", "kShadingDpdu", "kShadingDpdv", "kShadingIncidence", "kShadingNormals",
  "kShadingNormalsWithoutBump", "kSphere", "kSphereLight", "kSpotLight", "kString", "kTest", "kTextureCoordinates",
  "kTextureEnvironment", "kTonemapping", "kTriangleMesh", "kUvMapping", "kUvTexture", "kWorldCoordinates"};

// The deserializer uses these names as keys of a node's inputs. A new name must go in where its
// enumerator stands, because a slip by one place shifts the names of all ids after it.
constexpr const char* kInputNames[] = {
  "kAbsorptionCoefficient", "kAiDenoiser", "kAngle", "kAnisotropic", "kAoDistance", "kAoStrength", "kAutofocus",
  "kBackplate", "kBlendAmount", "kCamera", "kCenter", "kChannel", "kCheckSize", "kClearcoat", "kClearcoatGloss",
  "kCoatingColor", "kColor", "kColorA", "kColorB", "kColorMode", "kColorSpace", "kConeAngle", "kDenoiseThreshold",
  "kDiffuseTransmission", "kDirection", "kEmission", "kEnableDof", "kEngine", "kEnvironment", "kEnvironmentStrength",
  "kEvenTexture", "kExposure", "kFakeEmission", "kFakeGi", "kFallbackMaterial", "kFalloff", "kFilterSize", "kFlatness",
  "kFlipGreen", "kFlipNormals", "kFlipRed", "kFocalDistance", "kFrequency", "kGeometry", "kGlossyColor", "kHighQuality",
  "kHighlightClamp", "kHorizontalFieldOfView", "kIndexOfRefraction", "kInputA", "kInputB", "kInstanceConfiguration",
  "kIntensity", "kInvert", "kLensRadius", "kLight", "kLightSampleStrategy", "kMaterial", "kMaxDepth", "kMetallic",
  "kMetallicIor", "kNearClipDepth", "kNormalMap", "kOddTexture", "kOn", "kOpacity", "kOrthographicHeight",
  "kOverrideHorizontalFieldOfView", "kOverrideOrthographicHeight", "kPixelFilter", "kPower", "kProjection", "kRadius",
  "kRayPacketSize", "kRenderMethod", "kResolution", "kRgbRemap", "kRotation", "kRotationOrder", "kRoughness",
  "kSamplesPerPixel", "kScale", "kShear", "kSheen", "kSheenTint", "kSpace", "kSpecularTint", "kSpecularTransmission",
  "kStrength", "kSubSample", "kSwapRedAndGreen", "kTemperature", "kTestBool1", "kTestBool2", "kTestBoolDynamic",
  "kTestFloatConstraint", "kTestFloatNoConstraint", "kTestIntConstraint", "kTestIntNoConstraint", "kTestString1",
  "kTestString2", "kTestTransform2d", "kTestTransform3d", "kTexture", "kTextureA", "kTextureB", "kTextureMapping",
  "kThin", "kTonemapOperator", "kTonemapping", "kTransformation", "kTransformationOrder", "kTranslate",
  "kTransmissionColor", "kTransparent", "kTransparentShadows", "kTwoSided", "kType", "kUnit", "kUvTransformation",
  "kValue", "kVignette", "kWhitePoint", "kWrapMode", "kXRotation", "kYRotation", "kZRotation"};

// Runs in parallel with kInputTypeDisplayNames: kFloat is ninth in both, so id 9 gives kFloat here
// and Float there. An entry added to one has to be added to the other at the same place.
constexpr const char* kInputTypeNames[] = {
  "kBackplate", "kBool", "kCamera", "kColor", "kDenoiser", "kEmission", "kEnvironment", "kFakeGiMode", "kFloat",
  "kFloatTexture", "kGeometry", "kInstanceConfiguration", "kInt", "kLight", "kMaterial", "kNormalMap", "kPixelFilter",
  "kRender", "kRenderMethod", "kString", "kTexture", "kTextureMapping2d", "kTextureMapping3d", "kTonemapOperator",
  "kTonemapping", "kTransform2d", "kTransform3d"};

// Documents name the parameters of a node by these, and the path of an image texture is looked up
// under the first of them.
constexpr const char* kParamNames[] = {
  "kImagePath", "kIndices", "kInstanceConfigurationIndices", "kMaterialIndices", "kNormals",
  "kObjectToWorldTransformations", "kSketchupTextureScale", "kTestAffine2d", "kTestAffine3d", "kTestAffine3dArray",
  "kTestBoolArray", "kTestByteArray", "kTestFloat", "kTestFloatArray", "kTestInt", "kTestIntArray", "kTestPath",
  "kTestString", "kTestStringArray", "kTextureCoordinates", "kValue", "kVertices"};

// Goes with kParamTypeDisplayNames in the same way, place by place.
constexpr const char* kParamTypeNames[] = {
  "kAffine2d", "kAffine3d", "kBool", "kByte", "kFloat", "kInt", "kPath", "kString"};

// Meant for output only: no function searches the display tables, so their wording can change
// without touching the reading of documents.
constexpr const char* kInputTypeDisplayNames[] = {
  "Backplate", "Bool", "Camera", "Color", "Denoiser", "Emission", "Environment", "Fake GI Mode", "Float",
  "Float Texture", "Geometry", "Instance Configuration", "Int", "Light", "Material", "Normal Map", "Pixel Filter",
  "Render", "Render Method", "String", "Texture", "Texture Mapping 2d", "Texture Mapping 3d", "Tonemap Operator",
  "Tonemapping", "Transform2d", "Transform3d"};

constexpr const char* kParamTypeDisplayNames[] = {
  "Affine2d", "Affine3d", "Bool", "Byte", "Float", "Int", "Path", "String"};
// clang-format on

template <class Id>
const char* NameOf(std::span<const char* const> names, Id id) {
  // An id of 0 wraps round to the largest size_t, so the single comparison below catches both 0
  // and ids past the end. For parameter types, id 5 gives index 4 and so kFloat.
  const std::size_t index = static_cast<std::size_t>(id) - 1;
  return index < names.size() ? names[index] : "";
}

// The inverse of NameOf: in the parameter types, kFloat is found at index 4 and becomes id 5. The
// match is exact, with case and the leading k.
template <class Id>
Id IdOf(std::span<const char* const> names, std::string_view name, Id fallback) {
  // Comparing with a string_view compares the text and not the addresses. The search is linear and
  // needs no sorted table, so the order is free to follow the enumeration.
  const auto found = std::find(names.begin(), names.end(), name);
  return found == names.end() ? fallback : static_cast<Id>(found - names.begin() + 1);
}

}  // namespace

// Returns pointers to string literals here and in the overloads below, so they stay valid
// throughout the program and must not be freed.
const char* ToString(NodeTypeId id) { return NameOf(kNodeTypeNames, id); }
const char* ToString(InputId id) { return NameOf(kInputNames, id); }
const char* ToString(InputTypeId id) { return NameOf(kInputTypeNames, id); }
const char* ToString(ParamId id) { return NameOf(kParamNames, id); }
const char* ToString(ParamTypeId id) { return NameOf(kParamTypeNames, id); }

// The fallbacks here and below are ordinary ids and come without a warning. To tell an unknown
// name from a real kFloat, a caller has to compare ToString of the result with the name it passed
// in.
NodeTypeId ToNodeTypeId(std::string_view name) { return IdOf(kNodeTypeNames, name, NodeTypeId::kFloat); }
// An unknown input name yields kCamera, which a node may really have, so the result alone doesn't
// prove that the name was known.
InputId ToInputId(std::string_view name) { return IdOf(kInputNames, name, InputId::kCamera); }
InputTypeId ToInputTypeId(std::string_view name) { return IdOf(kInputTypeNames, name, InputTypeId::kFloat); }
ParamId ToParamId(std::string_view name) { return IdOf(kParamNames, name, ParamId::kValue); }
ParamTypeId ToParamTypeId(std::string_view name) { return IdOf(kParamTypeNames, name, ParamTypeId::kFloat); }

// A display name can't be turned back into an id: ToInputTypeId doesn't know "Fake GI Mode" and
// would answer kFloat.
const char* GetDisplayName(InputTypeId id) { return NameOf(kInputTypeDisplayNames, id); }
const char* GetDisplayName(ParamTypeId id) { return NameOf(kParamTypeDisplayNames, id); }

}  // namespace scenegraph
