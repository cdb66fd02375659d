#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "SketchUpAPI/sketchup.h"

// What the C API reads: objects with named properties, which whoever plays the host owns and fills. A reference is
// the address of an object. Each call names its property where it is defined; one that is missing gives
// SU_ERROR_NO_DATA, or an empty list.
namespace sketchup {

// The kinds of entity. Collections, cameras, textures and the model itself are none.
enum class Kind {
  kOther,
  kComponentDefinition,
  kComponentInstance,
  kEdge,
  kEnvironment,
  kFace,
  kGroup,
  kLayer,
  kLayerFolder,
  kMaterial,
  kScene,
};

struct Time {
  std::int64_t seconds = 0;
};

struct Object;
using Objects = std::vector<Object*>;
using Numbers = std::vector<double>;  // a point, a colour, a matrix, the corners of a face
using Value = std::variant<bool, std::int64_t, double, Time, std::string, Numbers, Object*, Objects>;

struct Object {
  Kind kind = Kind::kOther;
  std::map<std::string, Value, std::less<>> properties;

  // Null when the property is missing or of another type.
  template <class T>
  const T* Find(std::string_view name) const {
    const auto found = properties.find(name);
    return found == properties.end() ? nullptr : std::get_if<T>(&found->second);
  }

  // Zero or empty then.
  template <class T>
  const T& GetOrEmpty(std::string_view name) const {
    static const T kEmpty{};
    const T* value = Find<T>(name);
    return value ? *value : kEmpty;
  }
};

// How a call misbehaves.
struct Fault {
  SUResult result = SU_ERROR_NONE;  // any other is returned, and nothing is done
  std::size_t withheld = 0;         // entries that a fetch leaves out at the end
  bool null_reference = false;      // in place of the one that was asked for
};

struct Application {
  Object* active_model = nullptr;
  // The object that a Ruby value stands for, or null.
  std::function<Object*(RUBY_VALUE)> find_ruby_object = [](RUBY_VALUE) { return nullptr; };

  std::map<std::string, Fault, std::less<>> faults;  // by the name of the call
  std::function<void(const char* name)> on_call;     // hears of each call that has a result
  int unreleased_objects = 0;                        // of those that callers create
};

Application& GetApplication();

}  // namespace sketchup
