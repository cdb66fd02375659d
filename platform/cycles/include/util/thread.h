#pragma once

#include <mutex>

namespace ccl {

using thread_mutex = std::mutex;
using thread_scoped_lock = std::unique_lock<std::mutex>;

}  // namespace ccl
