#pragma once

#include <chrono>
#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <stop_token>
#include <string>

#include "util/Path.h"

namespace util {

// When a download is given up.
struct HttpDownloadOptions {
  std::chrono::milliseconds connect_timeout{15'000};
  std::int64_t low_speed_limit = 1024;  // bytes a second; 0 or less for none
  std::chrono::seconds low_speed_time{60};
  std::uint64_t most_bytes = std::numeric_limits<std::uint64_t>::max();
};

// As much of an address as may be logged or shown: the deployment keeps its servers to itself.
std::string GetUrlPath(const std::string& url);

// Sends requests over HTTP and HTTPS and waits for the answers. Failures are logged, without the name of the server.
// Safe on any thread.
//
// Redirects are followed; the headers given here are not sent on to another host.
class HttpRequester {
 public:
  using Headers = std::map<std::string, std::string>;

  // True when the server accepted it (status 200 to 299). The answer is dropped.
  bool MakePostRequest(const std::string& url, const Headers& headers, const std::string& body,
                       std::chrono::milliseconds timeout) const;

  // The answer, when its status is 200 to 299.
  std::optional<std::string> MakeGetRequest(const std::string& url, const Headers& headers,
                                            std::chrono::milliseconds timeout, std::stop_token stop = {}) const;
  // Takes as long as it takes: only the options say when it is given up.
  std::optional<std::string> MakeGetRequest(const std::string& url, const Headers& headers,
                                            const HttpDownloadOptions& options, std::stop_token stop = {}) const;
  std::optional<std::string> MakeDownloadRequest(const std::string& url, const Headers& headers,
                                                 std::chrono::milliseconds timeout) const;

  // Writes the answer into `target` as it arrives. A failed download leaves there what came.
  bool DownloadToFile(const std::string& url, const Headers& headers, const Path& target,
                      const HttpDownloadOptions& options, std::stop_token stop = {}) const;
};

}  // namespace util
