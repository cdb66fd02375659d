/*
 * Holds the functions that depend on which features the SDK in use offers. Feature macros decide
 * at compile time whether the physically based material getters and the environment functions
 * exist at all. SUEntityGetType is present either way and maps an object's kind to the SDK's type.
 * Most of the rest reads one property by name, while writing an environment's image copies a file
 * on disk.
 */
#include "SketchUpAPI/versioned.h"

#include <filesystem>

#include "Call.h"

using namespace sketchup;

SURefType SUEntityGetType(SUEntityRef entity) {
  // The kind is read straight from the object, so a null reference has to be answered before that.
  if (!entity.ptr) return SURefType_Unknown;
  // There is no default case, so a compiler that checks switches over enums can point out a kind
  // that was added but not handled.
  switch (ToObject(entity)->kind) {
    case Kind::kComponentDefinition:
      return SURefType_ComponentDefinition;
    case Kind::kComponentInstance:
      return SURefType_ComponentInstance;
    case Kind::kEdge:
      return SURefType_Edge;
    case Kind::kFace:
      return SURefType_Face;
    case Kind::kGroup:
      return SURefType_Group;
    case Kind::kLayer:
      return SURefType_Layer;
    case Kind::kLayerFolder:
      return SURefType_LayerFolder;
    case Kind::kMaterial:
      return SURefType_Material;
    case Kind::kScene:
      return SURefType_Scene;
    // The kind exists even where the SDK has no type for it. Without environments the label falls
    // through to kOther and the result is SURefType_Unknown.
    case Kind::kEnvironment:
#if SU_HAS_ENVIRONMENTS
      return SURefType_Environment;
#endif
    case Kind::kOther:
      break;
  }
  return SURefType_Unknown;
}

#if SU_HAS_PBR_MATERIALS
SUResult SUMaterialGetWorkflow(SUMaterialRef material, SUMaterialWorkflow* workflow) {
  return Read(__func__, material, "workflow", workflow);
}

SUResult SUMaterialIsMetalnessEnabled(SUMaterialRef material, bool* enabled) {
  // The flag is separate from the factor and the texture. Their getters do not consult it, so a
  // caller has to combine them.
  return Read(__func__, material, "metalness_enabled", enabled);
}

SUResult SUMaterialGetMetallicFactor(SUMaterialRef material, double* factor) {
  return Read(__func__, material, "metallic_factor", factor);
}

SUResult SUMaterialGetMetallicTexture(SUMaterialRef material, SUTextureRef* texture) {
  return Read(__func__, material, "metallic_texture", texture);
}

SUResult SUMaterialIsRoughnessEnabled(SUMaterialRef material, bool* enabled) {
  return Read(__func__, material, "roughness_enabled", enabled);
}

SUResult SUMaterialGetRoughnessFactor(SUMaterialRef material, double* factor) {
  return Read(__func__, material, "roughness_factor", factor);
}

SUResult SUMaterialGetRoughnessTexture(SUMaterialRef material, SUTextureRef* texture) {
  return Read(__func__, material, "roughness_texture", texture);
}

SUResult SUMaterialIsNormalEnabled(SUMaterialRef material, bool* enabled) {
  return Read(__func__, material, "normal_enabled", enabled);
}

SUResult SUMaterialGetNormalStyle(SUMaterialRef material, SUMaterialNormalStyle* style) {
  return Read(__func__, material, "normal_style", style);
}

SUResult SUMaterialGetNormalScale(SUMaterialRef material, double* scale) {
  return Read(__func__, material, "normal_scale", scale);
}

SUResult SUMaterialGetNormalTexture(SUMaterialRef material, SUTextureRef* texture) {
  return Read(__func__, material, "normal_texture", texture);
}

#endif

#if SU_HAS_ENVIRONMENTS
// Both reference types wrap the same pointer, so this direction needs no check.
SUEntityRef SUEnvironmentToEntity(SUEnvironmentRef environment) { return {environment.ptr}; }

// A general entity reference does not say what it points to, so the wanted kind goes along with
// the downcast.
SUEnvironmentRef SUEnvironmentFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kEnvironment)}; }

SUResult SUEnvironmentGetName(SUEnvironmentRef environment, SUStringRef* name) {
  return Read(__func__, environment, "name", name);
}

SUResult SUEnvironmentGetDescription(SUEnvironmentRef environment, SUStringRef* description) {
  return Read(__func__, environment, "description", description);
}

SUResult SUEnvironmentGetLinkedSun(SUEnvironmentRef environment, bool* linked_sun) {
  return Read(__func__, environment, "linked_sun", linked_sun);
}

SUResult SUEnvironmentGetLinkedSunPosition(SUEnvironmentRef environment, SUPoint2D* position) {
  return Call(__func__, environment, [&](const Object& object, const Fault&) {
    // The position is stored as two numbers, x before y.
    return DeliverNumbers(object, "linked_sun_position", &position->x, &position->y);
  });
}

SUResult SUEnvironmentGetReflectionExposure(SUEnvironmentRef environment, double* exposure) {
  return Read(__func__, environment, "reflection_exposure", exposure);
}

SUResult SUEnvironmentGetUseForReflections(SUEnvironmentRef environment, bool* use) {
  return Read(__func__, environment, "use_for_reflections", use);
}

SUResult SUEnvironmentGetSkydomeExposure(SUEnvironmentRef environment, double* exposure) {
  return Read(__func__, environment, "skydome_exposure", exposure);
}

SUResult SUEnvironmentGetUseAsSkydome(SUEnvironmentRef environment, bool* use) {
  return Read(__func__, environment, "use_as_skydome", use);
}

SUResult SUEnvironmentGetRotation(SUEnvironmentRef environment, double* degrees) {
  return Read(__func__, environment, "rotation", degrees);
}

SUResult SUEnvironmentWriteHDRImageToFile(SUEnvironmentRef environment, const char* folder, SUStringRef* path) {
  return Call(__func__, environment, [&](const Object& object, const Fault&) {
    // Keeps the file name and changes only the directory: "/a/sky.hdr" with the folder "/out"
    // becomes "/out/sky.hdr". The target is built from source, so source must be declared first.
    const std::filesystem::path source = object.GetOrEmpty<std::string>("path"), target = folder / source.filename();
    std::error_code error;
    // An existing file of that name is replaced. The folder has to exist, as copy_file creates no
    // directories. Passing the error code makes a failed copy come back as a value instead of an
    // exception.
    std::filesystem::copy_file(source, target, std::filesystem::copy_options::overwrite_existing, error);
    // The caller gets the full path of the copy, and only once the copy has succeeded.
    return error ? SU_ERROR_SERIALIZATION : DeliverValue(target.string(), path);
  });
}
#endif
