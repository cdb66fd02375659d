#include "HttpTransfer.h"

#include <curl/curl.h>
#include <fmt/format.h>

#include <memory>

namespace util {

namespace {

using Clock = std::chrono::steady_clock;

constexpr int kMostRedirects = 20;
constexpr int kLongestWaitMs = 100;  // between two looks at the time

template <auto Free>
struct Deleter {
  template <typename T>
  void operator()(T* object) const {
    Free(object);
  }
};
using Url = std::unique_ptr<CURLU, Deleter<curl_url_cleanup>>;
using HeaderList = std::unique_ptr<curl_slist, Deleter<curl_slist_free_all>>;
using EasyHandle = std::unique_ptr<CURL, Deleter<curl_easy_cleanup>>;
using MultiHandle = std::unique_ptr<CURLM, Deleter<curl_multi_cleanup>>;

Url ParseUrl(const std::string& text) {
  Url url(curl_url());
  if (curl_url_set(url.get(), CURLUPART_URL, text.c_str(), 0) != CURLUE_OK) return nullptr;
  return url;
}

std::string GetPart(const Url& url, CURLUPart part) {
  char* text = nullptr;
  if (curl_url_get(url.get(), part, &text, CURLU_DEFAULT_PORT) != CURLUE_OK) return {};
  std::string copy = text;
  curl_free(text);
  return copy;
}

// Whether what was meant for the server of the first address may be told to that of the second.
bool IsSameServer(const std::string& from, const std::string& to) {
  const Url a = ParseUrl(from), b = ParseUrl(to);
  if (GetPart(a, CURLUPART_HOST) != GetPart(b, CURLUPART_HOST)) return false;
  if (GetPart(a, CURLUPART_SCHEME) == GetPart(b, CURLUPART_SCHEME)) {
    return GetPart(a, CURLUPART_PORT) == GetPart(b, CURLUPART_PORT);
  }
  return GetPart(b, CURLUPART_SCHEME) == "https";
}

// Decides when a transfer takes too long. Counts over all redirects.
class Watch {
 public:
  explicit Watch(const TransferOptions& options) : options_(options) {}

  void AddBytes(std::size_t count) { bytes_ += count; }

  // Why the transfer is to end, or nothing.
  std::string Check() {
    if (options_.stop.stop_requested()) return "cancelled";

    const auto now = Clock::now();
    if (options_.timeout && now - start_ > *options_.timeout) {
      return fmt::format("timed out after {} ms", options_.timeout->count());
    }

    const std::chrono::duration<double> elapsed = now - last_check_;
    if (options_.low_speed_limit < 1 || elapsed < std::chrono::seconds(1)) return {};
    const bool is_slow = static_cast<double>(bytes_) / elapsed.count() < static_cast<double>(options_.low_speed_limit);
    if (!is_slow) {
      slow_since_.reset();
    } else if (!slow_since_) {
      slow_since_ = now;
    } else if (now - *slow_since_ >= options_.low_speed_time) {
      return fmt::format("slower than {} bytes/s for {} s", options_.low_speed_limit, options_.low_speed_time.count());
    }
    last_check_ = now;
    bytes_ = 0;
    return {};
  }

 private:
  const TransferOptions& options_;
  Clock::time_point start_ = Clock::now();
  Clock::time_point last_check_ = start_;
  std::optional<Clock::time_point> slow_since_;
  std::uint64_t bytes_ = 0;  // since the last check
};

// One request and its answer, which may be a redirect.
struct Exchange {
  CURL* handle;
  const HttpSink& sink;
  Watch& watch;
  std::uint64_t room;             // bytes
  const char* refusal = nullptr;  // why no more is taken
};

bool IsRedirect(CURL* handle) {
  long status = 0;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
  curl_header* location = nullptr;
  return status >= 300 && status <= 399 &&
         curl_easy_header(handle, "Location", 0, CURLH_HEADER, -1, &location) == CURLHE_OK;
}

std::size_t TakeData(char* data, std::size_t, std::size_t size, void* user) {
  auto& exchange = *static_cast<Exchange*>(user);
  exchange.watch.AddBytes(size);
  if (size > exchange.room) {
    exchange.refusal = "the response is too large";
    return CURL_WRITEFUNC_ERROR;
  }
  exchange.room -= size;
  if (IsRedirect(exchange.handle) || exchange.sink(data, size)) return size;
  exchange.refusal = "failed to store the response";
  return CURL_WRITEFUNC_ERROR;
}

HeaderList MakeHeaderList(const std::map<std::string, std::string>& headers) {
  HeaderList list;
  for (const auto& [name, value] : headers) {
    // The library sends an empty header only when it is written this way.
    const std::string line = value.empty() ? name + ";" : name + ": " + value;
    list.reset(curl_slist_append(list.release(), line.c_str()));
  }
  return list;
}

struct Answer {
  HttpResult result;
  std::string redirect;  // where to ask instead
};

Answer Send(const HttpRequest& request, const HttpSink& sink, const TransferOptions& options, Watch& watch) {
  const EasyHandle easy(curl_easy_init());
  CURL* handle = easy.get();
  Exchange exchange = {handle, sink, watch, options.most_bytes};
  const HeaderList headers = MakeHeaderList(request.headers);
  char error_text[CURL_ERROR_SIZE] = "";

  curl_easy_setopt(handle, CURLOPT_URL, request.url.c_str());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
  curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, "");  // all that the library can unpack
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options.connect_timeout.count()));
  // A connection on which nothing comes at all is given up even where the caller accepts any speed.
  const auto idle_time = std::chrono::ceil<std::chrono::seconds>(options.connect_timeout) + options.low_speed_time;
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_TIME, static_cast<long>(idle_time.count()));
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);  // or the end waits for a name server that doesn't answer
  curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, error_text);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, TakeData);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, &exchange);
  if (request.body) {
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
    curl_easy_setopt(handle, CURLOPT_POSTFIELDS, request.body->data());
  }

  const MultiHandle multi(curl_multi_init());
  curl_multi_add_handle(multi.get(), handle);
  Answer answer;
  answer.result.error = watch.Check();
  for (int running = 1; running > 0 && answer.result.error.empty();) {
    curl_multi_perform(multi.get(), &running);
    if (running > 0) curl_multi_poll(multi.get(), nullptr, 0, kLongestWaitMs, nullptr);
    if (running > 0) answer.result.error = watch.Check();
  }
  int messages_left = 0;
  const CURLMsg* message = curl_multi_info_read(multi.get(), &messages_left);
  const CURLcode code = message ? message->data.result : CURLE_OK;

  long status = 0;
  const char* redirect = nullptr;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
  curl_easy_getinfo(handle, CURLINFO_REDIRECT_URL, &redirect);
  answer.result.status_code = static_cast<int>(status);
  if (answer.result.error.empty()) {
    if (exchange.refusal) {
      answer.result.error = exchange.refusal;
    } else if (code != CURLE_OK) {
      answer.result.error = *error_text ? error_text : curl_easy_strerror(code);
    } else if (status == 0) {
      answer.result.error = "no HTTP response";
    } else if (redirect) {
      answer.redirect = redirect;
    }
  }
  curl_multi_remove_handle(multi.get(), handle);
  return answer;
}

}  // namespace

bool IsHttpUrl(const std::string& url) {
  const Url parsed = ParseUrl(url);
  if (!parsed) return false;
  const std::string scheme = GetPart(parsed, CURLUPART_SCHEME);
  return scheme == "http" || scheme == "https";
}

ServerAndPath SplitUrl(const std::string& url) {
  const Url parsed = ParseUrl(url);
  return {GetPart(parsed, CURLUPART_HOST), GetPart(parsed, CURLUPART_PATH)};
}

HttpResult Transfer(HttpRequest request, const HttpSink& sink, const TransferOptions& options) {
  static const CURLcode initialised = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (initialised != CURLE_OK) return {0, curl_easy_strerror(initialised)};

  // The library would follow redirects by itself, but sends headers with keys along to any host.
  Watch watch(options);
  for (int redirects = 0; redirects <= kMostRedirects; ++redirects) {
    const Answer answer = Send(request, sink, options, watch);
    if (answer.redirect.empty()) return answer.result;

    if (!IsHttpUrl(answer.redirect)) return {answer.result.status_code, "redirected to an address that is not HTTP"};
    if (!IsSameServer(request.url, answer.redirect)) request.headers.clear();
    const bool repeats_body = answer.result.status_code == 307 || answer.result.status_code == 308;
    if (!repeats_body) request.body.reset();
    request.url = answer.redirect;
  }
  return {0, "too many redirects"};
}

}  // namespace util
