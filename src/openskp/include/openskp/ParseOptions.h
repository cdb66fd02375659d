#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace openskp {

enum class ParseStage : std::uint32_t { kHeader, kZipExtract, kTlvWalk, kLegacyWalk, kLegacyDefs, kBuildScene };

struct ParseProgress {
  ParseStage stage;
  std::uint64_t done, total;
};

// The levels of the log.
constexpr int kLogNotice = 0;  // also problems that the reader gets over
constexpr int kLogDetail = 1;

// The reader has no logger. Both callbacks may be empty; they are called on the caller's thread.
struct ParseOptions {
  std::function<void(const ParseProgress&)> progress;
  std::function<void(int level, std::string_view text)> log;
};

inline void report_log(const ParseOptions& options, int level, std::string_view text) {
  if (options.log) options.log(level, text);
}

inline void report_progress(const ParseOptions& options, ParseStage stage, std::uint64_t done, std::uint64_t total) {
  if (options.progress) options.progress({stage, done, total});
}

}  // namespace openskp
