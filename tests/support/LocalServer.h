/*
 * Runs an httplib server on its own thread at a free port, bound before the thread starts so that
 * the port is known.
 */
#pragma once

#include <httplib.h>

#include <cstdlib>
#include <string>
#include <thread>

// A server on this machine that answers until it is destroyed.
class LocalServer {
 public:
  explicit LocalServer(const char* host = "127.0.0.1") : host_(host), port_(server_.bind_to_any_port(host)) {
    setenv("no_proxy", "*", 1);
    thread_ = std::jthread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();
  }
  ~LocalServer() { server_.stop(); }

  httplib::Server* operator->() { return &server_; }
  std::string GetUrl(const std::string& path) const { return "http://" + host_ + ":" + std::to_string(port_) + path; }

 private:
  // Declared before the thread, which is therefore joined before this is destroyed.
  httplib::Server server_;
  std::string host_;
  int port_;
  std::jthread thread_;
};
