#pragma once

#include <nlohmann/json.hpp>
#include <string>

namespace nlohmann::json_schema {

// Told of every violation, in the order in which the schema is read.
class error_handler {
 public:
  virtual ~error_handler() = default;
  virtual void error(const json::json_pointer& pointer, const json& instance, const std::string& message) = 0;
};

// Remembers whether there was any.
class basic_error_handler : public error_handler {
 public:
  void error(const json::json_pointer&, const json&, const std::string&) override { error_ = true; }
  void reset() { error_ = false; }
  operator bool() const { return error_; }

 private:
  bool error_ = false;
};

class json_validator {
 public:
  // Throws std::invalid_argument for a schema that can't be checked.
  void set_root_schema(const json& schema);

  void validate(const json& instance, error_handler& handler) const;

 private:
  json schema_;
};

}  // namespace nlohmann::json_schema
