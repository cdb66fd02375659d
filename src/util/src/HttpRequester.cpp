#include "util/HttpRequester.h"

#include <spdlog/spdlog.h>

#include <fstream>
#include <string_view>

#include "HttpTransfer.h"
#include "logging/Log.h"

namespace util {

namespace {

TransferOptions ToTransferOptions(const HttpDownloadOptions& options, std::stop_token stop) {
  return {.timeout = std::nullopt,
          .connect_timeout = options.connect_timeout,
          .low_speed_limit = options.low_speed_limit,
          .low_speed_time = options.low_speed_time,
          .most_bytes = options.most_bytes,
          .stop = std::move(stop)};
}

HttpResult FetchText(const std::string& url, const HttpRequester::Headers& headers, const TransferOptions& options,
                     std::string& text) {
  const auto sink = [&](const char* data, std::size_t size) {
    text.append(data, size);
    return true;
  };
  return Transfer({url, headers, std::nullopt}, sink, options);
}

constexpr std::string_view kHidden = "(hidden)";

std::string Hide(const std::string& secret, std::string text) {
  if (secret.empty()) return text;
  for (auto at = text.find(secret); at != std::string::npos; at = text.find(secret, at + kHidden.size())) {
    text.replace(at, secret.size(), kHidden);
  }
  return text;
}

// The library's texts name the server.
std::string DescribeError(const std::string& url, const HttpResult& result) {
  return Hide(SplitUrl(url).server, result.error);
}

std::optional<std::string> Get(const std::string& url, const HttpRequester::Headers& headers,
                               const TransferOptions& options) {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for GET request: {}", GetUrlPath(url));
    return std::nullopt;
  }
  std::string text;
  const HttpResult result = FetchText(url, headers, options, text);
  if (result.IsSuccess()) return text;
  if (result.error.empty()) {
    spdlog::error("GET request to {} returned HTTP {}", GetUrlPath(url), result.status_code);
  } else {
    spdlog::error("Failed to make GET request to {}: '{}'", GetUrlPath(url), DescribeError(url, result));
  }
  return std::nullopt;
}

}  // namespace

std::string GetUrlPath(const std::string& url) { return IsHttpUrl(url) ? SplitUrl(url).path : std::string(kHidden); }

bool HttpRequester::MakePostRequest(const std::string& url, const Headers& headers, const std::string& body,
                                    std::chrono::milliseconds timeout) const {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for POST request: {}", kHidden);
    return false;
  }
  const auto drop = [](const char*, std::size_t) { return true; };
  const HttpResult result = Transfer({url, headers, body}, drop, {.timeout = timeout});
  if (!result.IsSuccess()) {
    // Only usage data is sent this way.
    Log::FileOnly()->error("Failed to make POST request to {}. HTTP {}, error: {}", GetUrlPath(url), result.status_code,
                           DescribeError(url, result));
  }
  return result.IsSuccess();
}

std::optional<std::string> HttpRequester::MakeGetRequest(const std::string& url, const Headers& headers,
                                                         std::chrono::milliseconds timeout,
                                                         std::stop_token stop) const {
  return Get(url, headers, {.timeout = timeout, .stop = std::move(stop)});
}

std::optional<std::string> HttpRequester::MakeGetRequest(const std::string& url, const Headers& headers,
                                                         const HttpDownloadOptions& options,
                                                         std::stop_token stop) const {
  return Get(url, headers, ToTransferOptions(options, std::move(stop)));
}

std::optional<std::string> HttpRequester::MakeDownloadRequest(const std::string& url, const Headers& headers,
                                                              std::chrono::milliseconds timeout) const {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for download: {}", GetUrlPath(url));
    return std::nullopt;
  }
  std::string text;
  const HttpResult result = FetchText(url, headers, {.timeout = timeout}, text);
  if (result.IsSuccess()) return text;
  if (result.error.empty()) {
    spdlog::error("Download request to {} returned HTTP {}", GetUrlPath(url), result.status_code);
  } else {
    spdlog::error("Failed to download from {}: '{}'", GetUrlPath(url), DescribeError(url, result));
  }
  return std::nullopt;
}

bool HttpRequester::DownloadToFile(const std::string& url, const Headers& headers, const Path& target,
                                   const HttpDownloadOptions& options, std::stop_token stop) const {
  std::ofstream stream(target.ToString(), std::ios::binary);
  if (!stream) {
    spdlog::error("Failed to open file {} for streamed download from {}", target, GetUrlPath(url));
    return false;
  }
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for download: {}", GetUrlPath(url));
    return false;
  }

  const auto sink = [&](const char* data, std::size_t size) {
    return stream.write(data, static_cast<std::streamsize>(size)).good();
  };
  const HttpResult result = Transfer({url, headers, std::nullopt}, sink, ToTransferOptions(options, std::move(stop)));
  stream.close();
  if (!result.error.empty()) {
    spdlog::error("Failed to download from {} to {}: '{}'", GetUrlPath(url), target, DescribeError(url, result));
  } else if (!result.IsSuccess()) {
    spdlog::error("Download request to {} returned HTTP {}", GetUrlPath(url), result.status_code);
  } else if (!stream) {
    spdlog::error("Failed to write streamed download from {} to {}", GetUrlPath(url), target);
  }
  return result.IsSuccess() && stream;
}

}  // namespace util
