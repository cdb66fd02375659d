/*
 * Loads a whole scene file into memory and cuts it into tokens, holding one token ahead of the
 * caller. Take hands out the held token and has Read fetch the next. Token texts are views into
 * the loaded file. Of the two line counters, line_ belongs to the token taken last and next_line_
 * to the one held ahead.
 */
#include "Tokenizer.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

namespace pbrt {

std::string ReadFile(const std::string& file) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(file, error)) throw std::runtime_error("could not open file '" + file + "'");

  std::ifstream stream(file, std::ios::binary);
  std::string text(std::filesystem::file_size(file), '\0');
  if (!stream || !stream.read(text.data(), static_cast<std::streamsize>(text.size()))) {
    throw std::runtime_error("could not read file '" + file + "': " + std::strerror(errno));
  }
  return text;
}

Tokenizer::Tokenizer(const std::string& file)
    : file_(file), text_(std::make_shared<const std::string>(ReadFile(file))) {
  next_ = Read();
}

Token Tokenizer::Take() {
  const Token token = next_;
  // Must come before Read, which moves next_line_ on to the following token; Fail would otherwise
  // name a later line.
  line_ = next_line_;
  next_ = Read();
  return token;
}

void Tokenizer::Fail(const std::string& message) const {
  throw std::runtime_error(file_ + ":" + std::to_string(line_) + ": " + message);
}

Token Tokenizer::Read() {
  const std::string_view text = *text_;
  const auto is_space = [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };

  // Skip white space and comments.
  while (position_ < text.size() && (is_space(text[position_]) || text[position_] == '#')) {
    if (text[position_] == '#') {
      // Stops at the line break, not behind it, so that the loop still counts it.
      position_ = std::min(text.find('\n', position_), text.size());
    } else {
      next_line_ += text[position_++] == '\n';
    }
  }
  // The default token is kEnd, and position_ stays, so further calls give kEnd again.
  if (position_ == text.size()) return {};

  const char first = text[position_];
  if (first == '[' || first == ']') {
    return {first == '[' ? Token::kOpen : Token::kClose, text.substr(position_++, 1)};
  }

  if (first == '"') {
    const std::size_t start = position_ + 1, end = text.find_first_of("\"\n", start);
    if (end == text.npos || text[end] == '\n') {
      // The broken token is still ahead, so Fail needs its line, not that of the last token taken.
      line_ = next_line_;
      Fail("a quoted text does not end on its line");
    }
    position_ = end + 1;
    return {Token::kString, text.substr(start, end - start)};
  }

  const std::size_t start = position_;
  while (position_ < text.size() && !is_space(text[position_]) && !std::strchr("[]\"#", text[position_])) ++position_;
  if (position_ == start) ++position_;  // a NUL byte, which strchr takes for a separator
  return {Token::kWord, text.substr(start, position_ - start)};
}

}  // namespace pbrt
