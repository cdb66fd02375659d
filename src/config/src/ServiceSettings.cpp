/*
 * Reads the service settings from environment variables and strips trailing slashes from the URL.
 */
#include "config/ServiceSettings.h"

#include <cstdlib>

namespace config {

namespace {

std::string GetVariable(const char* name) {
  // getenv gives null for an unset variable, and a std::string can't be made from that.
  const char* value = std::getenv(name);
  return value ? value : "";
}

}  // namespace

ServiceSettings GetServiceSettings() {
  ServiceSettings settings = {
      .key = GetVariable("LUMENTIDE_SERVICE_KEY"),
      .url = GetVariable("LUMENTIDE_SERVICE_URL"),
      .crash_dsn = GetVariable("LUMENTIDE_CRASH_DSN"),
  };
  while (settings.url.ends_with('/')) settings.url.pop_back();
  return settings;
}

}  // namespace config
