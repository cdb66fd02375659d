#pragma once

#include "scenegraph/NodeInfo.h"
#include "scenegraph/Value.h"

namespace scenegraph {

// A value that a node holds itself. It starts as zero, not as its constraint's default.
class Param : public TypedAccess<Param> {
 public:
  explicit Param(const ParamInfo& info) : info_(&info), value_(info.type) {}

  // Takes the value as it is, unconstrained.
  void Copy(const Param& other) { value_ = other.value_; }

  template <class T>
  T Get() const {
    return value_.Get<T>();
  }

  template <class T>
  void Set(const T& value) {
    value_.Set(info_->constraint->Constrain(value));
  }

 private:
  const ParamInfo* info_;
  Value value_;
};

// Arrays are not constrained, so such a parameter is just its value.
class ArrayParam : public ArrayValue {
 public:
  explicit ArrayParam(const ParamInfo& info) : ArrayValue(info.type) {}

  void Copy(const ArrayParam& other) { *this = other; }
};

}  // namespace scenegraph
