#include "GtkThread.h"

#include <gtk/gtk.h>

#include <cstdlib>
#include <filesystem>
#include <future>
#include <memory>
#include <string>
#include <utility>

namespace nfd {
namespace {

bool HasSessionBus() {
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  return std::getenv("DBUS_SESSION_BUS_ADDRESS") || (folder && std::filesystem::exists(std::string(folder) + "/bus"));
}

}  // namespace

GtkThread::GtkThread() {
  // Where they can't store their size, the choosers say so on the terminal each time.
  if (!HasSessionBus()) g_setenv("GSETTINGS_BACKEND", "memory", FALSE);
  std::promise<bool> started;
  thread_ = std::thread([&started] {
    // The program keeps its own way to write numbers.
    gtk_disable_setlocale();
    const bool ready = gtk_init_check(nullptr, nullptr);
    started.set_value(ready);
    if (ready) gtk_main();
  });
  ready_ = started.get_future().get();
}

GtkThread::~GtkThread() {
  if (ready_) Run(gtk_main_quit);
  thread_.join();
}

void GtkThread::Post(std::function<void()> job) {
  const auto run = [](gpointer data) -> gboolean {
    const std::unique_ptr<std::function<void()>> owned(static_cast<std::function<void()>*>(data));
    (*owned)();
    return G_SOURCE_REMOVE;
  };
  g_idle_add(run, new std::function<void()>(std::move(job)));
}

void GtkThread::Run(std::function<void()> job) {
  std::promise<void> done;
  Post([&] {
    job();
    done.set_value();
  });
  done.get_future().wait();
}

}  // namespace nfd
