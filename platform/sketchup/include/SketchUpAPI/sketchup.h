/*
 * Declares the calls for reading a model: its entities, tags, geometry, materials, cameras,
 * shadows and scenes. Most calls return an SUResult and write their answer through a pointer,
 * while conversions between reference kinds return the reference itself. A reader starts at
 * SUApplicationGetActiveModel or SUEntityFromRuby and goes from reference to reference. Names and
 * options arrive in string and typed-value objects, which the caller creates first and releases
 * afterwards. The functions have C linkage, so a definition is matched by name alone and the
 * linker doesn't notice a different parameter list.
 */
#pragma once

#include <stddef.h>
#include <stdint.h>

// The host's C API, as far as it is the same in all variants. Only the host's main thread may call it. Lengths are
// inches. A list is counted with one call and fetched with another, which tells how many entries it delivered.
extern "C" {

// The values are implicit and count up from 0, so the order is part of the binary interface: an
// enumerator inserted or moved would renumber those behind it. SU_ERROR_NO_DATA is 9 and
// SU_ERROR_INVALID_OPERATION is 20. Success is 0 and converts to false, so compare with
// SU_ERROR_NONE.
enum SUResult : int {
  SU_ERROR_NONE,
  SU_ERROR_NULL_POINTER_INPUT,
  SU_ERROR_INVALID_INPUT,
  SU_ERROR_NULL_POINTER_OUTPUT,
  // The out-parameter points at a reference, but that reference is null, as when a string is to be
  // filled that was not created. A null out-parameter is SU_ERROR_NULL_POINTER_OUTPUT instead.
  SU_ERROR_INVALID_OUTPUT,
  // For a create call whose reference already holds an object, which would otherwise be
  // overwritten and leak.
  SU_ERROR_OVERWRITE_VALID,
  SU_ERROR_GENERIC,
  SU_ERROR_SERIALIZATION,
  SU_ERROR_OUT_OF_RANGE,
  // Not always a failure: an optional thing that is absent, such as the folder around a tag, is
  // reported this way too.
  SU_ERROR_NO_DATA,
  SU_ERROR_INSUFFICIENT_SIZE,
  SU_ERROR_UNKNOWN_EXCEPTION,
  SU_ERROR_MODEL_INVALID,
  SU_ERROR_MODEL_VERSION,
  SU_ERROR_LAYER_LOCKED,
  SU_ERROR_DUPLICATE,
  SU_ERROR_PARTIAL_SUCCESS,
  SU_ERROR_UNSUPPORTED,
  SU_ERROR_INVALID_ARGUMENT,
  SU_ERROR_ENTITY_LOCKED,
  SU_ERROR_INVALID_OPERATION,
};

// A reference is the identity of an object, and invalid when null. The host owns the objects, except those that the
// caller creates and releases.
#define SU_DEFINE_REFERENCE(name) \
  struct name {                   \
    void* ptr;                    \
  }
// Looks at the pointer alone, so a reference to an object that was deleted in the meantime still
// counts as valid.
#define SUIsValid(reference) ((reference).ptr != nullptr)

// Each kind has its own struct around the same untyped pointer, so the compiler rejects a face
// where an edge is expected. The structs have no default value: a local one needs {} or it holds
// an indeterminate pointer, which SUIsValid can't tell from a real one.
SU_DEFINE_REFERENCE(SUAttributeDictionaryRef);
SU_DEFINE_REFERENCE(SUCameraRef);
SU_DEFINE_REFERENCE(SUComponentDefinitionRef);
SU_DEFINE_REFERENCE(SUComponentInstanceRef);
SU_DEFINE_REFERENCE(SUDrawingElementRef);
SU_DEFINE_REFERENCE(SUEdgeRef);
SU_DEFINE_REFERENCE(SUEntitiesRef);
SU_DEFINE_REFERENCE(SUEntityRef);
SU_DEFINE_REFERENCE(SUFaceRef);
SU_DEFINE_REFERENCE(SUGroupRef);
SU_DEFINE_REFERENCE(SUImageRepRef);
SU_DEFINE_REFERENCE(SULayerRef);
SU_DEFINE_REFERENCE(SULayerFolderRef);
SU_DEFINE_REFERENCE(SUMaterialRef);
SU_DEFINE_REFERENCE(SUMeshHelperRef);
SU_DEFINE_REFERENCE(SUModelRef);
SU_DEFINE_REFERENCE(SUOptionsManagerRef);
SU_DEFINE_REFERENCE(SUOptionsProviderRef);
SU_DEFINE_REFERENCE(SUSceneRef);
SU_DEFINE_REFERENCE(SUShadowInfoRef);
SU_DEFINE_REFERENCE(SUStringRef);
SU_DEFINE_REFERENCE(SUTextureRef);
SU_DEFINE_REFERENCE(SUTypedValueRef);

using RUBY_VALUE = uintptr_t;
using SUByte = unsigned char;

struct SUPoint2D {
  double x, y;
};

struct SUPoint3D {
  double x, y, z;
};

struct SUVector3D {
  double x, y, z;
};

struct SUBoundingBox3D {
  SUPoint3D min_point, max_point;
};

// The element in row r and column c, counted from 0, is values[c * 4 + r]. For a matrix that is
// applied to column vectors, the translation is thus in values[12], values[13] and values[14];
// reading row by row would give the transpose.
struct SUTransformation {
  double values[16];  // column by column
};

// Channels run from 0 to 255, unlike the opacity of a material, which is a double.
struct SUColor {
  SUByte red, green, blue, alpha;
};

// Tells what contains a collection. The way up from an entity is SUEntityGetParentEntities and
// then SUEntitiesGetParent, which fills both members at once.
struct SUEntitiesParent {
  SUModelRef model;
  SUComponentDefinitionRef definition;  // null for the model's own entities
};

// For a colorized texture SUTextureGetImageRep still gives the plain image, so the caller has to
// apply the colorize type and deltas itself to get what the host shows.
enum SUMaterialType : int { SUMaterialType_Colored, SUMaterialType_Textured, SUMaterialType_ColorizedTexture };
enum SUMaterialColorizeType : int { SUMaterialColorizeType_Shift, SUMaterialColorizeType_Tint };

// Strings and typed values
SUResult SUStringCreate(SUStringRef* string);
// Takes the address of the reference because it also resets it to null. The same variable can then
// go into SUStringCreate again, which wants a null reference.
SUResult SUStringRelease(SUStringRef* string);
// In bytes, without a terminator.
SUResult SUStringGetUTF8Length(SUStringRef string, size_t* length);
// Writes a terminator only where there is room for it.
SUResult SUStringGetUTF8(SUStringRef string, size_t room, char* text, size_t* copied);
// A container for a value whose type is known only at run time: create it, let a GetValue call
// fill it, read it with the getter for the expected type, then release it.
SUResult SUTypedValueCreate(SUTypedValueRef* value);
SUResult SUTypedValueRelease(SUTypedValueRef* value);
// These fail on a value of another type.
SUResult SUTypedValueGetBool(SUTypedValueRef value, bool* out);
SUResult SUTypedValueGetDouble(SUTypedValueRef value, double* out);
SUResult SUTypedValueGetInt32(SUTypedValueRef value, int32_t* out);
SUResult SUTypedValueGetTime(SUTypedValueRef value, int64_t* seconds);
// The 3 in the parameter is not enforced, since an array parameter is a plain pointer; the caller
// has to supply room for three doubles.
SUResult SUTypedValueGetVector3d(SUTypedValueRef value, double vector[3]);

// The model
SUResult SUApplicationGetActiveModel(SUModelRef* model);
// A getter with an SUStringRef* fills a string that the caller made with SUStringCreate. It does
// not create one.
SUResult SUModelGetName(SUModelRef model, SUStringRef* name);
// Here the reference itself is the answer. The camera stays the host's, so it must not be
// released.
SUResult SUModelGetCamera(SUModelRef model, SUCameraRef* camera);
SUResult SUModelGetShadowInfo(SUModelRef model, SUShadowInfoRef* shadow_info);
// The entities at the top level. What lies inside a component or group is reached through its
// definition and SUComponentDefinitionGetEntities.
SUResult SUModelGetEntities(SUModelRef model, SUEntitiesRef* entities);
SUResult SUModelGetActiveLayer(SUModelRef model, SULayerRef* active_layer);
SUResult SUModelGetOptionsManager(SUModelRef model, SUOptionsManagerRef* options);
// The pattern for a list: count, allocate, pass the allocated number as room, then shrink to the
// count that the fetch reports. If 5 were counted and 4 delivered, the fifth entry was never
// written.
SUResult SUModelGetNumAttributeDictionaries(SUModelRef model, size_t* count);
SUResult SUModelGetAttributeDictionaries(SUModelRef model, size_t room, SUAttributeDictionaryRef items[],
                                         size_t* count);
SUResult SUAttributeDictionaryGetName(SUAttributeDictionaryRef dictionary, SUStringRef* name);
SUResult SUModelGetNumComponentDefinitions(SUModelRef model, size_t* count);
SUResult SUModelGetComponentDefinitions(SUModelRef model, size_t room, SUComponentDefinitionRef items[], size_t* count);
// Groups have definitions as well, with a pair of calls of their own beside the one for
// components.
SUResult SUModelGetNumGroupDefinitions(SUModelRef model, size_t* count);
SUResult SUModelGetGroupDefinitions(SUModelRef model, size_t room, SUComponentDefinitionRef items[], size_t* count);
SUResult SUModelGetNumMaterials(SUModelRef model, size_t* count);
SUResult SUModelGetMaterials(SUModelRef model, size_t room, SUMaterialRef items[], size_t* count);
SUResult SUOptionsManagerGetOptionsProviderByName(SUOptionsManagerRef manager, const char* name,
                                                  SUOptionsProviderRef* provider);
// The last of three steps: the manager from the model, the provider by name, the value by key. The
// typed value has to be created before.
SUResult SUOptionsProviderGetValue(SUOptionsProviderRef provider, const char* key, SUTypedValueRef* value);

// Entities. A conversion to a kind that the entity is not of gives the null reference.
// SU_ERROR_INVALID_ARGUMENT for anything but a live entity of the open model.
SUResult SUEntityFromRuby(RUBY_VALUE ruby_object, SUEntityRef* entity);
// Holds for the session only. To find an entity again after the model was saved and reopened, keep
// the persistent ID, which needs 64 bits.
SUResult SUEntityGetID(SUEntityRef entity, int32_t* id);
SUResult SUEntityGetPersistentID(SUEntityRef entity, int64_t* persistent_id);
SUResult SUEntityGetParentEntities(SUEntityRef entity, SUEntitiesRef* parent_entities);
SUResult SUEntitiesGetParent(SUEntitiesRef entities, SUEntitiesParent* parent);
SUResult SUEntitiesGetNumFaces(SUEntitiesRef entities, size_t* count);
SUResult SUEntitiesGetFaces(SUEntitiesRef entities, size_t room, SUFaceRef items[], size_t* count);
// Instances and groups are separate lists although both place a definition, so a walk down the
// tree has to read the two of them.
SUResult SUEntitiesGetNumInstances(SUEntitiesRef entities, size_t* count);
SUResult SUEntitiesGetInstances(SUEntitiesRef entities, size_t room, SUComponentInstanceRef items[], size_t* count);
SUResult SUEntitiesGetNumGroups(SUEntitiesRef entities, size_t* count);
SUResult SUEntitiesGetGroups(SUEntitiesRef entities, size_t room, SUGroupRef items[], size_t* count);
// Conversions to an entity pass the pointer through, so null stays null. Those from an entity
// check its kind. Neither has an SUResult, so test the outcome with SUIsValid.
SUEntityRef SUComponentDefinitionToEntity(SUComponentDefinitionRef definition);
SUComponentDefinitionRef SUComponentDefinitionFromEntity(SUEntityRef entity);
SUEntityRef SUComponentInstanceToEntity(SUComponentInstanceRef instance);
SUComponentInstanceRef SUComponentInstanceFromEntity(SUEntityRef entity);
SUEntityRef SUEdgeToEntity(SUEdgeRef edge);
SUEdgeRef SUEdgeFromEntity(SUEntityRef entity);
SUEntityRef SUFaceToEntity(SUFaceRef face);
SUFaceRef SUFaceFromEntity(SUEntityRef entity);
SUEntityRef SUGroupToEntity(SUGroupRef group);
SUGroupRef SUGroupFromEntity(SUEntityRef entity);
SUEntityRef SULayerToEntity(SULayerRef layer);
SULayerRef SULayerFromEntity(SUEntityRef entity);
SUEntityRef SULayerFolderToEntity(SULayerFolderRef folder);
SULayerFolderRef SULayerFolderFromEntity(SUEntityRef entity);
SUEntityRef SUMaterialToEntity(SUMaterialRef material);
SUMaterialRef SUMaterialFromEntity(SUEntityRef entity);
SUEntityRef SUSceneToEntity(SUSceneRef scene);
SUSceneRef SUSceneFromEntity(SUEntityRef entity);
// Instances, groups, faces and edges are drawing elements, so one set of calls reads their hidden
// flag, tag, material and box. A tag or a material gives null.
SUDrawingElementRef SUDrawingElementFromEntity(SUEntityRef entity);
SUDrawingElementRef SUFaceToDrawingElement(SUFaceRef face);

// Tags, which are called layers here. At the top level the parent folder is SU_ERROR_NO_DATA.
SUResult SUModelGetNumLayers(SUModelRef model, size_t* count);
SUResult SUModelGetLayers(SUModelRef model, size_t room, SULayerRef items[], size_t* count);
SUResult SUModelGetNumTopLevelLayers(SUModelRef model, size_t* count);
SUResult SUModelGetTopLevelLayers(SUModelRef model, size_t room, SULayerRef items[], size_t* count);
SUResult SUModelGetNumLayerFolders(SUModelRef model, size_t* count);
SUResult SUModelGetLayerFolders(SUModelRef model, size_t room, SULayerFolderRef items[], size_t* count);
SUResult SULayerGetName(SULayerRef layer, SUStringRef* name);
// The tag's own switch. A hidden folder hides the tags in it too, so what shows depends on the
// chain of parent folders, followed up until SU_ERROR_NO_DATA.
SUResult SULayerGetVisibility(SULayerRef layer, bool* visible);
SUResult SULayerGetParentLayerFolder(SULayerRef layer, SULayerFolderRef* parent);
SUResult SULayerFolderGetName(SULayerFolderRef folder, SUStringRef* name);
SUResult SULayerFolderGetVisibility(SULayerFolderRef folder, bool* visible);
SUResult SULayerFolderGetParentLayerFolder(SULayerFolderRef folder, SULayerFolderRef* parent);
SUResult SULayerFolderGetNumLayers(SULayerFolderRef folder, size_t* count);
SUResult SULayerFolderGetLayers(SULayerFolderRef folder, size_t room, SULayerRef items[], size_t* count);
SUResult SULayerFolderGetNumLayerFolders(SULayerFolderRef folder, size_t* count);
SUResult SULayerFolderGetLayerFolders(SULayerFolderRef folder, size_t room, SULayerFolderRef items[], size_t* count);

// Geometry. While a component is open for editing, points and transformations are in the model's frame.
SUResult SUComponentDefinitionGetName(SUComponentDefinitionRef definition, SUStringRef* name);
SUResult SUComponentDefinitionGetDescription(SUComponentDefinitionRef definition, SUStringRef* description);
// Instances share these entities: a definition that is placed 10 times is read once and drawn with
// 10 transformations.
SUResult SUComponentDefinitionGetEntities(SUComponentDefinitionRef definition, SUEntitiesRef* entities);
SUResult SUComponentInstanceGetName(SUComponentInstanceRef instance, SUStringRef* name);
SUResult SUComponentInstanceGetDefinition(SUComponentInstanceRef instance, SUComponentDefinitionRef* definition);
// Outside of component editing this leads from the definition's frame to that of the container.
// For nested instances the matrices multiply from the outside in: outer * inner * point.
SUResult SUComponentInstanceGetTransform(SUComponentInstanceRef instance, SUTransformation* transform);
SUResult SUGroupGetName(SUGroupRef group, SUStringRef* name);
SUResult SUGroupGetDefinition(SUGroupRef group, SUComponentDefinitionRef* definition);
SUResult SUGroupGetTransform(SUGroupRef group, SUTransformation* transform);
// The element's own flag, independent of its tag. An element shows only if neither hides it.
SUResult SUDrawingElementGetHidden(SUDrawingElementRef element, bool* hidden);
SUResult SUDrawingElementGetLayer(SUDrawingElementRef element, SULayerRef* layer);
SUResult SUDrawingElementGetMaterial(SUDrawingElementRef element, SUMaterialRef* material);
SUResult SUDrawingElementGetBoundingBox(SUDrawingElementRef element, SUBoundingBox3D* box);
// A face with an unpainted front has nothing to deliver, and shows the material of the instance or
// group around it. SU_ERROR_NO_DATA therefore means "inherited" here.
SUResult SUFaceGetFrontMaterial(SUFaceRef face, SUMaterialRef* material);
SUResult SUFaceGetNumEdges(SUFaceRef face, size_t* count);
SUResult SUFaceGetEdges(SUFaceRef face, size_t room, SUEdgeRef items[], size_t* count);
// Going from a face to its edges and on to their faces finds the neighbours, but also the face
// itself, so a search has to remember where it has been. An edge may border no face at all, or
// more than two.
SUResult SUEdgeGetNumFaces(SUEdgeRef edge, size_t* count);
SUResult SUEdgeGetFaces(SUEdgeRef edge, size_t room, SUFaceRef items[], size_t* count);

// The triangles of a face. Texture coordinates (s, t, q) count repetitions.
SUResult SUMeshHelperCreate(SUMeshHelperRef* mesh, SUFaceRef face);
// The caller owns the helper and releases it, one for each face that it was created for.
SUResult SUMeshHelperRelease(SUMeshHelperRef* mesh);
SUResult SUMeshHelperGetNumVertices(SUMeshHelperRef mesh, size_t* count);
SUResult SUMeshHelperGetNumTriangles(SUMeshHelperRef mesh, size_t* count);
// Three indices for each triangle, so the room is three times their number: a rectangle in 2
// triangles takes 6 indices into its 4 vertices.
SUResult SUMeshHelperGetVertexIndices(SUMeshHelperRef mesh, size_t room, size_t items[], size_t* count);
SUResult SUMeshHelperGetVertices(SUMeshHelperRef mesh, size_t room, SUPoint3D items[], size_t* count);
// Normals and texture coordinates run parallel to the vertices: entry i of each belongs to vertex
// i, so all three need room for the number of vertices.
SUResult SUMeshHelperGetNormals(SUMeshHelperRef mesh, size_t room, SUVector3D items[], size_t* count);
// The q is a projective divisor: (4, 2, 2) stands for 4 / 2 = 2 repetitions across and 2 / 2 = 1
// up. Leaving out the division distorts textures whose q is not 1.
SUResult SUMeshHelperGetFrontSTQCoords(SUMeshHelperRef mesh, size_t room, SUPoint3D items[], size_t* count);

// Materials and textures
SUResult SUMaterialGetNameLegacyBehavior(SUMaterialRef material, SUStringRef* name);
SUResult SUMaterialGetType(SUMaterialRef material, SUMaterialType* type);
SUResult SUMaterialGetColorizeType(SUMaterialRef material, SUMaterialColorizeType* colorize_type);
SUResult SUMaterialGetColorizeDeltas(SUMaterialRef material, double* hue, double* saturation, double* lightness);
SUResult SUMaterialGetColor(SUMaterialRef material, SUColor* color);
// SUTextureGetDimensions then gives its size. With an s_scale of 0.05 the image repeats every 1 /
// 0.05 = 20 inches.
SUResult SUMaterialGetTexture(SUMaterialRef material, SUTextureRef* texture);
SUResult SUMaterialGetUseOpacity(SUMaterialRef material, bool* use_opacity);
// Applies only while SUMaterialGetUseOpacity gives true, so read both.
SUResult SUMaterialGetOpacity(SUMaterialRef material, double* opacity);
// The size is in pixels, the scales are repetitions per inch.
SUResult SUTextureGetDimensions(SUTextureRef texture, size_t* width, size_t* height, double* s_scale, double* t_scale);
SUResult SUTextureGetFilePath(SUTextureRef texture, SUStringRef* path);
// The plain image, not a colorized one: R, G, B, A, the top row first.
SUResult SUTextureGetImageRep(SUTextureRef texture, SUImageRepRef* image);
// The caller creates the image, has SUTextureGetImageRep fill it, and releases it.
SUResult SUImageRepCreate(SUImageRepRef* image);
SUResult SUImageRepRelease(SUImageRepRef* image);
SUResult SUImageRepGetDataSize(SUImageRepRef image, size_t* bytes, size_t* bits_per_pixel);
SUResult SUImageRepGetPixelDimensions(SUImageRepRef image, size_t* width, size_t* height);
// A row takes width * bits_per_pixel / 8 bytes plus this padding: 3 pixels of 24 bits with 3 bytes
// of padding take 12. Without stepping over it, each further row would be read from a shifted
// start.
SUResult SUImageRepGetRowPadding(SUImageRepRef image, size_t* bytes);
// Pass the byte count from SUImageRepGetDataSize as room. No out-parameter tells how much was
// written.
SUResult SUImageRepGetData(SUImageRepRef image, size_t room, SUByte data[]);

// Cameras, shadows and scenes
SUResult SUCameraGetPerspective(SUCameraRef camera, bool* perspective);
// Together with SUCameraGetPerspective this tells which of the size getters below to call: field
// of view, height or scale.
SUResult SUCameraGet2D(SUCameraRef camera, bool* is_2d);
// When false, the angle spans the width and needs the aspect ratio to become a vertical one: 90
// degrees across at 2:1 is 2 * atan(tan(45) / 2), about 53.1 degrees high.
SUResult SUCameraGetFOVIsHeight(SUCameraRef camera, bool* fov_is_height);
SUResult SUCameraGetOrientation(SUCameraRef camera, SUPoint3D* eye, SUPoint3D* target, SUVector3D* up);
// Each of these fails for a camera of another kind.
SUResult SUCameraGetPerspectiveFrustumFOV(SUCameraRef camera, double* degrees);
SUResult SUCameraGetOrthographicFrustumHeight(SUCameraRef camera, double* height);
SUResult SUCameraGetScale2D(SUCameraRef camera, double* scale);
// The type depends on the key, so the caller has to know which SUTypedValueGet call fits.
SUResult SUShadowInfoGetValue(SUShadowInfoRef shadows, const char* key, SUTypedValueRef* value);
SUResult SUSceneGetName(SUSceneRef scene, SUStringRef* name);
SUResult SUSceneGetDescription(SUSceneRef scene, SUStringRef* description);
SUResult SUSceneGetCamera(SUSceneRef scene, SUCameraRef* camera);
SUResult SUSceneGetShadowInfo(SUSceneRef scene, SUShadowInfoRef* shadow_info);
SUResult SUSceneGetFlags(SUSceneRef scene, uint32_t* flags);
SUResult SUSceneGetIncludeInAnimation(SUSceneRef scene, bool* include);
// A scene need not control every setting. Where such a flag is false, choosing the scene leaves
// that setting as it is, so its stored camera should not be applied.
SUResult SUSceneGetUseCamera(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseShadowInfo(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseRenderingOptions(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseAxes(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseHidden(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseHiddenGeometry(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseHiddenObjects(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseHiddenLayers(SUSceneRef scene, bool* use);
SUResult SUSceneGetUseSectionPlanes(SUSceneRef scene, bool* use);

}  // extern "C"
