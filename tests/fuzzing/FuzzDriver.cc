// Runs a fuzz target without libFuzzer: NAME_fuzzer SECONDS [SEED-FILE...]
// Every round takes a seed, damages it in a few places and hands it to the target. Sanitizers find the faults.
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <iterator>
#include <new>
#include <random>
#include <string>
#include <vector>

#include "FuzzTarget.h"

#ifndef __SANITIZE_THREAD__  // whose operators can't be replaced
// A damaged size may ask for any amount of memory. That ends in an exception, which the address sanitizer's own
// operators would report instead.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  return size <= (std::size_t{1} << 32) ? std::malloc(size) : nullptr;
}
void* operator new(std::size_t size) {
  if (void* const memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return operator new(size, std::nothrow); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory, std::size_t) noexcept { std::free(memory); }
#endif

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes Mutate(Bytes bytes, const std::vector<Bytes>& seeds, std::mt19937& random) {
  const auto below = [&](std::size_t limit) { return limit ? random() % limit : 0; };
  for (std::size_t rounds = 1 + below(6); rounds > 0 && !bytes.empty(); --rounds) {
    const auto at = bytes.begin() + static_cast<std::ptrdiff_t>(below(bytes.size()));
    const auto some = static_cast<std::ptrdiff_t>(below(std::min<std::size_t>(bytes.end() - at, 64)) + 1);
    switch (below(6)) {
      case 0:
        *at = static_cast<std::uint8_t>(random());
        break;
      case 1:
        *at ^= static_cast<std::uint8_t>(1u << below(8));
        break;
      case 2:
        bytes.erase(at, at + some);
        break;
      case 3: {  // doubles a piece
        const Bytes piece(at, at + some);
        bytes.insert(at, piece.begin(), piece.end());
        break;
      }
      case 4: {  // puts in a piece of another seed
        const Bytes& other = seeds[below(seeds.size())];
        const std::size_t start = below(other.size());
        const std::size_t length = std::min<std::size_t>(other.size() - start, below(256));
        bytes.insert(at, other.begin() + start, other.begin() + start + length);
        break;
      }
      case 5: {  // numbers that hurt
        static const std::string kNumbers[] = {"-1", "0", "1e300", "4294967296", "-9223372036854775808", "null", "[]"};
        const std::string& number = kNumbers[below(std::size(kNumbers))];
        bytes.insert(at, number.begin(), number.end());
        break;
      }
    }
  }
  return bytes;
}

}  // namespace

int main(int argc, char** argv) {
  std::vector<Bytes> seeds;
  for (int i = 2; i < argc; ++i) {
    std::ifstream file(argv[i], std::ios::binary);
    if (file) seeds.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }
  if (argc == 2) {
    for (const std::string& seed : MakeSeeds()) seeds.emplace_back(seed.begin(), seed.end());
  }
  if (seeds.empty()) {
    std::cerr << "usage: " << argv[0] << " SECONDS [SEED-FILE...]\n";
    return 2;
  }

  std::mt19937 random(1);
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(std::atoi(argv[1]));
  std::size_t rounds = 0;
  for (; std::chrono::steady_clock::now() < end; ++rounds) {
    const Bytes bytes = Mutate(seeds[random() % seeds.size()], seeds, random);
    LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
  }
  std::cerr << rounds << " inputs\n";
}
