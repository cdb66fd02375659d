/*
 * Runs the real program as a process of its own, on a virtual screen, and works with it through
 * MCP as an agent would. Start launches it with a small scene, reads its address from the instance
 * file and waits for the scene to load. The frames are not under the tests' control here, so they
 * wait by asking again or by the tools' own wait options. Results are judged by pixels of saved
 * images, by answers and by the way the process ends.
 */
#include <netinet/in.h>
#include <sys/socket.h>

#include <future>
#include <list>

#include "Agent.h"
#include "AssetService.h"
#include "HomeFolder.h"
#include "ToolTest.h"
#include "VirtualScreen.h"
#include "assetlibrary/materialpack/WritePacks.h"
#include "config/AppGlobals.h"
#include "imaging/ImageLoader.h"
#include "server/McpDiscovery.h"
#include "util/Base64.h"
#include "util/Files.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace mcp {
namespace {

using namespace std::chrono_literals;

// The program in its window, with a white wall in the upper half of the view.
class WholeJob : public testing::Test {
 protected:
  // Called by each test and not by the constructor, since some must first lay out materials or a
  // service for the program to find. A fatal assertion merely leaves this function, so callers
  // wrap it in ASSERT_NO_FATAL_FAILURE.
  void Start() {
    ASSERT_TRUE(screen_.IsValid());
    folder_.Write("wall.mtl", "newmtl Paint\nKd 1 1 1\n");
    // The wall is 18 wide and 9 high, and the y of the OBJ file becomes the height. The camera set
    // below stands 5 away and looks at its lower edge. With a field of view of 60 degrees it sees
    // 5 * tan(30), about 2.9, to each side, so the wall fills the upper half and nothing is in the
    // lower.
    const std::string scene =
        folder_.Write("wall.obj", "mtllib wall.mtl\nv -9 0 0\nv 9 0 0\nv 9 9 0\nv -9 9 0\nusemtl Paint\nf 1 2 3 4\n");
    const char* arguments[] = {PROGRAM, scene.c_str(), "--camera.resolution", "100x100", "--render.spp", "16", nullptr};
    ASSERT_EQ(posix_spawn(&program_, PROGRAM, nullptr, nullptr, const_cast<char**>(arguments), environ), 0);

    instance_ = McpDiscovery::GetDefaultDirectory() / fmt::format("instances/{}.json", program_);
    while (!instance_.Exists()) {
      // waitpid gives 0 as long as the program runs. If it dies during startup, the test fails
      // here and does not wait forever for the file.
      ASSERT_EQ(waitpid(program_, nullptr, WNOHANG), 0);
      std::this_thread::sleep_for(10ms);
    }
    agent_.emplace(json::parse(*util::ReadFile(instance_))["url"]);
    // The server can answer before the scene is loaded, so the next line asks until the material
    // Paint turns up.
    agent_->Connect();
    while (Ask("get_scene")["materials"].dump().find("Paint") == std::string::npos) continue;
    Call("set_camera", R"({"position": [0, -5, 0], "target": [0, 0, 0], "fov": 60})");
  }

  // Where a test has already waited for the program, waitpid returns -1 and no signal is sent, as
  // the number might by then belong to another process. Otherwise the program is killed and
  // reaped, before the members with its folders and screen are destroyed.
  ~WholeJob() override {
    if (program_ > 0 && waitpid(program_, nullptr, WNOHANG) == 0)
      kill(program_, SIGKILL), waitpid(program_, nullptr, 0);
  }

  json Call(const std::string& tool, const std::string& arguments = "{}") {
    const json result = agent_->Call(tool, json::parse(arguments));
    // A tool's error becomes an exception, so steps without an expectation still fail the test.
    // Tests that expect an error use agent_->Call.
    if (result["isError"]) throw std::runtime_error(result.dump());
    return result["content"];
  }
  json Ask(const std::string& tool, const std::string& arguments = "{}") {
    return json::parse(Call(tool, arguments)[0]["text"].get<std::string>());
  }

  // Red and green of the pixel in the middle of a row, counted from the top.
  static std::pair<float, float> ReadColor(const util::Path& file, int row) {
    const auto image = imaging::ImageLoader(imaging::AggregateImageCache::MakeNullCache()).LoadHdrFromDisk(file);
    // Half a stride is the start of the middle pixel when the width is even: at 100 pixels, pixel
    // 50. The images here are 64 or 100 wide.
    const auto* pixel = reinterpret_cast<const float*>(image.pixels->data() + row * image.stride + image.stride / 2);
    return {pixel[0], pixel[1]};
  }

  // Of a material whose colour is a picture.
  void WritePack(const util::Path& archive, const std::string& name, AssetService::Color color) {
    // The picture is needed on disk until the pack is written, both for the material and for the
    // thumbnail. It is removed at the end, so the pack cannot depend on it later.
    const util::Path picture = folder_.Write("picture.png", AssetService::EncodeImage("png", color));
    world::World world;
    world::ImageTexture texture;
    texture.image_id = world::CreateImageEntity(world, world::MakeImageDataSource(picture, world::ImageSource::kDisk))
                           .Get<util::UUID>();
    world::Material material{.color_id = world::CreateTextureEntity(world, texture).Get<util::UUID>()};
    material.Init(world::MaterialType::kPBR, world);

    const auto cache = imaging::AggregateImageCache::MakeNullCache();
    const auto thumbnail = std::get<std::shared_ptr<const imaging::Image<unsigned char>>>(
        imaging::ImageLoader(cache).LoadFromCacheOrDisk(picture));
    const auto document = world::SerializeMaterialToJson(world, world::CreateMaterialEntity(world, name, material));
    EXPECT_TRUE(asslib::CreateMaterialPack(archive, {name, name, "Ada", "Paints", {}}, document, thumbnail, cache));
    std::filesystem::remove(picture);
  }

  json FindMaterials() {
    while (agent_->Call("find_materials").dump().find("still loading") != std::string::npos) continue;
    // Asked once more after loading is over, this time through Ask, which throws if the answer is
    // an error.
    return Ask("find_materials");
  }

  // Above 0 for red, below for green.
  float RenderRedness(int row) {
    Call("save_render", json{{"path", folder_ / "now.exr"}, {"wait_for_samples", 4}, {"timeout_seconds", 100}}.dump());
    const auto [red, green] = ReadColor(folder_ / "now.exr", row);
    // Dividing by the sum takes out the brightness, so tests need not know how strong the light
    // is. Equal parts give 0, pure red 1, pure green -1. A black pixel gives 0 / 0, a NaN that
    // fails every comparison.
    return (red - green) / (red + green);
  }

  TemporaryFolder folder_;
  HomeFolder home_;
  VirtualScreen screen_;
  pid_t program_ = 0;
  util::Path instance_;
  std::optional<Agent> agent_;
};

TEST_F(WholeJob, AnAgentLightsPaintsAndSavesAScene) {
  ASSERT_NO_FATAL_FAILURE(Start());
  EXPECT_EQ(Ask("get_scene")["app"]["version"], config::AppGlobals::GetVersionString());
  // Without the environment, the point light alone lights the wall and the space below it stays
  // black, which the pixel checks rely on.
  Call("set_environment", R"({"enabled": false})");
  Call("place_light",
       R"({"type": "Point", "position": [0, -2, 1], "intensity": 500, "color_mode": "Color",
          "color": {"r": 1, "g": 1, "b": 1}})");
  Call("set_material", R"({"material": "Paint", "finish": "Matte", "color": {"r": 1, "g": 0, "b": 0}})");

  // The view is 100 by 100, so a max_size of 64 has to shrink it. The answer has the picture first
  // and its description second.
  const json picture =
      Call("get_render_image", R"({"wait_for_samples": 16, "timeout_seconds": 100, "max_size": 64, "format": "png"})");
  EXPECT_THAT(
      json::parse(picture[1]["text"].get<std::string>()),
      Holds(R"({"samples": 16, "showing_current_scene": true, "returned_image_size": {"width": 64, "height": 64}})"));
  const auto bytes = util::FromBase64(picture[0]["data"]);
  folder_.Write("small.png", std::string(bytes.begin(), bytes.end()));
  for (const char* name : {"full.png", "full.exr"}) Call("save_render", json{{"path", folder_ / name}}.dump());
  // Each image is read at a row near its bottom, below the wall, and at a quarter of that: 60 / 4
  // = 15 of 64 rows and 95 / 4 = 23 of 100, both on the wall. The added 0.05 keeps a black image
  // from passing as red.
  for (const auto& [name, bottom] : {std::pair{"small.png", 60}, {"full.png", 95}, {"full.exr", 95}}) {
    const auto [red, green] = ReadColor(folder_ / name, bottom / 4);
    EXPECT_GT(red, 2 * green + 0.05f) << name;
    EXPECT_LT(ReadColor(folder_ / name, bottom).first, 0.02f) << name;
  }

  EXPECT_EQ(Ask("pick_point", R"({"x": 0.5, "y": 0.25})")["material"]["name"], "Paint");
  EXPECT_EQ(Ask("pick_point", R"({"x": 0.5, "y": 0.75})")["hit"], false);
  EXPECT_EQ(Call("get_window_image", R"({"max_size": 64})")[1]["mimeType"], "image/png");

  // No place is too far for a camera or a light.
  Call("place_light", R"({"type": "Spot", "position": [3e38, -3e38, 1e19], "aim_at": [0, 0, 0]})");
  // A float ends at about 3.4e38, so squares of these positions overflow, and so does the distance
  // of 6e38 in x between the next camera and its target. Waiting for a sample proves that the
  // renderer still runs.
  Call("render_control", R"({"action": "status", "wait_for_samples": 1})");
  Call("set_camera", R"({"position": [3e38, 3e38, 0], "target": [-3e38, 0, 0]})");
  Call("render_control", R"({"action": "status", "wait_for_samples": 1})");
  EXPECT_EQ(Ask("pick_point", R"({"x": 0.5, "y": 0.25})")["hit"], false);

  kill(program_, SIGTERM);
  int status = 0;
  waitpid(program_, &status, 0);
  // The program must end through its own exit with 128 + 15 = 143. If the signal itself had killed
  // it, WEXITSTATUS would be 0. The missing instance file shows that it tidied up on the way.
  EXPECT_EQ(WEXITSTATUS(status), 128 + SIGTERM);
  EXPECT_FALSE(instance_.Exists());
}

// A client that sends the headers of a request as slowly as it likes.
class SlowClient {
 public:
  explicit SlowClient(int port) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(port))};
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    // The request stops in the middle of a header value. Every x sent later just lengthens it, so
    // the server never sees the end of the headers.
    Send("POST /mcp HTTP/1.1\r\nX: ");
  }
  ~SlowClient() { close(socket_); }
  // A copy would close the same socket a second time.
  SlowClient(const SlowClient&) = delete;

  // False once the server has hung up.
  bool Send(const std::string& text) const { return send(socket_, text.data(), text.size(), MSG_NOSIGNAL) > 0; }
  std::string Receive() const {
    std::string answer(1000, '\0');
    // recv waits for data and returns 0 at the end of the connection or -1 on an error. Both
    // become an empty answer.
    answer.resize(static_cast<std::size_t>(std::max<ssize_t>(recv(socket_, answer.data(), answer.size(), 0), 0)));
    return answer;
  }

 private:
  int socket_ = socket(AF_INET, SOCK_STREAM, 0);
};

TEST_F(WholeJob, NoClientHoldsUpTheOthersOrTheEndOfTheProgram) {
  ASSERT_NO_FATAL_FAILURE(Start());
  const std::string url = json::parse(*util::ReadFile(instance_))["url"];
  const int port = std::stoi(url.substr(url.rfind(':') + 1));

  // A list, because the clients can be neither copied nor moved. It is declared before the thread,
  // which is therefore stopped and joined before the list goes. Until then the thread alone
  // touches it.
  std::list<SlowClient> clients;
  const std::jthread sender([&, port](const std::stop_token& stop) {
    // A hundred clients come at once. Afterwards at least 30 are kept, and each sends one byte
    // every 100 ms, so none of them looks idle.
    for (int i = 0; i < 100; ++i) clients.emplace_back(port);
    while (!stop.stop_requested()) {
      // Who was cut off comes again.
      for (auto client = clients.begin(); client != clients.end();) {
        client = client->Send("x") ? std::next(client) : clients.erase(client);
      }
      while (clients.size() < 30) clients.emplace_back(port);
      std::this_thread::sleep_for(100ms);
    }
  });
  // Gives the slow clients time to occupy the server before an ordinary agent asks for something.
  std::this_thread::sleep_for(500ms);
  EXPECT_TRUE(Ask("get_scene").contains("camera"));

  // A bare newline ends a line, but not the headers.
  for (const int headers : {1, 10'000}) {
    // The text has no Host header, so a request that is read to its end gets 403. With one header
    // more that has to happen. With 10000 it must not, because the server has to give up earlier.
    const SlowClient client(port);
    std::string text = "\n\nContent-Length: 0\r\n";
    for (int i = 0; i < headers; ++i) text += "X: y\r\n";
    client.Send(text + "\r\n");
    EXPECT_EQ(client.Receive().starts_with("HTTP/1.1 403"), headers == 1) << "whose host is invalid, if it is read";
  }

  const SlowClient talkative(port);
  // Each piece ends a line of a megabyte and begins the next header, so the headers never finish.
  // The server has to hang up before 100 of them, and the bound of 1000 ends the loop if it does
  // not.
  const std::string header = std::string(1 << 20, 'x') + "\r\nX: ";
  int sent = 0;
  while (sent < 1000 && talkative.Send(header)) ++sent;
  EXPECT_LT(sent, 100) << "megabytes of headers";

  // The slow clients are still connected and sending at this point, and the program must end all
  // the same.
  kill(program_, SIGTERM);
  int status = 0;
  waitpid(program_, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 128 + SIGTERM);
}

TEST_F(WholeJob, AnAgentWaitsForTheUsersHand) {
  ASSERT_NO_FATAL_FAILURE(Start());
  // The pointer is moved first and given half a second, so the program can notice the user before
  // the agent's input arrives.
  screen_.MovePointer(300, 300);
  std::this_thread::sleep_for(500ms);
  auto input = std::async(std::launch::async,
                          [&] { return Call("send_ui_input", R"({"events": [{"type": "move", "x": 5, "y": 5}]})"); });
  // The user keeps moving for 30 rounds of 100 ms, about three seconds, and the agent's call must
  // wait throughout. It goes through once the pointer rests.
  for (int i = 0; i < 30; ++i) {
    screen_.MovePointer(300 + i, 300);
    EXPECT_EQ(input.wait_for(100ms), std::future_status::timeout);
  }
  EXPECT_THAT(input.get()[0]["text"].get<std::string>(), testing::StartsWith("Input sequence completed"));
}

TEST_F(WholeJob, TheUserStopsAnAgentWithALongNameInANarrowWindow) {
  ASSERT_NO_FATAL_FAILURE(Start());
  screen_.Resize(650, 700);
  agent_->Connect({{"clientInfo", {{"name", std::string(161, 'x')}}}});
  // So many samples keep the call below waiting until the user steps in, instead of ending by
  // itself.
  Call("set_render_settings", R"({"samples": 30000})");
  auto waiting = std::async(std::launch::async, [&] {
    return agent_->Call("render_control",
                        {{"action", "status"}, {"wait_for_samples", 30000}, {"timeout_seconds", 100}});
  });

  // The icon of the badge, and then the button in its popup.
  for (const unsigned long color : {0xFF9306, 0x462727}) {
    // The button appears only after the click on the icon, so each colour is looked for until it
    // is drawn. The search has no time limit: if the icon or the button gets another colour, it
    // has to be changed here too.
    std::optional<std::pair<int, int>> place;
    while (!(place = screen_.FindPixel(color, 0, 82, 340, 400))) std::this_thread::sleep_for(10ms);
    screen_.Click(place->first, place->second);
  }
  EXPECT_THAT(waiting.get().dump(), testing::HasSubstr("The user stopped agent access"));
}

TEST_F(WholeJob, AnAgentAppliesTheUsersOwnMaterialWithoutAService) {
  // The pack is put in place before the program starts, so the program finds it among the user's
  // assets.
  WritePack(config::AppGlobals::GetUserAssetDir() / "mine.zip", "mine", {1, 0, 0});
  ASSERT_NO_FATAL_FAILURE(Start());

  EXPECT_THAT(FindMaterials(), Holds(R"({"total_matches": 1, "sources": ["My Library"],
      "note": "This Lumentide has no asset service, so only materials that the user saved can be found."})"));
  EXPECT_EQ(Ask("find_hdris")["total_matches"], 0);
  Call("set_material", R"({"material": "Paint", "asset": "mine"})");
  // Row 25 of 100 lies on the wall. The red material must show there, and restoring the white
  // paint must bring the value back towards 0.
  EXPECT_GT(RenderRedness(25), 0.5f);
  Call("set_material", R"({"material": "Paint", "restore": true})");
  EXPECT_LT(RenderRedness(25), 0.3f);
}

TEST_F(WholeJob, AnAgentAppliesWhatIsDownloaded) {
  AssetService service;
  service.AddHdri({.id = "forest", .color = {0.5f, 1, 0.5f}});
  service.AddTexture({.id = "brick", .color = {1, 0, 0}});
  service.AddTexture({.id = "lost"});
  // The material is listed, but its diffuse picture answers with an error, so it can be found and
  // yet not applied.
  service.Answer("/files/lost/diffuse", "", 500);
  WritePack(folder_ / "moss.zip", "moss", {0, 1, 0});
  service.AddMaterial({.id = "moss"}, folder_ / "moss.zip");
  ASSERT_NO_FATAL_FAILURE(Start());
  // Brick, lost and moss. The HDRI does not count as a material.
  EXPECT_EQ(FindMaterials()["total_matches"], 3);

  EXPECT_EQ(Ask("set_environment", R"({"hdri": "forest"})")["environment"]["hdri_id"], "forest");
  Call("set_material", R"({"material": "Paint", "asset": "brick"})");
  // Row 75 is below the wall and shows the environment itself: red 0.5 and green 1 give (0.5 - 1)
  // / 1.5 = -1/3.
  EXPECT_NEAR(RenderRedness(75), -1 / 3.0f, 0.05f);
  EXPECT_GT(RenderRedness(25), 0.5f);
  Call("set_material", R"({"material": "Paint", "asset": "moss"})");
  EXPECT_LT(RenderRedness(25), -0.7f);

  // Goes past the helper Call, which would throw, because the error text is wanted. It names the
  // material but must not reveal the address of the service.
  const std::string failure = agent_->Call("set_material", {{"material", "Paint"}, {"asset", "lost"}}).dump();
  EXPECT_THAT(failure, testing::HasSubstr("Failed to download the material 'lost'"));
  EXPECT_THAT(failure, testing::Not(testing::HasSubstr("127.0.0.1")));
}

}  // namespace
}  // namespace mcp
