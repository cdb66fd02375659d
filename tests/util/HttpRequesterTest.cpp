/*
 * Runs the requester against a real HTTP server on this machine and checks what it returns, logs,
 * sends on and writes to disk. A test first registers handlers on the server, then makes blocking
 * requests to its URLs. Failures come back as an empty optional or false, not as exceptions,
 * whether the cause is the status, the address, a limit or the disk.
 */
#include "util/HttpRequester.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <thread>

#include "LocalServer.h"
#include "LogLines.h"
#include "TemporaryFolder.h"
#include "util/Files.h"

using namespace std::chrono_literals;
using testing::Optional;

namespace {

class HttpRequesterTest : public testing::Test {
 protected:
  // Each test gets a new fixture, so handlers of one test don't reach the next.
  LocalServer server_;
  util::HttpRequester requester_;
};

}  // namespace

TEST_F(HttpRequesterTest, GetsTheAnswerOfASuccessfulRequest) {
  server_->Get("/echo", [](const httplib::Request& request, httplib::Response& response) {
    response.set_content("key:" + request.get_header_value("x-api-key"), "text/plain");
  });

  EXPECT_THAT(requester_.MakeGetRequest(server_.GetUrl("/echo"), {{"x-api-key", "secret"}}, 10s),
              Optional(std::string("key:secret")));
  // No handler is registered for this path, so the server answers 404, and the text of that answer
  // isn't returned.
  EXPECT_EQ(requester_.MakeGetRequest(server_.GetUrl("/missing"), {}, 10s), std::nullopt);
  EXPECT_EQ(requester_.MakeDownloadRequest(server_.GetUrl("/missing"), {}, 10s), std::nullopt);
}

TEST_F(HttpRequesterTest, PostsTheBody) {
  // Filled by the handler before it answers, so it can be read once the request has returned.
  std::string body;
  server_->Post("/events", [&](const httplib::Request& request, httplib::Response& response) {
    body = request.body;
    // An answer without content still counts as success.
    response.status = 204;
  });

  EXPECT_TRUE(requester_.MakePostRequest(server_.GetUrl("/events"), {{"content-type", "application/json"}}, "{}", 10s));
  EXPECT_EQ(body, "{}");
  EXPECT_FALSE(requester_.MakePostRequest(server_.GetUrl("/missing"), {}, "{}", 10s));
}

TEST_F(HttpRequesterTest, KeepsTheServerOfAPostOutOfTheLog) {
  LogLines log;
  // Nothing is expected to listen on port 1, so there is no answer and the status is logged as 0.
  requester_.MakePostRequest("http://localhost:1/events", {}, "{}", 10s);
  // The port isn't a number, so this fails as a URL before any connection. The log may not quote
  // it either.
  requester_.MakePostRequest("localhost:x", {}, "{}", 10s);

  const std::string lines = log.Take();
  EXPECT_THAT(lines, testing::HasSubstr("Failed to make POST request to /events. HTTP 0, error: Failed to connect"));
  EXPECT_THAT(lines, testing::HasSubstr("Invalid URL for POST request: "));
  EXPECT_THAT(lines, testing::Not(testing::HasSubstr("localhost")));
}

TEST_F(HttpRequesterTest, RefusesOtherAddresses) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "file", "private");
  const std::string file_url = "file://" + (folder / "file").string();
  // Starts as a plain HTTP request and leads to a local file, so the limit on addresses has to
  // hold for redirects too.
  server_->Get("/trap", [&](const httplib::Request&, httplib::Response& response) { response.set_redirect(file_url); });

  for (const std::string& url : {file_url, std::string("no address"), std::string(), server_.GetUrl("/trap")}) {
    EXPECT_EQ(requester_.MakeGetRequest(url, {}, 10s), std::nullopt) << url;
  }
}

TEST_F(HttpRequesterTest, TellsItsHeadersOnlyToTheHostThatTheyAreFor) {
  // Another loopback address, so that the redirect changes the host and not just the port.
  LocalServer other("127.0.0.2");
  const auto tell_key = [](const httplib::Request& request, httplib::Response& response) {
    response.set_content("key:" + request.get_header_value("x-api-key"), "text/plain");
  };
  server_->Get("/key", tell_key);
  other->Get("/key", tell_key);
  // A redirect without a host stays on the same server, which gets the key again.
  server_->Get("/here", [](const httplib::Request&, httplib::Response& response) { response.set_redirect("/key"); });
  server_->Get("/there", [&](const httplib::Request&, httplib::Response& response) {
    // The redirect has a body of its own, which must not end up in the result: "key:" is expected,
    // not "movedkey:".
    response.set_content("moved", "text/plain");
    response.set_redirect(other.GetUrl("/key"));
  });

  const util::HttpRequester::Headers headers = {{"x-api-key", "secret"}};

  EXPECT_THAT(requester_.MakeGetRequest(server_.GetUrl("/here"), headers, 10s), Optional(std::string("key:secret")));
  EXPECT_THAT(requester_.MakeGetRequest(server_.GetUrl("/there"), headers, 10s), Optional(std::string("key:")));
}

TEST_F(HttpRequesterTest, GivesUpOnAnAnswerThatNeverEnds) {
  server_->Get("/trickle", [](const httplib::Request&, httplib::Response& response) {
    // Sends one byte every 5 ms and never says that it is done. It ends when a write fails because
    // the client has gone.
    response.set_chunked_content_provider("text/plain", [](std::size_t, httplib::DataSink& sink) {
      std::this_thread::sleep_for(5ms);
      return sink.write("x", 1);
    });
  });
  const TemporaryFolder folder;

  // Bytes keep arriving, so only a limit on the whole request can end this.
  EXPECT_EQ(requester_.MakeGetRequest(server_.GetUrl("/trickle"), {}, 50ms), std::nullopt);
  // One byte in 5 ms is at most 200 a second, far below the 100,000 demanded here. The connection
  // itself is made quickly, so its 10 s don't help.
  EXPECT_FALSE(requester_.DownloadToFile(
      server_.GetUrl("/trickle"), {}, folder / "file",
      {.connect_timeout = 10s, .low_speed_limit = 100'000, .low_speed_time = std::chrono::seconds(0)}));
}

TEST_F(HttpRequesterTest, TakesNoMoreThanItIsToldTo) {
  server_->Get("/text", [](const auto&, httplib::Response& response) { response.set_content("12345", "text/plain"); });

  util::HttpDownloadOptions options;
  // The limit is inclusive: five bytes pass with a limit of 5 and fail with 4.
  for (const auto& [most_bytes, succeeds] : {std::pair(5, true), std::pair(4, false)}) {
    options.most_bytes = static_cast<std::uint64_t>(most_bytes);
    EXPECT_EQ(requester_.MakeGetRequest(server_.GetUrl("/text"), {}, options).has_value(), succeeds) << most_bytes;
  }
}

TEST_F(HttpRequesterTest, WritesADownloadIntoItsFile) {
  // Big enough to overflow a usual file buffer, so that writing to /dev/full fails during the
  // download. The single byte of /short stays in the buffer until the end.
  const std::string content(3'000'000, 'x');
  server_->Get("/file", [&](const httplib::Request&, httplib::Response& response) {
    response.set_content(content, "application/octet-stream");
  });
  server_->Get("/short", [](const auto&, httplib::Response& response) { response.set_content("x", "text/plain"); });
  const TemporaryFolder folder;

  EXPECT_TRUE(requester_.DownloadToFile(server_.GetUrl("/file"), {}, folder / "file", {}));
  std::ifstream stream((folder / "file").string());
  // Compared outside of EXPECT_EQ, which would print both texts of 3 MB on a failure.
  EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(stream), {}) == content);

  EXPECT_FALSE(requester_.DownloadToFile(server_.GetUrl("/file"), {}, "/dev/full", {}));
  EXPECT_FALSE(requester_.DownloadToFile(server_.GetUrl("/short"), {}, "/dev/full", {}));  // fails as it is closed
  // A missing parent folder isn't created.
  EXPECT_FALSE(requester_.DownloadToFile(server_.GetUrl("/file"), {}, folder / "missing" / "file", {}));
  EXPECT_FALSE(requester_.DownloadToFile(server_.GetUrl("/missing"), {}, folder / "file", {}));
}
