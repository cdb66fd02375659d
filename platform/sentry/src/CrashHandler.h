#pragma once

#include <string>
#include <vector>

// What the handler writes, as a text file:
//
//   {"release": …}            the scope, one line of JSON
//   SIGSEGV at 0x0            the signal, or an uncaught exception with its message
//   0x55d0c0ffee world::World::CreateEntity + 0x1b in lumentide        one line a frame, the innermost first
namespace sentry {

struct Attachment {
  std::string path, copy;
};

// All paths are ready-made, because a handler can't put any together.
struct CrashSettings {
  std::string report_path;   // in a folder that exists
  std::string partial_path;  // where the report is until it is complete
  std::string scope;
  std::vector<Attachment> attachments;
  bool symbolize = true;
};

// Puts settings in force. The first call takes over the fatal signals and the end of uncaught exceptions.
void WatchForCrashes(CrashSettings settings);

// Gives both back to whoever had them.
void StopWatching();

}  // namespace sentry
