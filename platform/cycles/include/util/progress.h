#pragma once

#include <functional>
#include <mutex>
#include <string>

namespace ccl {

// What a session tells about itself. Set by the session's threads, read from any.
class Progress {
 public:
  // Called on the session's threads after every change. Set both before the session starts.
  void set_update_callback(std::function<void()> callback) { update_callback_ = std::move(callback); }
  void set_cancel_callback(std::function<void()> callback) { cancel_callback_ = std::move(callback); }

  int get_current_sample() const;
  // "Rendering Done" once the last sample was shown.
  std::string get_status() const;
  // An error stays until the process of rendering ends.
  bool get_error() const;
  std::string get_error_message() const;

  void set_status(std::string status);
  void set_sample(int sample, std::string status);
  void set_error(std::string message);
  void check_cancel() const;

 private:
  void notify() const;

  mutable std::mutex mutex_;
  std::function<void()> update_callback_;
  std::function<void()> cancel_callback_;
  int sample_ = 0;
  std::string status_;
  std::string error_;
};

}  // namespace ccl
