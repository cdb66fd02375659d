/*
 * Checks JSON documents against a schema and gathers readable messages about what does not fit.
 * The constructor loads the schema once; each Validate call then runs it with a fresh
 * ErrorCollector that writes straight into the result's list, and IsValid keeps only the verdict.
 */
#include "util/JsonSchemaValidator.h"

#include <nlohmann/json-schema.hpp>

#include "util/Text.h"

namespace util {

namespace {

constexpr std::size_t kMaxErrors = 20;
constexpr std::size_t kMaxErrorBytes = 400;

// The only way to stop the validator.
struct EnoughErrors {};

class ErrorCollector : public nlohmann::json_schema::basic_error_handler {
 public:
  explicit ErrorCollector(std::vector<std::string>& errors) : errors_(errors) {}

  void error(const nlohmann::json::json_pointer& pointer, const nlohmann::json& instance,
             const std::string& message) override {
    // The base class records that an error occurred, which `!errors` in Validate reads; without
    // this call a faulty document would count as valid.
    basic_error_handler::error(pointer, instance, message);
    errors_.emplace_back(CutText(pointer.to_string() + ": " + message, kMaxErrorBytes));
    // Thrown once the 20th message is stored. Validate catches it and still returns those 20.
    if (errors_.size() == kMaxErrors) throw EnoughErrors();
  }

 private:
  std::vector<std::string>& errors_;
};

}  // namespace

JsonSchemaValidator::JsonSchemaValidator(const nlohmann::json& schema)
    : validator_(std::make_unique<nlohmann::json_schema::json_validator>()) {
  validator_->set_root_schema(schema);
}
JsonSchemaValidator::~JsonSchemaValidator() = default;
JsonSchemaValidator::JsonSchemaValidator(JsonSchemaValidator&&) noexcept = default;
JsonSchemaValidator& JsonSchemaValidator::operator=(JsonSchemaValidator&&) noexcept = default;

JsonSchemaValidator::ValidationResult JsonSchemaValidator::Validate(const nlohmann::json& instance) const {
  ValidationResult result;
  ErrorCollector errors(result.errors);
  try {
    validator_->validate(instance, errors);
  } catch (const EnoughErrors&) {
  }
  result.is_valid = !errors;
  return result;
}

bool JsonSchemaValidator::IsValid(const nlohmann::json& instance) const { return Validate(instance).is_valid; }

}  // namespace util
