/*
 * Reads cameras, shadow settings and scenes. A scene leads to a camera and shadow info of its own,
 * which are read with the same functions as the model's. Some camera values exist only in one
 * mode, and asking in the wrong mode yields SU_ERROR_NO_DATA instead of a number. What a scene
 * applies is told by separate flags, which the getters for its contents do not consult.
 */
#include "Call.h"

using namespace sketchup;

SUResult SUCameraGetPerspective(SUCameraRef camera, bool* perspective) {
  return Read(__func__, camera, "perspective", perspective);
}

SUResult SUCameraGet2D(SUCameraRef camera, bool* is_2d) { return Read(__func__, camera, "is_2d", is_2d); }

SUResult SUCameraGetFOVIsHeight(SUCameraRef camera, bool* fov_is_height) {
  return Read(__func__, camera, "fov_is_height", fov_is_height);
}

SUResult SUCameraGetOrientation(SUCameraRef camera, SUPoint3D* eye, SUPoint3D* target, SUVector3D* up) {
  return Call(__func__, camera, [&](const Object& object, const Fault&) {
    // Eye, target and up are three properties with three numbers each. The returned result is that
    // of the last one.
    DeliverNumbers(object, "eye", &eye->x, &eye->y, &eye->z);
    DeliverNumbers(object, "target", &target->x, &target->y, &target->z);
    return DeliverNumbers(object, "up", &up->x, &up->y, &up->z);
  });
}

SUResult SUCameraGetPerspectiveFrustumFOV(SUCameraRef camera, double* degrees) {
  return Call(__func__, camera, [&](const Object& object, const Fault&) {
    // An angle has meaning only for a perspective camera. This and
    // SUCameraGetOrthographicFrustumHeight test the same flag in opposite ways, so only one of
    // them looks up its property for a given camera.
    return object.GetOrEmpty<bool>("perspective") ? DeliverProperty(object, "fov", degrees) : SU_ERROR_NO_DATA;
  });
}

SUResult SUCameraGetOrthographicFrustumHeight(SUCameraRef camera, double* height) {
  return Call(__func__, camera, [&](const Object& object, const Fault&) {
    // A camera without the flag counts as orthographic.
    return !object.GetOrEmpty<bool>("perspective") ? DeliverProperty(object, "height", height) : SU_ERROR_NO_DATA;
  });
}

SUResult SUCameraGetScale2D(SUCameraRef camera, double* scale) {
  return Call(__func__, camera, [&](const Object& object, const Fault&) {
    // Depends on the 2D flag alone, whatever the projection.
    return object.GetOrEmpty<bool>("is_2d") ? DeliverProperty(object, "scale_2d", scale) : SU_ERROR_NO_DATA;
  });
}

SUResult SUShadowInfoGetValue(SUShadowInfoRef shadows, const char* key, SUTypedValueRef* value) {
  // The key is the property name itself, so there is no fixed list of settings here.
  return Read(__func__, shadows, key, value);
}

SUResult SUSceneGetName(SUSceneRef scene, SUStringRef* name) { return Read(__func__, scene, "name", name); }

SUResult SUSceneGetDescription(SUSceneRef scene, SUStringRef* description) {
  return Read(__func__, scene, "description", description);
}

// Does not look at "use_camera". A caller who wants to know whether the scene applies its camera
// has to ask SUSceneGetUseCamera as well.
SUResult SUSceneGetCamera(SUSceneRef scene, SUCameraRef* camera) { return Read(__func__, scene, "camera", camera); }

SUResult SUSceneGetShadowInfo(SUSceneRef scene, SUShadowInfoRef* shadow_info) {
  return Read(__func__, scene, "shadow_info", shadow_info);
}

// A stored number of its own, not put together from the single flags below.
SUResult SUSceneGetFlags(SUSceneRef scene, uint32_t* flags) { return Read(__func__, scene, "flags", flags); }

SUResult SUSceneGetIncludeInAnimation(SUSceneRef scene, bool* include) {
  return Read(__func__, scene, "include_in_animation", include);
}

SUResult SUSceneGetUseCamera(SUSceneRef scene, bool* use) { return Read(__func__, scene, "use_camera", use); }

SUResult SUSceneGetUseShadowInfo(SUSceneRef scene, bool* use) { return Read(__func__, scene, "use_shadow_info", use); }

SUResult SUSceneGetUseRenderingOptions(SUSceneRef scene, bool* use) {
  return Read(__func__, scene, "use_rendering_options", use);
}

SUResult SUSceneGetUseAxes(SUSceneRef scene, bool* use) { return Read(__func__, scene, "use_axes", use); }

// Hidden things, hidden geometry and hidden objects are three independent properties, and none is
// derived from another here.
SUResult SUSceneGetUseHidden(SUSceneRef scene, bool* use) { return Read(__func__, scene, "use_hidden", use); }

SUResult SUSceneGetUseHiddenGeometry(SUSceneRef scene, bool* use) {
  return Read(__func__, scene, "use_hidden_geometry", use);
}

SUResult SUSceneGetUseHiddenObjects(SUSceneRef scene, bool* use) {
  return Read(__func__, scene, "use_hidden_objects", use);
}

SUResult SUSceneGetUseHiddenLayers(SUSceneRef scene, bool* use) {
  return Read(__func__, scene, "use_hidden_layers", use);
}

SUResult SUSceneGetUseSectionPlanes(SUSceneRef scene, bool* use) {
  return Read(__func__, scene, "use_section_planes", use);
}
