/*
 * Checks JSON values against a schema in two passes. When a schema is set, CheckSchema walks it
 * once and throws at the first thing that can't be checked. Validate then walks schema and value
 * side by side, calls itself for properties, items and alternatives, and reports each violation to
 * the handler with the place in the value. The second pass reads keywords without testing their
 * form, because the first has done so; whatever one of them learns to read, the other must check.
 * A schema must therefore be set before anything is validated.
 */
#include "nlohmann/json-schema.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <stdexcept>
#include <string_view>
#include <vector>

namespace nlohmann::json_schema {

namespace {

using Pointer = json::json_pointer;

// Keywords of draft 7 that would have to be checked, but can't be here.
constexpr std::string_view kUnsupported[] = {"$ref",
                                             "allOf",
                                             "anyOf",
                                             "not",
                                             "if",
                                             "const",
                                             "contains",
                                             "format",
                                             "pattern",
                                             "dependencies",
                                             "multipleOf",
                                             "patternProperties",
                                             "propertyNames",
                                             "additionalItems",
                                             "uniqueItems",
                                             "exclusiveMaximum",
                                             "contentEncoding",
                                             "contentMediaType"};

// One row for each type name that a schema can use, with the wording for messages and the test for
// a value.
struct Type {
  std::string_view name;
  std::string_view with_article;
  bool (*matches)(const json& value);
};
// A float without a fraction counts too: 3.0 equals its truncated value, 2.5 does not. The
// library's own test covers signed and unsigned integers.
bool IsInteger(const json& value) {
  return value.is_number_integer() || (value.is_number_float() && std::trunc(value.get<double>()) == value);
}
// The order matters: messages name a value by the first row that matches. With integer ahead of
// number, 3 is "an integer" and 2.5 "a number".
constexpr Type kTypes[] = {
    {"null", "null", [](const json& value) { return value.is_null(); }},
    {"boolean", "a boolean", [](const json& value) { return value.is_boolean(); }},
    {"integer", "an integer", IsInteger},
    {"number", "a number", [](const json& value) { return value.is_number(); }},
    {"string", "a string", [](const json& value) { return value.is_string(); }},
    {"array", "an array", [](const json& value) { return value.is_array(); }},
    {"object", "an object", [](const json& value) { return value.is_object(); }},
};

// Null for an unknown name, which makes CheckSchema refuse the schema. The row is part of a
// constant table, so the pointer stays valid.
const Type* FindType(const json& name) {
  const std::string_view text = name.is_string() ? std::string_view(name.get_ref<const std::string&>()) : "";
  const auto type = std::ranges::find(kTypes, text, &Type::name);
  return type == std::end(kTypes) ? nullptr : type;
}

// Puts " or " before the last text and commas between the others: a, b and c become "a, b or c". A
// single text stays as it is.
std::string Join(const std::vector<std::string>& texts) {
  std::string joined;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    if (i > 0) joined += i + 1 == texts.size() ? " or " : ", ";
    joined += texts[i];
  }
  return joined;
}

// Only 1 takes the singular: "1 item", but "0 items".
std::string Count(std::size_t count, std::string_view singular, std::string_view plural) {
  return std::to_string(count) + " " + std::string(count == 1 ? singular : plural);
}

// In UTF-8 each byte of a character after its first has the form 10xxxxxx, so leaving those out
// counts characters. The bytes C3 A9, an "é", count as one.
std::size_t CountCodePoints(const std::string& text) {
  return std::ranges::count_if(text, [](char byte) { return (byte & 0xc0) != 0x80; });
}

// ---------------------------------------------------------------------------------------------------------------------
// Checking the schema

[[noreturn]] void Refuse(const Pointer& place, const std::string& reason) {
  // The place is one within the schema, such as /properties/age/minimum, and is empty for the
  // root.
  throw std::invalid_argument("Invalid JSON schema at '" + place.to_string() + "': " + reason);
}

// Descends into the same four keywords that Validate follows: properties, oneOf,
// additionalProperties and items. Keywords that are neither listed as unsupported nor read here,
// such as title, are passed over.
void CheckSchema(const json& schema, const Pointer& place) {
  if (schema.is_boolean()) return;
  if (!schema.is_object()) Refuse(place, "a schema is an object or a boolean");

  // A missing keyword is fine; only one that is present has to have the right form.
  const auto expect = [&](const char* keyword, bool (*is_valid)(const json&), const char* expectation) {
    const auto value = schema.find(keyword);
    if (value != schema.end() && !is_valid(*value)) Refuse(place / keyword, expectation);
  };
  const auto is_type = [](const json& name) { return FindType(name) != nullptr; };
  const auto is_size = [](const json& value) { return IsInteger(value) && value >= 0; };
  const auto is_number = [](const json& value) { return value.is_number(); };
  // Without elements, enum and oneOf could accept no value, and their messages would have nothing
  // to list.
  const auto is_array = [](const json& value) { return value.is_array() && !value.empty(); };

  // Ignoring such a keyword would let values through that the schema rules out.
  for (const std::string_view keyword : kUnsupported) {
    if (schema.contains(keyword)) Refuse(place / std::string(keyword), "this keyword is not supported");
  }
  // Either one name or a list of them, such as ["string", "null"]. Each must be in the table,
  // since HasRightType uses the row it finds without a test for null.
  if (const auto type = schema.find("type"); type != schema.end()) {
    const bool is_valid = type->is_array() ? std::ranges::all_of(*type, is_type) : is_type(*type);
    if (!is_valid) Refuse(place / "type", "there is no such type");
  }
  for (const char* keyword : {"minimum", "maximum", "exclusiveMinimum"})
    expect(keyword, is_number, "expected a number");
  // ValidateSize reads these as std::size_t, where a negative limit would turn into a huge one.
  // 2.0 is accepted and read as 2.
  for (const char* keyword : {"minProperties", "maxProperties", "minItems", "maxItems", "minLength", "maxLength"}) {
    expect(keyword, is_size, "expected an integer of at least 0");
  }
  for (const char* keyword : {"enum", "oneOf"}) expect(keyword, is_array, "expected an array with elements");
  expect(
      "properties", [](const json& value) { return value.is_object(); }, "expected an object");
  // ValidateObject takes each name by reference as a string, which throws for any other type.
  expect(
      "required",
      [](const json& value) {
        return value.is_array() && std::ranges::all_of(value, [](const json& name) { return name.is_string(); });
      },
      "expected an array of strings");

  // Descends only now that the forms of properties and oneOf are known to be right. The contains
  // comes first because operator[] on a const object requires that the key exists.
  if (schema.contains("properties")) {
    for (const auto& [name, property] : schema["properties"].items()) {
      CheckSchema(property, place / "properties" / name);
    }
  }
  if (schema.contains("oneOf")) {
    for (std::size_t i = 0; i < schema["oneOf"].size(); ++i) CheckSchema(schema["oneOf"][i], place / "oneOf" / i);
  }
  // The form of items that lists one schema per position is refused by the call, as an array is
  // neither an object nor a boolean.
  for (const char* keyword : {"additionalProperties", "items"}) {
    if (schema.contains(keyword)) CheckSchema(schema[keyword], place / keyword);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Checking a value

void Validate(const json& schema, const json& value, const Pointer& place, error_handler& handler);

// Sets the message only when it returns false. Without a type keyword every value fits.
bool HasRightType(const json& schema, const json& value, std::string& message) {
  const auto type = schema.find("type");
  if (type == schema.end()) return true;
  std::vector<std::string> expected;
  // A single name is wrapped in an array, so that one loop serves both forms.
  for (const json& name : type->is_array() ? *type : json::array({*type})) {
    if (FindType(name)->matches(value)) return true;
    expected.emplace_back(FindType(name)->with_article);
  }
  const auto actual = std::ranges::find_if(kTypes, [&](const Type& type) { return type.matches(value); });
  // For the types string and null and the value 3 this gives "must be a string or null, not an
  // integer".
  message = "must be " + Join(expected) + ", not " + std::string(actual->with_article);
  return false;
}

// The limits are independent of each other, so one number can bring several messages.
void ValidateNumber(const json& schema, const json& value, const Pointer& place, error_handler& handler) {
  // As doubles: the library compares large unsigned numbers with signed ones as if they were negative.
  const auto is_beyond = [&](const char* keyword, auto compare) {
    const auto limit = schema.find(keyword);
    return limit != schema.end() && compare(value.get<double>(), limit->get<double>());
  };
  if (is_beyond("minimum", std::less())) handler.error(place, value, "must be at least " + schema["minimum"].dump());
  if (is_beyond("maximum", std::greater())) handler.error(place, value, "must be at most " + schema["maximum"].dump());
  // The comparison tells when the limit is broken, so equality counts here but not for minimum:
  // with a limit of 5, the value 5 passes minimum and fails exclusiveMinimum.
  if (is_beyond("exclusiveMinimum", std::less_equal())) {
    handler.error(place, value, "must be greater than " + schema["exclusiveMinimum"].dump());
  }
}

// Compares the size of something with the keywords that limit it.
void ValidateSize(const json& schema, const char* minimum, const char* maximum, std::size_t size,
                  std::string_view singular, std::string_view plural, const json& value, const Pointer& place,
                  error_handler& handler) {
  // A missing limit defaults to one that can't be broken: 0 for the least and the size itself for
  // the most.
  const std::size_t least = schema.value(minimum, std::size_t{0});
  const std::size_t most = schema.value(maximum, size);
  if (size < least) handler.error(place, value, "must have at least " + Count(least, singular, plural));
  if (size > most) handler.error(place, value, "must have at most " + Count(most, singular, plural));
}

void ValidateObject(const json& schema, const json& value, const Pointer& place, error_handler& handler) {
  ValidateSize(schema, "minProperties", "maxProperties", value.size(), "property", "properties", value, place, handler);
  // A missing property has no place of its own, so the message goes to the object.
  for (const json& name : schema.value("required", json::array())) {
    if (!value.contains(name.get_ref<const std::string&>())) {
      handler.error(place, value, "lacks the property " + name.dump());
    }
  }
  static const json kNone = json::object(), kAny = true;
  const json& properties = schema.contains("properties") ? schema["properties"] : kNone;
  const json& others = schema.contains("additionalProperties") ? schema["additionalProperties"] : kAny;
  for (const auto& [name, property] : value.items()) {
    // The schema for additional properties applies only to names that properties doesn't list.
    if (properties.contains(name)) {
      Validate(properties[name], property, place / name, handler);
    } else if (others == false) {
      // Reported on the object and with the name, where Validate would merely say of the property
      // that it is not allowed.
      handler.error(place, value, "has the unknown property " + json(name).dump());
    } else {
      Validate(others, property, place / name, handler);
    }
  }
}

// With maxItems at 3 and five items there is one message about the size, and only the first three
// items are checked.
void ValidateArray(const json& schema, const json& value, const Pointer& place, error_handler& handler) {
  ValidateSize(schema, "minItems", "maxItems", value.size(), "item", "items", value, place, handler);
  if (!schema.contains("items")) return;
  // Items that are too many need no message of their own.
  const std::size_t count = std::min(value.size(), schema.value("maxItems", value.size()));
  for (std::size_t i = 0; i < count; ++i) Validate(schema["items"], value[i], place / i, handler);
}

// Exactly one alternative must fit. Each is tried with a collector of its own, so the handler
// hears only the outcome and not the violations of alternatives that were merely tried.
void ValidateOneOf(const json& alternatives, const json& value, const Pointer& place, error_handler& handler) {
  // An alternative with so many violations is not close, and a hostile value can have millions.
  constexpr std::size_t kMaxMessages = 20;
  // Thrown to leave a nested Validate early, which has no other way to stop.
  struct FarOff {};
  // Places are relative to the value under test, so a message about the value itself has none in
  // front. A nested oneOf reports its outcome outside its own try block, so an exception from the
  // outer collector reaches the outer loop.
  struct Collector : error_handler {
    void error(const Pointer& pointer, const json&, const std::string& message) override {
      const std::string where = pointer.to_string();
      messages.push_back(where.empty() ? message : where + " " + message);
      // Thrown after the message is stored, so an abandoned alternative has 20 messages and can't
      // pass for a match.
      if (messages.size() == kMaxMessages) throw FarOff();
    }
    std::vector<std::string> messages;
  };
  int matches = 0;
  std::vector<std::string> closest;
  for (const json& alternative : alternatives) {
    Collector collector;
    try {
      Validate(alternative, value, Pointer(), collector);
    } catch (const FarOff&) {
    }
    if (collector.messages.empty()) ++matches;
    // The fewest violations win, and the earlier alternative on a tie: of 4, 2 and 2 the second is
    // kept. After a match closest may be empty and get replaced, but then it is no longer used.
    if (closest.empty() || collector.messages.size() < closest.size()) closest = collector.messages;
  }
  if (matches == 1) return;
  if (matches > 1) return handler.error(place, value, "fits more than one of the allowed forms");

  std::string message = "fits none of the allowed forms; in the closest one it ";
  // Nothing fitted, so there is at least one message. Messages are phrases without a subject,
  // which lets them continue the sentence: "in the closest one it must be a string, not an
  // integer".
  for (std::size_t i = 0; i < closest.size(); ++i) message += (i > 0 ? " and " : "") + closest[i];
  handler.error(place, value, message);
}

// Keywords for another type of value have no effect: minLength says nothing about a number. Apart
// from a wrong type, a violation doesn't end the check, so one value can bring several messages.
void Validate(const json& schema, const json& value, const Pointer& place, error_handler& handler) {
  if (schema.is_boolean()) {
    if (schema == false) handler.error(place, value, "is not allowed");
    return;
  }
  // With the wrong type the remaining messages would only be consequences of it.
  if (std::string message; !HasRightType(schema, value, message)) return handler.error(place, value, message);

  if (const auto allowed = schema.find("enum"); allowed != schema.end()) {
    // Compares whole values, objects and arrays included; numbers are compared by value, so 1
    // equals 1.0.
    if (std::ranges::find(*allowed, value) == allowed->end()) {
      std::vector<std::string> texts;
      for (const json& element : *allowed) texts.push_back(element.dump());
      handler.error(place, value, "must be " + Join(texts));
    }
  }
  if (value.is_number()) ValidateNumber(schema, value, place, handler);
  if (value.is_string()) {
    ValidateSize(schema, "minLength", "maxLength", CountCodePoints(value.get_ref<const std::string&>()), "character",
                 "characters", value, place, handler);
  }
  if (value.is_array()) ValidateArray(schema, value, place, handler);
  if (value.is_object()) ValidateObject(schema, value, place, handler);
  // Applies in addition to the keywords beside it, which were checked above.
  if (schema.contains("oneOf")) ValidateOneOf(schema["oneOf"], value, place, handler);
}

}  // namespace

// Checks before it stores, so a refused schema leaves the previous one in place. The validator
// holds a copy, and the caller's schema needn't outlive the call.
void json_validator::set_root_schema(const json& schema) {
  CheckSchema(schema, Pointer());
  schema_ = schema;
}

// The empty pointer stands for the instance itself, and the reported places are built from there.
// Returning without a call to the handler means that the value fits.
void json_validator::validate(const json& instance, error_handler& handler) const {
  Validate(schema_, instance, Pointer(), handler);
}

}  // namespace nlohmann::json_schema
