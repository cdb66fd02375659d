#pragma once

#include <cstdint>
#include <exception>
#include <optional>
#include <stdexcept>
#include <string>

#include "openskp/ParseOptions.h"

namespace openskp {

// Where a parse failed, as far as that is known.
struct ErrorContext {
  std::optional<ParseStage> stage;
  std::optional<std::uint64_t> record_index, record_count;
  std::optional<std::string> tag;
  std::optional<std::uint64_t> offset;
  std::optional<std::int64_t> definition_id;
  std::exception_ptr cause;
};

// What a file holds can't be read. The text is the message followed by the context, without the cause.
class SkpParseError : public std::runtime_error {
 public:
  explicit SkpParseError(const std::string& message, ErrorContext context = {});

  const ErrorContext& context() const { return context_; }

 private:
  ErrorContext context_;
};

// The text of an error followed by that of its cause.
std::string describe_error(const std::exception& error);

}  // namespace openskp
