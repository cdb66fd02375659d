#include "ruby/RubyErrors.h"

#include <exception>
#include <utility>

namespace api {
namespace {

RubyError kept_error;  // guarded by the interpreter's lock

// Making an exception runs Ruby code, which can fail too.
RubyError MakeRuntimeError(const char* text) {
  RubyError error;
  const auto make = [](VALUE text) { return rb_exc_new_cstr(rb_eRuntimeError, reinterpret_cast<const char*>(text)); };
  error.exception = rb_protect(make, reinterpret_cast<VALUE>(text), &error.jump);
  return error;
}

}  // namespace

VALUE CallRubyOrNil(VALUE (*function)(VALUE), VALUE argument) {
  int jump = 0;
  const VALUE result = rb_protect(function, argument, &jump);
  if (jump == 0) return result;

  const VALUE cause = rb_errinfo();
  if (!RB_TYPE_P(cause, T_OBJECT) || !RTEST(rb_obj_is_kind_of(cause, rb_eStandardError))) throw RubyError{.jump = jump};
  rb_set_errinfo(Qnil);
  return Qnil;
}

VALUE Inspect(VALUE object) {
  // Its caller is in the middle of reporting another error, and must get to the end of that.
  int jump = 0;
  const VALUE text = rb_protect(rb_inspect, object, &jump);
  if (jump == 0) return text;
  rb_set_errinfo(Qnil);
  return rb_any_to_s(object);
}

void KeepError(RubyError error) { kept_error = error; }

void KeepCurrentException() {
  try {
    throw;
  } catch (const RubyError& error) {
    KeepError(error);
  } catch (const std::exception& error) {
    KeepError(MakeRuntimeError(error.what()));
  } catch (...) {
    KeepError(MakeRuntimeError("Unknown C++ exception"));
  }
}

void RaiseKeptError() {
  const RubyError error = std::exchange(kept_error, {});
  if (error.jump != 0) rb_jump_tag(error.jump);
  if (!NIL_P(error.exception)) rb_exc_raise(error.exception);
}

}  // namespace api
