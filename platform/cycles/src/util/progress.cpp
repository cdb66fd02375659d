/*
 * Shares a render's status, sample and error between threads. Setters write under the mutex and
 * then call the update callback, and getters return copies taken under the same mutex. The lock
 * ends before the callback runs, so the callback may use the getters without a deadlock.
 */
#include "util/progress.h"

#include <utility>

namespace ccl {

int Progress::get_current_sample() const {
  const std::lock_guard lock(mutex_);
  return sample_;
}

std::string Progress::get_status() const {
  const std::lock_guard lock(mutex_);
  return status_;
}

bool Progress::get_error() const {
  const std::lock_guard lock(mutex_);
  // An empty message means no error, so set_error with an empty text clears it.
  return !error_.empty();
}

std::string Progress::get_error_message() const {
  const std::lock_guard lock(mutex_);
  return error_;
}

void Progress::set_status(std::string status) {
  {
    const std::lock_guard lock(mutex_);
    status_ = std::move(status);
  }
  notify();
}

void Progress::set_sample(int sample, std::string status) {
  {
    const std::lock_guard lock(mutex_);
    sample_ = sample;
    status_ = std::move(status);
  }
  notify();
}

void Progress::set_error(std::string message) {
  {
    const std::lock_guard lock(mutex_);
    error_ = std::move(message);
  }
  notify();
}

void Progress::check_cancel() const {
  // Nothing is returned, so a cancel reaches the caller only through what the callback does, such
  // as throwing.
  if (cancel_callback_) cancel_callback_();
}

void Progress::notify() const {
  if (update_callback_) update_callback_();
}

}  // namespace ccl
