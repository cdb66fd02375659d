/*
 * Builds the catalogue entries for the camera, the pixel filters, the tone mapping settings with
 * their operators, and the backplates, all as plain data. Entries refer to each other by type
 * instead of by pointer: a socket names the InputTypeId it takes, and entries whose output has
 * that InputTypeId are the matching kind. The camera's pixel filter socket thus pairs with the
 * box, Gaussian and no-filter entries, while the tonemapping entry pairs with the operator and
 * backplate entries. The camera and tonemapping entries don't refer to each other. One function
 * without arguments builds everything from constants, so there is no shared state and no call
 * order.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// Returns a new vector by value on each call, so a caller may change its own result without
// affecting a later one. The using-enum declaration lets the rows name their InputId without a
// prefix. InputTypeId and NodeTypeId must stay qualified because the enums share enumerator names:
// kPixelFilter, kTonemapOperator and kBackplate exist in both InputId and InputTypeId, and
// kTonemapping is used from both NodeTypeId and InputTypeId. Pulling in InputTypeId the same way
// would make those names clash and stop the build.
std::vector<NodeInfo> MakeCameraNodeInfos() {
  using enum InputId;
  // Keep each default inside the range next to it: the field of view starts at 90 within 1 to 180,
  // and the Gaussian falloff at 0.5 within 0.01 to 4. A Float2 row has one range for both
  // components, so 1.25 by 1.25 is held against 0.1 to 5 twice. The default text of a Choice must
  // match one of its options exactly, as "Perspective" does. A socket's default node must output
  // the socket's type: kBoxFilter outputs kPixelFilter, kReinhard outputs kTonemapOperator and
  // kNoBackplate outputs kBackplate. Changing an output therefore means checking the sockets that
  // default to that node.
  return {
      {
          .type = NodeTypeId::kPerspectiveCamera,
          .name = "Perspective Camera",
          .description = "Physically-based rendering camera",
          .output = InputTypeId::kCamera,
          .inputs =
              {
                  Choice(kProjection, "Projection", "Perspective", {"Panoramic", "Perspective", "Orthographic"},
                         "Camera projection type."),
                  Float(kHorizontalFieldOfView, "Horizontal Field of View", 90, {1, 180},
                        "Horizontal field of view (fov) angle, specified in degrees.")
                      .In(Unit::kDegree),
                  Socket(
                      kOverrideHorizontalFieldOfView, "Override Horizontal Field of View", InputTypeId::kBool,
                      NodeTypeId::kBool,
                      "Overrides the horizontal field of view, instead of synchronizing it from the host application."),
                  Float(kNearClipDepth, "Near Clip Depth", 0, {0, 1e6f},
                        "Depth value for the near-clipping plane. The clipping plane is orthogonal to the camera "
                        "direction, and everything in front of it is clipped at render time.")
                      .In(Unit::kCentimeter),
                  Socket(kTransformation, "Transformation", InputTypeId::kTransform3d,
                         NodeTypeId::kComposite3dTransformation,
                         "3-dimensional Camera to world transformation to place the camera in the scene.")
                      .Hidden(),
                  Socket(kEnableDof, "Enable DOF", InputTypeId::kBool, NodeTypeId::kBool,
                         "Enables or disables the depth-of-field (DOF) effect"),
                  Float(kLensRadius, "Lens Radius", 0, {0, 100},
                        "Lens radius for depth-of-field (DOF). Smaller values increase the depth-of-field, and larger "
                        "values decrease the depth of field. A value of 0 results in a perfect pinhole camera where "
                        "everything is in focus.")
                      .In(Unit::kCentimeter)
                      .Group("Depth of Field"),
                  Socket(kAutofocus, "Autofocus", InputTypeId::kBool, NodeTypeId::kBool,
                         "Automatically focuses the camera on the center of the image, if possible."),
                  Float(kFocalDistance, "Focal Distance", 1, {0.001f, 1e10f},
                        "The focal distance is from the camera origin to the focal plane. The scene objects are in "
                        "perfect focus at the focal plane.")
                      .In(Unit::kCentimeter)
                      .Group("Depth of Field"),
                  Float(kOrthographicHeight, "Orthographic Height", 40, {0, 1e6f},
                        "Specifies the height, in scene units, for the orthographic camera. This value is synced from "
                        "the host application, unless override is toggled on.")
                      .In(Unit::kCentimeter),
                  Socket(kOverrideOrthographicHeight, "Override Orthographic Height", InputTypeId::kBool,
                         NodeTypeId::kBool,
                         "Overrides the orthographic height, instead of synchronizing it from the host application."),
                  Socket(kPixelFilter, "Pixel Filter", InputTypeId::kPixelFilter, NodeTypeId::kBoxFilter,
                         "The pixel filter sharpens or blurs the rendered image. You can use it to smooth out aliasing "
                         "artifacts or noise patterns."),
              },
      },
      {
          .type = NodeTypeId::kBoxFilter,
          .name = "Box Filter",
          .description = "The box filter weighs all pixel samples equally within a rectangular region around the "
                         "center of the pixel.",
          .output = InputTypeId::kPixelFilter,
          .inputs = {Float2(kFilterSize, "Filter Size", {0.5f, 0.5f}, {0.1f, 5},
                            "Width and height of the box pixel filter.")},
      },
      {
          .type = NodeTypeId::kGaussianFilter,
          .name = "Gaussian Filter",
          .description = "The Gaussian filter weighs all pixel with Gaussian weights in the rectangle around the "
                         "center of the pixel.",
          .output = InputTypeId::kPixelFilter,
          .inputs =
              {
                  Float2(kFilterSize, "Filter Size", {1.25f, 1.25f}, {0.1f, 5},
                         "Width and height of the Gaussian pixel filter. Higher values blur results in more blurry "
                         "renders."),
                  Float(kFalloff, "Falloff", 0.5f, {0.01f, 4},
                        "Determines the falloff rate of the Gaussian filter function. Larger values result in a wider "
                        "filter function and a blurrier image. This parameter maps to the standard deviation of the "
                        "Gaussian distribution."),
              },
      },
      {
          .type = NodeTypeId::kNoFilter,
          .name = "No Filter",
          .description = "Disables pixel filtering.",
          .output = InputTypeId::kPixelFilter,
      },
      {
          .type = NodeTypeId::kTonemapping,
          .name = "Tonemapping",
          .description = "Configures the tone mapping settings. Updating the tone mapping settings doesn't require "
                         "restarting the rendering.",
          .output = InputTypeId::kTonemapping,
          .inputs =
              {
                  Float(kExposure, "Exposure", 0, {-10, 10},
                        "Controls the amount of light that reaches the film sensor. Larger values will result in a "
                        "brighter image, lower values will result in a darker image."),
                  Float(kVignette, "Vignette", 0, {0, 1},
                        "Applies vignette, which darkens the image borders. A higher value means more vignette "
                        "strength. Use the value of 0 to disable the vignette."),
                  Socket(kTonemapOperator, "Tonemap Operator", InputTypeId::kTonemapOperator, NodeTypeId::kReinhard,
                         "The tonemapping operator used to convert from HDR to LDR."),
                  Socket(kBackplate, "Backplate", InputTypeId::kBackplate, NodeTypeId::kNoBackplate,
                         "The backplate that the render output is composited onto using alpha blending."),
              },
      },
      {
          .type = NodeTypeId::kLinear,
          .name = "Linear",
          .description = "Applies the linear tone mapping operator to convert from HDR to LDR. This operator might "
                         "lead to washed-out colors in very bright areas.",
          .output = InputTypeId::kTonemapOperator,
      },
      {
          .type = NodeTypeId::kReinhard,
          .name = "Reinhard",
          .description = "Applies the Reinhard tone mapping operator to convert from HDR to LDR",
          .output = InputTypeId::kTonemapOperator,
          .inputs = {Float(kWhitePoint, "White Point", 1, {0.0001f, 10},
                           "Luminance value that maps to white in the tonemapping operation.")},
      },
      {
          .type = NodeTypeId::kCheckersBackplate,
          .name = "Checkers Backplate",
          .description = "Use a checkerboard as the backplate",
          .output = InputTypeId::kBackplate,
          .inputs = {Int(kCheckSize, "Check Size", 24, {1, 256}, "Width and height of the checks pattern in pixels.")},
      },
      {
          .type = NodeTypeId::kNoBackplate,
          .name = "No Backplate",
          .description = "Don't use a backplate.",
          .output = InputTypeId::kBackplate,
      },
  };
}

}  // namespace scenegraph
