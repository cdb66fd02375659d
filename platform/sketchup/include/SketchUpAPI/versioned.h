/*
 * Adds the declarations that depend on the variant of the host: the numbering of the entity types,
 * and the calls for physically based materials and environments. SU_SDK_YEAR selects the variant
 * at compile time, and the feature macros derived from it switch the blocks below on or off. An
 * object file built for one year must not be paired with the host of another, since the same
 * SURefType number can mean a different type there.
 */
#pragma once

#include "SketchUpAPI/sketchup.h"

// What differs between the variants of the host's C API.
#ifndef SU_SDK_YEAR
#error "Only sources that are built once for each variant may include this."
#endif
// The two features have separate macros, so code can ask for what it uses and not for a year. In
// an #if an undefined macro counts as 0: without this header, such a block would vanish silently.
#define SU_HAS_ENVIRONMENTS (SU_SDK_YEAR >= 2025)
#define SU_HAS_PBR_MATERIALS (SU_SDK_YEAR >= 2025)

// clang-format off
#if SU_HAS_ENVIRONMENTS
#define SU_ENVIRONMENT_REF_TYPES(X) X(Environment) X(Environments)
#else
// Empty but defined, so that SU_REF_TYPES can name it in either case.
#define SU_ENVIRONMENT_REF_TYPES(X)
#endif
// The order is the numbering: ArcCurve is 1, AttributeDictionary 2. The environment types sit in
// the middle, after EdgeUse at 16, so Entities is 17 without them and 19 with them, and everything
// behind it shifts too.
#define SU_REF_TYPES(X) \
  X(ArcCurve) X(AttributeDictionary) X(Axes) X(Camera) X(ComponentDefinition) X(ComponentInstance) X(Curve) \
  X(Dimension) X(DimensionLinear) X(DimensionRadial) X(DimensionStyle) X(DrawingElement) \
  X(DynamicComponentAttribute) X(DynamicComponentInfo) X(Edge) X(EdgeUse) SU_ENVIRONMENT_REF_TYPES(X) X(Entities) \
  X(Entity) X(EntityList) X(Face) X(Font) X(Group) X(GuideLine) X(GuidePoint) X(Image) X(ImageRep) X(InstancePath) \
  X(Layer) X(LayerFolder) X(LineStyle) X(LineStyles) X(Location) X(Loop) X(Material) X(MeshHelper) X(Model) \
  X(Opening) X(OptionsManager) X(OptionsProvider) X(Polyline3D) X(RenderingOptions) X(Scene) X(Schema) \
  X(SectionPlane) X(Selection) X(ShadowInfo) X(Style) X(Styles) X(Text) X(Texture) X(TextureWriter) X(TypedValue) \
  X(UVHelper) X(Vertex)
// clang-format on

extern "C" {

// Brings its own comma, because the list has no separators; an enum allows one after its last
// entry.
#define SU_ENUMERATOR(name) SURefType_##name,
enum SURefType : int { SURefType_Unknown, SU_REF_TYPES(SU_ENUMERATOR) };
#undef SU_ENUMERATOR

// Compare the answer with enumerators and don't hand the bare number to code of another variant.
SURefType SUEntityGetType(SUEntityRef entity);

#if SU_HAS_PBR_MATERIALS
enum SUMaterialWorkflow : int { SUMaterialWorkflow_Classic, SUMaterialWorkflow_PBRMetallicRoughness };
// The conventions differ in the direction of the green channel. To convert, invert it: 200 becomes
// 255 - 200 = 55.
enum SUMaterialNormalStyle : int { SUMaterialNormalStyle_OpenGL, SUMaterialNormalStyle_DirectX };

SUResult SUMaterialGetWorkflow(SUMaterialRef material, SUMaterialWorkflow* workflow);
// Metalness, roughness and normals each come with a switch like this one, a number and a texture.
SUResult SUMaterialIsMetalnessEnabled(SUMaterialRef material, bool* enabled);
SUResult SUMaterialGetMetallicFactor(SUMaterialRef material, double* factor);
SUResult SUMaterialGetMetallicTexture(SUMaterialRef material, SUTextureRef* texture);
SUResult SUMaterialIsRoughnessEnabled(SUMaterialRef material, bool* enabled);
SUResult SUMaterialGetRoughnessFactor(SUMaterialRef material, double* factor);
SUResult SUMaterialGetRoughnessTexture(SUMaterialRef material, SUTextureRef* texture);
SUResult SUMaterialIsNormalEnabled(SUMaterialRef material, bool* enabled);
SUResult SUMaterialGetNormalStyle(SUMaterialRef material, SUMaterialNormalStyle* style);
SUResult SUMaterialGetNormalScale(SUMaterialRef material, double* scale);
SUResult SUMaterialGetNormalTexture(SUMaterialRef material, SUTextureRef* texture);
#endif

#if SU_HAS_ENVIRONMENTS
SU_DEFINE_REFERENCE(SUEnvironmentRef);

SUEntityRef SUEnvironmentToEntity(SUEnvironmentRef environment);
SUEnvironmentRef SUEnvironmentFromEntity(SUEntityRef entity);
SUResult SUEnvironmentGetName(SUEnvironmentRef environment, SUStringRef* name);
SUResult SUEnvironmentGetDescription(SUEnvironmentRef environment, SUStringRef* description);
SUResult SUEnvironmentGetLinkedSun(SUEnvironmentRef environment, bool* linked_sun);
// x runs around from 0 to 1, y from the nadir at -1 to the zenith at 1.
SUResult SUEnvironmentGetLinkedSunPosition(SUEnvironmentRef environment, SUPoint2D* position);
SUResult SUEnvironmentGetReflectionExposure(SUEnvironmentRef environment, double* exposure);
SUResult SUEnvironmentGetUseForReflections(SUEnvironmentRef environment, bool* use);
SUResult SUEnvironmentGetSkydomeExposure(SUEnvironmentRef environment, double* exposure);
SUResult SUEnvironmentGetUseAsSkydome(SUEnvironmentRef environment, bool* use);
SUResult SUEnvironmentGetRotation(SUEnvironmentRef environment, double* degrees);
// The host chooses the file's name.
SUResult SUEnvironmentWriteHDRImageToFile(SUEnvironmentRef environment, const char* folder, SUStringRef* path);
#endif

}  // extern "C"
