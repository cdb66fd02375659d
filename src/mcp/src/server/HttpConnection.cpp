#include "server/HttpConnection.h"

#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <string_view>

namespace mcp {
namespace {

using namespace std::chrono_literals;

constexpr auto kRequestTimeout = 5s;
constexpr auto kStandstillTimeout = 5s;  // of a client that doesn't take its answer
constexpr int kPollMs = 50;              // in which the end of the server is noticed

constexpr std::string_view kEndOfHeaders = "\n\r\n";  // where the library sees it: at a line of "\r\n" alone
constexpr size_t kMaxHeaderBytes = 32 << 10;
constexpr size_t kMaxRequestBytes = 16 << 20;  // a body of the largest size, and the frames of its chunks

}  // namespace

bool HttpConnection::is_readable() const { return position_ < received_.size() || Wait(POLLIN, Clock::now()); }

bool HttpConnection::is_writable() const { return Wait(POLLOUT, Clock::now()); }

bool HttpConnection::HasClientGone() const {
  pollfd socket{socket_, POLLRDHUP, 0};
  return poll(&socket, 1, 0) > 0;
}

ssize_t HttpConnection::read(char* data, size_t size) {
  if (position_ == received_.size() && !Receive()) return -1;

  const size_t count = std::min(size, received_.size() - position_);
  for (size_t i = 0; i < count && matched_end_ < kEndOfHeaders.size(); ++i) CountHeaderByte(received_[position_ + i]);
  if (header_bytes_ > kMaxHeaderBytes) return -1;
  std::copy_n(received_.begin() + static_cast<std::ptrdiff_t>(position_), count, data);
  position_ += count;
  return static_cast<ssize_t>(count);
}

void HttpConnection::CountHeaderByte(char byte) {
  ++header_bytes_;
  if (byte == kEndOfHeaders[matched_end_]) {
    ++matched_end_;
  } else {
    matched_end_ = byte == kEndOfHeaders[0] ? 1 : 0;
  }
}

bool HttpConnection::Receive() {
  if (is_ending_ || total_bytes_ > kMaxRequestBytes || !Wait(POLLIN, accepted_ + kRequestTimeout)) return false;

  received_.resize(64 << 10);
  position_ = 0;
  const ssize_t count = recv(socket_, received_.data(), received_.size(), 0);
  received_.resize(static_cast<size_t>(std::max<ssize_t>(count, 0)));
  total_bytes_ += received_.size();
  return !received_.empty();
}

ssize_t HttpConnection::write(const char* data, size_t size) {
  if (!Wait(POLLOUT, Clock::now() + kStandstillTimeout)) return -1;
  return send(socket_, data, size, MSG_NOSIGNAL | MSG_DONTWAIT);
}

bool HttpConnection::Wait(short events, Clock::time_point deadline) const {
  while (true) {
    pollfd socket{socket_, events, 0};
    const int ready = poll(&socket, 1, kPollMs);
    if (ready > 0) return true;  // also for an error, which the next call reports
    if ((ready < 0 && errno != EINTR) || is_ending_ || Clock::now() >= deadline) return false;
  }
}

}  // namespace mcp
