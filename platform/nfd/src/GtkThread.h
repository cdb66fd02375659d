#pragma once

#include <functional>
#include <thread>

namespace nfd {

// The one thread that touches GTK. Its loop runs all the time, so that windows can be closed and repainted.
class GtkThread {
 public:
  GtkThread();
  ~GtkThread();

  // False without a screen.
  bool IsReady() const { return ready_; }

  // Waits until the job is done.
  void Run(std::function<void()> job);

  // Doesn't wait.
  static void Post(std::function<void()> job);

 private:
  bool ready_ = false;
  std::thread thread_;
};

}  // namespace nfd
