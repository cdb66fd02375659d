#pragma once

#include <string>

namespace config {

// Where the deployment sends data and with which key. What is empty is not used: nothing is sent there. Never log
// these.
struct ServiceSettings {
  std::string key;        // LUMENTIDE_SERVICE_KEY: opens the web service
  std::string url;        // LUMENTIDE_SERVICE_URL: address of the web service, without a slash at its end
  std::string crash_dsn;  // LUMENTIDE_CRASH_DSN: address of the crash reports
};

// Reads them from the environment.
ServiceSettings GetServiceSettings();

}  // namespace config
