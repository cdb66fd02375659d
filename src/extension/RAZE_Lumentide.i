// The Ruby module. SWIG makes its wrappers from the headers at the end; the rest keeps errors on their own side.
%module RAZE_Lumentide

// Ruby raises by a jump that runs no destructor. So what raises in the generated code throws instead,
%begin %{
#include "ruby/RubyErrors.h"

#define rb_raise(type, ...) throw api::RubyError{rb_exc_new_str(type, rb_sprintf(__VA_ARGS__))}
#define rb_inspect(value) api::Inspect(value)
%}

// or, where a wrapper still has to free its arguments, keeps the error. It is raised once the wrapper has returned.
%insert("wrapper") %{
static void KeepSwigError(int code, std::string_view message) {
  if (message.starts_with("invalid null reference")) code = SWIG_NullReferenceError;
  api::KeepError({rb_exc_new(SWIG_Ruby_ErrorType(code), message.data(), message.size())});
}

#undef SWIG_Error
#define SWIG_Error(code, message) KeepSwigError(code, message)
#undef VALUEFUNC
#define VALUEFUNC(wrapper) (api::RaiseAfter<wrapper>)
%}

%{
#include "extension/Api.h"
#include "extension/SuModelManager.h"
%}

%include <std_string.i>
%include <std_vector.i>
%template(StringVector) std::vector<std::string>;

%exception {
  try {
    $action
  } catch (...) {
    api::KeepCurrentException();
    SWIG_fail;
  }
}

// The host's entities and arrays are handed over as the Ruby objects that they are.
%typemap(in) unsigned long "$1 = $input;"

%typemap(in) const std::vector<std::string>& (std::vector<std::string> copy) {
  if (RB_TYPE_P($input, T_ARRAY)) {
    for (long i = 0; i < RARRAY_LEN($input); ++i) {
      const VALUE text = rb_ary_entry($input, i);
      if (!RB_TYPE_P(text, T_STRING)) %argument_fail(SWIG_TypeError, "$type", $symname, $argnum);
      copy.emplace_back(RSTRING_PTR(text), RSTRING_LEN(text));
    }
    $1 = &copy;
  } else {
    const int result = SWIG_ConvertPtr($input, reinterpret_cast<void**>(&$1), $descriptor, 0);
    if (!SWIG_IsOK(result)) %argument_fail(result, "$type", $symname, $argnum);
    if (!$1) %argument_nullref("$type", $symname, $argnum);
  }
}
%typemap(freearg) const std::vector<std::string>& ""

// A script can keep its object for longer than the manager lives. There is never a second manager.
%typemap(check) api::SuModelManager* {
  if ($1 != api::GetSuModelManager()) SWIG_exception_fail(SWIG_RuntimeError, "The Lumentide API has been shut down.");
}

// A pointer into a record keeps the record alive.
%typemap(out) double[12] {
  $result = SWIG_NewPointerObj($1, $descriptor(double*), 0);
  rb_iv_set($result, "record", self);
}

%rename(ORTHOGRAPHIC) api::CameraConfig::kOrthographic;
%rename(PANORAMIC) api::CameraConfig::kPanoramic;
%rename(PERSPECTIVE) api::CameraConfig::kPerspective;
%nodefaultctor api::SuModelManager;
%nodefaultdtor api::SuModelManager;
%ignore api::SuModelManager::SuModelManager;
%ignore api::SuModelManager::~SuModelManager;

%include "extension/Api.h"
%include "extension/Values.h"
%include "extension/SuModelManager.h"

// As generated, these methods write through stale iterators or read beyond the end. They work on an Array instead.
%init %{
  rb_eval_string(R"(
    RAZE_Lumentide::StringVector.class_eval do
      editing = %i[[]= insert delete map! reject! delete_if]
      remove_method :each, :select, :reject, :front, :back, *editing

      def each(&block) = block ? tap { to_a.each(&block) } : to_a.each
      def select(&block) = self.class.new(to_a.select(&block))
      def reject(&block) = self.class.new(to_a.reject(&block))
      def front = at(0)
      def back = at(-1)

      editing.each do |name|
        define_method(name) do |*arguments, &block|
          items = to_a
          result = items.send(name, *arguments.map { |value| value.is_a?(self.class) ? value.to_a : value }, &block)
          swap(self.class.new(items))
          result.equal?(items) ? self : result
        end
      end
    end
  )");
%}

// A host may quit without shutdown_api. Static destructors would come too late: they take the log and the renderer's
// tables away while its threads still run.
%init %{
  rb_set_end_proc([](VALUE) { api::RaiseAfter<api::ShutdownAPI>(); }, Qnil);
%}
