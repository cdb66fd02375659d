#pragma once

#include <string>

#include "cgmath/Affine2d.h"
#include "cgmath/Affine3d.h"

namespace scenegraph {

class Node;

// In both orders, what is named first acts first.
enum class TransformationOrder {
  kRotateScaleTranslate = 1,
  kRotateTranslateScale,
  kScaleRotateTranslate,
  kScaleTranslateRotate,
  kTranslateRotateScale,
  kTranslateScaleRotate,
};

enum class RotationOrder { kXYZ = 1, kXZY, kYXZ, kYZX, kZXY, kZYX };

// From "Scale/Rotate/Translate" and "X/Y/Z", which also stand for any text that is no order.
TransformationOrder StringToTransformationOrder(const std::string& text);
RotationOrder StringToRotationOrder(const std::string& text);
std::string TransformationOrderToString(TransformationOrder order);

// The transform of a raw or a composite transformation node. The shear acts last, on the translation too.
cgmath::Affine3d CalcAffine3dValue(const Node& node);
cgmath::Affine2d CalcAffine2dValue(const Node& node);

}  // namespace scenegraph
