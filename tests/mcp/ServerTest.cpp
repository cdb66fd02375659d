/*
 * Runs the MCP server in the test process and talks to it over HTTP, while the test thread plays
 * the application's frame loop. A tool call blocks its sender until OnUpdate has run the tool, so
 * calls go out on another thread and the test thread updates the system until the answer is there.
 * The handshake and ping need no frame. What the user would see or press passes through the
 * context of the shared world: AgentActivity is read from it, and requests to stop or allow access
 * are put into it. Sessions, McpHttpServer and ToolCallQueue are also tested without the whole
 * system.
 */
#include <unistd.h>

#include <atomic>
#include <future>

#include "Agent.h"
#include "TemporaryFolder.h"
#include "ToolTest.h"
#include "mcp/McpSystem.h"
#include "server/McpHttpServer.h"
#include "server/ToolCallQueue.h"
#include "util/Files.h"
#include "world/app/AgentActivity.h"
#include "world/app/UiAutomation.h"
#include "world/scene/Light.h"

namespace mcp {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::StartsWith;

class ServerTest : public testing::Test {
 protected:
  // OnInit has to come first, because the agent takes its address from the AgentActivity that the
  // system leaves in the world. Connect works without any update, so the session exists before the
  // first frame.
  ServerTest() {
    system_.OnInit(world_);
    agent_.emplace(GetActivity().url);
    agent_->Connect({{"clientInfo", {{"name", "tester"}}}});
  }

  world::AgentActivity& GetActivity() { return world_.ctx().get<world::AgentActivity>(); }

  // Updates at least once before it asks the condition, so a condition that already holds still
  // gets a frame. There is no time limit: a condition that never comes true hangs the test.
  void RunFramesUntil(const std::function<bool()>& condition) {
    do {
      system_.OnUpdate(world_);
      std::this_thread::sleep_for(1ms);
    } while (!condition());
  }

  // The lambda copies the tool and its arguments, since the references may be gone before the
  // thread is done. A future from std::async waits in its destructor, so a test that drops one
  // must first make sure that the call can end.
  std::future<json> StartCall(const std::string& tool, const json& arguments = nullptr) {
    return std::async(std::launch::async, [=, this] { return agent_->Call(tool, arguments); });
  }
  // Updates go on here, on the test thread, until the answer has come. Waiting for the future
  // without them would block forever, as nobody would run the tool.
  json Call(const std::string& tool, const json& arguments = nullptr) {
    auto call = StartCall(tool, arguments);
    RunFramesUntil([&] { return call.wait_for(0s) == std::future_status::ready; });
    return call.get();
  }

  // A call that waits for a window which never answers.
  std::future<json> StartWaitingCall() {
    // The window is declared available, but nobody in this test serves its requests. The future is
    // handed back once the call is listed as active, so the test can rely on the call having
    // begun.
    world_.ctx().emplace<world::UiAutomation>().available = true;
    auto call = StartCall("get_window_image");
    RunFramesUntil([&] { return !GetActivity().active_calls.empty(); });
    return call;
  }

  // Leaves the request in the context, as a button would, and gives the system one update to act
  // on it. The effects can be checked right after.
  template <class Request>
  void AskAsUser() {
    world_.ctx().emplace<Request>();
    system_.OnUpdate(world_);
  }

  // The order matters: system_ takes the path of folder_ when it is constructed, and destruction
  // runs backwards, so the agent and the system go before the world and the folder that they use.
  TemporaryFolder folder_;
  world::World world_;
  McpSystem system_{{.base_port = 0, .discovery_directory = folder_.GetPath()}};
  std::optional<Agent> agent_;
};

TEST_F(ServerTest, IntroducesItselfAndItsTools) {
  EXPECT_THAT(agent_->session_id, testing::MatchesRegex("[0-9a-f]{32}"));
  // A protocol version that the server knows is echoed. One that it does not know, here from 2031,
  // is answered with the server's own, 2025-11-25, and the agent may decide whether to go on.
  EXPECT_EQ(agent_->Connect({{"protocolVersion", "2025-03-26"}})["protocolVersion"], "2025-03-26");
  const json introduction = agent_->Connect({{"protocolVersion", "2031-01-01"}});
  EXPECT_THAT(introduction,
              Holds(R"({"protocolVersion": "2025-11-25", "capabilities": {"tools": {"listChanged": false}}})"));
  EXPECT_THAT(introduction["instructions"].get<std::string>(), HasSubstr("Call get_scene first"));

  const json tools = json::parse(agent_->Request("tools/list").body)["result"]["tools"];
  // The count and the first and last names pin the list and its order, so a new tool has to be
  // entered here.
  ASSERT_EQ(tools.size(), 23u);
  EXPECT_EQ(tools.front()["name"], "get_window_image");
  EXPECT_EQ(tools.back()["name"], "remove_scatter");
  for (const json& tool : tools) {
    const std::string name = tool["name"];
    // The prefix of a name decides which hint is expected: a tool that changes something must not
    // start with get_ or find_, and pick_point is the one reader outside this pattern.
    const bool reads = name.starts_with("get_") || name.starts_with("find_") || name == "pick_point";
    EXPECT_EQ(tool["annotations"]["readOnlyHint"], reads) << name;
  }
}

TEST_F(ServerTest, AnswersFaultyMessages) {
  const std::string ping = R"({"jsonrpc": "2.0", "id": 1, "method": "ping"})";
  // The object itself is the first level, so depth - 1 arrays are put into it: nested(100) has 99
  // and is accepted, nested(101) is refused. The brackets in the text member stand in a string,
  // after an escaped quote. A check that counted them would reach 103 levels and wrongly refuse
  // nested(100).
  const auto nested = [](std::size_t depth) {
    return R"({"jsonrpc": "2.0", "method": "ping", "text": "\"[[[", "id": )" + std::string(depth - 1, '[') +
           std::string(depth - 1, ']') + "}";
  };
  // The answer needs to be just a part of the body. Errors of HTTP and of parsing show in the
  // status, while most faults within a readable message come back as JSON-RPC errors with status
  // 200.
  const struct {
    std::string body;
    httplib::Headers headers;
    int status;
    std::string answer;
  } cases[] = {
      {ping,
       {{"Host", "[::1]:80"}, {"Origin", "https://localhost:3000"}},
       200,
       R"({"id":1,"jsonrpc":"2.0","result":{}})"},
      {ping, {{"Range", "bytes=0-3"}, {"Content-Type", "multipart/form-data; boundary=x"}}, 200, R"("result":{}})"},
      {ping, {{"Host", "localhost.evil.example"}}, 403, "Invalid host"},
      {ping, {{"Origin", "null"}}, 403, "Invalid origin"},
      {ping, {{"Origin", "http://localhost:80@evil.example"}}, 403, "Invalid origin"},
      {ping, {{"Mcp-Session-Id", ""}}, 400, "Missing Mcp-Session-Id header, initialize first"},
      {ping, {{"Mcp-Session-Id", "0123"}}, 404, "Unknown or expired session"},
      {"{\xff", {}, 400, "-32700"},
      {"[1e999]", {}, 400, "-32700"},
      {nested(100), {}, 200, "result"},
      {nested(101), {}, 400, "-32700"},
      {nested(1'000'000), {}, 400, "-32700"},
      {"[" + ping + "]", {}, 400, "batches are not supported"},
      {R"({"jsonrpc": 2.0, "id": 1, "method": "ping"})", {}, 200, R"(Expected a JSON-RPC 2.0 message"},"id":null)"},
      {R"({"jsonrpc": "2.0", "method": "notifications/initialized"})", {}, 202, ""},
      {R"({"jsonrpc": "2.0", "id": 1, "result": {}})", {}, 202, ""},
      {R"({"jsonrpc": "2.0", "id": "a", "method": 5})", {}, 200, R"(The method must be a string"},"id":"a")"},
      {R"({"jsonrpc": "2.0", "id": 1, "method": "x"})", {}, 200, R"(-32601,"message":"Method not found: x")"},
      {R"({"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": []})", {}, 200, "needs the name of the tool"},
      {R"({"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": "x"}})",
       {},
       200,
       R"(-32602,"message":"Unknown tool: x")"},
  };
  for (const auto& [body, headers, status, answer] : cases) {
    const httplib::Response response = agent_->Post(body, headers);
    // The body is cut to 80 characters because one case is about two million long.
    EXPECT_EQ(response.status, status) << body.substr(0, 80) << answer;
    EXPECT_THAT(response.body, HasSubstr(answer));
    // Holds in both directions: 202 has no body, and every other status here has one.
    EXPECT_EQ(response.body.empty(), status == 202);
  }
  EXPECT_EQ(agent_->MakeClient().Get("/mcp")->get_header_value("Allow"), "POST, DELETE");
  EXPECT_EQ(agent_->MakeClient().Get("/other")->status, 404);
}

TEST_F(ServerTest, LimitsBodiesAsTheyAreUnpackedAndNeverPacksAnswers) {
  // Trailing spaces are valid in JSON, so the message stays correct at any size, and they pack
  // into very little. A limit on the packed bytes would therefore let all of them through.
  const auto post_packed = [&](std::size_t size) {
    std::string body = R"({"jsonrpc": "2.0", "id": 1, "method": "initialize"})";
    body.resize(size, ' ');
    httplib::Client client = agent_->MakeClient();
    client.set_compress(true);
    return client.Post("/mcp", {{"Accept-Encoding", "br, gzip"}}, body, "application/json");
  };
  // The limit of 8 << 20, or 8388608 bytes, is inclusive: exactly that many pass, and one more
  // gets 413. The client offers to take br and gzip, yet the answer must come unpacked.
  const auto largest = post_packed(8 << 20);
  EXPECT_EQ(largest->status, 200);
  EXPECT_FALSE(largest->has_header("Content-Encoding"));
  EXPECT_EQ(post_packed((8 << 20) + 1)->status, 413);
  EXPECT_EQ(agent_->Post(std::string((8 << 20) + 1, ' ')).status, 413);
}

TEST_F(ServerTest, KeepsRefusalsShortAndOddNamesHarmless) {
  json unknown;
  // A thousand names of more than 1000 characters make about a megabyte. An error that repeated
  // them all would be as long, so the text has to be cut below 10000.
  for (int i = 0; i < 1000; ++i) unknown[std::to_string(i) + std::string(1000, 'x')] = 1;
  for (const json& arguments :
       {unknown, json{{"events", json::array({unknown})}}, json{{"events", std::vector(100'000, 1)}}}) {
    const std::string text = Call("send_ui_input", arguments)["content"][0]["text"];
    EXPECT_THAT(text, StartsWith("Invalid arguments for send_ui_input: "));
    EXPECT_LT(text.size(), 10'000u);
  }

  // The byte E9 alone is not valid UTF-8, and nlohmann::json by default throws when it has to
  // write such a string. The name must reach the agent with U+FFFD in its place.
  world::CreateLightEntity(world_, "Caf\xe9", {}, cgmath::kIdentityTransform);
  EXPECT_THAT(Call("get_scene")["content"][0]["text"].get<std::string>(), HasSubstr("Caf\uFFFD"));

  // The title is preferred to the name, and its control characters are dropped. The A and 254
  // letters make 255 bytes, and the last letter would add two in UTF-8. It must vanish as a whole,
  // not leave half a character behind.
  agent_->Connect({{"clientInfo", {{"name", "unused"}, {"title", "A\n\x1b" + std::string(254, 'b') + "é"}}}});
  Call("get_selection");
  EXPECT_EQ(GetActivity().last_client, "A" + std::string(254, 'b'));
  EXPECT_EQ(GetActivity().last_label, "looking at the selection");
}

TEST_F(ServerTest, EndsSessionsAndCallsWhenTheUserStopsAccess) {
  auto waiting = StartWaitingCall();
  EXPECT_EQ(GetActivity().active_calls[0].text, "looking at the application");
  EXPECT_EQ(GetActivity().sessions.at(0).client_name, "tester");
  // A second call is answered while the first still waits, so one slow tool does not hold up the
  // others.
  EXPECT_EQ(Call("get_scene")["isError"], false);

  AskAsUser<world::StopAgentAccessRequest>();
  EXPECT_EQ(waiting.get(), ToolResult::Error("The user stopped agent access in Lumentide.").ToJson());
  // The entry is still in the list but reads as expired, which shows whoever serves the window
  // that nobody waits for it any more.
  EXPECT_TRUE(world_.ctx().get<world::UiAutomation>().requests.front().expired());
  EXPECT_TRUE(GetActivity().access_stopped && GetActivity().sessions.empty() && GetActivity().active_calls.empty());
  EXPECT_EQ(agent_->Request("initialize").status, 403);

  // Allowing access does not revive old sessions: the former id gets 404, and the agent has to
  // initialize again. Until it is back with a call, awaiting_return stays set.
  AskAsUser<world::AllowAgentAccessRequest>();
  EXPECT_TRUE(GetActivity().awaiting_return);
  EXPECT_EQ(agent_->Request("ping").status, 404);
  agent_->Connect();
  EXPECT_EQ(Call("get_scene")["isError"], false);
  EXPECT_FALSE(GetActivity().awaiting_return);

  const httplib::Headers session = {{"Mcp-Session-Id", agent_->session_id}};
  EXPECT_EQ(agent_->MakeClient().Delete("/mcp", session)->status, 200);
  // The first DELETE ended the session, so the same id is now unknown.
  EXPECT_EQ(agent_->MakeClient().Delete("/mcp", session)->status, 404);
}

TEST_F(ServerTest, ShowsNoCallWhoseClientHasGone) {
  world_.ctx().emplace<world::UiAutomation>().available = true;
  httplib::Client impatient = agent_->MakeClient();
  // The client gives up after 300000 microseconds, which is 0.3 seconds, while the tool would wait
  // on.
  impatient.set_read_timeout(0, 300'000);
  auto call = std::async(std::launch::async, [&] {
    return impatient.Post(
        "/mcp", {{"Mcp-Session-Id", agent_->session_id}},
        R"({"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": "get_window_image"}})",
        "application/json");
  });
  // Two loops are needed: the list is also empty before the call has arrived, so the test first
  // waits to see it appear and then to see it go.
  RunFramesUntil([&] { return !GetActivity().active_calls.empty(); });
  RunFramesUntil([&] { return GetActivity().active_calls.empty(); });
  EXPECT_FALSE(call.get());
  EXPECT_FALSE(GetActivity().last_finished) << "it goes on";
}

// Times are passed in, so no test has to wait for minutes. A silent session is still listed after
// 4 minutes and gone after 6, but its id keeps working. An open request keeps it listed, and
// silence counts anew from the end of that request: with the end at minute 6, it is there at 7 and
// gone at 12.
TEST(Sessions, LeaveTheListWhenTheyAreSilentAndComeBackWithACall) {
  Sessions sessions;
  const auto start = Sessions::Clock::now();
  const std::string id = sessions.Open("tester", start)->session_id;
  EXPECT_EQ(sessions.GetConnected(start + 4min).size(), 1u);
  EXPECT_TRUE(sessions.GetConnected(start + 6min).empty());

  EXPECT_EQ(sessions.BeginRequest(id)->client_name, "tester");
  EXPECT_EQ(sessions.GetConnected(start + 6min).size(), 1u) << "however long the call takes";
  sessions.EndRequest(id, start + 6min);
  EXPECT_EQ(sessions.GetConnected(start + 7min).size(), 1u);
  EXPECT_TRUE(sessions.GetConnected(start + 12min).empty());
}

TEST(McpHttpServer, ShowsAnAgentThatHasLeftForSomeMinutes) {
  // Nothing processes the queue here, since initialize and ping are answered without it. The later
  // time given to GetSessions stands in for six minutes of silence.
  const ToolRegistry registry;
  const McpProtocol protocol(registry, {});
  ToolCallQueue queue(registry);
  McpHttpServer server({.host = "127.0.0.1"}, protocol, queue);
  ASSERT_TRUE(server.Start());
  Agent agent(server.GetUrl());
  agent.Connect();
  agent.Request("ping");
  EXPECT_EQ(server.GetSessions().size(), 1u);
  EXPECT_TRUE(server.GetSessions(Sessions::Clock::now() + 6min).empty());
}

// A hundred agents place ten lights each, 1000 in all, while access is stopped and allowed again
// five times. The stops come at 150, 300 and so on up to 750 lights, when there is still work
// left. Every agent repeats a call until it succeeds.
TEST_F(ServerTest, LosesNoneOfManyCallsAndRunsNoneWhileAccessIsStopped) {
  constexpr int kAgents = 100, kCallsEach = 10;
  std::atomic<int> placed = 0, lost = 0, finished = 0;
  std::vector<std::jthread> agents;
  for (int i = 0; i < kAgents; ++i) {
    // Each thread gets its own copy of the agent, as session ids part ways once the first stop has
    // ended the common session.
    agents.emplace_back([&, agent = *agent_]() mutable {
      for (int done = 0; done < kCallsEach;) {
        const auto response = agent.Request(
            "tools/call", R"({"name": "place_light", "arguments": {"type": "Point", "position": [0, 0, 1]}})"_json);
        lost += response.status == 0;
        if (response.status == 404) agent.session_id = agent.Request("initialize").get_header_value("Mcp-Session-Id");
        // While access is stopped, initialize is refused and yields no id. An empty one would be
        // reported as missing with 400, which this loop does not handle. An unknown one gets 404
        // after access is back, and that leads to a new initialize.
        if (agent.session_id.empty()) agent.session_id = "none";
        if (response.status == 200 && json::parse(response.body)["result"]["isError"] == false) ++done, ++placed;
      }
      ++finished;
    });
  }

  const auto count_lights = [&] { return std::ranges::distance(world_.view<world::Light>()); };
  for (int stop = 1; stop <= 5; ++stop) {
    RunFramesUntil([&] { return count_lights() >= stop * 150; });
    const auto before = count_lights();
    AskAsUser<world::StopAgentAccessRequest>();
    // Ten frames pass with access stopped and agents still trying, and no light may be added.
    RunFramesUntil([frames = 0]() mutable { return ++frames == 10; });
    EXPECT_EQ(count_lights(), before);
    EXPECT_TRUE(GetActivity().sessions.empty());
    AskAsUser<world::AllowAgentAccessRequest>();
  }
  // Frames have to go on until all agents are done. The threads are joined at the end of the test,
  // and one that still waited for an answer would never return.
  RunFramesUntil([&] { return finished == kAgents; });
  EXPECT_EQ(lost, 0);
  // Equality excludes both a light whose agent was told of a failure and a reported success
  // without a light.
  EXPECT_EQ(count_lights(), placed);
}

TEST_F(ServerTest, CanBeFoundUntilItCloses) {
  // The file is named after the process id, so whoever reads the folder can tell whether its
  // writer still runs.
  const auto own_file = folder_ / fmt::format("instances/{}.json", getpid());
  const json instance = json::parse(util::ReadFile(own_file).value());
  EXPECT_EQ(instance["url"], GetActivity().url);
  EXPECT_EQ(instance["host"], "Standalone");

  auto waiting = StartWaitingCall();
  // Closing must answer the waiting call, or its client would hang, and take the file away.
  system_.OnDestroy(world_);
  EXPECT_EQ(waiting.get(), ToolResult::Error("Lumentide is closing.").ToJson());
  EXPECT_FALSE(exists(own_file));
}

TEST_F(ServerTest, ASecondOneTakesAnotherPortAndClearsAwayTheDead) {
  // No process can have the id 2000000000, as Linux stops at 4194304, and 0 is none either, so
  // these two go. Process 1 is alive, and the last two names are not a number with the ending
  // .json, so they stay.
  for (const char* name : {"2000000000.json", "0.json", "1.json", "notes.json", "2000000000.json.tmp"}) {
    folder_.Write(std::string("instances/") + name, "");
  }
  const int taken = std::stoi(GetActivity().url.substr(GetActivity().url.rfind(':') + 1));
  world::World other_world;
  // The range holds a single port, which the first system occupies, so the second must find one
  // outside it.
  McpSystem other({.base_port = taken, .port_count = 1, .discovery_directory = folder_.GetPath()});
  other.OnInit(other_world);
  EXPECT_THAT(other_world.ctx().get<world::AgentActivity>().url,
              testing::AllOf(StartsWith("http://127.0.0.1:"), testing::Ne(GetActivity().url)));

  std::vector<std::string> left;
  for (const auto& file : util::FindFiles(folder_ / "instances", "", false))
    left.push_back(file.GetFileName().ToString());
  // Both systems run in this process and so share one file name, which is why it appears once.
  EXPECT_THAT(left, testing::UnorderedElementsAre("1.json", "notes.json", "2000000000.json.tmp",
                                                  fmt::format("{}.json", getpid())));
}

TEST(ToolCallQueue, AnswersWhateverAToolThrowsAndWhatComesWhileItIsClosed) {
  ToolRegistry registry;
  registry.Add(
      {.name = "throw", .input_schema = json::object(), .handler = [](world::World&, const json& what) -> ToolOutcome {
         // A string makes the handler itself throw. Any other value passes it and throws an int
         // from the returned function, which is no std::exception and has no message. Both must
         // become answers, not escape from Process.
         if (what.is_string()) throw std::runtime_error(what.get<std::string>());
         return [](world::World&, ToolProgress&) -> std::optional<ToolResult> { throw 5; };
       }});
  ToolCallQueue queue(registry);
  world::World world;
  const auto call = [&](const json& what) {
    auto result = queue.Call({"", "", *registry.Find("throw"), what, {}});
    queue.Process(world);
    return result.get().ToJson();
  };
  EXPECT_EQ(call("x"), ToolResult::Error("x").ToJson());
  EXPECT_EQ(call(1), ToolResult::Error("Unknown exception").ToJson());
  queue.Close("closed");
  // The handler would have answered with x, so this shows that a closed queue does not run it.
  EXPECT_EQ(call("x"), ToolResult::Error("closed").ToJson());
}

}  // namespace
}  // namespace mcp
