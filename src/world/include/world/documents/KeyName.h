/*
 * Maps component types to the strings that stand for them in documents, at compile time. Code that
 * is generic over a component reads KeyName<Component>::value, so no key is spelled out twice.
 * Each string belongs to one type only, and a text written with an old string no longer matches
 * once that string changes.
 */
#pragma once

#include "world/sketchup/SketchUpIds.h"

namespace imaging {
struct ToneMappingData;
}

namespace util {
class UUID;
}

// The keys of an entity's components in documents.
namespace world {

// Declarations are enough, since a template argument may be an incomplete type. The header thus
// stays free of the components' own headers.
struct AutoExposureData;
struct BloomGlareData;
struct Camera;
struct EntityName;
struct EnvironmentData;
struct FollowedSketchUpEnvironment;
struct FormerSketchUpSun;
struct HiddenByHost;
struct HostLight;
struct ImageData;
struct Light;
struct Material;
struct RenderMethodData;
struct Scatter;
struct SketchUpEnvironmentLinkedSun;
struct SketchUpPictures;
struct SketchUpSun;
struct Texture;

// Has no definition on purpose: asking for the key of a type without a specialization below fails
// to compile instead of yielding a wrong key.
template <class Component>
struct KeyName;

// clang-format off
template <> struct KeyName<AutoExposureData> { static constexpr const char* value = "auto_exposure_data"; };
template <> struct KeyName<BloomGlareData> { static constexpr const char* value = "bloom_glare_data"; };
template <> struct KeyName<Camera> { static constexpr const char* value = "camera"; };
template <> struct KeyName<EntityName> { static constexpr const char* value = "name"; };
template <> struct KeyName<EnvironmentData> { static constexpr const char* value = "environment"; };
template <> struct KeyName<FollowedSketchUpEnvironment> { static constexpr const char* value = "sketchup_environment"; };
template <> struct KeyName<FormerSketchUpSun> { static constexpr const char* value = "former_sketchup_shadow_light"; };
// The key says "sketchup" where the type says host. Renaming a type is harmless to documents,
// while changing its string is not.
template <> struct KeyName<HiddenByHost> { static constexpr const char* value = "hidden_by_sketchup"; };
template <> struct KeyName<HostLight> { static constexpr const char* value = "sketchup_light"; };
template <> struct KeyName<ImageData> { static constexpr const char* value = "image"; };
template <> struct KeyName<Light> { static constexpr const char* value = "light"; };
template <> struct KeyName<Material> { static constexpr const char* value = "material"; };
template <> struct KeyName<RenderMethodData> { static constexpr const char* value = "render_method"; };
template <> struct KeyName<Scatter> { static constexpr const char* value = "scatter"; };
template <> struct KeyName<SketchUpComponentInstanceId> { static constexpr const char* value = "sketchup_component_instance_id"; };
template <> struct KeyName<SketchUpEnvironmentLinkedSun> { static constexpr const char* value = "sketchup_environment_light"; };
// The key speaks of a light although the type speaks of an instance, so it can't be derived from
// the type's name.
template <> struct KeyName<SketchUpPersistentInstanceId> { static constexpr const char* value = "sketchup_persistent_light_id"; };
template <> struct KeyName<SketchUpPersistentMaterialId> { static constexpr const char* value = "sketchup_persistent_material_id"; };
template <> struct KeyName<SketchUpPictures> { static constexpr const char* value = "sketchup_pictures"; };
// Differs from the key of FormerSketchUpSun only by the prefix "former_", so the two can stand
// side by side on one entity.
template <> struct KeyName<SketchUpSun> { static constexpr const char* value = "sketchup_shadow_light"; };
template <> struct KeyName<Texture> { static constexpr const char* value = "texture"; };
template <> struct KeyName<imaging::ToneMappingData> { static constexpr const char* value = "tone_mapping_data"; };
template <> struct KeyName<util::UUID> { static constexpr const char* value = "uuid"; };
// clang-format on

}  // namespace world
