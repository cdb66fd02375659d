/*
 * Implements the C interface of nfd on top of a GTK thread. Each dialog function turns its
 * arguments into DialogOptions and goes through Show, which takes a prepared answer if there is
 * one and otherwise runs ShowDialog on that thread. So a dialog needs either an earlier NFD_Init
 * that started GTK or an answer from AnswerNextDialog. Paths go out as heap copies or as a path
 * set, which the caller gives back through the matching free function.
 */
#include "nfd.h"

#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <sstream>
#include <utility>

#include "GtkThread.h"
#include "dialogs.h"

// Made with new in NFD_OpenDialogMultipleU8_With, and so deleted in NFD_PathSet_Free.
struct nfdpathset_t {
  std::vector<std::string> paths;
};

namespace nfd {
namespace {

std::mutex mutex;  // guards what stands below
std::unique_ptr<GtkThread> gtk;
// Several answers of one kind can wait at a time. An empty list of paths stands for a dialog that
// is cancelled.
std::multimap<DialogKind, std::vector<std::string>> answers;

// One for each thread, so it needs no lock, and a thread sees only its own failures.
thread_local std::string last_error;

nfdresult_t Fail(std::string error) {
  last_error = std::move(error);
  return NFD_ERROR;
}

// An answer serves one dialog: it leaves the map while the lock is held. No value means that none
// was prepared, which is not the same as an empty list.
std::optional<std::vector<std::string>> TakeAnswer(DialogKind kind) {
  const std::lock_guard lock(mutex);
  const auto answer = answers.find(kind);
  if (answer == answers.end()) return std::nullopt;
  return std::move(answers.extract(answer).mapped());
}

std::vector<Filter> ReadFilters(const nfdu8filteritem_t* items, nfdfiltersize_t count) {
  std::vector<Filter> filters;
  for (nfdfiltersize_t i = 0; i < count; ++i) {
    Filter& filter = filters.emplace_back(Filter{items[i].name, {}});
    std::istringstream extensions(items[i].spec);
    // "png,jpg" gives "png" and "jpg". Spaces around a comma would stay part of the extension.
    for (std::string extension; std::getline(extensions, extension, ',');) filter.extensions.push_back(extension);
  }
  return filters;
}

// A std::string can't be made from a null pointer, so an argument that was left out becomes the
// empty text.
std::string ToText(const char* text) { return text ? text : ""; }

unsigned long ToParent(const nfdwindowhandle_t& window) {
  return window.type == NFD_WINDOW_HANDLE_TYPE_X11 ? reinterpret_cast<unsigned long>(window.handle) : 0;
}

nfdresult_t Show(const DialogOptions& options, std::vector<std::string>& paths) {
  if (auto answer = TakeAnswer(options.kind)) {
    paths = std::move(*answer);
  } else {
    // Checked only after the prepared answers, which work without GTK.
    if (!gtk) return Fail("The file dialogs aren't initialised.");
    // The lambda writes to the caller's list by reference, so this relies on Run returning only
    // when the dialog is done.
    gtk->Run([&] { paths = ShowDialog(options); });
  }
  return paths.empty() ? NFD_CANCEL : NFD_OKAY;
}

nfdresult_t ShowForOnePath(const DialogOptions& options, nfdu8char_t** path) {
  std::vector<std::string> paths;
  const nfdresult_t result = Show(options, paths);
  // The list ends with this function, so the caller gets a copy of its own. After a cancel or an
  // error the path is left untouched.
  if (result == NFD_OKAY) *path = strdup(paths.front().c_str());
  return result;
}

}  // namespace

void AnswerNextDialog(DialogKind kind, std::vector<std::string> paths) {
  const std::lock_guard lock(mutex);
  answers.emplace(kind, std::move(paths));
}

// The lock keeps NFD_Quit from ending the thread between the check and the post. Show must not
// hold it while a dialog is open, or this would wait for the very dialog that it is to cancel.
void CancelDialogs() {
  const std::lock_guard lock(mutex);
  if (gtk) GtkThread::Post(CancelOpenDialogs);
}

}  // namespace nfd

using nfd::DialogKind;

nfdresult_t NFD_Init() {
  const std::lock_guard lock(nfd::mutex);
  // Answers that are prepared need no screen.
  if (nfd::gtk || !nfd::answers.empty()) return NFD_OKAY;

  // Kept in a local until it is ready, so that a failed start leaves nothing behind and a later
  // call can try again.
  auto gtk = std::make_unique<nfd::GtkThread>();
  if (!gtk->IsReady()) return nfd::Fail("There is no screen to show a file dialog on.");
  nfd::gtk = std::move(gtk);
  return NFD_OKAY;
}

// Calls of NFD_Init aren't counted: one call ends it all. Left-over answers go too, or the next
// NFD_Init would take them as a reason not to start GTK.
void NFD_Quit() {
  const std::lock_guard lock(nfd::mutex);
  nfd::gtk.reset();
  nfd::answers.clear();
}

// Points into the thread's own text, so it holds until the next failure on this thread. Success
// doesn't clear it.
const char* NFD_GetError() { return nfd::last_error.c_str(); }

nfdresult_t NFD_OpenDialogU8_With(nfdu8char_t** outPath, const nfdopendialogu8args_t* args) {
  return nfd::ShowForOnePath({DialogKind::kOpen, nfd::ReadFilters(args->filterList, args->filterCount),
                              nfd::ToText(args->defaultPath), "", nfd::ToParent(args->parentWindow)},
                             outPath);
}

nfdresult_t NFD_OpenDialogMultipleU8_With(const nfdpathset_t** outPaths, const nfdopendialogu8args_t* args) {
  // Frees the set by itself on a cancel or an error; only success hands it to the caller.
  auto paths = std::make_unique<nfdpathset_t>();
  const nfdresult_t result =
      nfd::Show({DialogKind::kOpenMultiple, nfd::ReadFilters(args->filterList, args->filterCount),
                 nfd::ToText(args->defaultPath), "", nfd::ToParent(args->parentWindow)},
                paths->paths);
  if (result == NFD_OKAY) *outPaths = paths.release();
  return result;
}

nfdresult_t NFD_SaveDialogU8_With(nfdu8char_t** outPath, const nfdsavedialogu8args_t* args) {
  return nfd::ShowForOnePath(
      {DialogKind::kSave, nfd::ReadFilters(args->filterList, args->filterCount), nfd::ToText(args->defaultPath),
       nfd::ToText(args->defaultName), nfd::ToParent(args->parentWindow)},
      outPath);
}

nfdresult_t NFD_PickFolderU8_With(nfdu8char_t** outPath, const nfdpickfolderu8args_t* args) {
  return nfd::ShowForOnePath(
      {DialogKind::kPickFolder, {}, nfd::ToText(args->defaultPath), "", nfd::ToParent(args->parentWindow)}, outPath);
}

// The path came from strdup, so it has to go back through free, not delete.
void NFD_FreePathU8(nfdu8char_t* filePath) { std::free(filePath); }

nfdresult_t NFD_PathSet_GetCount(const nfdpathset_t* pathSet, nfdpathsetsize_t* count) {
  *count = static_cast<nfdpathsetsize_t>(pathSet->paths.size());
  return NFD_OKAY;
}

nfdresult_t NFD_PathSet_GetPathU8(const nfdpathset_t* pathSet, nfdpathsetsize_t index, nfdu8char_t** outPath) {
  if (index >= pathSet->paths.size()) return nfd::Fail("There is no path with this index.");
  *outPath = strdup(pathSet->paths[index].c_str());
  return NFD_OKAY;
}

void NFD_PathSet_FreePathU8(const nfdu8char_t* filePath) { std::free(const_cast<nfdu8char_t*>(filePath)); }

void NFD_PathSet_Free(const nfdpathset_t* pathSet) { delete pathSet; }
