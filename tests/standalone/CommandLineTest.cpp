/*
 * Passes whole command lines to ParseCommandLine and checks the options, messages and exit codes
 * that come back. Parse splits a line into words and puts a program name in front. The result
 * holds options if the program should go on; otherwise its exit code tells help, with 0, from a
 * mistake. The parser looks for the files it is given, so the fixture creates a few in a temporary
 * folder and makes that the current one.
 */
#include "CommandLine.h"

#include <gmock/gmock.h>

#include <sstream>

#include "TemporaryFolder.h"
#include "util/Files.h"

namespace standalone {
namespace {

using testing::HasSubstr;

class CommandLineTest : public testing::Test {
 protected:
  // The previous folder is saved before the body changes it. The files serve different checks:
  // a.obj has only to exist with a known extension, a.json has to be valid JSON, and a.txt is
  // neither a scene nor JSON.
  CommandLineTest() : previous_folder_(std::filesystem::current_path()) {
    std::filesystem::current_path(folder_.GetPath());
    util::WriteTextToFile("a.obj", "");
    util::WriteTextToFile("a.json", "{}");
    util::WriteTextToFile("a.txt", "text");
  }
  // The current folder belongs to the whole process, so it is restored for the next test. This
  // happens before the members are destroyed, while the temporary folder still exists.
  ~CommandLineTest() override { std::filesystem::current_path(previous_folder_); }

  // Splits at white space and knows no quotes, so an argument can't contain a blank.
  static CommandLine Parse(const std::string& line) {
    std::istringstream stream("lumentide " + line);
    std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    std::vector<char*> arguments;
    // The pointers lead into `words`, which must not change until the parser returns. No null
    // follows the last one, so the parser has to go by the count.
    for (std::string& word : words) arguments.push_back(word.data());
    return ParseCommandLine(static_cast<int>(arguments.size()), arguments.data());
  }

  TemporaryFolder folder_;
  std::filesystem::path previous_folder_;
};

TEST_F(CommandLineTest, SetsWhatIsGivenAndNothingElse) {
  // Also covers a negative number, which must not be taken for an option, and "TRUE" in capitals.
  const auto options = Parse(
                           "a.obj --camera.resolution 1280x720 --env.color 1,0.5,0 --post.exposure -1.5 "
                           "--post.tonemapper ACES --render.method albedo --env.transparent TRUE --no-mcp")
                           .options.value();
  EXPECT_EQ(options.import_scene, util::Path("a.obj"));
  EXPECT_EQ(options.camera_resolution, cgmath::Size<int>(1280, 720));
  EXPECT_EQ(options.env_color, (cgmath::RgbColor<float>{1, 0.5f, 0}));
  EXPECT_EQ(options.post_exposure, -1.5f);
  EXPECT_EQ(options.post_tonemapper, world::ToneMappingOperator::kACES);
  EXPECT_EQ(options.render_method, world::RenderMethod::kAlbedo);
  EXPECT_EQ(options.env_transparent, true);
  EXPECT_TRUE(options.disable_mcp);
  // What wasn't given stays false or empty, so that it can be told from a value that equals the
  // default.
  EXPECT_FALSE(options.hidden_window || options.exit_after_render || options.dump_scene);
  EXPECT_FALSE(options.render_spp || options.camera_fov || options.env_type || options.post_bloom);
}

TEST_F(CommandLineTest, RendersFilesWithoutAWindow) {
  const auto options = Parse("a.obj --output A.EXR --override a.json").options.value();
  EXPECT_EQ(options.render_output, util::Path("A.EXR"));
  EXPECT_EQ(options.json_override, util::Path("a.json"));
  // Neither was asked for; --output implies both. The capitals in A.EXR show that the extension is
  // matched in any case.
  EXPECT_TRUE(options.hidden_window && options.exit_after_render);
}

TEST_F(CommandLineTest, DescribesACaptureOfTheInterface) {
  const auto capture =
      Parse(
          "--ui-capture out --capture.scenarios Agent,lights --capture.scales 1,1.5 --capture.size 800x600 "
          "--capture.timeout 5 --capture.wait_for_render false --capture.asset_type hdri --capture.open "
          "save,texture:color")
          .options.value()
          .ui_capture.value();
  // Two scenarios with two scales make four names, with the scales changing fastest. The scale
  // appears in percent, 1.5 as 150, while the size stays as given, and "Agent" is written in lower
  // case.
  std::vector<std::string> names;
  for (const auto& target : gui::MakeUiCaptureTargets(capture)) names.push_back(gui::MakeUiCaptureFilename(target));
  EXPECT_THAT(names, testing::ElementsAre("agent_800x600_100.png", "agent_800x600_150.png", "lights_800x600_100.png",
                                          "lights_800x600_150.png"));
  EXPECT_EQ(capture.ready_timeout_seconds, 5);
  EXPECT_FALSE(capture.wait_for_render);
  EXPECT_EQ(capture.asset_type, asslib::AssetType::kHdri);
  EXPECT_THAT(capture.open, testing::ElementsAre("save", "texture:color"));
}

TEST_F(CommandLineTest, ExplainsWhatIsWrong) {
  // Each line has one mistake, paired with a part of the message it must cause. In "1,20" and
  // "10x20000" the first number is fine, so the second has to be checked too. "nan" does parse as
  // a number, but it compares false with any limit, so a plain test for too small or too large
  // would let it through.
  const std::pair<const char*, const char*> cases[] = {
      {"--foo", "--foo"},
      {"--capture.scales 2", "requires --ui-capture"},
      {"--ui-capture a --capture.scales 1,20", "0.5 to 5"},
      {"--ui-capture a --capture.scenarios overview,foo", "post-processing"},
      {"--ui-capture a --capture.open texture:", "texture:INPUT"},
      {"none.glb", "'none.glb' doesn't exist"},
      {"a.txt", "'a.txt' is in no format that can be imported: "},
      {"--output a.png", "--output needs a scene"},
      {"--dump-scene", "--dump-scene needs a scene"},
      {"a.obj --dump-scene --output a.png", "--output excludes --dump-scene"},
      {"a.obj --output a.jpg", "'a.jpg' must end in .png or .exr"},
      {"a.obj --output none/a.png", "folder 'none' doesn't exist"},
      {"a.obj --override a.txt", "'a.txt' is not valid JSON"},
      {"a.obj --env.hdri none.exr", "'none.exr' doesn't exist"},
      {"a.obj --camera.fov nan", "--camera.fov takes 1 to 179, not 'nan'"},
      {"a.obj --camera.resolution 10", "not '10'"},
      {"a.obj --camera.resolution 10x20000", "not '10x20000'"},
      {"a.obj --render.spp 0", "not '0'"},
      {"a.obj --render.spp 1.5", "not '1.5'"},
      {"a.obj --render.spp", "--render.spp"},
      {"a.obj --render.method Magic", "GlobalIllumination, Albedo"},
      {"a.obj --env.color 1,0", "not '1,0'"},
      {"a.obj --post.bloom perhaps", "true, false"},
  };
  for (const auto& [line, message] : cases) {
    testing::internal::CaptureStderr();
    const CommandLine result = Parse(line);
    // Ends the capture that this round began; the next round can't start another before that.
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(message)) << line;
    EXPECT_FALSE(result.options) << line;
    EXPECT_NE(result.exit_code, 0) << line;
  }
}

TEST_F(CommandLineTest, PrintsHelp) {
  testing::internal::CaptureStdout();
  const CommandLine result = Parse("--help");
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Samples per pixel: 1 to 32000 [1024]"));
  EXPECT_FALSE(result.options);
  // Help yields no options either, but 0 marks it as a success.
  EXPECT_EQ(result.exit_code, 0);
}

}  // namespace
}  // namespace standalone
