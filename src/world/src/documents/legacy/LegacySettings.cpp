/*
 * Converts the settings and lights of an old scene, each from one node to one plain struct. The
 * functions return their results and leave it to the caller to make entities; the environment
 * alone needs the shared conversion, for the image it may refer to. Choices that were once
 * separate node types become enum values or variant alternatives, and an input without a node
 * mostly leaves the default of the new struct.
 */
#include "documents/legacy/LegacySettings.h"

#include "documents/legacy/LegacyTextures.h"
#include "scenegraph/TransformNodeUtils.h"

namespace world {

namespace {

using scenegraph::InputId;
using scenegraph::Node;
using scenegraph::NodeTypeId;
using enum InputId;

// Accepts null, so that callers can test an input that may not be connected.
bool IsOfType(const Node* node, NodeTypeId type) { return node && node->GetTypeId() == type; }

// An old camera looks along its z axis, and y is up.
cgmath::LookAt ToLookAt(const cgmath::Affine3d& camera_to_world) {
  // Transforming the origin gives the place of the camera.
  const cgmath::Point3f position = TransformPoint(camera_to_world, {});
  // The columns are normalized, so a scale in the transform has no effect and the target is one
  // unit away. The identity gives position (0, 0, 0), target (0, 0, 1) and up (0, 1, 0).
  return {.position = position,
          .target = position + Normalize(Column(camera_to_world.m, 2)),
          .up = Normalize(Column(camera_to_world.m, 1))};
}

RenderMethod ToRenderMethod(NodeTypeId type) {
  switch (type) {
    case NodeTypeId::kAlbedo:
      return RenderMethod::kAlbedo;
    case NodeTypeId::kAmbientOcclusion:
      return RenderMethod::kAmbientOcclusion;
    case NodeTypeId::kGeometricNormals:
      return RenderMethod::kGeometricNormals;
    case NodeTypeId::kShadingNormals:
      return RenderMethod::kShadingNormals;
    case NodeTypeId::kTextureCoordinates:
      return RenderMethod::kTextureCoordinates;
    case NodeTypeId::kWorldCoordinates:
      return RenderMethod::kWorldCoordinates;
    // Types without a case of their own, and so without a debug view to match, are rendered with
    // global illumination.
    default:
      return RenderMethod::kGlobalIllumination;
  }
}

}  // namespace

Camera ConvertLegacyCamera(const Node& node, const Node* render_method) {
  // An unknown name for the projection falls back to perspective instead of failing.
  Camera camera = {
      .projection_type =
          FindByName<ProjectionType>(node.GetStringInputValue(kProjection)).value_or(ProjectionType::kPerspective),
      .ortho_height = node.GetFloatInputValue(kOrthographicHeight),
      .ortho_override_height = node.GetBoolInputValue(kOverrideOrthographicHeight),
      .perspective_horizontal_fov_deg = node.GetFloatInputValue(kHorizontalFieldOfView),
      .perspective_override_fov = node.GetBoolInputValue(kOverrideHorizontalFieldOfView),
      .perspective_enable_dof = node.GetBoolInputValue(kEnableDof),
      .perspective_lens_radius = node.GetFloatInputValue(kLensRadius),
      .perspective_auto_focus = node.GetBoolInputValue(kAutofocus),
      .near_clip_depth = node.GetFloatInputValue(kNearClipDepth),
  };
  // Without a render method the camera keeps its default resolution.
  if (render_method) {
    const auto [width, height] = render_method->GetInt2InputValue(kResolution);
    camera.resolution = {width, height};
  }

  const Node* filter = node.GetInputNode(kPixelFilter);
  // Three cases: no node keeps the default filter, the node for no filter turns it off, and any
  // other node sets both type and size. The size is not read in the second case.
  if (IsOfType(filter, NodeTypeId::kNoFilter)) {
    camera.pixel_filter_type = PixelFilterType::kNone;
  } else if (filter) {
    // Every filter that is not a box becomes a Gaussian.
    camera.pixel_filter_type =
        IsOfType(filter, NodeTypeId::kBoxFilter) ? PixelFilterType::kBox : PixelFilterType::kGaussian;
    camera.pixel_filter_size = filter->GetFloatInputValue(kFilterSize);
  }

  if (const Node* transformation = node.GetInputNode(kTransformation)) {
    // CalcAffine3dValue gives the matrix of the transformation node. Whether that was only a
    // default is for the caller to check, who then drops the view again.
    camera.look_at = ToLookAt(CalcAffine3dValue(*transformation));
  }
  return camera;
}

EnvironmentData ConvertLegacyEnvironment(const Node& node, LegacyConversion& conversion) {
  // A disabled environment still gets a type and data that belong together, so it holds a valid
  // sky if it is turned on later.
  if (node.GetTypeId() == NodeTypeId::kDisableEnvironment) {
    return {.enabled = false, .type = EnvironmentType::kProceduralSky, .data = NishitaSky{}};
  }

  EnvironmentData environment = {.enabled = node.GetBoolInputValue(kOn),
                                 .transparent = node.GetBoolInputValue(kTransparent)};
  // Read once here, because each kind of environment keeps the power in its own data.
  const float power = node.GetFloatInputValue(kPower);
  const Node* texture = node.GetInputNode(kTexture);
  // An image keeps its color space and transformation. A constant texture gives only its color,
  // and any other texture or none leaves the default color, with the power still taken over.
  if (IsOfType(texture, NodeTypeId::kImageTexture)) {
    environment.type = EnvironmentType::kTexture;
    environment.data = TextureEnvironment{.image_id = GetOrCreateLegacyImageEntity(*texture, conversion),
                                          .color_space = GetLegacyColorSpace(*texture),
                                          .transform = ConvertLegacyTransform3D(node.GetInputNode(kTransformation)),
                                          .power = power};
  } else if (IsOfType(texture, NodeTypeId::kConstantTexture)) {
    environment.data = ColorEnvironment{.rgb = GetLegacyColor(*texture), .power = power};
  } else {
    environment.data = ColorEnvironment{.power = power};
  }
  return environment;
}

RenderMethodData ConvertLegacyRenderMethod(const Node& node) {
  RenderMethodData data = {.method = ToRenderMethod(node.GetTypeId()),
                           .samples_per_pixel = node.GetIntInputValue(kSamplesPerPixel)};
  // Not every render method has these inputs. The check keeps the defaults where reading them
  // would ask for an input that isn't there.
  if (node.HasInput(kAoDistance)) data.ao_distance = node.GetFloatInputValue(kAoDistance);
  if (node.HasInput(kHighlightClamp)) data.highlight_clamp = node.GetFloatInputValue(kHighlightClamp);
  return data;
}

ToneMappingData ConvertLegacyToneMapping(const Node& node) {
  // Denoising is turned off explicitly, since old scenes had no such setting, just as the JSON
  // reader does for documents without one.
  ToneMappingData data = {
      .denoise = false, .exposure = node.GetFloatInputValue(kExposure), .vignette = node.GetFloatInputValue(kVignette)};

  const Node* tonemap_operator = node.GetInputNode(kTonemapOperator);
  // Only Reinhard has a white point. Any other operator becomes linear, and no operator at all
  // keeps the default.
  if (IsOfType(tonemap_operator, NodeTypeId::kReinhard)) {
    data.tonemap_operator_type = ToneMappingOperator::kReinhard;
    data.reinhard_white_point = tonemap_operator->GetFloatInputValue(kWhitePoint);
  } else if (tonemap_operator) {
    data.tonemap_operator_type = ToneMappingOperator::kLinear;
  }

  // Other backplates, or none, leave the default type and size.
  if (const Node* backplate = node.GetInputNode(kBackplate); IsOfType(backplate, NodeTypeId::kCheckersBackplate)) {
    data.backplate_type = BackplateType::kCheckers;
    data.checkers_size = backplate->GetIntInputValue(kCheckSize);
  }
  return data;
}

Light ConvertLegacyLight(const Node& node) {
  // The mode is a string in the old node, and anything but "Color" means temperature. Both values
  // are copied whatever the mode is, so switching it later finds the one from the document.
  Light light = {.enabled = node.GetBoolInputValue(kOn),
                 .mode = node.GetStringInputValue(kColorMode) == "Color" ? LightMode::kColor : LightMode::kTemperature,
                 .temperature = node.GetFloatInputValue(kTemperature),
                 .color = GetLegacyColor(node)};

  // All kinds have an intensity, but it is stored in the data of the kind and so has to be passed
  // to each branch.
  const float intensity = node.GetFloatInputValue(kIntensity);
  if (node.GetTypeId() == NodeTypeId::kDirectionalLight) {
    light.data = DirectionalLight{.intensity = intensity, .angle_degrees = node.GetFloatInputValue(kAngle)};
  } else if (node.GetTypeId() == NodeTypeId::kSpotLight) {
    light.data = SpotLight{.intensity = intensity,
                           .radius = node.GetFloatInputValue(kRadius),
                           .cone_angle_degrees = node.GetFloatInputValue(kConeAngle),
                           .falloff = node.GetFloatInputValue(kFalloff)};
  } else {
    // What is neither directional nor a spot is read as a point light.
    light.data = PointLight{.intensity = intensity, .radius = node.GetFloatInputValue(kRadius)};
  }
  // Derived from the data, so that the two can't disagree. It has to come after the branches, and
  // LightType must follow the order of the variant.
  light.type = LightType(light.data.index());
  return light;
}

}  // namespace world
