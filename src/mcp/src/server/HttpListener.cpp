#include "server/HttpListener.h"

#include <httplib.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <optional>
#include <utility>

#include "server/HttpConnection.h"

namespace mcp {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t kMaxBodyBytes = 8 << 20;
constexpr std::size_t kWorkerCount = 64;  // each waiting request holds one
constexpr int kBacklog = 1024;            // with the library's five, many connections at once are reset

// Knows how many connections are being served or wait for a worker.
class CountingPool : public httplib::ThreadPool {
 public:
  explicit CountingPool(std::atomic<int>& count) : ThreadPool(kWorkerCount), count_(count) {}

  void enqueue(std::function<void()> serve) override {
    ++count_;
    ThreadPool::enqueue([this, serve = std::move(serve)] {
      serve();
      --count_;
    });
  }

 private:
  std::atomic<int>& count_;
};

// The one that this thread serves: the library doesn't show it to its handlers.
thread_local const HttpConnection* current_connection = nullptr;

class LimitedServer : public httplib::Server {
 public:
  explicit LimitedServer(const std::atomic<bool>& is_ending) : is_ending_(is_ending) {}

 private:
  // An idle connection would hold a worker, so each one serves one request.
  bool process_and_close_socket(socket_t socket) override {
    HttpConnection connection(socket, is_ending_);
    current_connection = &connection;
    bool is_closed = false;
    const bool is_served = process_request(connection, true, is_closed, nullptr);
    shutdown(socket, SHUT_RDWR);
    close(socket);
    return is_served;
  }

  const std::atomic<bool>& is_ending_;
};

// The library acts on these by itself: it would parse forms, cut answers into ranges and spend seconds on compressing a
// picture for the loopback interface.
void DropNegotiation(httplib::Request& request) {
  request.headers.erase("Accept-Encoding");
  request.headers.erase("Content-Type");
  request.ranges.clear();
}

// The library's own limit looks only at Content-Length, which says nothing of a chunked or compressed body.
std::optional<std::string> ReadBody(const httplib::ContentReader& read, httplib::Response& response) {
  std::string body;
  bool is_too_large = false;
  const bool is_complete = read([&](const char* data, std::size_t size) {
    is_too_large = body.size() + size > kMaxBodyBytes;
    if (!is_too_large) body.append(data, size);
    return !is_too_large;
  });
  if (is_complete) return body;

  if (is_too_large) response.status = 413;
  if (response.status < 400) response.status = 400;
  return std::nullopt;
}

}  // namespace

HttpListener::HttpListener(std::string path, Handler handler) : server_(std::make_unique<LimitedServer>(is_ending_)) {
  server_->new_task_queue = [this] { return new CountingPool(open_connections_); };
  server_->set_payload_max_length(kMaxBodyBytes);
  server_->set_idle_interval(0, 100'000);

  // Not the library's SO_REUSEPORT, with which two renderers would share one port.
  server_->set_socket_options([this](int socket) {
    const int on = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    socket_ = socket;
  });

  // All other requests are answered before the library would read their bodies, which it does without a limit.
  server_->set_pre_routing_handler([path, handler](const httplib::Request& request, httplib::Response& response) {
    DropNegotiation(const_cast<httplib::Request&>(request));
    if (request.path != path) {
      response.status = 404;
    } else if (request.method != "POST") {
      handler(request, "", response);
    } else {
      return httplib::Server::HandlerResponse::Unhandled;
    }
    return httplib::Server::HandlerResponse::Handled;
  });
  server_->Post(path, [handler](const httplib::Request& request, httplib::Response& response,
                                const httplib::ContentReader& read) {
    if (const auto body = ReadBody(read, response)) handler(request, *body, response);
  });
}

HttpListener::~HttpListener() {
  if (!thread_.joinable()) return;

  // A stopped server hangs up on connections that still wait for a worker, so these get a moment.
  const auto deadline = std::chrono::steady_clock::now() + 1s;
  while (open_connections_ > 0 && std::chrono::steady_clock::now() < deadline) std::this_thread::sleep_for(1ms);

  is_ending_ = true;
  server_->stop();
  thread_.join();
}

bool HttpListener::HasClientGone() { return current_connection->HasClientGone(); }

bool HttpListener::Listen(const std::string& host, int port) {
  port_ = port == 0 ? server_->bind_to_any_port(host) : server_->bind_to_port(host, port) ? port : 0;
  if (port_ <= 0) return false;
  listen(socket_, kBacklog);

  thread_ = std::thread([this] {
    server_->listen_after_bind();
    has_ended_ = true;
  });
  // Before its loop runs, the library would not notice that it is stopped.
  while (!server_->is_running() && !has_ended_) std::this_thread::sleep_for(1ms);
  return true;
}

}  // namespace mcp
