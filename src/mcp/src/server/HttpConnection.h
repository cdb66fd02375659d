#pragma once

#include <httplib.h>

#include <atomic>
#include <chrono>
#include <vector>

namespace mcp {

// A connection that brings one request and takes its answer. The library waits for as long as some byte comes now and
// then, and stores headers without a limit; here a request is whole within seconds, or reading it fails.
class HttpConnection final : public httplib::Stream {
 public:
  // Once `is_ending` is set, nothing is read any more, and only a client that takes its answer at once gets it.
  HttpConnection(int socket, const std::atomic<bool>& is_ending) : socket_(socket), is_ending_(is_ending) {}

  bool is_readable() const override;
  bool is_writable() const override;
  ssize_t read(char* data, size_t size) override;
  ssize_t write(const char* data, size_t size) override;
  socket_t socket() const override { return socket_; }

  // Whether nobody waits for the answer any more.
  bool HasClientGone() const;

  // Nobody asks for these.
  void get_remote_ip_and_port(std::string&, int&) const override {}
  void get_local_ip_and_port(std::string&, int&) const override {}

 private:
  using Clock = std::chrono::steady_clock;

  bool Wait(short events, Clock::time_point deadline) const;
  bool Receive();
  void CountHeaderByte(char byte);

  int socket_;
  const std::atomic<bool>& is_ending_;
  const Clock::time_point accepted_ = Clock::now();

  std::vector<char> received_;
  size_t position_ = 0;  // in it, of the next byte to be read
  size_t total_bytes_ = 0;

  size_t header_bytes_ = 0;
  size_t matched_end_ = 0;  // of the bytes that end the headers
};

}  // namespace mcp
