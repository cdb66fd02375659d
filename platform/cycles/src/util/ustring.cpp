#include "util/ustring.h"

#include <mutex>
#include <unordered_set>

namespace ccl {

const std::string ustring::s_empty;

ustring::ustring(std::string_view text) {
  if (text.empty()) return;

  // Never freed: texts may still be compared while the process ends.
  static std::mutex& mutex = *new std::mutex;
  static std::unordered_set<std::string>& texts = *new std::unordered_set<std::string>;
  const std::lock_guard lock(mutex);
  text_ = &*texts.emplace(text).first;
}

}  // namespace ccl
