/*
 * Reads the host's shadow settings, which are kept as typed values under text keys, into one
 * record. ReadKey covers the plain settings and lets its caller choose how strict to be about the
 * type; GetShadowSunDirection reads the one vector and insists on it.
 */
#include "readers/Shadows.h"

#include "readers/HostCall.h"
#include "readers/Units.h"

namespace api {
namespace {

using TypedValue = Owned<SUTypedValueRef, SUTypedValueRelease>;

// `on_failure` is about a value of another type.
template <class T>
T ReadKey(SUShadowInfoRef shadows, const char* key, SUResult (*getter)(SUTypedValueRef, T*),
          OnFailure on_failure = OnFailure::kFallBack) {
  TypedValue value;
  Check(SUTypedValueCreate(&value.ref));
  // A missing key gives zero or false whatever `on_failure` says, because this returns before it
  // is looked at.
  if (SUShadowInfoGetValue(shadows, key, &value.ref) != SU_ERROR_NONE) return {};
  // With kAbort a value of the wrong type is an error, as for the day and the time below;
  // otherwise it counts as T{}.
  return on_failure == OnFailure::kAbort ? Get(getter, value.ref) : TryGet(getter, value.ref).value_or(T{});
}

cgmath::Vector3f GetShadowSunDirection(SUShadowInfoRef shadows) {
  TypedValue value;
  Check(SUTypedValueCreate(&value.ref));
  // Checked, unlike in ReadKey: without a direction there is no sensible default to go on with.
  Check(SUShadowInfoGetValue(shadows, "SunDirection", &value.ref));
  double direction[3] = {};
  Check(SUTypedValueGetVector3d(value.ref, direction));
  // Only narrowed to single precision, not turned into metres, since a direction has no unit of
  // length.
  return Narrow<cgmath::Vector3f>(SUVector3D{direction[0], direction[1], direction[2]});
}

}  // namespace

world::SketchUpShadows ConvertShadows(SUShadowInfoRef shadows) {
  return {.enabled = ReadKey(shadows, "DisplayShadows", SUTypedValueGetBool),
          .info = {.latitude = ReadKey(shadows, "Latitude", SUTypedValueGetDouble),
                   .longitude = ReadKey(shadows, "Longitude", SUTypedValueGetDouble),
                   .tz_offset = ReadKey(shadows, "TZOffset", SUTypedValueGetDouble),
                   .day_of_year = ReadKey(shadows, "DayOfYear", SUTypedValueGetInt32, OnFailure::kAbort),
                   .time = ReadKey(shadows, "ShadowTime", SUTypedValueGetTime, OnFailure::kAbort),
                   .daylight_savings = ReadKey(shadows, "DaylightSavings", SUTypedValueGetBool)},
          .sun_direction = GetShadowSunDirection(shadows),
          .use_sun_for_all_shading = ReadKey(shadows, "UseSunForAllShading", SUTypedValueGetBool)};
}

}  // namespace api
