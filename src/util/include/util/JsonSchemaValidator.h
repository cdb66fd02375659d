#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

namespace nlohmann::json_schema {
class json_validator;
}

namespace util {

// Checks JSON values against a schema.
class JsonSchemaValidator {
 public:
  struct ValidationResult {
    bool is_valid = true;
    // One line for each violation: the JSON pointer of the offending value, ": " and what is wrong. The value may
    // be hostile, so the check ends after twenty, and long lines are cut.
    std::vector<std::string> errors;
  };

  // Throws for a schema that can't be checked.
  explicit JsonSchemaValidator(const nlohmann::json& schema);
  ~JsonSchemaValidator();
  JsonSchemaValidator(JsonSchemaValidator&&) noexcept;
  JsonSchemaValidator& operator=(JsonSchemaValidator&&) noexcept;

  ValidationResult Validate(const nlohmann::json& instance) const;
  bool IsValid(const nlohmann::json& instance) const;

 private:
  std::unique_ptr<nlohmann::json_schema::json_validator> validator_;
};

}  // namespace util
