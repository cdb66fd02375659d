/*
 * Gives Sentry an HTTP transport built on libcurl, as four callbacks that share a Client.
 * SendRequest turns one request into one blocking transfer and hands back the status code. The
 * Client's flag is the only state: shutting down sets it, SendRequest checks it before it starts,
 * and curl's progress callback checks it during the transfer.
 */
#include "telemetry/CrashReportTransport.h"

#include <curl/curl.h>

#include <atomic>
#include <memory>
#include <string>

namespace application {
namespace {

constexpr long kTimeOutSeconds = 15;

struct Client {
  // Atomic because the shutdown can come from another thread while a request is running.
  std::atomic<bool> is_shut_down = false;
};

void* CreateClient() { return new Client; }
void ShutDownClient(void* client) { static_cast<Client*>(client)->is_shut_down = true; }
void FreeClient(void* client) { delete static_cast<Client*>(client); }

// Called by the library a few times a second; anything but 0 ends the request.
int CheckForShutDown(void* client, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
  // True becomes 1, which makes curl_easy_perform fail, so SendRequest returns false.
  return static_cast<Client*>(client)->is_shut_down;
}

// The answer's body isn't needed, but curl takes any count other than the one it passed as a write
// error. Its element size is always 1, so the third parameter is the number of bytes.
std::size_t DropData(char*, std::size_t, std::size_t size, void*) { return size; }

int SendRequest(void* client, const sentry_http_request_t* request, sentry_http_response_t* response) {
  if (static_cast<Client*>(client)->is_shut_down) return false;

  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy(curl_easy_init(), curl_easy_cleanup);
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(nullptr, curl_slist_free_all);
  for (std::size_t i = 0; i < request->header_count; ++i) {
    const std::string line = std::string(request->headers[i].name) + ": " + request->headers[i].value;
    // Appending returns the head of the same list, so the pointer is released first; otherwise
    // reset would free the nodes still in use.
    headers.reset(curl_slist_append(headers.release(), line.c_str()));
  }

  CURL* handle = easy.get();
  curl_easy_setopt(handle, CURLOPT_URL, request->url);
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
  if (request->body) {
    // The explicit size lets the body hold zero bytes. Curl doesn't copy the body, which has to
    // stay alive until the transfer ends.
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request->body_size));
    curl_easy_setopt(handle, CURLOPT_POSTFIELDS, request->body);
  }
  // Replaces the method's name only; that there is a body to send comes from the options above.
  curl_easy_setopt(handle, CURLOPT_CUSTOMREQUEST, request->method);
  curl_easy_setopt(handle, CURLOPT_TIMEOUT, kTimeOutSeconds);
  // Keeps curl from using signals for its timeouts, which would affect the whole process and its
  // other threads.
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);  // or the end waits for a name server that doesn't answer
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, DropData);
  // Progress is off by default, and CheckForShutDown would then not be called.
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, CheckForShutDown);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, client);
  // Fails only when the transfer does. An answer such as 404 or 500 counts as delivered, and its
  // status goes to the caller.
  if (curl_easy_perform(handle) != CURLE_OK) return false;

  long status = 0;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
  response->status = static_cast<int>(status);
  return true;
}

}  // namespace

sentry_transport_t* CreateCrashReportTransport() {
  // The order is fixed by the struct: create, send, shut down, free.
  constexpr sentry_http_callbacks_t kCallbacks = {CreateClient, SendRequest, ShutDownClient, FreeClient};
  return sentry_http_transport_new(&kCallbacks);
}

}  // namespace application
