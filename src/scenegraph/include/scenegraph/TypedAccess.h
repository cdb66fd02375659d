/*
 * Gives classes that hold typed data a named accessor for each supported type. A class derives
 * from one of these bases with itself as the template argument, and each named call casts `this`
 * to that class and ends in its own `Get<T>` or `Set`. The bases hold no data and check nothing:
 * storage, type checks and constraints are up to the holder. Single values and arrays have
 * separate bases because arrays travel as shared pointers.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "cgmath/Affine2d.h"
#include "cgmath/Affine3d.h"
#include "cgmath/Tuple.h"
#include "util/Path.h"

// Values, parameters, inputs and value nodes are all read and written by type. Each of them has one `Get<T>` and one
// `Set`; the names for each type stand here, once for all.
namespace scenegraph {

// The reading half alone, for a holder with `Get<T>` but no `Set`. `Holder` must be the class that
// derives from this, or the cast in `As` is undefined behaviour. Members of a template are
// compiled only when used, so a holder need not support the types that nobody asks it for.
template <class Holder>
class TypedGetters {
 public:
  cgmath::Affine2d GetAffine2d() const { return As<cgmath::Affine2d>(); }
  cgmath::Affine3d GetAffine3d() const { return As<cgmath::Affine3d>(); }
  bool GetBool() const { return As<bool>(); }
  cgmath::Tuple2<bool> GetBool2() const { return As<cgmath::Tuple2<bool>>(); }
  cgmath::Tuple3<bool> GetBool3() const { return As<cgmath::Tuple3<bool>>(); }
  float GetFloat() const { return As<float>(); }
  cgmath::Tuple2<float> GetFloat2() const { return As<cgmath::Tuple2<float>>(); }
  cgmath::Tuple3<float> GetFloat3() const { return As<cgmath::Tuple3<float>>(); }
  int GetInt() const { return As<int>(); }
  cgmath::Tuple2<int> GetInt2() const { return As<cgmath::Tuple2<int>>(); }
  cgmath::Tuple3<int> GetInt3() const { return As<cgmath::Tuple3<int>>(); }
  std::string GetString() const { return As<std::string>(); }
  util::Path GetPath() const { return As<util::Path>(); }

 private:
  template <class T>
  T As() const {
    // `Get` depends on `Holder`, so without the word `template` the `<` would parse as a
    // comparison.
    return static_cast<const Holder*>(this)->template Get<T>();
  }
};

// Setters go to the `Set` of the holder itself, not to that of a value inside it. So `SetFloat` on
// a `Param` passes through its constraint before anything is stored.
template <class Holder>
class TypedAccess : public TypedGetters<Holder> {
 public:
  void SetAffine2d(const cgmath::Affine2d& value) { Self().Set(value); }
  void SetAffine3d(const cgmath::Affine3d& value) { Self().Set(value); }
  void SetBool(bool value) { Self().Set(value); }
  void SetBool2(const cgmath::Tuple2<bool>& value) { Self().Set(value); }
  void SetBool3(const cgmath::Tuple3<bool>& value) { Self().Set(value); }
  void SetFloat(float value) { Self().Set(value); }
  void SetFloat2(const cgmath::Tuple2<float>& value) { Self().Set(value); }
  void SetFloat3(const cgmath::Tuple3<float>& value) { Self().Set(value); }
  void SetInt(int value) { Self().Set(value); }
  void SetInt2(const cgmath::Tuple2<int>& value) { Self().Set(value); }
  void SetInt3(const cgmath::Tuple3<int>& value) { Self().Set(value); }
  void SetString(const std::string& value) { Self().Set(value); }
  void SetPath(const util::Path& value) { Self().Set(value); }

 private:
  Holder& Self() { return *static_cast<Holder*>(this); }
};

// Arrays never change, so that copies share them.
template <class T>
using SharedArray = std::shared_ptr<const std::vector<T>>;

// Here `T` is the element type: `GetFloats` calls the holder's `Get<float>` and gets a
// `SharedArray<float>`. Only the pointer is copied, in both directions.
template <class Holder>
class TypedArrayAccess {
 public:
  SharedArray<cgmath::Affine3d> GetAffine3ds() const { return As<cgmath::Affine3d>(); }
  SharedArray<bool> GetBools() const { return As<bool>(); }
  SharedArray<std::uint8_t> GetBytes() const { return As<std::uint8_t>(); }
  SharedArray<float> GetFloats() const { return As<float>(); }
  SharedArray<int> GetInts() const { return As<int>(); }
  SharedArray<std::string> GetStrings() const { return As<std::string>(); }

  void SetAffine3ds(const SharedArray<cgmath::Affine3d>& array) { Self().Set(array); }
  void SetBools(const SharedArray<bool>& array) { Self().Set(array); }
  void SetBytes(const SharedArray<std::uint8_t>& array) { Self().Set(array); }
  void SetFloats(const SharedArray<float>& array) { Self().Set(array); }
  void SetInts(const SharedArray<int>& array) { Self().Set(array); }
  void SetStrings(const SharedArray<std::string>& array) { Self().Set(array); }

 private:
  template <class T>
  SharedArray<T> As() const {
    return static_cast<const Holder*>(this)->template Get<T>();
  }
  Holder& Self() { return *static_cast<Holder*>(this); }
};

}  // namespace scenegraph
