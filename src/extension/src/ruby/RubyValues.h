#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "SketchUpAPI/sketchup.h"

// Reading the objects that scripts hand over, without the interpreter's headers and their macros.
namespace api {

bool IsNil(RUBY_VALUE object);

// Nothing for an object that is no array.
std::optional<std::size_t> GetArrayLength(RUBY_VALUE object);
// Nil beyond the end.
RUBY_VALUE GetArrayElement(RUBY_VALUE array, std::size_t index);

// What the object's to_a gives. Nothing when that fails or gives anything but an array of numbers.
std::optional<std::vector<double>> ToNumbers(RUBY_VALUE object);

}  // namespace api
