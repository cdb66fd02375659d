#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <stop_token>
#include <string>

namespace util {

struct HttpRequest {
  std::string url;
  std::map<std::string, std::string> headers;
  std::optional<std::string> body;  // sent with POST; a request without one is a GET
};

// When a transfer is given up.
struct TransferOptions {
  std::optional<std::chrono::milliseconds> timeout;  // for all of it
  std::chrono::milliseconds connect_timeout{0};      // 0 for that of the library
  std::int64_t low_speed_limit = 0;                  // bytes a second; 0 or less for none
  std::chrono::seconds low_speed_time{0};
  std::uint64_t most_bytes = std::numeric_limits<std::uint64_t>::max();
  std::stop_token stop = {};
};

struct HttpResult {
  int status_code = 0;  // 0 when no answer arrived
  std::string error;    // empty when the transfer itself succeeded

  bool IsSuccess() const { return error.empty() && status_code >= 200 && status_code <= 299; }
};

// Takes a piece of the answer; false when it could not be stored.
using HttpSink = std::function<bool(const char* data, std::size_t size)>;

bool IsHttpUrl(const std::string& url);

struct ServerAndPath {
  std::string server;  // its name alone
  std::string path;
};
ServerAndPath SplitUrl(const std::string& url);

// Sends the request, follows redirects and returns when all has arrived or the transfer has failed.
HttpResult Transfer(HttpRequest request, const HttpSink& sink, const TransferOptions& options);

}  // namespace util
