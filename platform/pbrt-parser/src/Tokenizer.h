#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace pbrt {

struct Token {
  enum Kind { kEnd, kWord, kString, kOpen, kClose };  // kWord covers directives, numbers and bare booleans
  Kind kind = kEnd;
  std::string_view text;  // without quotes; lives as long as the tokenizer's file
};

// Cuts a scene file into words, quoted strings and brackets, leaving out comments.
class Tokenizer {
 public:
  // Throws when the file can't be read.
  explicit Tokenizer(const std::string& file);

  const Token& Peek() const { return next_; }
  Token Take();

  // Ends the reading with a message that names the file and the line.
  [[noreturn]] void Fail(const std::string& message) const;

  const std::string& GetFile() const { return file_; }

 private:
  Token Read();

  std::string file_;
  std::shared_ptr<const std::string> text_;
  std::size_t position_ = 0;
  int line_ = 1;
  int next_line_ = 1;
  Token next_;
};

// The whole content of a file; throws std::runtime_error with the reason.
std::string ReadFile(const std::string& file);

}  // namespace pbrt
