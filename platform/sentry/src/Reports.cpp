/*
 * Turns the text reports that the crash handler leaves into request bodies for the service.
 * FindReports lists them, MakeEnvelope joins a report with the copies of its attachments, and
 * DeleteReport removes them all. The copies lie beside the report under its name plus an index, so
 * the writing and the reading side both depend on GetAttachmentPath.
 */
#include "Reports.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <nlohmann/json.hpp>
#include <random>
#include <sstream>

namespace sentry {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

// A report doesn't say how many copies it has, so sending and deleting try the indexes 0 to 9.
constexpr std::size_t kMostAttachments = 10;

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Replaces invalid UTF-8, on which dump would throw by default.
std::string Dump(const json& value) { return value.dump(-1, ' ', false, json::error_handler_t::replace); }

std::string MakeEventId() {
  std::random_device random;
  std::string id;
  for (int i = 0; i < 32; ++i) id += "0123456789abcdef"[random() % 16];
  return id;
}

// "ADDRESS FUNCTION + OFFSET in MODULE", of which an unnamed frame has the address only.
json ParseFrame(const std::string& line) {
  std::istringstream words(line);
  std::string address, function, plus, offset, in, module;
  words >> address >> function >> plus >> offset >> in >> module;
  json frame = {{"instruction_addr", address}};
  if (!function.empty() && function != "?") frame["function"] = function;
  if (!module.empty()) frame["package"] = module;
  return frame;
}

json MakeEvent(const fs::path& report, const std::string& id) {
  std::ifstream file(report);
  std::string scope, reason, line;
  std::getline(file, scope);
  std::getline(file, reason);
  json frames = json::array();
  while (std::getline(file, line)) frames.push_back(ParseFrame(line));
  std::ranges::reverse(frames);  // the service wants the innermost last

  // With exceptions turned off, a broken line gives a discarded value, which is no object and so
  // becomes an empty one.
  json event = json::parse(scope, nullptr, false);
  if (!event.is_object()) event = json::object();
  std::error_code gone;
  const fs::file_time_type written = fs::last_write_time(report, gone);
  const auto time =
      fs::file_time_type::clock::to_sys(gone ? fs::file_time_type::clock::now() : written).time_since_epoch();
  // Set after the scope was read, so these win over keys of the same name in it.
  event["event_id"] = id;
  event["timestamp"] = std::chrono::duration<double>(time).count();
  event["platform"] = "native";
  event["level"] = "fatal";
  // A list with one exception. "SIGSEGV at 0x0" gets the type "SIGSEGV"; without " at " the type
  // is the whole line.
  event["exception"]["values"] = {
      {{"type", reason.substr(0, reason.find(" at "))}, {"value", reason}, {"stacktrace", {{"frames", frames}}}}};
  return event;
}

}  // namespace

std::vector<fs::path> FindReports(const fs::path& folder) {
  std::vector<fs::path> reports;
  std::error_code error;
  for (const auto& entry : fs::directory_iterator(folder, error)) {
    // Leaves out unfinished reports, which end in .part, and attachment copies, which end in an
    // index.
    if (entry.path().extension() == ".crash") reports.push_back(entry.path());
  }
  // Names start with the seconds at which they were made, so sorting them as text puts the oldest
  // first.
  std::ranges::sort(reports);
  return reports;
}

fs::path GetAttachmentPath(const fs::path& report, std::size_t index) {
  return report.string() + "." + std::to_string(index);
}

void DeleteReport(const fs::path& report) {
  std::error_code error;
  fs::remove(report, error);
  for (std::size_t i = 0; i < kMostAttachments; ++i) fs::remove(GetAttachmentPath(report, i), error);
}

// KEY@HOST/42 becomes HOST/api/42/envelope/ with the scheme kept in front. Without a slash behind
// the @, rfind finds one of the scheme's, and the result is empty.
Address ParseDsn(const std::string& dsn) {
  const std::size_t scheme_end = dsn.find("://"), key_end = dsn.find('@'), project = dsn.rfind('/');
  if (scheme_end == dsn.npos || key_end == dsn.npos || project == dsn.npos || project < key_end) return {};
  // The key ends at whichever comes first, colon or @: a colon may be missing, which gives npos,
  // or belong to a port behind the host.
  const std::size_t key_start = scheme_end + 3;
  // An older form has a second, secret key behind a colon.
  const std::string key = dsn.substr(key_start, std::min(dsn.find(':', key_start), key_end) - key_start);
  const std::string host = dsn.substr(key_end + 1, project - key_end - 1), scheme = dsn.substr(0, key_start);
  return {scheme + host + "/api/" + dsn.substr(project + 1) + "/envelope/", key};
}

std::string MakeEnvelope(const fs::path& report) {
  const std::string id = MakeEventId();
  const std::string event = Dump(MakeEvent(report, id));
  std::string envelope = Dump({{"event_id", id}}) + "\n";
  // The length counts the content without the closing line break, so the content may hold line
  // breaks itself.
  envelope += Dump({{"type", "event"}, {"length", event.size()}}) + "\n" + event + "\n";
  for (std::size_t i = 0; i < kMostAttachments; ++i) {
    const std::string content = ReadFile(GetAttachmentPath(report, i));
    // An index without a file reads as empty and is passed over too.
    if (content.empty()) continue;
    const json header = {
        {"type", "attachment"}, {"length", content.size()}, {"filename", "log-" + std::to_string(i) + ".txt"}};
    envelope += Dump(header) + "\n" + content + "\n";
  }
  return envelope;
}

}  // namespace sentry
