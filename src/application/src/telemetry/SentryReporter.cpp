/*
 * Starts Sentry in the constructor and closes it in the destructor, with initialized_ linking the
 * two. The options, among them the transport, release name and log attachment, have to be complete
 * before sentry_init. The tags and the user follow once it has succeeded, and describe the program
 * and its host in later reports.
 */
#include "telemetry/SentryReporter.h"

#include <fmt/format.h>
#include <sentry.h>
#include <spdlog/spdlog.h>

#include "config/AppGlobals.h"
#include "config/ServiceSettings.h"
#include "logging/Log.h"
#include "telemetry/CrashReportTransport.h"

namespace application {

using config::AppGlobals;
using config::HostAppDescriptor;

SentryReporter::SentryReporter(const HostAppDescriptor& host, util::VersionNumber version,
                               const util::Path& app_data_folder) {
  const util::Path database_path = app_data_folder / ".sentry-native";
  // Each type of host but the standalone one counts as running inside SketchUp, in the release
  // name and in the "lumentide.dll" tag.
  const bool in_host = host.GetType() != HostAppDescriptor::Type::kStandalone;
  const std::string version_text = version.ToString();
  const std::string release = fmt::format("Lumentide-{}@{}", in_host ? "SketchUp" : "standalone", version_text);

  sentry_options_t* options = sentry_options_new();
  sentry_options_set_dsn(options, config::GetServiceSettings().crash_dsn.c_str());
  sentry_options_set_symbolize_stacktraces(options, true);
  sentry_options_set_database_path(options, database_path.ToString().c_str());
  sentry_options_set_release(options, release.c_str());
  // The log goes along with a report only if there is a log file.
  if (const auto log = Log::GetFile(); !log.empty()) sentry_options_add_attachment(options, log.c_str());
  const bool is_release = AppGlobals::IsReleaseBuild();
  sentry_options_set_environment(options, is_release ? "lumentide.release" : "lumentide.debug");
  // The options own the transport from here on.
  sentry_options_set_transport(options, CreateCrashReportTransport());
  if (!is_release) sentry_options_set_debug(options, true);

  spdlog::info("Initializing Sentry with database_path={}, release_str={}", database_path, release);
  // Takes over the options whether it succeeds or not, so they must not be freed or used
  // afterwards.
  if (sentry_init(options) != 0) {
    Log::FileOnly()->error("Failed to initialize Sentry");
    // Leaves initialized_ false, so the destructor won't close what never started.
    return;
  }

  sentry_set_tag("lumentide.version", version_text.c_str());
  sentry_set_tag("lumentide.dll", in_host ? "true" : "false");
  sentry_set_tag("host_app.name", host.GetAppName().c_str());
  sentry_set_tag("host_app.version", host.GetVersionString().c_str());
  sentry_value_t user = sentry_value_new_object();
  // A placeholder that the Sentry service replaces with the address from which the report arrives.
  sentry_value_set_by_key(user, "ip_address", sentry_value_new_string("{{auto}}"));
  // The same installation id that AnalyticsSystem sends with its events.
  sentry_value_set_by_key(user, "id", sentry_value_new_string(AppGlobals::GetInstallationId().c_str()));
  // Takes ownership of the user object, so there is nothing to release here.
  sentry_set_user(user);
  spdlog::info("Successfully initialized Sentry: {}", release);
  initialized_ = true;
}

SentryReporter::~SentryReporter() {
  if (initialized_ && sentry_close() != 0) spdlog::error("Failed to close Sentry.");
}

}  // namespace application
