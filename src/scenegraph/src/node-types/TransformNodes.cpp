/*
 * Builds the table of transformations and of the texture mappings that use them. A transformation
 * comes in 2d and 3d, each either composed from scale, shear, rotation and translation or given
 * raw as a matrix and a vector. The composite and raw forms have the same output type, so either
 * fits the same socket. The mappings sit one level above: UV Mapping takes a 2d transformation and
 * the 3d mapping a 3d one, and both default to the composite form.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// The composite nodes expose their parts as inputs, while the raw nodes hold one affine value as a
// param and have no inputs.
std::vector<NodeInfo> MakeTransformNodeInfos() {
  using enum InputId;
  // Shared by the 2d and 3d composite nodes. The choices are the six orders of three steps; shear
  // is not named in them. Order changes the result: with a scale of 2 and a translation of 1, x =
  // 3 becomes 7 when scaled first and 8 when translated first.
  const InputInfo transformation_order =
      Choice(kTransformationOrder, "Transformation Order", "Scale/Rotate/Translate",
             {"Rotate/Scale/Translate", "Rotate/Translate/Scale", "Scale/Rotate/Translate", "Scale/Translate/Rotate",
              "Translate/Rotate/Scale", "Translate/Scale/Rotate"},
             "Specifies in what order the transformations are applied.");

  // The defaults of the composite nodes leave a point unchanged: scale 1, and shear, rotation and
  // translation 0 keep (3, 4) at (3, 4) in whichever order they run. A new default must keep this,
  // or textures with an untouched mapping would shift. Scale may be negative, which mirrors the
  // axis. Angles are in degrees, and 0 and 360 give the same orientation. Rotation Order exists in
  // 3d only, because a single 2d angle has nothing to be ordered against.
  return {
      {
          .type = NodeTypeId::kComposite2dTransformation,
          .name = "Composite 2d Transformation",
          .description = "Two-dimensional transformation, represented as scaling, shear, rotation, and translation.",
          .output = InputTypeId::kTransform2d,
          .inputs =
              {
                  transformation_order,
                  Float2(kScale, "Scale", {1, 1}, {-1e6f, 1e6f}, "Scaling factor in the x and y dimensions."),
                  Float2(kShear, "Shear", {0, 0}, {-1e6f, 1e6f}, "Shearing factor in the x and y dimensions."),
                  Float(kRotation, "Rotation", 0, {0, 360}, "Rotation angle in degrees."),
                  Float2(kTranslate, "Translate", {0, 0}, {-1e6f, 1e6f}, "Translation in the x and y dimensions."),
              },
          .flag = false,
      },
      {
          .type = NodeTypeId::kRaw2dTransformation,
          .name = "Raw 2d Transformation",
          .description = "2-dimensional transformation, represented as a 2x2 matrix and a 2d translation vector.",
          .output = InputTypeId::kTransform2d,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kAffine2d, kSingle,
                      "2-dimensional affine transformation"}},
          .flag = false,
      },
      {
          .type = NodeTypeId::kComposite3dTransformation,
          .name = "Composite 3d Transformation",
          .description = "Three-dimensional transformation, represented as scaling, shear, rotation, and translation.",
          .output = InputTypeId::kTransform3d,
          .inputs =
              {
                  transformation_order,
                  Choice(kRotationOrder, "Rotation Order", "X/Y/Z",
                         {"X/Y/Z", "X/Z/Y", "Y/X/Z", "Y/Z/X", "Z/X/Y", "Z/Y/X"},
                         "Specifies in what order rotations are applied."),
                  Float3(kScale, "Scale", {1, 1, 1}, {-1e6f, 1e6f}, "Scaling factor in the x, y, and z dimensions."),
                  Float3(kShear, "Shear", {0, 0, 0}, {-1e6f, 1e6f}, "Shearing in the x, y, and z dimensions."),
                  Float(kXRotation, "X Rotation", 0, {0, 360}, "Rotation angle in degrees around the x-axis."),
                  Float(kYRotation, "Y Rotation", 0, {0, 360}, "Rotation angle in degrees around the y-axis."),
                  Float(kZRotation, "Z Rotation", 0, {0, 360}, "Rotation angle in degrees around the z-axis."),
                  Float3(kTranslate, "Translate", {0, 0, 0}, {-1e6f, 1e6f},
                         "Translation in the x, y, and z dimensions."),
              },
          .flag = false,
      },
      {
          .type = NodeTypeId::kRaw3dTransformation,
          .name = "Raw 3d Transformation",
          .description = "3-dimensional transformation, represented as a 3x3 matrix and a 3d translation vector.",
          .output = InputTypeId::kTransform3d,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kAffine3d, kSingle,
                      "3-dimensional affine transformation."}},
          .flag = false,
      },
      {
          .type = NodeTypeId::kUvMapping,
          .name = "UV Mapping",
          .description = "UV coordinate transformation for textures",
          .output = InputTypeId::kTextureMapping2d,
          .inputs = {Socket(kUvTransformation, "UV Transformation", InputTypeId::kTransform2d,
                            NodeTypeId::kComposite2dTransformation,
                            "Two-dimensional (u, v) coordinate transformation.")},
      },
      {
          .type = NodeTypeId::k3dTransformationMapping,
          .name = "3d Transformation Mapping",
          .description =
              "Texture mapping that modules a point in world space to texture space via the 3d transformation",
          .output = InputTypeId::kTextureMapping3d,
          .inputs = {Socket(kTransformation, "Transformation", InputTypeId::kTransform3d,
                            NodeTypeId::kComposite3dTransformation,
                            "3-dimensional world space coordinate transformation.")},
      },
  };
}

}  // namespace scenegraph
