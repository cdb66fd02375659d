/*
 * Implements the C interface: it keeps the sessions, the scope and the paths of this process's
 * reports in one State behind a mutex. sentry_init adds a session, starts a thread that sends
 * reports found in the folder, and puts the new options in force. Changes to tags or user go into
 * the scope and reach the crash handler through UpdateHandler. sentry_close ends the oldest
 * session, and the last one to go also stops the watching. Network traffic runs outside the mutex,
 * on the sending thread.
 */
#include "sentry.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <mutex>
#include <nlohmann/json.hpp>
#include <thread>

#include "CrashHandler.h"
#include "Options.h"
#include "Reports.h"

// Made with new and freed by the function that takes it as a value or user.
struct sentry_value_s {
  nlohmann::json json;
};

namespace sentry {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

constexpr std::size_t kMostReports = 20;  // what is older than these is given up

// One call of sentry_init.
struct Session {
  std::unique_ptr<sentry_options_s> options;
  // Must be joined before the session is destroyed, since destroying a joinable std::thread
  // terminates the program.
  std::thread sender;
};

struct State {
  std::mutex mutex;
  std::vector<Session> sessions;  // the newest last
  json scope = json::object();
  std::vector<fs::path> own_reports;  // where this process would write them
};

State& GetState() {
  static State state;
  return state;
}

// Counts the settings that were in force, so that each has a report of its own.
std::string MakeReportName() {
  // Needs no lock of its own, as UpdateHandler calls this with the state locked.
  static int count = 0;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(now).count();
  return std::to_string(seconds) + "-" + std::to_string(getpid()) + "-" + std::to_string(++count) + ".crash";
}

// A handler that comes after ours may survive a fault, as Ruby does an overflow of its stack. So the report of a
// process that still runs tells of no crash. The state is locked.
void DeleteOwnReports(const State& state) {
  // Earlier paths stay in the list, because a report may have been written under the settings of
  // any earlier update.
  for (const fs::path& report : state.own_reports) {
    if (std::error_code ignored; fs::exists(report, ignored)) DeleteReport(report);
  }
}

bool IsOfAnotherRunningProcess(const fs::path& report) {
  int process = 0;
  // From "1700000000-4321-2.crash" this reads 4321. A name of another form leaves 0, which must
  // not reach kill, where it means the whole process group. Signal 0 only asks whether the process
  // can be signalled.
  std::sscanf(report.filename().c_str(), "%*[0-9]-%9d", &process);
  return process > 0 && process != getpid() && kill(process, 0) == 0;
}

// Hands the newest options and the scope to the handler. The state is locked.
void UpdateHandler(State& state) {
  // Needs at least one session. Each call adds a path to own_reports and settings that
  // WatchForCrashes keeps for good, so it suits values that change rarely.
  const sentry_options_s& options = *state.sessions.back().options;
  // A copy, so that release and environment of these options don't stay in the shared scope.
  json scope = state.scope;
  scope["release"] = options.release;
  scope["environment"] = options.environment;

  CrashSettings settings;
  const fs::path report = fs::path(options.database_path) / MakeReportName();
  state.own_reports.push_back(report);
  settings.report_path = report.string();
  // The ending keeps FindReports from taking a half-written report; the handler renames it when it
  // is complete.
  settings.partial_path = report.string() + ".part";
  settings.scope = scope.dump(-1, ' ', false, json::error_handler_t::replace);
  settings.symbolize = options.symbolize;
  for (std::size_t i = 0; i < options.attachments.size(); ++i) {
    settings.attachments.push_back({options.attachments[i], GetAttachmentPath(report, i).string()});
  }
  WatchForCrashes(std::move(settings));
}

// Keeps other runs of the program from sending the same report.
class ReportLock {
 public:
  // Stays at -1 when the report is already gone, and IsHeld is then false.
  explicit ReportLock(const fs::path& report) : file_(open(report.c_str(), O_RDONLY | O_CLOEXEC)) {}
  ~ReportLock() {
    if (file_ >= 0) close(file_);
  }
  ReportLock(const ReportLock&) = delete;

  // Takes the lock as well as telling of it, without waiting. The lock belongs to this opening of
  // the file, so two sending threads of one process also exclude each other, and closing releases
  // it.
  bool IsHeld() const { return file_ >= 0 && flock(file_, LOCK_EX | LOCK_NB) == 0; }

 private:
  int file_;
};

void SendReports(const std::string& folder, const Address& address, sentry_transport_s& transport, bool debug) {
  const std::string authorisation = "Sentry sentry_version=7, sentry_client=lumentide/1, sentry_key=" + address.key;
  const sentry_http_header_t headers[] = {{"content-type", "application/x-sentry-envelope"},
                                          {"x-sentry-auth", authorisation.c_str()}};
  // Runs without the state's mutex, on copies of the settings and a shared transport.
  for (const fs::path& report : FindReports(folder)) {
    if (IsOfAnotherRunningProcess(report)) continue;
    const ReportLock lock(report);
    // Who held the lock before may have sent and deleted it.
    std::error_code error;
    if (!lock.IsHeld() || !fs::exists(report, error)) continue;
    const std::string body = MakeEnvelope(report);
    const sentry_http_request_t request{"POST", address.url.c_str(), headers, 2, body.data(), body.size()};
    sentry_http_response_t response{};
    const bool answered = transport.callbacks.send_request(transport.client, &request, &response);
    if (debug) std::cerr << "[sentry] " << report.filename().string() << ": status " << response.status << '\n';
    // A service that is down or busy gets it another time; one that refuses it wouldn't take it later either.
    if (!answered || response.status == 429 || response.status >= 500) return;
    DeleteReport(report);
  }
}

}  // namespace
}  // namespace sentry

using sentry::GetState;

sentry_value_t sentry_value_new_object(void) { return new sentry_value_s{nlohmann::json::object()}; }

sentry_value_t sentry_value_new_string(const char* text) { return new sentry_value_s{text ? text : ""}; }

int sentry_value_set_by_key(sentry_value_t object, const char* key, sentry_value_t value) {
  // Takes the value over first, so that it is freed on failure too. The object stays with the
  // caller.
  const std::unique_ptr<sentry_value_s> owned(value);
  if (!object || !object->json.is_object() || !key || !value) return 1;
  object->json[key] = owned->json;
  return 0;
}

sentry_options_t* sentry_options_new(void) { return new sentry_options_s; }
void sentry_options_free(sentry_options_t* options) { delete options; }

// A null text empties the setting, as a std::string can't be assigned one; the other text setters
// do the same.
void sentry_options_set_dsn(sentry_options_t* options, const char* dsn) { options->dsn = dsn ? dsn : ""; }
void sentry_options_set_symbolize_stacktraces(sentry_options_t* options, int enabled) { options->symbolize = enabled; }
void sentry_options_set_database_path(sentry_options_t* options, const char* path) {
  options->database_path = path ? path : "";
}
void sentry_options_set_release(sentry_options_t* options, const char* release) {
  options->release = release ? release : "";
}
void sentry_options_set_environment(sentry_options_t* options, const char* environment) {
  options->environment = environment ? environment : "";
}
void sentry_options_add_attachment(sentry_options_t* options, const char* path) {
  if (path) options->attachments.emplace_back(path);
}
void sentry_options_set_transport(sentry_options_t* options, sentry_transport_t* transport) {
  // Frees a transport that was set before, unless a sending thread still shares it.
  options->transport.reset(transport);
}
void sentry_options_set_debug(sentry_options_t* options, int enabled) { options->debug = enabled; }

sentry_transport_t* sentry_http_transport_new(const sentry_http_callbacks_t* callbacks) {
  return callbacks ? new sentry_transport_s(*callbacks) : nullptr;
}

int sentry_init(sentry_options_t* options) {
  // Frees the options on an early return.
  std::unique_ptr<sentry_options_s> owned(options);
  std::error_code error;
  // The error decides, because create_directories also returns false for a folder that already
  // exists.
  if (!owned || (std::filesystem::create_directories(owned->database_path, error), error)) return 1;

  auto& state = GetState();
  const std::lock_guard lock(state.mutex);
  // Comes before the search, so that reports of survived faults are neither counted nor sent.
  sentry::DeleteOwnReports(state);
  auto reports = sentry::FindReports(owned->database_path);
  // Of 23 reports the first three go. Adding on the left avoids the wrap-around that size() - 20
  // would have with fewer.
  for (std::size_t i = 0; i + sentry::kMostReports < reports.size(); ++i) sentry::DeleteReport(reports[i]);

  sentry::Session session;
  const sentry::Address address = sentry::ParseDsn(owned->dsn);
  if (!address.url.empty() && owned->transport && !reports.empty()) {
    // The thread gets copies and a share of the transport, since the options move into the session
    // below.
    session.sender = std::thread([address, folder = owned->database_path, transport = owned->transport,
                                  debug = owned->debug] { sentry::SendReports(folder, address, *transport, debug); });
  }
  session.options = std::move(owned);
  // Must come before UpdateHandler, which reads the newest session.
  state.sessions.push_back(std::move(session));
  sentry::UpdateHandler(state);
  return 0;
}

int sentry_close(void) {
  // Lives outside the locked block, so that waiting for the sender and freeing the client don't
  // hold up other callers.
  sentry::Session oldest;
  {
    auto& state = GetState();
    const std::lock_guard lock(state.mutex);
    if (state.sessions.empty()) return 1;
    // A program that starts anew before it has ended closes the older session, which must not end the newer one.
    oldest = std::move(state.sessions.front());
    // The moved-from session has no thread left, so the later ones can be moved down over it;
    // assigning to a joinable thread would terminate.
    state.sessions.erase(state.sessions.begin());
    if (state.sessions.empty()) sentry::StopWatching();
    sentry::DeleteOwnReports(state);
  }

  if (oldest.options->transport) {
    // Comes before the join, which would otherwise wait for a slow request. The request then
    // fails, SendReports returns, and the report stays for a later run.
    oldest.options->transport->callbacks.shutdown_client(oldest.options->transport->client);
  }
  if (oldest.sender.joinable()) oldest.sender.join();
  return 0;
}

// A tag set before sentry_init waits in the scope, and the first session picks it up.
// UpdateHandler can't run without a session.
void sentry_set_tag(const char* key, const char* value) {
  if (!key || !value) return;
  auto& state = GetState();
  const std::lock_guard lock(state.mutex);
  state.scope["tags"][key] = value;
  if (!state.sessions.empty()) sentry::UpdateHandler(state);
}

void sentry_set_user(sentry_value_t user) {
  const std::unique_ptr<sentry_value_s> owned(user);
  if (!owned) return;
  auto& state = GetState();
  const std::lock_guard lock(state.mutex);
  // Replaces an earlier user as a whole, where tags are added one by one.
  state.scope["user"] = owned->json;
  if (!state.sessions.empty()) sentry::UpdateHandler(state);
}
