/*
 * Wraps the interpreter's macros and calls in plain functions. ToNumbers runs script code, so it
 * goes through CallRubyOrNil, which turns a StandardError into nil.
 */
#include "ruby/RubyValues.h"

#include "ruby/RubyErrors.h"

namespace api {

bool IsNil(RUBY_VALUE object) { return NIL_P(object); }

std::optional<std::size_t> GetArrayLength(RUBY_VALUE object) {
  if (!RB_TYPE_P(object, T_ARRAY)) return std::nullopt;
  return static_cast<std::size_t>(RARRAY_LEN(object));
}

RUBY_VALUE GetArrayElement(RUBY_VALUE array, std::size_t index) {
  return rb_ary_entry(array, static_cast<long>(index));
}

std::optional<std::vector<double>> ToNumbers(RUBY_VALUE object) {
  VALUE array =
      CallRubyOrNil([](VALUE receiver) { return rb_funcallv(receiver, rb_intern("to_a"), 0, nullptr); }, object);
  if (!RB_TYPE_P(array, T_ARRAY)) return std::nullopt;

  std::vector<double> numbers;
  // The length is asked anew each time, because a conversion can run script code that changes the
  // array.
  for (long i = 0; i < RARRAY_LEN(array); ++i) {
    const VALUE number = CallRubyOrNil(rb_to_float, rb_ary_entry(array, i));
    if (NIL_P(number)) return std::nullopt;
    numbers.push_back(RFLOAT_VALUE(number));
  }
  // Keeps the array alive for the collector until the loop is done.
  RB_GC_GUARD(array);
  return numbers;
}

}  // namespace api
