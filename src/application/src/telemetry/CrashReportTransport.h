#pragma once

#include <sentry.h>

namespace application {

// Sends crash reports over HTTP. A request takes at most 15 seconds and ends early when the transport is shut down.
sentry_transport_t* CreateCrashReportTransport();

}  // namespace application
