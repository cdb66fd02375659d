#include "util/HttpRequester.h"

#include <spdlog/spdlog.h>

#include <fstream>
#include <string_view>

#include "HttpTransfer.h"

namespace util {

namespace {

HttpResult FetchText(const std::string& url, const HttpRequester::Headers& headers, std::chrono::milliseconds timeout,
                     std::string& text) {
  const auto sink = [&](const char* data, std::size_t size) {
    text.append(data, size);
    return true;
  };
  return Transfer({url, headers, std::nullopt}, sink, {.timeout = timeout});
}

constexpr std::string_view kHidden = "(hidden)";

std::string Hide(const std::string& secret, std::string text) {
  if (secret.empty()) return text;
  for (auto at = text.find(secret); at != std::string::npos; at = text.find(secret, at + kHidden.size())) {
    text.replace(at, secret.size(), kHidden);
  }
  return text;
}

}  // namespace

bool HttpRequester::MakePostRequest(const std::string& url, const Headers& headers, const std::string& body,
                                    std::chrono::milliseconds timeout) const {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for POST request: {}", kHidden);
    return false;
  }
  const auto drop = [](const char*, std::size_t) { return true; };
  const HttpResult result = Transfer({url, headers, body}, drop, {.timeout = timeout});
  if (!result.IsSuccess()) {
    const ServerAndPath address = SplitUrl(url);
    spdlog::error("Failed to make POST request to {}. HTTP {}, error: {}", address.path, result.status_code,
                  Hide(address.server, result.error));
  }
  return result.IsSuccess();
}

std::optional<std::string> HttpRequester::MakeGetRequest(const std::string& url, const Headers& headers,
                                                         std::chrono::milliseconds timeout) const {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for GET request: {}", url);
    return std::nullopt;
  }
  std::string text;
  const HttpResult result = FetchText(url, headers, timeout, text);
  if (result.IsSuccess()) return text;
  if (result.error.empty()) {
    spdlog::error("GET request to {} returned HTTP {}", url, result.status_code);
  } else {
    spdlog::error("Failed to make GET request to {}: '{}'", url, result.error);
  }
  return std::nullopt;
}

std::optional<std::string> HttpRequester::MakeDownloadRequest(const std::string& url, const Headers& headers,
                                                              std::chrono::milliseconds timeout) const {
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for download: {}", url);
    return std::nullopt;
  }
  std::string text;
  const HttpResult result = FetchText(url, headers, timeout, text);
  if (result.IsSuccess()) return text;
  if (result.error.empty()) {
    spdlog::error("Download request to {} returned HTTP {}", url, result.status_code);
  } else {
    spdlog::error("Failed to download from {}: '{}'", url, result.error);
  }
  return std::nullopt;
}

bool HttpRequester::DownloadToFile(const std::string& url, const Headers& headers, const Path& target,
                                   const HttpDownloadOptions& options) const {
  std::ofstream stream(target.ToString(), std::ios::binary);
  if (!stream) {
    spdlog::error("Failed to open file {} for streamed download from {}", target, url);
    return false;
  }
  if (!IsHttpUrl(url)) {
    spdlog::error("Invalid URL for download: {}", url);
    return false;
  }

  const auto sink = [&](const char* data, std::size_t size) {
    return stream.write(data, static_cast<std::streamsize>(size)).good();
  };
  const HttpResult result = Transfer({url, headers, std::nullopt}, sink,
                                     {.timeout = std::nullopt,
                                      .connect_timeout = options.connect_timeout,
                                      .low_speed_limit = options.low_speed_limit,
                                      .low_speed_time = options.low_speed_time});
  stream.close();
  if (!result.error.empty()) {
    spdlog::error("Failed to download from {} to {}: '{}'", url, target, result.error);
  } else if (!result.IsSuccess()) {
    spdlog::error("Download request to {} returned HTTP {}", url, result.status_code);
  } else if (!stream) {
    spdlog::error("Failed to write streamed download from {} to {}", url, target);
  }
  return result.IsSuccess() && stream;
}

}  // namespace util
