/*
 * Holds a single value or a shared array together with the `ParamTypeId` it was made for.
 * `ParamTypeOf` turns a C++ type into such an id at compile time, and `Get` and `Set` compare it
 * with the stored id before they touch the variant. The id and the active alternative of the
 * variant must therefore always agree. The named accessors of the base classes end in the
 * templates here.
 */
#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "scenegraph/Components.h"
#include "scenegraph/TypedAccess.h"
#include "scenegraph/Vocabulary.h"

namespace scenegraph {

// The number of components is not part of the id: `float`, `Tuple2<float>` and `Tuple3<float>` all
// give `kFloat`.
template <class T>
constexpr ParamTypeId ParamTypeOf() {
  if constexpr (std::same_as<T, cgmath::Affine2d>) return ParamTypeId::kAffine2d;
  if constexpr (std::same_as<T, cgmath::Affine3d>) return ParamTypeId::kAffine3d;
  if constexpr (ComponentsOf<T, bool>) return ParamTypeId::kBool;
  if constexpr (std::same_as<T, std::uint8_t>) return ParamTypeId::kByte;
  if constexpr (ComponentsOf<T, float>) return ParamTypeId::kFloat;
  if constexpr (ComponentsOf<T, int>) return ParamTypeId::kInt;
  if constexpr (std::same_as<T, util::Path>) return ParamTypeId::kPath;
  if constexpr (std::same_as<T, std::string>) return ParamTypeId::kString;
}

// One value of a type that is fixed when it is made. Access under another type ends the process.
class Value : public TypedAccess<Value> {
 public:
  // All zero, transforms too. Bytes exist in arrays only.
  explicit Value(ParamTypeId type);

  // Shorthand for making a value of the matching type and setting it. `MakeFloat(5)` starts from
  // zeros and so holds (5, 0, 0).
  static Value MakeAffine2d(const cgmath::Affine2d& value) { return Make(value); }
  static Value MakeAffine3d(const cgmath::Affine3d& value) { return Make(value); }
  static Value MakeBool(bool value) { return Make(value); }
  static Value MakeBool2(const cgmath::Tuple2<bool>& value) { return Make(value); }
  static Value MakeBool3(const cgmath::Tuple3<bool>& value) { return Make(value); }
  static Value MakeFloat(float value) { return Make(value); }
  static Value MakeFloat2(const cgmath::Tuple2<float>& value) { return Make(value); }
  static Value MakeFloat3(const cgmath::Tuple3<float>& value) { return Make(value); }
  static Value MakeInt(int value) { return Make(value); }
  static Value MakeInt2(const cgmath::Tuple2<int>& value) { return Make(value); }
  static Value MakeInt3(const cgmath::Tuple3<int>& value) { return Make(value); }
  static Value MakeString(const std::string& value) { return Make(value); }
  static Value MakePath(const util::Path& value) { return Make(value); }

  template <class T>
  T Get() const {
    AssertType(ParamTypeOf<T>());
    if constexpr (HasComponents<T>) {
      // A narrower type than was set is fine: after `SetFloat3` with (1, 2, 3), `GetFloat` returns
      // 1 and `GetFloat2` returns (1, 2). Nothing records how many components were set.
      return Leading<T>(std::get<cgmath::Tuple3<ElementOf<T>>>(storage_));
    } else if constexpr (std::same_as<T, util::Path>) {
      // A path is kept as its text and built anew on each call.
      return util::ToPath(std::get<std::string>(storage_));
    } else {
      return std::get<T>(storage_);
    }
  }

  // Components that `value` doesn't have stay as they are.
  template <class T>
  void Set(const T& value) {
    AssertType(ParamTypeOf<T>());
    if constexpr (HasComponents<T>) {
      // The old tuple is read before the assignment, as it supplies the missing components.
      // Setting the pair (7, 8) over (1, 2, 3) leaves (7, 8, 3).
      storage_ = Padded(value, std::get<cgmath::Tuple3<ElementOf<T>>>(storage_));
    } else if constexpr (std::same_as<T, util::Path>) {
      storage_ = value.ToString();
    } else {
      storage_ = value;
    }
  }

  void AssertType(ParamTypeId type) const;

 private:
  template <class T>
  static Value Make(const T& content) {
    Value value(ParamTypeOf<T>());
    value.Set(content);
    return value;
  }

  // Needed besides the variant, whose `std::string` serves both `kString` and `kPath`. Only this
  // id keeps a path from being read as a string.
  ParamTypeId type_id_;
  // `Get` and `Set` name the alternatives by type, so each type may stand here only once.
  std::variant<cgmath::Affine2d, cgmath::Affine3d, cgmath::Tuple3<bool>, cgmath::Tuple3<float>, cgmath::Tuple3<int>,
               std::string>
      storage_;
};

// The same for an array.
class ArrayValue : public TypedArrayAccess<ArrayValue> {
 public:
  // Empty. There are no arrays of paths or of 2D transforms.
  explicit ArrayValue(ParamTypeId type);

  static ArrayValue MakeAffine3ds(const SharedArray<cgmath::Affine3d>& array) { return ArrayValue(array); }
  static ArrayValue MakeBools(const SharedArray<bool>& array) { return ArrayValue(array); }
  static ArrayValue MakeBytes(const SharedArray<std::uint8_t>& array) { return ArrayValue(array); }
  static ArrayValue MakeFloats(const SharedArray<float>& array) { return ArrayValue(array); }
  static ArrayValue MakeInts(const SharedArray<int>& array) { return ArrayValue(array); }
  static ArrayValue MakeStrings(const SharedArray<std::string>& array) { return ArrayValue(array); }

  // The caller shares the array with this object. It stays alive for the caller even when `Set`
  // later puts another in its place.
  template <class T>
  SharedArray<T> Get() const {
    AssertType(ParamTypeOf<T>());
    return std::get<SharedArray<T>>(storage_);
  }

  // `T` is deduced from the pointer, so the argument must be exactly a `SharedArray`. A
  // `shared_ptr` to a non-const vector converts only through the named setters. A null pointer is
  // stored as it is.
  template <class T>
  void Set(const SharedArray<T>& array) {
    AssertType(ParamTypeOf<T>());
    storage_ = array;
  }

  void AssertType(ParamTypeId type) const;

 private:
  // Needs no `AssertType`, since the id and the alternative both follow from `T`.
  template <class T>
  explicit ArrayValue(const SharedArray<T>& array) : type_id_(ParamTypeOf<T>()), storage_(array) {}

  ParamTypeId type_id_;
  std::variant<SharedArray<cgmath::Affine3d>, SharedArray<bool>, SharedArray<float>, SharedArray<int>,
               SharedArray<std::string>, SharedArray<std::uint8_t>>
      storage_;
};

}  // namespace scenegraph
