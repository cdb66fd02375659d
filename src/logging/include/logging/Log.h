#pragma once

#include <filesystem>
#include <memory>
#include <string_view>

namespace spdlog {
class logger;
}

// The process-wide log. Lines are written with the default logger of spdlog (spdlog::info and the like), from any
// thread; a thread of the logger's own puts them into the file and on the console.
namespace Log {

// Starts the log in `file`; three older logs are kept beside it as .1 (newest) to .3, and more while their processes
// live. Throws when the file can't be made: the lines then go where they went before.
void Init(const std::filesystem::path& file, bool debug, bool console);

// Names the file for this process alone, wherever a later run has moved it. Empty without a log file.
std::filesystem::path GetFile();

// The logger for lines that a user at the console can do without, as where another line tells the cause. It writes
// where the default one does; the console leaves out what comes under this name.
inline constexpr std::string_view kFileOnly = "file only";
std::shared_ptr<spdlog::logger> FileOnly();

// Writes what is queued and stops. Messages that come later are dropped.
void Shutdown();

// Returns when everything logged before the call has been written.
void Drain();

}  // namespace Log
