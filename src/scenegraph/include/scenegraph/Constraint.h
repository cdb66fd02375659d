#pragma once

#include <algorithm>
#include <limits>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "scenegraph/Components.h"

namespace scenegraph {

// A default and a closed range for each component. As it is made: zero, and everything.
template <class T>
struct NumericConstraint {
  static constexpr T kLowest = std::numeric_limits<T>::lowest(), kLargest = std::numeric_limits<T>::max();

  cgmath::Tuple3<T> default_value;
  cgmath::Tuple3<T> min{kLowest, kLowest, kLowest};
  cgmath::Tuple3<T> max{kLargest, kLargest, kLargest};

  cgmath::Tuple3<T> Constrain(const cgmath::Tuple3<T>& value) const {
    const auto clamp = [](T number, T low, T high) { return std::min(std::max(number, low), high); };
    return {clamp(value.x, min.x, max.x), clamp(value.y, min.y, max.y), clamp(value.z, min.z, max.z)};
  }
};

// What an input or a parameter accepts, and its default. This one is neutral: its defaults are zero and every value
// passes. Each of the kinds below narrows one type of value.
class Constraint {
 public:
  virtual ~Constraint() = default;

  virtual int GetNumDims() const { return 1; }
  // In ascending order.
  virtual std::vector<std::string> GetAllowedStringValues() const { return {}; }

  template <class T>
  T GetDefault() const {
    if constexpr (ComponentsOf<T, bool>) {
      return Leading<T>({GetDefaultBool(), GetDefaultBool(), GetDefaultBool()});
    } else if constexpr (HasComponents<T>) {
      return Leading<T>(GetLimitsOrNone<T>().default_value);
    } else if constexpr (std::same_as<T, std::string>) {
      return GetDefaultString();
    } else {
      return T{};
    }
  }

  template <HasComponents T>
  T GetMin() const {
    return Leading<T>(GetLimitsOrNone<T>().min);
  }

  template <HasComponents T>
  T GetMax() const {
    return Leading<T>(GetLimitsOrNone<T>().max);
  }

  template <class T>
  T Constrain(const T& value) const {
    if constexpr (ComponentsOf<T, float> || ComponentsOf<T, int>) {
      const auto* limits = GetLimits(ElementOf<T>());
      return limits ? Leading<T>(limits->Constrain(Padded(value))) : value;
    } else if constexpr (std::same_as<T, std::string>) {
      return Allows(value) ? value : GetDefaultString();
    } else {
      return value;
    }
  }

 protected:
  // The argument only chooses the type.
  virtual const NumericConstraint<float>* GetLimits(float) const { return nullptr; }
  virtual const NumericConstraint<int>* GetLimits(int) const { return nullptr; }
  virtual bool GetDefaultBool() const { return false; }
  virtual std::string GetDefaultString() const { return {}; }
  virtual bool Allows(const std::string&) const { return true; }

 private:
  template <class T>
  NumericConstraint<ElementOf<T>> GetLimitsOrNone() const {
    const auto* limits = GetLimits(ElementOf<T>());
    return limits ? *limits : NumericConstraint<ElementOf<T>>();
  }
};

// Clamps one, two or three numbers. Components beyond those are always 0.
template <class Element>
class RangeConstraint : public Constraint {
 public:
  template <ComponentsOf<Element> T>
  RangeConstraint(const T& default_value, const T& min, const T& max)
      : num_dims_(Shape<T>::kDims), constraint_{Padded(default_value), Padded(min), Padded(max)} {}

  int GetNumDims() const override { return num_dims_; }

 private:
  using Constraint::GetLimits;
  const NumericConstraint<Element>* GetLimits(Element) const override { return &constraint_; }

  int num_dims_;
  NumericConstraint<Element> constraint_;
};

using FloatConstraint = RangeConstraint<float>;
using IntConstraint = RangeConstraint<int>;

class BoolConstraint : public Constraint {
 public:
  explicit BoolConstraint(bool default_value) : default_value_(default_value) {}

 private:
  bool GetDefaultBool() const override { return default_value_; }

  bool default_value_;
};

// A string that is none of the allowed ones becomes the default.
class StringConstraint : public Constraint {
 public:
  StringConstraint(const std::vector<std::string>& allowed_values, std::string default_value)
      : allowed_values_(allowed_values.begin(), allowed_values.end()), default_value_(std::move(default_value)) {}

  std::vector<std::string> GetAllowedStringValues() const override {
    return {allowed_values_.begin(), allowed_values_.end()};
  }

 private:
  std::string GetDefaultString() const override { return default_value_; }
  bool Allows(const std::string& value) const override { return allowed_values_.contains(value); }

  std::set<std::string> allowed_values_;
  std::string default_value_;
};

}  // namespace scenegraph
