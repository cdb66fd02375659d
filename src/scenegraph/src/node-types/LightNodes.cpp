/*
 * Builds the catalogue entries for light sources and for environment lighting. Rows that several
 * lights have in common are created once as local constants and then copied into each entry that
 * lists them, so those lights keep the same ids, defaults and ranges. The directional, sphere and
 * spot lights output kLight, which is also what the light group takes and outputs, so groups can
 * be nested by type. The two environment entries output kEnvironment instead and therefore don't
 * match a light group's socket.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// The bare kColor below is an InputId. InputTypeId::kColor and NodeTypeId::kColor need their
// prefixes, because all three enums have an enumerator of that name.
std::vector<NodeInfo> MakeLightNodeInfos() {
  using enum InputId;
  // Shared by the directional, sphere and spot lights. The texture environment builds its own
  // switch with the same id, so a change here doesn't reach it.
  const InputInfo on = Switch(kOn, "On", true, "Turns this light on or off.");
  // A socket, not an inline value: the colour comes from a node, and kColor is the node type named
  // as the default.
  const InputInfo color =
      Socket(kColor, "Color", InputTypeId::kColor, NodeTypeId::kColor, "Color emitted by the this light.");
  // The default of 2000 lies near the lower end of the range, which means a warm, reddish light.
  // Higher temperatures shift towards blue.
  const InputInfo temperature =
      Float(kTemperature, "Temperature", 2000, {1500, 10000}, "Color temperature in Kelvin (K).");
  // Picks which of the two rows above describes the light's colour. The default is "Temperature",
  // so the temperature row is the one selected until the mode is changed.
  const InputInfo color_mode = Choice(kColorMode, "Color Mode", "Temperature", {"Color", "Temperature"},
                                      "Chooses between the color input mode.");
  // Used by the sphere and spot lights only. The directional light has no radius and describes
  // shadow softness by an angle instead. The unit is set before the row is stored, so both copies
  // carry centimetres.
  const InputInfo radius = Float(kRadius, "Radius", 0, {0, 50},
                                 "The radius controls the softness of the shadows cast by the light. 0 means hard "
                                 "shadows, increasing the value softens the shadows")
                               .In(Unit::kCentimeter);

  // The named rows are copied, so an edit to one above changes each light listing it; a difference
  // for a single light needs a row of its own. Intensity is written out per light for that reason:
  // the spot light starts at 10 and the other two at 1, and the directional light states its unit
  // through a one-option Choice instead of watts. The four kLight entries set flag to false, while
  // the environment entries leave it at the default of NodeInfo. Designated initializers must
  // follow the member order of the struct, so flag comes after inputs.
  return {
      {
          .type = NodeTypeId::kDirectionalLight,
          .name = "Directional Light",
          .description = "The directional light casts parallel light rays in a single direction.This is a light source "
                         "at an 'infinite' distance, like the sun.",
          .output = InputTypeId::kLight,
          .inputs =
              {
                  on,
                  color,
                  temperature,
                  color_mode,
                  Float(kIntensity, "Intensity", 1, {0, 1e6f}, "Controls the brightness of this directional light."),
                  Choice(kUnit, "Unit", "Watt / Area", {"Watt / Area"},
                         "The unit used to describe the intensity of the light."),
                  Float(kAngle, "Angle", 0, {0, 90},
                        "Controls the softness of the shadows. Sunlight has an angular diameter of 0.53 degrees.")
                      .In(Unit::kDegree),
                  Float3(kDirection, "Direction", {0, 0, 0}, {-1e6f, 1e6f}, "Direction of the light.").Hidden(),
              },
          .flag = false,
      },
      {
          .type = NodeTypeId::kLightGroup,
          .name = "Light Group",
          .description = "Groups different lights into a single node.",
          .output = InputTypeId::kLight,
          .inputs = {Socket(kLight, "Light", InputTypeId::kLight, std::nullopt, "Light input.").Dynamic()},
          .flag = false,
      },
      {
          .type = NodeTypeId::kSphereLight,
          .name = "Sphere Light",
          .description = "Emits light with equal power in all directions.",
          .output = InputTypeId::kLight,
          .inputs =
              {
                  on,
                  color,
                  temperature,
                  color_mode,
                  Float(kIntensity, "Intensity", 1, {0, 1e6f}, "Controls the strength of the light.").In(Unit::kWatt),
                  radius,
                  Socket(kTransformation, "Transformation", InputTypeId::kTransform3d,
                         NodeTypeId::kComposite3dTransformation,
                         "3-dimensional transformation to position the sphere light in the scene.")
                      .Hidden(),
              },
          .flag = false,
      },
      {
          .type = NodeTypeId::kSpotLight,
          .name = "Spot Light",
          .description = "Emits in a cone of directions with a falloff towards the edges.",
          .output = InputTypeId::kLight,
          .inputs =
              {
                  on,
                  color,
                  temperature,
                  color_mode,
                  Float(kIntensity, "Intensity", 10, {0, 1e6f}, "Controls the strength of the light.").In(Unit::kWatt),
                  radius,
                  Float(kConeAngle, "Cone Angle", 30, {1, 90},
                        "Angle of the spot light cone. Within this cone, the spot light emits at full intensity.")
                      .In(Unit::kDegree),
                  Float(kFalloff, "Falloff", 0.3f, {0, 1},
                        "The falloff controls how fast the light's strength falls from the center of the light beam "
                        "(full power), until the edges of the light beam. Setting this value to 0 means there's no "
                        "falloff resulting in a sharp edge of the light beam."),
                  Socket(kTransformation, "Transformation", InputTypeId::kTransform3d,
                         NodeTypeId::kComposite3dTransformation,
                         "3-dimensional transformation to position the spot light in the scene.")
                      .Hidden(),
              },
          .flag = false,
      },
      {
          .type = NodeTypeId::kDisableEnvironment,
          .name = "Disable Environment",
          .description = "Disables the environment lighting for the current scene.",
          .output = InputTypeId::kEnvironment,
      },
      {
          .type = NodeTypeId::kTextureEnvironment,
          .name = "Texture Environment",
          .description = "Texture environment.",
          .output = InputTypeId::kEnvironment,
          .inputs =
              {
                  Switch(kOn, "On", true, "Turns the environment light on or off."),
                  Texture(kTexture, "Texture", {0.8f, 0.8f, 0.7f}, "Texture used for environment lighting.")
                      .MeantFor({NodeTypeId::kConstantTexture, NodeTypeId::kImageTexture}),
                  Float(kPower, "Power", 1, {0, 1000},
                        "Power is a scale factor that is multiplied with the value of the environment texture."),
                  Socket(kTransformation, "Transformation", InputTypeId::kTransform3d,
                         NodeTypeId::kComposite3dTransformation,
                         "3-dimensional transformation of the environment map."),
                  Socket(kTransparent, "Transparent", InputTypeId::kBool, NodeTypeId::kBool,
                         "Make the background environment transparent, useful for compositing the render on top of an "
                         "existing image."),
              },
      },
  };
}

}  // namespace scenegraph
