#pragma once

#include <filesystem>

// The process-wide log. Lines are written with the default logger of spdlog (spdlog::info and the like), from any
// thread; a thread of the logger's own puts them into the file and on the console.
namespace Log {

// Starts the log in `file`; three older logs are kept beside it as .1 (newest) to .3.
void Init(const std::filesystem::path& file, bool debug, bool console);

// Writes what is queued and stops. Messages that come later are dropped.
void Shutdown();

// Returns when everything logged before the call has been written.
void Drain();

}  // namespace Log
