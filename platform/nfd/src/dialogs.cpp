/*
 * Shows GTK file choosers and turns the answer into a list of paths. ShowDialog sets up the
 * chooser, then blocks in Ask, which runs a nested GTK loop; saving repeats Ask until there is a
 * path to return or the user gives up. The folder of the last accepted choice is kept between
 * calls without a lock, so dialogs have to be shown from the one thread that owns GTK.
 * CancelOpenDialogs can still run there while Ask waits, because the nested loop goes on handling
 * posted jobs.
 */
#include "dialogs.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <memory>

namespace nfd {
namespace {

// GTK itself holds a reference to each top-level window, so the window goes away by
// gtk_widget_destroy and not by a mere unref.
struct Destroy {
  void operator()(GtkWidget* widget) const { gtk_widget_destroy(widget); }
};
using Widget = std::unique_ptr<GtkWidget, Destroy>;

// Only the accept button's response gives true. Cancel, Escape and a closed window all count as a
// refusal.
bool Ask(GtkWidget* dialog) {
  gtk_window_present(GTK_WINDOW(dialog));
  return gtk_dialog_run(GTK_DIALOG(dialog)) == GTK_RESPONSE_ACCEPT;
}

// Matches the extension in upper and lower case.
std::string MakePattern(const std::string& extension) {
  // "png" becomes "*.[pP][nN][gG]". A digit just stands twice in its brackets, as in "[33]".
  std::string pattern = "*.";
  for (const char character : extension) {
    // tolower and toupper are undefined for negative values other than EOF, which a signed char
    // holds for bytes above 127.
    const auto code = static_cast<unsigned char>(character);
    pattern += {'[', static_cast<char>(std::tolower(code)), static_cast<char>(std::toupper(code)), ']'};
  }
  return pattern;
}

void AddFilter(GtkFileChooser* chooser, const std::string& name, const std::vector<std::string>& patterns) {
  GtkFileFilter* filter = gtk_file_filter_new();
  gtk_file_filter_set_name(filter, name.c_str());
  for (const std::string& pattern : patterns) gtk_file_filter_add_pattern(filter, pattern.c_str());
  // The chooser takes over the new filter's floating reference, so nothing is released here.
  gtk_file_chooser_add_filter(chooser, filter);
}

void AddFilters(GtkFileChooser* chooser, const std::vector<Filter>& filters) {
  for (const Filter& filter : filters) {
    std::vector<std::string> patterns;
    std::string name = filter.name + " (";
    for (const std::string& extension : filter.extensions) {
      // No pattern yet means this is the first extension, which gets no comma: "Images" with png
      // and jpg reads "Images (*.png, *.jpg)".
      name += (patterns.empty() ? "*." : ", *.") + extension;
      patterns.push_back(MakePattern(extension));
    }
    AddFilter(chooser, name + ")", patterns);
  }
  if (!filters.empty()) AddFilter(chooser, "All files", {"*"});
}

// With large fonts the chooser asks for more than the screen has.
void FitToScreen(GtkWidget* dialog) {
  GdkRectangle screen;
  gdk_monitor_get_workarea(
      gdk_display_get_monitor_at_window(gtk_widget_get_display(dialog), gtk_widget_get_window(dialog)), &screen);
  int width = 0;
  int height = 0;
  gtk_window_get_size(GTK_WINDOW(dialog), &width, &height);
  // This only ever shrinks: on a work area 1000 high, a height of 900 becomes 800 and one of 600
  // stays.
  gtk_window_resize(GTK_WINDOW(dialog), std::min(width, screen.width * 4 / 5), std::min(height, screen.height * 4 / 5));
}

void KeepInFront(GtkWidget* dialog, unsigned long x11_window) {
  GdkDisplay* display = gtk_widget_get_display(dialog);
  if (x11_window == 0 || !GDK_IS_X11_DISPLAY(display)) return;
  GdkWindow* parent = gdk_x11_window_foreign_new_for_display(display, x11_window);
  if (!parent) return;
  // A widget has no GdkWindow before it is realized, and the next call needs one.
  gtk_widget_realize(dialog);
  gdk_window_set_transient_for(gtk_widget_get_window(dialog), parent);
  // Ties our reference on the parent to the dialog, so that it is dropped together with the
  // dialog.
  g_object_set_data_full(G_OBJECT(dialog), "parent-window", parent, g_object_unref);
}

std::vector<std::string> GetPaths(GtkFileChooser* chooser) {
  std::vector<std::string> paths;
  GSList* names = gtk_file_chooser_get_filenames(chooser);
  for (const GSList* name = names; name; name = name->next) paths.emplace_back(static_cast<const char*>(name->data));
  // Both the list and its strings belong to the caller; the vector holds copies by now.
  g_slist_free_full(names, g_free);
  return paths;
}

bool ConfirmReplacing(GtkWidget* dialog, const std::filesystem::path& path) {
  const Widget question(gtk_message_dialog_new(GTK_WINDOW(dialog), GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION,
                                               GTK_BUTTONS_NONE, "A file named \u201c%s\u201d already exists.",
                                               path.filename().c_str()));
  gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(question.get()), "Do you want to replace it?");
  gtk_dialog_add_buttons(GTK_DIALOG(question.get()), "_Cancel", GTK_RESPONSE_CANCEL, "_Replace", GTK_RESPONSE_ACCEPT,
                         nullptr);
  return Ask(question.get());
}

std::vector<std::string> AskForFileToSave(GtkWidget* dialog, const std::vector<Filter>& filters) {
  while (Ask(dialog)) {
    const std::vector<std::string> paths = GetPaths(GTK_FILE_CHOOSER(dialog));
    if (paths.empty()) continue;

    std::filesystem::path path = paths.front();
    // With png as the first extension, "room v1.2" becomes "room v1.2.png". A filter that comes
    // first must therefore have at least one extension.
    if (!HasExtension(path) && !filters.empty()) path += "." + filters.front().extensions.front();
    std::error_code error;
    // Checked after the extension is added, so the question is about the file that is returned. A
    // refusal goes round the loop with the same chooser, and the user can pick another name.
    if (!std::filesystem::exists(path, error) || ConfirmReplacing(dialog, path)) return {path.string()};
  }
  return {};
}

std::string GetWorkingFolder() {
  // With an error code current_path doesn't throw but gives an empty path, and ShowDialog then
  // sets no start folder.
  std::error_code error;
  return std::filesystem::current_path(error);
}

struct Labels {
  const char* title;
  const char* accept;
  GtkFileChooserAction action;
};

Labels GetLabels(DialogKind kind) {
  switch (kind) {
    case DialogKind::kOpen:
      return {"Open File", "_Open", GTK_FILE_CHOOSER_ACTION_OPEN};
    case DialogKind::kOpenMultiple:
      return {"Open Files", "_Open", GTK_FILE_CHOOSER_ACTION_OPEN};
    case DialogKind::kSave:
      return {"Save File", "_Save", GTK_FILE_CHOOSER_ACTION_SAVE};
    case DialogKind::kPickFolder:
      return {"Select Folder", "_Select", GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER};
  }
  return {};
}

}  // namespace

bool HasExtension(const std::string& path) {
  constexpr std::size_t kLongest = 6;  // with the dot
  const std::string end = std::filesystem::path(path).extension();
  // The length is tested first, so end[1] exists: a name that ends in a bare dot fails there.
  // ".blend" has 6 characters and passes, ".config" has 7 and doesn't.
  return end.size() >= 2 && end.size() <= kLongest && g_ascii_isalpha(end[1]) &&
         std::all_of(end.begin() + 1, end.end(), [](char character) { return g_ascii_isalnum(character); });
}

std::vector<std::string> ShowDialog(const DialogOptions& options) {
  // People go on where they were, as with the dialogs of other systems. GTK would begin with a list of recent files,
  // which takes no typed path.
  static std::string last_folder = GetWorkingFolder();
  const Labels labels = GetLabels(options.kind);
  const Widget dialog(gtk_file_chooser_dialog_new(labels.title, nullptr, labels.action, "_Cancel", GTK_RESPONSE_CANCEL,
                                                  labels.accept, GTK_RESPONSE_ACCEPT, nullptr));
  // FitToScreen needs the window's monitor and size, so it runs once the default map handler is
  // through.
  g_signal_connect_after(dialog.get(), "map", G_CALLBACK(FitToScreen), nullptr);
  GtkFileChooser* chooser = GTK_FILE_CHOOSER(dialog.get());
  gtk_dialog_set_default_response(GTK_DIALOG(dialog.get()), GTK_RESPONSE_ACCEPT);
  gtk_file_chooser_set_select_multiple(chooser, options.kind == DialogKind::kOpenMultiple);
  AddFilters(chooser, options.filters);
  const std::string& folder = options.folder.empty() ? last_folder : options.folder;
  if (!folder.empty()) gtk_file_chooser_set_current_folder(chooser, folder.c_str());
  KeepInFront(dialog.get(), options.parent);

  std::vector<std::string> paths;
  if (options.kind == DialogKind::kSave) {
    // GTK takes a suggested name only in the save mode, hence not for the other kinds.
    if (!options.default_name.empty()) gtk_file_chooser_set_current_name(chooser, options.default_name.c_str());
    paths = AskForFileToSave(dialog.get(), options.filters);
  } else if (Ask(dialog.get())) {
    paths = GetPaths(chooser);
  }
  // A picked folder leaves its parent here: after "/home/a/textures" the next dialog starts in
  // "/home/a". A cancelled dialog changes nothing.
  if (!paths.empty()) last_folder = std::filesystem::path(paths.front()).parent_path();
  return paths;
}

// Sends a response instead of destroying the windows, since the Widget that owns a dialog destroys
// it once Ask has returned. The list is ours to free, but the windows in it aren't.
void CancelOpenDialogs() {
  GList* windows = gtk_window_list_toplevels();
  for (const GList* window = windows; window; window = window->next) {
    if (GTK_IS_DIALOG(window->data)) gtk_dialog_response(GTK_DIALOG(window->data), GTK_RESPONSE_CANCEL);
  }
  g_list_free(windows);
}

}  // namespace nfd
