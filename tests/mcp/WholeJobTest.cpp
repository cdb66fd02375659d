#include "Agent.h"
#include "HomeFolder.h"
#include "ToolTest.h"
#include "VirtualScreen.h"
#include "imaging/ImageLoader.h"
#include "server/McpDiscovery.h"
#include "util/Base64.h"
#include "util/Files.h"

namespace mcp {
namespace {

using namespace std::chrono_literals;

// The program in its window, with a white wall in the upper half of the view.
class WholeJob : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(screen_.IsValid());
    folder_.Write("wall.mtl", "newmtl Paint\nKd 1 1 1\n");
    const std::string scene =
        folder_.Write("wall.obj", "mtllib wall.mtl\nv -9 0 0\nv 9 0 0\nv 9 9 0\nv -9 9 0\nusemtl Paint\nf 1 2 3 4\n");
    const char* arguments[] = {PROGRAM, scene.c_str(), "--camera.resolution", "100x100", "--render.spp", "16", nullptr};
    ASSERT_EQ(posix_spawn(&program_, PROGRAM, nullptr, nullptr, const_cast<char**>(arguments), environ), 0);

    instance_ = McpDiscovery::GetDefaultDirectory() / fmt::format("instances/{}.json", program_);
    while (!instance_.Exists()) {
      ASSERT_EQ(waitpid(program_, nullptr, WNOHANG), 0);
      std::this_thread::sleep_for(10ms);
    }
    agent_.emplace(json::parse(*util::ReadFile(instance_))["url"]);
    agent_->Connect();
  }

  ~WholeJob() override {
    if (program_ > 0 && waitpid(program_, nullptr, WNOHANG) == 0)
      kill(program_, SIGKILL), waitpid(program_, nullptr, 0);
  }

  json Call(const std::string& tool, const std::string& arguments = "{}") {
    const json result = agent_->Call(tool, json::parse(arguments));
    if (result["isError"]) throw std::runtime_error(result.dump());
    return result["content"];
  }
  json Ask(const std::string& tool, const std::string& arguments = "{}") {
    return json::parse(Call(tool, arguments)[0]["text"].get<std::string>());
  }

  // Red and green of the pixel in the middle of a row, counted from the top.
  static std::pair<float, float> ReadColor(const util::Path& file, int row) {
    const auto image = imaging::ImageLoader(imaging::AggregateImageCache::MakeNullCache()).LoadHdrFromDisk(file);
    const auto* pixel = reinterpret_cast<const float*>(image.pixels->data() + row * image.stride + image.stride / 2);
    return {pixel[0], pixel[1]};
  }

  TemporaryFolder folder_;
  HomeFolder home_;
  VirtualScreen screen_;
  pid_t program_ = 0;
  util::Path instance_;
  std::optional<Agent> agent_;
};

TEST_F(WholeJob, AnAgentLightsPaintsAndSavesAScene) {
  while (Ask("get_scene")["materials"].dump().find("Paint") == std::string::npos) continue;
  Call("set_camera", R"({"position": [0, -5, 0], "target": [0, 0, 0], "fov": 60})");
  Call("set_environment", R"({"enabled": false})");
  Call("place_light",
       R"({"type": "Point", "position": [0, -2, 1], "intensity": 500, "color_mode": "Color",
          "color": {"r": 1, "g": 1, "b": 1}})");
  Call("set_material", R"({"material": "Paint", "finish": "Matte", "color": {"r": 1, "g": 0, "b": 0}})");

  const json picture =
      Call("get_render_image", R"({"wait_for_samples": 16, "timeout_seconds": 100, "max_size": 64, "format": "png"})");
  EXPECT_THAT(
      json::parse(picture[1]["text"].get<std::string>()),
      Holds(R"({"samples": 16, "showing_current_scene": true, "returned_image_size": {"width": 64, "height": 64}})"));
  const auto bytes = util::FromBase64(picture[0]["data"]);
  folder_.Write("small.png", std::string(bytes.begin(), bytes.end()));
  for (const char* name : {"full.png", "full.exr"}) Call("save_render", json{{"path", folder_ / name}}.dump());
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
  Call("render_control", R"({"action": "status", "wait_for_samples": 1})");
  Call("set_camera", R"({"position": [3e38, 3e38, 0], "target": [-3e38, 0, 0]})");
  Call("render_control", R"({"action": "status", "wait_for_samples": 1})");
  EXPECT_EQ(Ask("pick_point", R"({"x": 0.5, "y": 0.25})")["hit"], false);

  kill(program_, SIGTERM);
  int status = 0;
  waitpid(program_, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 128 + SIGTERM);
  EXPECT_FALSE(instance_.Exists());
}

}  // namespace
}  // namespace mcp
