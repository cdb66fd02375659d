/*
 * Supplies the building blocks of the simulated API functions. BeginCall notifies the listener and
 * returns the configured fault, Call checks the reference and turns it into an Object, and the
 * Deliver functions carry a property to the out-parameter. Read, Count and Fetch bundle that path,
 * while Create, HandOver and Release manage objects that belong to the caller and count them in
 * the Application.
 */
#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>
#include <utility>

#include "sketchup/Model.h"

// What the calls have in common: faults, checks of their arguments, and the way from a property to an out-parameter.
namespace sketchup {

// Tells how the call of that name is to misbehave.
Fault BeginCall(const char* name);

// Having a member called ptr is enough; this separates references from numbers and enums in the
// overloads and branches below.
template <class Ref>
concept Reference = requires(Ref reference) {
  reference.ptr;
};

Object* ToObject(Reference auto reference) { return static_cast<Object*>(reference.ptr); }

inline Object* Downcast(SUEntityRef entity, Kind kind) {
  return entity.ptr && ToObject(entity)->kind == kind ? ToObject(entity) : nullptr;
}

// A configured error wins over the check of the reference, and the listener hears of the call even
// when the reference is null.
template <class Body>
SUResult Call(const char* name, Reference auto reference, Body body) {
  const Fault fault = BeginCall(name);
  if (fault.result != SU_ERROR_NONE) return fault.result;
  return reference.ptr ? body(*ToObject(reference), fault) : SU_ERROR_INVALID_INPUT;
}

template <class T, class Out>
SUResult Deliver(const T& value, Out* out) {
  if (!out) return SU_ERROR_NULL_POINTER_OUTPUT;
  *out = static_cast<Out>(value);
  return SU_ERROR_NONE;
}

// Into a string or a typed value that the caller has created.
SUResult DeliverValue(Value value, Reference auto* out) {
  if (!out || !out->ptr) return SU_ERROR_INVALID_OUTPUT;
  ToObject(*out)->properties["value"] = std::move(value);
  return SU_ERROR_NONE;
}

// The type of out selects the way. Strings and typed values receive a copy of the stored value,
// other references the address of the stored object. Bool and double must be stored as such, and
// the rest, enums included, as a 64-bit integer. An integer property read into a double is thus
// SU_ERROR_NO_DATA.
template <class Out>
SUResult DeliverProperty(const Object& object, std::string_view name, Out* out) {
  if constexpr (std::is_same_v<Out, SUStringRef> || std::is_same_v<Out, SUTypedValueRef>) {
    const auto found = object.properties.find(name);
    return found == object.properties.end() ? SU_ERROR_NO_DATA : DeliverValue(found->second, out);
  } else if constexpr (Reference<Out>) {
    // A stored null counts as missing.
    Object* other = object.GetOrEmpty<Object*>(name);
    return other ? Deliver(Out{other}, out) : SU_ERROR_NO_DATA;
  } else {
    using Stored = std::conditional_t<std::is_same_v<Out, bool> || std::is_same_v<Out, double>, Out, std::int64_t>;
    const Stored* value = object.Find<Stored>(name);
    return value ? Deliver(*value, out) : SU_ERROR_NO_DATA;
  }
}

// Writes nothing unless the list has exactly one number for each out-parameter. The fold goes from
// left to right, so {1, 2, 3} arrives as x = 1, y = 2, z = 3.
template <class... Out>
SUResult DeliverNumbers(const Object& object, std::string_view name, Out*... out) {
  const Numbers& numbers = object.GetOrEmpty<Numbers>(name);
  if (numbers.size() != sizeof...(out)) return SU_ERROR_NO_DATA;
  auto next = numbers.begin();
  (Deliver(*next++, out), ...);
  return SU_ERROR_NONE;
}

template <class Item, class GetItem>
SUResult DeliverList(size_t size, const Fault& fault, size_t room, Item items[], size_t* count, GetItem get_item) {
  if (!items) return SU_ERROR_NULL_POINTER_OUTPUT;
  // The inner min keeps the unsigned subtraction from wrapping. With 5 entries and room for 10,
  // withholding 2 delivers 3, and withholding 7 delivers 0.
  size = std::min(size - std::min(size, fault.withheld), room);
  for (size_t i = 0; i < size; ++i) items[i] = get_item(i);
  return Deliver(size, count);
}

// A whole call that delivers one property.
template <class Out>
SUResult Read(const char* call, Reference auto reference, std::string_view name, Out* out) {
  return Call(call, reference, [&](const Object& object, const Fault& fault) {
    if constexpr (Reference<Out>) {
      if (fault.null_reference) return Deliver(Out{}, out);
    }
    return DeliverProperty(object, name, out);
  });
}

using Filter = bool (*)(const Object&);

// The objects of a list that pass the filter, if there is one.
Objects Select(const Object& object, std::string_view name, Filter filter);

// Ignores withheld entries, so a Fetch can deliver fewer than were counted here.
SUResult Count(const char* call, Reference auto reference, std::string_view name, size_t* count,
               Filter filter = nullptr) {
  return Call(call, reference,
              [&](const Object& object, const Fault&) { return Deliver(Select(object, name, filter).size(), count); });
}

template <class Item>
SUResult Fetch(const char* call, Reference auto reference, std::string_view name, size_t room, Item items[],
               size_t* count, Filter filter = nullptr) {
  return Call(call, reference, [&](const Object& object, const Fault& fault) {
    const Objects list = Select(object, name, filter);
    return DeliverList(list.size(), fault, room, items, count, [&](size_t i) { return Item{list[i]}; });
  });
}

// Gives the caller an object to release.
SUResult HandOver(Object object, Reference auto* out) {
  if (!out) return SU_ERROR_NULL_POINTER_OUTPUT;
  if (out->ptr) return SU_ERROR_OVERWRITE_VALID;
  out->ptr = new Object(std::move(object));
  ++GetApplication().unreleased_objects;
  return SU_ERROR_NONE;
}

SUResult Create(const char* call, Reference auto* out) {
  const Fault fault = BeginCall(call);
  return fault.result != SU_ERROR_NONE ? fault.result : HandOver({}, out);
}

// Frees the object also when told to fail, since nobody would try again.
SUResult Release(const char* call, Reference auto* reference) {
  const Fault fault = BeginCall(call);
  if (!reference || !reference->ptr) return SU_ERROR_INVALID_INPUT;
  // The caller's reference is nulled, so releasing through it again gives SU_ERROR_INVALID_INPUT
  // and not a double delete.
  delete ToObject(std::exchange(*reference, {}));
  --GetApplication().unreleased_objects;
  return fault.result;
}

}  // namespace sketchup
