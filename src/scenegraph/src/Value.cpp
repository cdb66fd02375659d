/*
 * Gives parameter values their initial storage according to a type id, for single values and for
 * arrays. The id is kept beside the storage, and AssertType compares it with the type a caller
 * expects.
 */
#include "scenegraph/Value.h"

#include "logging/Check.h"

namespace scenegraph {

namespace {

// An array starts as an empty vector and not as a null pointer. The vector is const, so holders
// that share it can't change it for one another.
template <class T>
SharedArray<T> MakeEmpty() {
  return std::make_shared<const std::vector<T>>();
}

}  // namespace

Value::Value(ParamTypeId type) : type_id_(type) {
  switch (type) {
    case ParamTypeId::kAffine2d:
      storage_ = cgmath::Affine2d();
      break;
    case ParamTypeId::kAffine3d:
      storage_ = cgmath::Affine3d();
      break;
    case ParamTypeId::kBool:
      // Bool, float and int are held as three components even where a parameter needs only one.
      storage_ = cgmath::Tuple3<bool>();
      break;
    case ParamTypeId::kFloat:
      storage_ = cgmath::Tuple3<float>();
      break;
    case ParamTypeId::kInt:
      storage_ = cgmath::Tuple3<int>();
      break;
    case ParamTypeId::kPath:
    // Paths and strings have the same storage, so only type_id_ tells them apart.
    case ParamTypeId::kString:
      storage_ = std::string();
      break;
    case ParamTypeId::kByte:
      CHECK(false, "Bytes are only supported for array values.");
  }
}

void Value::AssertType(ParamTypeId type) const { CHECK(type_id_ == type, "The parameter type ids do not match!"); }

ArrayValue::ArrayValue(ParamTypeId type) : type_id_(type) {
  switch (type) {
    case ParamTypeId::kAffine3d:
      storage_ = MakeEmpty<cgmath::Affine3d>();
      return;
    case ParamTypeId::kBool:
      storage_ = MakeEmpty<bool>();
      return;
    case ParamTypeId::kByte:
      storage_ = MakeEmpty<std::uint8_t>();
      return;
    case ParamTypeId::kFloat:
      storage_ = MakeEmpty<float>();
      return;
    case ParamTypeId::kInt:
      storage_ = MakeEmpty<int>();
      return;
    case ParamTypeId::kString:
      storage_ = MakeEmpty<std::string>();
      return;
    case ParamTypeId::kAffine2d:
    case ParamTypeId::kPath:
      break;
  }
  // Supported types have returned by now, so what arrives here is a 2D transform, a path or a
  // number outside the enumeration.
  CHECK(false, "Param type not supported for array values: {}", static_cast<int>(type));
}

void ArrayValue::AssertType(ParamTypeId type) const { CHECK(type_id_ == type, "The parameter type ids do not match!"); }

}  // namespace scenegraph
