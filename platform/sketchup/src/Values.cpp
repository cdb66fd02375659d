/*
 * Implements the two containers in which callers receive text and typed values. A caller creates
 * one, has another function fill it, reads it here and releases it. Both keep their content under
 * "value".
 */
#include "Call.h"

using namespace sketchup;

SUResult SUStringCreate(SUStringRef* string) { return Create(__func__, string); }

SUResult SUStringRelease(SUStringRef* string) { return Release(__func__, string); }

SUResult SUStringGetUTF8Length(SUStringRef string, size_t* length) {
  return Call(__func__, string, [&](const Object& object, const Fault&) {
    // Counts bytes, not characters, and leaves out the terminator, so a full copy with terminator
    // needs one byte more.
    return Deliver(object.GetOrEmpty<std::string>("value").size(), length);
  });
}

SUResult SUStringGetUTF8(SUStringRef string, size_t room, char* text, size_t* copied) {
  return Call(__func__, string, [&](const Object& object, const Fault&) {
    const std::string& value = object.GetOrEmpty<std::string>("value");
    // The terminator is written only if there is room beyond the text. For "wall", room 5 gives 4
    // bytes and a terminator, room 4 just the 4 bytes, and room 2 only "wa".
    if (value.size() < room) text[value.size()] = '\0';
    return Deliver(value.copy(text, room), copied);
  });
}

SUResult SUTypedValueCreate(SUTypedValueRef* value) { return Create(__func__, value); }

SUResult SUTypedValueRelease(SUTypedValueRef* value) { return Release(__func__, value); }

SUResult SUTypedValueGetBool(SUTypedValueRef value, bool* out) { return Read(__func__, value, "value", out); }

SUResult SUTypedValueGetDouble(SUTypedValueRef value, double* out) { return Read(__func__, value, "value", out); }

SUResult SUTypedValueGetInt32(SUTypedValueRef value, int32_t* out) { return Read(__func__, value, "value", out); }

SUResult SUTypedValueGetTime(SUTypedValueRef value, int64_t* seconds) {
  return Call(__func__, value, [&](const Object& object, const Fault&) {
    // A time is stored as a type of its own, so it is looked up as such and only its seconds are
    // handed out.
    const Time* time = object.Find<Time>("value");
    return time ? Deliver(time->seconds, seconds) : SU_ERROR_NO_DATA;
  });
}

SUResult SUTypedValueGetVector3d(SUTypedValueRef value, double vector[3]) {
  return Call(__func__, value, [&](const Object& object, const Fault&) {
    // The array parameter is a plain pointer, so the caller must provide space for three doubles.
    return DeliverNumbers(object, "value", vector, vector + 1, vector + 2);
  });
}
