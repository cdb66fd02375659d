/*
 * Turns a scene of the host into a plain record, and reads the model's slideshow options.
 * ConvertScene asks the API for one property after another and leaves the camera and the shadows
 * to their own converters. ReadPageOptions goes from the options manager to a provider and on to a
 * typed value. A missing provider or key travels through that path as an empty value, and becomes
 * zero or false only at the end.
 */
#include "readers/Scenes.h"

#include "readers/Camera.h"
#include "readers/Entities.h"
#include "readers/Shadows.h"

namespace api {
namespace {

// Bit 5, so 32: flags of 33 have it set, flags of 31 don't.
constexpr std::uint32_t kLayerVisibilityFlag = 1 << 5;

std::string GetSceneDescription(SUSceneRef scene) {
  return GetStringFromSUApi([&](SUStringRef text) {
    // A scene without a description is no error: the text stays as it was created. Other failures
    // still go to Check.
    if (const SUResult result = SUSceneGetDescription(scene, &text); result != SU_ERROR_NO_DATA) Check(result);
  });
}

// Null when there is none.
SUOptionsProviderRef GetProvider(SUOptionsManagerRef manager, const char* name) {
  SUOptionsProviderRef provider{};
  if (SUOptionsManagerGetOptionsProviderByName(manager, name, &provider) != SU_ERROR_NONE) return {};
  return provider;
}

template <class T>
std::optional<T> ReadOption(SUOptionsProviderRef provider, const char* key, SUResult (*getter)(SUTypedValueRef, T*)) {
  // Answered here, so that callers can pass on what GetProvider gave without testing it.
  if (!SUIsValid(provider)) return std::nullopt;

  Owned<SUTypedValueRef, SUTypedValueRelease, OnFailure::kFallBack> value;
  Check(SUTypedValueCreate(&value.ref));
  // The provider has no such key. The typed value is released on this way out too, since Owned
  // holds it.
  if (SUOptionsProviderGetValue(provider, key, &value.ref) != SU_ERROR_NONE) return std::nullopt;
  return TryGet(getter, value.ref);
}

}  // namespace

world::SketchUpScene ConvertScene(SUSceneRef scene, double delay_time, double transition_time) {
  const std::uint32_t flags = Get(SUSceneGetFlags, scene);
  // Read ahead of the record because it may be missing; the scene then gets default shadows. A
  // missing camera is handed to ConvertCamera as a null reference.
  const auto shadows = TryGet(SUSceneGetShadowInfo, scene);
  return {.id = GetId(scene),
          .name = GetText(SUSceneGetName, scene),
          .description = GetSceneDescription(scene),
          .delay_time = delay_time,
          .transition_time = transition_time,
          .use_camera = Get(SUSceneGetUseCamera, scene),
          .include_in_animation = Get(SUSceneGetIncludeInAnimation, scene),
          .use_shadow_info = Get(SUSceneGetUseShadowInfo, scene),
          .use_rendering_options = Get(SUSceneGetUseRenderingOptions, scene),
          .use_axes = Get(SUSceneGetUseAxes, scene),
          .use_hidden = Get(SUSceneGetUseHidden, scene),
          .use_hidden_geometry = Get(SUSceneGetUseHiddenGeometry, scene),
          .use_hidden_objects = Get(SUSceneGetUseHiddenObjects, scene),
          .use_hidden_layers = Get(SUSceneGetUseHiddenLayers, scene),
          .use_layer_visibility = (flags & kLayerVisibilityFlag) != 0,
          .use_section_planes = Get(SUSceneGetUseSectionPlanes, scene),
          .flags = flags,
          .camera = ConvertCamera(TryGet(SUSceneGetCamera, scene).value_or(SUCameraRef{})),
          .shadows = shadows ? ConvertShadows(*shadows) : world::SketchUpShadows{}};
}

world::PageOptions ReadPageOptions(SUModelRef model) {
  const auto manager = TryGet(SUModelGetOptionsManager, model);
  if (!manager) return {};

  // The host's versions differ in where they keep the time of a slide, and in how they spell that.
  const SUOptionsProviderRef pages = GetProvider(*manager, "PageOptions");
  SUOptionsProviderRef slideshow = GetProvider(*manager, "SlideshowOptions");
  // The second spelling counts only when the host doesn't know the first.
  if (!SUIsValid(slideshow)) slideshow = GetProvider(*manager, "SlideShowOptions");
  auto slide_time = ReadOption(slideshow, "SlideTime", SUTypedValueGetDouble);
  // Falls back only when nothing was read. A stored time of 0 is a value, so it stays and the page
  // options aren't asked.
  if (!slide_time) slide_time = ReadOption(pages, "SlideTime", SUTypedValueGetDouble);

  return {.show_transition = ReadOption(pages, "ShowTransition", SUTypedValueGetBool).value_or(false),
          .transition_time = ReadOption(pages, "TransitionTime", SUTypedValueGetDouble).value_or(0),
          .slide_time = slide_time.value_or(0)};
}

}  // namespace api
