#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// What each fuzzer has beside FuzzDriver.cc.

// Takes an input, which may be damaged in any way, without a crash.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

// Small inputs to begin with where no files are given.
std::vector<std::string> MakeSeeds();
