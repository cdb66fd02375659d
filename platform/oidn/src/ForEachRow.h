#pragma once

#include <oneapi/tbb/blocked_range.h>
#include <oneapi/tbb/parallel_for.h>

namespace oidn {

// Calls the function with each row's number, on all threads of the calling task arena.
template <typename Function>
void ForEachRow(int height, const Function& function) {
  constexpr int kRowsAtOnce = 4;
  tbb::parallel_for(tbb::blocked_range<int>(0, height, kRowsAtOnce), [&](const tbb::blocked_range<int>& rows) {
    for (int y = rows.begin(); y < rows.end(); ++y) function(y);
  });
}

}  // namespace oidn
