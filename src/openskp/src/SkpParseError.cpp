/*
 * Builds the messages of parse errors. The context is written into the text when the exception is
 * made, so what() alone tells where parsing stopped, and it is also kept as data. describe_error
 * follows the stored causes and joins their messages.
 */
#include "openskp/SkpParseError.h"

#include <fmt/format.h>

namespace openskp {
namespace {

std::string_view stage_name(ParseStage stage) {
  // Picked by the numeric value of the stage, so the order must follow ParseStage.
  constexpr std::string_view kNames[] = {"header",      "zip_extract", "tlv_walk",
                                         "legacy_walk", "legacy_defs", "build_scene"};
  const auto index = static_cast<std::size_t>(stage);
  return index < std::size(kNames) ? kNames[index] : "";
}

std::string add_context(std::string text, const ErrorContext& context) {
  if (context.stage) text += fmt::format(" | stage={}", stage_name(*context.stage));
  if (context.record_index && context.record_count) {
    text += fmt::format(" | record={}/{}", *context.record_index, *context.record_count);
  }
  if (context.tag) text += " | tag=" + *context.tag;
  if (context.offset) text += fmt::format(" | offset=0x{:x}", *context.offset);
  if (context.definition_id) text += fmt::format(" | definitionId={}", *context.definition_id);
  return text;
}

}  // namespace

// The base is initialized before the member, so add_context reads the context before it is moved
// from.
SkpParseError::SkpParseError(const std::string& message, ErrorContext context)
    : std::runtime_error(add_context(message, context)), context_(std::move(context)) {}

std::string describe_error(const std::exception& error) {
  const auto* parse_error = dynamic_cast<const SkpParseError*>(&error);
  // Rethrowing a null cause is undefined, so an error without one ends here.
  if (!parse_error || !parse_error->context().cause) return error.what();
  try {
    std::rethrow_exception(parse_error->context().cause);
  } catch (const std::exception& cause) {
    // Goes down the whole chain: A caused by B caused by C gives "A: B: C".
    return fmt::format("{}: {}", error.what(), describe_error(cause));
  } catch (...) {
    return error.what();
  }
}

}  // namespace openskp
