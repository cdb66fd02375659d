#pragma once

#include "config/HostAppDescriptor.h"
#include "util/Path.h"
#include "util/VersionNumber.h"

namespace application {

// Reports crashes for as long as it lives. Failures leave the renderer running without reports.
class SentryReporter {
 public:
  SentryReporter(const config::HostAppDescriptor& host, util::VersionNumber version, const util::Path& app_data_folder);
  ~SentryReporter();
  SentryReporter(const SentryReporter&) = delete;
  SentryReporter& operator=(const SentryReporter&) = delete;

 private:
  bool initialized_ = false;
};

}  // namespace application
