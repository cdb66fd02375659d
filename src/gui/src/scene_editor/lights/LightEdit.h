#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "world/scene/Light.h"

namespace gui {

// What the user changed in the displayed light in this frame, to be repeated on the other selected lights.
class LightEdit {
 public:
  // They take the value that this member has now.
  template <class T>
  void Share(const world::Light& light, T world::Light::*member) {
    changes_.push_back([member, value = light.*member](world::Light& other) { other.*member = value; });
  }

  // The same for those of one type.
  template <class Kind, class T>
  void Share(const Kind& kind, T Kind::*member) {
    Repeat<Kind>([member, value = kind.*member](Kind& other) { other.*member = value; });
  }

  template <class Kind>
  void Repeat(std::function<void(Kind&)> change) {
    changes_.push_back([change = std::move(change)](world::Light& other) {
      if (auto* kind = std::get_if<Kind>(&other.data)) change(*kind);
    });
  }

  bool IsEmpty() const { return changes_.empty(); }

  // Returns whether the light is another one now.
  bool ApplyTo(world::Light& light) const {
    const world::Light before = light;
    for (const auto& change : changes_) change(light);
    return light != before;
  }

 private:
  std::vector<std::function<void(world::Light&)>> changes_;
};

}  // namespace gui
