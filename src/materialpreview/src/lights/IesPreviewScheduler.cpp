/*
 * Keeps at most one waiting version per light, each with the time when it falls due.
 */
#include "materialpreview/IesPreviewScheduler.h"

#include <algorithm>

namespace materialpreview {

void IesPreviewScheduler::Request(const IesPreviewJob& job, Clock::time_point now) {
  const auto waiting = pending_.find(job.uuid);
  if (waiting != pending_.end() && waiting->second.version == job.version) return;
  // With a delay of 350 ms, version 1 at 0 ms and version 2 at 200 ms leave only version 2, due at
  // 550 ms.
  pending_.insert_or_assign(job.uuid, Pending{job.version, now + delay_});
}

std::optional<IesPreviewJob> IesPreviewScheduler::TakeReady(Clock::time_point now) {
  const auto first = std::ranges::min_element(pending_, {}, [](const auto& entry) { return entry.second.due; });
  // The check for the end comes before the access, since nothing may be waiting.
  if (in_flight_ || first == pending_.end() || first->second.due > now) return std::nullopt;

  const IesPreviewJob job = {first->first, first->second.version};
  pending_.erase(first);
  in_flight_ = true;
  return job;
}

}  // namespace materialpreview
