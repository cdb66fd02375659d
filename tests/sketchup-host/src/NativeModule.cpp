/*
 * Lets Ruby scripts build the model that the C API reads. Each Native::Object in Ruby wraps a
 * Pair, whose properties scripts change with store and set_listed and read with fetch; ToValue and
 * ToRuby translate the values on the way in and out. Allocate creates both halves together and
 * neither is freed, so the plain pointers between them stay valid. The active model, the faults
 * and the hook that finds the object behind a Ruby value are kept in the application from
 * GetApplication. DefineNativeModule needs an initialized interpreter.
 */
#include "NativeModule.h"

#include <ruby.h>

#include <algorithm>
#include <deque>
#include <type_traits>

#include "sketchup/Model.h"
#include "util/MainRunLoop.h"

namespace {

using sketchup::GetApplication;
using sketchup::Kind;

// An object of the model and the Ruby object that stands for it. Both last, since an erased entity can come back.
struct Pair : sketchup::Object {
  VALUE ruby = Qnil;
  // Counts from 1 in the order of creation; SetListed sorts by it.
  std::size_t serial = 0;
};

// A deque, since adding at its end moves no element: Ruby objects, lists and the active model all
// hold pointers into it.
std::deque<Pair> pairs;

// Has no function to free the data, because the pairs belong to the deque and not to Ruby's
// collector.
const rb_data_type_t kObjectType = {.wrap_struct_name = "Native::Object"};

// Raises a Ruby TypeError for anything but a Native::Object. Such an exception jumps past C++
// destructors, so callers should hold nothing that needs one.
Pair& GetPair(VALUE object) { return *static_cast<Pair*>(rb_check_typeddata(object, &kObjectType)); }

bool IsObject(VALUE value) { return rb_typeddata_is_kind_of(value, &kObjectType); }

std::string ToString(VALUE text) {
  if (SYMBOL_P(text)) text = rb_sym2str(text);
  Check_Type(text, T_STRING);
  return {RSTRING_PTR(text), static_cast<std::size_t>(RSTRING_LEN(text))};
}

// Nil and other unsuited values end in GetPair, which raises; Store handles nil before it gets
// here. An array always becomes numbers, even an empty one, so lists of objects have to be built
// with SetListed.
sketchup::Value ToValue(VALUE value) {
  if (value == Qtrue || value == Qfalse) return value == Qtrue;
  if (RB_INTEGER_TYPE_P(value)) return std::int64_t{NUM2LL(value)};
  if (RB_FLOAT_TYPE_P(value)) return RFLOAT_VALUE(value);
  if (RB_TYPE_P(value, T_STRING)) return ToString(value);
  // Keeps whole seconds only: 10.9 becomes 10.
  if (RTEST(rb_obj_is_kind_of(value, rb_cTime))) return sketchup::Time{rb_time_timespec(value).tv_sec};
  if (!RB_TYPE_P(value, T_ARRAY)) return &GetPair(value);

  // The first round raises for what is no number, while there is nothing to destroy.
  for (long i = 0; i < RARRAY_LEN(value); ++i) NUM2DBL(rb_ary_entry(value, i));
  sketchup::Numbers numbers;
  for (long i = 0; i < RARRAY_LEN(value); ++i) numbers.push_back(NUM2DBL(rb_ary_entry(value, i)));
  return numbers;
}

// Visits a property's value, with one overload for each kind. The template for vectors calls the
// visitor again for each item, so numbers and objects share it.
struct ToRuby {
  VALUE operator()(bool value) const { return value ? Qtrue : Qfalse; }
  VALUE operator()(std::int64_t value) const { return LL2NUM(value); }
  VALUE operator()(double value) const { return DBL2NUM(value); }
  VALUE operator()(sketchup::Time time) const { return rb_funcall(rb_time_new(time.seconds, 0), rb_intern("utc"), 0); }
  VALUE operator()(const std::string& text) const {
    return rb_utf8_str_new(text.data(), static_cast<long>(text.size()));
  }
  // The cast holds because objects are created as pairs, in Allocate. The pointer must not be
  // null.
  VALUE operator()(sketchup::Object* object) const { return static_cast<Pair*>(object)->ruby; }

  template <class T>
  VALUE operator()(const std::vector<T>& items) const {
    const VALUE array = rb_ary_new_capa(static_cast<long>(items.size()));
    for (const T& item : items) rb_ary_push(array, (*this)(item));
    return array;
  }
};

VALUE Allocate(VALUE type) {
  Pair& pair = pairs.emplace_back();
  pair.serial = pairs.size();
  pair.ruby = TypedData_Wrap_Struct(type, &kObjectType, &pair);
  // Keeps the Ruby object alive for good. The collector doesn't see the reference in the deque,
  // and ToRuby may hand the object out again at any time.
  rb_gc_register_mark_object(pair.ruby);
  return pair.ruby;
}

VALUE SetKind(VALUE self, VALUE kind) {
  GetPair(self).kind = static_cast<Kind>(NUM2INT(kind));
  return kind;
}

VALUE Fetch(VALUE self, VALUE name) {
  const auto& properties = GetPair(self).properties;
  const auto found = properties.find(ToString(name));
  return found == properties.end() ? Qnil : std::visit(ToRuby{}, found->second);
}

// Nil takes the property away.
VALUE Store(VALUE self, VALUE name, VALUE value) {
  if (NIL_P(value)) {
    GetPair(self).properties.erase(ToString(name));
  } else {
    // The right side of an assignment is evaluated first, so a value that ToValue refuses raises
    // before an empty property is added.
    GetPair(self).properties[ToString(name)] = ToValue(value);
  }
  return value;
}

// Puts an object into a list or takes it out. Lists keep the order of creation, also for what comes back.
VALUE SetListed(VALUE self, VALUE name, VALUE item, VALUE listed) {
  Pair& pair = GetPair(item);
  // The first use of a name creates an empty list. If the property holds another kind of value,
  // std::get throws.
  auto& list = std::get<sketchup::Objects>(
      GetPair(self).properties.try_emplace(ToString(name), sketchup::Objects{}).first->second);
  // The binary search needs the list sorted by serial, and inserting at the place found keeps it
  // so. With serials 1, 4 and 7, object 5 goes before 7, while object 4 finds itself and isn't
  // added twice.
  const auto place =
      std::ranges::lower_bound(list, pair.serial, {}, [](auto* other) { return static_cast<Pair*>(other)->serial; });
  const bool is_there = place != list.end() && *place == &pair;
  if (RTEST(listed) && !is_there) list.insert(place, &pair);
  if (!RTEST(listed) && is_there) list.erase(place);
  return item;
}

VALUE SetActiveModel(VALUE, VALUE model) {
  GetApplication().active_model = NIL_P(model) ? nullptr : &GetPair(model);
  return model;
}

VALUE SetFault(VALUE, VALUE call, VALUE result, VALUE withheld, VALUE null_reference) {
  GetApplication().faults[ToString(call)] = {static_cast<SUResult>(NUM2INT(result)), NUM2SIZET(withheld),
                                             RTEST(null_reference)};
  return Qnil;
}

VALUE RunDueTimers(VALUE) {
  util::PumpMainRunLoop(util::Seconds::zero());
  return Qnil;
}

}  // namespace

void DefineNativeModule(int sdk_year, const char* bundle_path) {
  // The check comes first because GetPair would raise for a foreign value, where the hook has to
  // return null.
  GetApplication().find_ruby_object = [](RUBY_VALUE value) { return IsObject(value) ? &GetPair(value) : nullptr; };

  const VALUE native = rb_define_module("Native");
  rb_define_const(native, "SDK", INT2NUM(sdk_year));
  rb_define_const(native, "BUNDLE", rb_utf8_str_new_cstr(bundle_path));
  // The last argument counts the parameters without the receiver, so SetFault with its five is
  // registered with 4.
  rb_define_module_function(native, "active_model=", SetActiveModel, 1);
  rb_define_module_function(native, "set_fault", SetFault, 4);
  rb_define_module_function(native, "run_due_timers", RunDueTimers, 0);

  const VALUE kinds = rb_define_module_under(native, "Kind");
  // Ruby gets the enum's own numbers, which SetKind casts back. Only the first entry names
  // std::pair, and the others take their type from it.
  for (const auto& [name, kind] : {std::pair{"DEFINITION", Kind::kComponentDefinition},
                                   {"INSTANCE", Kind::kComponentInstance},
                                   {"EDGE", Kind::kEdge},
                                   {"ENVIRONMENT", Kind::kEnvironment},
                                   {"FACE", Kind::kFace},
                                   {"GROUP", Kind::kGroup},
                                   {"LAYER", Kind::kLayer},
                                   {"LAYER_FOLDER", Kind::kLayerFolder},
                                   {"MATERIAL", Kind::kMaterial},
                                   {"SCENE", Kind::kScene}}) {
    rb_define_const(kinds, name, INT2NUM(static_cast<int>(kind)));
  }

  const VALUE object = rb_define_class_under(native, "Object", rb_cObject);
  // Ruby calls Allocate for `new` before `initialize`, also for subclasses, so an object has its
  // Pair from the start.
  rb_define_alloc_func(object, Allocate);
  rb_define_method(object, "kind=", SetKind, 1);
  rb_define_method(object, "fetch", Fetch, 1);
  rb_define_method(object, "store", Store, 2);
  rb_define_method(object, "set_listed", SetListed, 3);
}
