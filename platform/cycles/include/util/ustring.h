#pragma once

#include <string>
#include <string_view>

namespace ccl {

// A text that exists once in the process: copying and comparing cost as much as for a pointer.
class ustring {
 public:
  ustring() = default;
  explicit ustring(std::string_view text);

  const std::string& string() const { return *text_; }
  const char* c_str() const { return text_->c_str(); }
  bool empty() const { return text_->empty(); }

  friend bool operator==(ustring, ustring) = default;

 private:
  static const std::string s_empty;
  const std::string* text_ = &s_empty;
};

}  // namespace ccl
