#pragma once

#include <ruby.h>

#include <string_view>
#include <type_traits>

// No C++ exception may pass through the interpreter, and no Ruby error may jump over a C++ object. So Ruby's errors
// travel through C++ as exceptions, and all exceptions are raised in Ruby only when nothing is left to destroy.
namespace api {

struct RubyError {
  VALUE exception = Qnil;  // one to raise,
  int jump = 0;            // or the state of a raise, throw or break that is under way
};

// Calls a function of the interpreter. A StandardError gives nil; any other jump (exit, throw) becomes a RubyError.
VALUE CallRubyOrNil(VALUE (*function)(VALUE), VALUE argument);

// The inspect text, also of an object that has none or raises in it.
VALUE Inspect(VALUE object);

// For RaiseKeptError. Nothing may call Ruby until then.
void KeepError(RubyError error);
// The same from inside a catch block: what is no RubyError becomes a RuntimeError.
void KeepCurrentException();
void RaiseKeptError();

template <auto kFunction, class Signature = decltype(kFunction)>
struct Boundary;

template <auto kFunction, class Result, class... Arguments>
struct Boundary<kFunction, Result (*)(Arguments...)> {
  static VALUE Call(Arguments... arguments) {
    VALUE result = Qnil;
    try {
      if constexpr (std::is_void_v<Result>) {
        kFunction(arguments...);
      } else {
        result = kFunction(arguments...);
      }
    } catch (...) {
      KeepCurrentException();
    }
    RaiseKeptError();
    return result;
  }
};

// A function for Ruby to call in place of `kFunction`: raises what that threw or kept.
template <auto kFunction>
inline constexpr auto RaiseAfter = &Boundary<kFunction>::Call;

}  // namespace api
