/*
 * Writes text, numbers and readable function names straight to a file descriptor, with no memory
 * beyond the stack. Everything ends in the Text that takes a size.
 */
#include "CrashWriter.h"

#include <unistd.h>

#include <cstring>

namespace sentry {

CrashWriter& CrashWriter::Text(const char* text) { return Text(text, std::strlen(text)); }

CrashWriter& CrashWriter::Text(const char* text, std::size_t size) {
  while (size > 0) {
    const ssize_t written = write(file_, text, size);
    // write may take only a part, so the loop goes on with the rest; a failure drops what is left.
    if (written <= 0) break;
    text += written;
    size -= static_cast<std::size_t>(written);
  }
  return *this;
}

CrashWriter& CrashWriter::Number(std::uint64_t value, unsigned base) {
  // Filled from the back, as the lowest digit comes first. The largest value has 20 decimal
  // digits, and 0 still gets one.
  char digits[24];
  char* first = digits + sizeof digits;
  do {
    *--first = "0123456789abcdef"[value % base];
    value /= base;
  } while (value > 0);
  return Text(first, static_cast<std::size_t>(digits + sizeof digits - first));
}

CrashWriter& CrashWriter::Function(const char* symbol) {
  // _ZN <qualifiers> <length><name> ... E, or _Z <length><name>.
  if (std::strncmp(symbol, "_Z", 2) != 0) return Text(symbol);
  const char* next = symbol + 2;
  const bool nested = *next == 'N';
  while (*next != '\0' && std::strchr("NrVKRO", *next)) ++next;

  bool found = false;
  // _ZN5world5World12CreateEntityEv gives three names and stops at the E; _ZTV5World has no length
  // at this place and is written whole.
  while (*next >= '0' && *next <= '9') {
    std::size_t length = 0;
    while (*next >= '0' && *next <= '9') length = 10 * length + static_cast<std::size_t>(*next++ - '0');
    if (length > std::strlen(next)) break;
    if (found) Text("::");
    Text(next, length);
    next += length;
    found = true;
    if (!nested) break;
  }
  return found ? *this : Text(symbol);
}

}  // namespace sentry
