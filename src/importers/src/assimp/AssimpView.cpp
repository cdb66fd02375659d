/*
 * Turns the lights and the first camera of an Assimp scene into entities of the world. Both go
 * through GetFrame, which places them by the node that shares their name, and both leave
 * differences between file formats to helpers that take the context's extension. ConvertLights
 * counts in the context the lights it makes. CreateCamera reads the context's bounds when the file
 * has no usable camera, so these must be filled before it is called.
 */
#include "assimp/AssimpView.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "assimp/AssimpDialect.h"
#include "cgmath/Angle.h"
#include "cgmath/Basis.h"
#include "cgmath/BoxCorners.h"
#include "importers/ImporterFactory.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"

namespace importer {
namespace {

cgmath::Vector3f ToVector(const aiVector3D& v) { return {v.x, v.y, v.z}; }
cgmath::Point3f ToPoint(const aiVector3D& v) { return {v.x, v.y, v.z}; }

// The frame of the node that a light or camera is named after.
cgmath::Affine3d GetFrame(const AssimpImportContext& context, const aiString& name) {
  return context.root_transform * ToAffine(ComputeGlobalTransform(context.scene.mRootNode->FindNode(name)));
}

// A basis whose third axis is the direction and whose second points against `up`, if that tells anything.
cgmath::Matrix3x3 MakeSpotBasis(const cgmath::Vector3f& direction, const cgmath::Vector3f& up) {
  // For direction (0, 0, -1) and up (0, 1, 0) this gives x = (1, 0, 0) and a second axis of (0,
  // -1, 0). An `up` that is zero or parallel to the direction leaves no cross product to
  // normalize, hence the fallback.
  const cgmath::Vector3f right = cgmath::Cross(direction, up);
  if (cgmath::Length(right) <= 1e-6f) return cgmath::BasisAroundZ(direction);
  const cgmath::Vector3f x = cgmath::Normalize(right);
  return cgmath::FromColumns(x, cgmath::Cross(direction, x), direction);
}

// Divides photometric values into radiometric ones: a glTF point light of 54.35 candela gives
// 54.35 * 4π / 683, about 1 watt.
constexpr float kLumensPerWatt = 683;

void ConvertLight(AssimpImportContext& context, const aiLight& source, std::size_t number) {
  const bool is_gltf = IsGltf(context.extension);
  const cgmath::Affine3d frame = GetFrame(context, source.mName);
  cgmath::Vector3f direction = cgmath::Normalize(cgmath::TransformVector(frame, ToVector(source.mDirection)));
  if (direction == cgmath::Vector3f{}) direction = {0, 0, -1};
  const cgmath::Vector3f position =
      cgmath::ToVector(cgmath::TransformPoint(frame, ToPoint(GetPosition(source, context.extension))));

  world::Light light;
  light.mode = world::LightMode::kColor;
  const aiColor3D& color = source.mColorDiffuse;
  // The brightest channel becomes the strength, so (2, 1, 0) splits into strength 2 and colour (1,
  // 0.5, 0). Black stays white with strength 0, which avoids a division by zero.
  const float strength = std::max({color.r, color.g, color.b, 0.0f});
  light.color = strength > 0 ? cgmath::RgbColor<float>{color.r / strength, color.g / strength, color.b / strength}
                             : cgmath::RgbColor<float>{1, 1, 1};
  // glTF gives candela, the others watts.
  const float watts = is_gltf ? strength * 4 * std::numbers::pi_v<float> / kLumensPerWatt : strength;

  cgmath::Affine3d light_to_world{cgmath::kIdentity3x3, position};
  if (source.mType == aiLightSource_DIRECTIONAL) {
    light.ChangeType(world::LightType::kDirectional);
    std::get<world::DirectionalLight>(light.data).intensity = is_gltf ? strength / kLumensPerWatt : strength;
    // The third axis points back towards the light here, while that of a spot light points along
    // its beam. The position is dropped.
    light_to_world = {cgmath::BasisAroundZ(-direction), {}};
  } else if (source.mType == aiLightSource_POINT) {
    light.ChangeType(world::LightType::kPoint);
    std::get<world::PointLight>(light.data).intensity = watts;
  } else if (source.mType == aiLightSource_SPOT) {
    constexpr float kWidestCone = 1.553343f;  // 89 degrees
    const ConeAngles cone = GetConeAngles(source, context.extension);
    // The outer angle is clamped first because it is the upper limit for the inner one. Falloff
    // then stays within 0 and 1: 30 degrees inside 40 gives 0.25.
    const float outer = std::clamp(cone.outer, 0.0f, kWidestCone), inner = std::clamp(cone.inner, 0.0f, outer);
    light.ChangeType(world::LightType::kSpot);
    auto& spot = std::get<world::SpotLight>(light.data);
    spot.intensity = watts;
    spot.cone_angle_degrees = cgmath::RadiansToDegrees(outer);
    spot.falloff = outer > 0 ? 1 - inner / outer : 0.0f;
    light_to_world.m = MakeSpotBasis(direction, cgmath::TransformVector(frame, ToVector(source.mUp)));
  } else {
    spdlog::warn("Skipping light '{}' with unsupported type {}", source.mName.C_Str(), static_cast<int>(source.mType));
    return;
  }

  // The number counts all lights of the file from 1, skipped ones too, so names can have gaps.
  const std::string name = source.mName.length > 0 ? source.mName.C_Str() : fmt::format("Light-{}", number);
  light.name = name;
  world::CreateLightEntity(context.world, name, light, light_to_world);
  ++context.light_count;
}

void TakeView(const AssimpImportContext& context, const aiCamera& source, world::Camera& camera) {
  const cgmath::Affine3d frame = GetFrame(context, source.mName);
  const auto turn = [&](const aiVector3D& v) { return cgmath::Normalize(cgmath::TransformVector(frame, ToVector(v))); };
  const cgmath::Point3f eye = cgmath::TransformPoint(frame, ToPoint(GetPosition(source, context.extension)));
  // The frame may scale, so directions are normalized and the target lies one unit ahead of the
  // eye.
  camera.look_at = {eye, eye + turn(source.mLookAt), turn(source.mUp)};

  const float fov = cgmath::RadiansToDegrees(GetHorizontalFov(source, context.extension));
  camera.perspective_horizontal_fov_deg = std::clamp(fov, 1.0f, 170.0f);
  if (source.mAspect > 0) {
    // Needs the resolution that CreateCamera sets beforehand: the width stays and the height
    // follows, 960 for a width of 1920 and an aspect of 2. An aspect of 0 keeps the default
    // height.
    const float height = std::round(static_cast<float>(camera.resolution.width) / source.mAspect);
    camera.resolution.height = static_cast<int>(std::clamp(height, 100.0f, 16384.0f));
  }
}

// Looks at the scene from above its front right corner, from as far as it takes to see all of it.
void FrameScene(cgmath::Bounds3f bounds, world::Camera& camera) {
  if (IsEmpty(bounds)) bounds = {{-1, -1, -1}, {1, 1, 1}};
  const cgmath::Vector3f forward{-0.4551041f, 0.7964322f, -0.3982161f}, right{0.8682432f, 0.49613896f, 0},
      up{-0.19757052f, 0.3457484f, 0.9172917f};
  // Tangents of half the view, 22.5 degrees sideways at 16:9, narrowed by 5% for a margin. The
  // camera's own field of view and resolution aren't read, so changes to those must be repeated
  // here.
  const float tan_h = std::tan(0.3926991f) * 0.95f, tan_v = tan_h / 1.7777778f;

  const cgmath::Point3f centre = bounds.min + (bounds.max - bounds.min) * 0.5f;
  float distance = 0;
  for (const cgmath::Point3f& corner : GetCorners(bounds)) {
    const cgmath::Vector3f p = corner - centre;
    const float needed = std::max(std::abs(cgmath::Dot(right, p)) / tan_h, std::abs(cgmath::Dot(up, p)) / tan_v);
    // A corner nearer to the eye than the centre needs more distance. For the cube from -1 to 1,
    // corner (1, -1, -1) decides: 6.60 for its height plus 0.85 for its depth, 7.45 in all.
    distance = std::max(distance, needed - cgmath::Dot(forward, p));
  }
  // A box that is a single point would put the eye on its own target.
  if (!(distance > 0)) distance = 1;
  camera.look_at = {centre - forward * distance, centre, {0, 0, 1}};
}

}  // namespace

void ConvertLights(AssimpImportContext& context) {
  for (unsigned i = 0; i < context.scene.mNumLights; ++i) ConvertLight(context, *context.scene.mLights[i], i + 1);
}

void CreateCamera(const AssimpImportContext& context) {
  world::Camera camera;
  camera.resolution = kDefaultPictureSize;
  if (context.scene.mNumCameras > 0 && HasView(*context.scene.mCameras[0], context.extension)) {
    TakeView(context, *context.scene.mCameras[0], camera);
  } else {
    FrameScene(context.bounds, camera);
  }
  world::CreateCameraEntity(context.world, camera).MarkDirty();
}

}  // namespace importer
