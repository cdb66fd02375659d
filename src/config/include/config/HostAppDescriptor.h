#pragma once

#include <cstdint>
#include <string>
#include <utility>

namespace config {

// The application in which the renderer runs, as that application describes itself.
class HostAppDescriptor {
 public:
  enum class Type : std::int32_t { kStandalone, kSketchUp };

  HostAppDescriptor(Type type, std::string app_name, std::string version)
      : type_(type), app_name_(std::move(app_name)), version_(std::move(version)) {}

  Type GetType() const { return type_; }
  const std::string& GetAppName() const { return app_name_; }
  const std::string& GetVersionString() const { return version_; }

 private:
  Type type_;
  std::string app_name_;
  std::string version_;
};

}  // namespace config
