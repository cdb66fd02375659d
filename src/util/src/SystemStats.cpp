/*
 * Describes the machine it runs on, from /proc/cpuinfo, /etc/os-release, uname and sysconf. The
 * text files go through ForEachEntry, which hands key and value of each line to a visitor;
 * FindEntry builds on it for a single key. A file that can't be opened yields no entries, so
 * callers use their fallbacks.
 */
#include "util/SystemStats.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <fstream>
#include <set>
#include <string_view>
#include <utility>

#include "util/Text.h"

namespace util {

namespace {

// Visits the lines of a file that have the form "key<separator>value".
template <typename Visitor>
void ForEachEntry(const char* file, char separator, Visitor visit) {
  std::ifstream stream(file);
  for (std::string line; std::getline(stream, line);) {
    const auto position = line.find(separator);
    if (position == std::string::npos) continue;
    const std::string_view text = line;
    // Only the first separator splits. The views point into `line`, which the next getline
    // overwrites, so visitors must copy what they keep.
    visit(Trim(text.substr(0, position), " \t"), Trim(text.substr(position + 1), " \t\""));
  }
}

std::string FindEntry(const char* file, char separator, std::string_view wanted) {
  std::string found;
  ForEachEntry(file, separator, [&](std::string_view key, std::string_view value) {
    // The first non-empty value wins, as the CPU model is repeated for each logical CPU.
    if (found.empty() && key == wanted) found = value;
  });
  return found;
}

}  // namespace

std::string SystemStats::GetCpuModel() {
  const std::string model = FindEntry("/proc/cpuinfo", ':', "model name");
  return model.empty() ? "Unknown CPU" : model;
}

int SystemStats::GetNumCpus() { return static_cast<int>(sysconf(_SC_NPROCESSORS_ONLN)); }

int SystemStats::GetNumPhysicalCpus() {
  std::set<std::pair<std::string, std::string>> cores;  // package and core in it
  std::string package;
  ForEachEntry("/proc/cpuinfo", ':', [&](std::string_view key, std::string_view value) {
    // Core ids repeat between packages, hence the pair: two packages with cores 0 to 3 give 8.
    // Hyperthreads share a pair and count once.
    if (key == "physical id") package = value;
    if (key == "core id") cores.emplace(package, value);
  });
  return cores.empty() ? GetNumCpus() : static_cast<int>(cores.size());
}

std::string SystemStats::GetOperatingSystemName() {
  const std::string name = FindEntry("/etc/os-release", '=', "PRETTY_NAME");
  if (!name.empty()) return name;
  utsname system;
  return uname(&system) == 0 ? std::string(system.sysname) + " " + system.release : "Linux";
}

bool SystemStats::IsOperatingSystem64Bit() {
  utsname system;
  if (uname(&system) != 0) return true;
  // A 64-bit process is proof enough; a 32-bit one can still find "x86_64" here.
  return sizeof(void*) == 8 || std::string_view(system.machine).find("64") != std::string_view::npos;
}

std::uint32_t SystemStats::GetMemorySizeInMegabytes() {
  const long pages = sysconf(_SC_PHYS_PAGES), page_size = sysconf(_SC_PAGESIZE);
  if (pages < 0 || page_size < 0) return 0;
  // Multiplied in 64 bits before the shift: 4194304 pages of 4096 bytes give 16384.
  return static_cast<std::uint32_t>(static_cast<std::uint64_t>(pages) * page_size >> 20);
}

}  // namespace util
