#include <CLI/CLI.hpp>

#include "application/AppState.h"
#include "config/AppGlobals.h"
#include "logging/Log.h"
#include "util/Directories.h"

int main(int argc, char** argv) {
  CLI::App program("Renders a scene file to a picture, or shows it in a window.", "lumentide");
  application::CommandLineOptions options;
  std::string scene, output;
  program.add_option("scene", scene);
  program.add_option("--output", output);
  program.add_option("--render.spp", options.render_spp);
  CLI11_PARSE(program, argc, argv);
  options.import_scene = scene;
  options.render_output = output;
  options.exit_after_render = options.hidden_window = true;

  Log::Init(config::AppGlobals::GetLogFilePath(), false, true);
  int exit_code = 0;
  {
    application::AppState app({config::HostAppDescriptor::Type::kStandalone, "Lumentide", ""},
                              PlatformUtils::GetModuleDirectory().value_or(util::Path()), options);
    app.RunSync();
    exit_code = app.GetExitCode();
  }
  Log::Shutdown();
  return exit_code;
}
