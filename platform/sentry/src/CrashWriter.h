#pragma once

#include <cstddef>
#include <cstdint>

namespace sentry {

// Writes text from inside a signal handler: nothing here allocates or locks.
class CrashWriter {
 public:
  explicit CrashWriter(int file) : file_(file) {}

  CrashWriter& Text(const char* text);
  CrashWriter& Text(const char* text, std::size_t size);
  CrashWriter& Decimal(std::uint64_t value) { return Number(value, 10); }
  CrashWriter& Hex(std::uint64_t value) { return Text("0x").Number(value, 16); }

  // The names inside a mangled C++ name, as in "world::World::CreateEntity"; any other name as it is.
  CrashWriter& Function(const char* symbol);

 private:
  CrashWriter& Number(std::uint64_t value, unsigned base);

  int file_;
};

}  // namespace sentry
