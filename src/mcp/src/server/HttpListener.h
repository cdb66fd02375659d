#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>

namespace httplib {
struct Request;
struct Response;
class Server;
}  // namespace httplib

namespace mcp {

// The HTTP library, set up for one path whose requests may wait for minutes. It serves until it is destroyed.
class HttpListener {
 public:
  // Called on many threads at once. Only a POST has a body, of at most 8 MiB.
  using Handler = std::function<void(const httplib::Request&, const std::string& body, httplib::Response&)>;

  HttpListener(std::string path, Handler handler);
  // Waits for the handlers that are running, and hangs up on clients that are still sending.
  ~HttpListener();

  // Within a handler: whether its client has hung up.
  static bool HasClientGone();

  // False when the port is taken. With port 0 the operating system chooses one. Called once.
  bool Listen(const std::string& host, int port);
  int GetPort() const { return port_; }

 private:
  std::atomic<int> open_connections_ = 0;
  std::atomic<bool> is_ending_ = false;
  std::unique_ptr<httplib::Server> server_;
  int socket_ = -1;
  int port_ = 0;
  std::atomic<bool> has_ended_ = false;
  std::thread thread_;
};

}  // namespace mcp
