// A Ruby interpreter that stands in for the host: it has the C API, the bundle and a main loop.
#include <ruby.h>

#include <clocale>
#include <vector>

#include "NativeModule.h"

int main(int argc, char** argv) {
  std::setlocale(LC_CTYPE, "");
  ruby_sysinit(&argc, &argv);
  RUBY_INIT_STACK;
  ruby_init();
  DefineNativeModule(SU_SDK_YEAR, BUNDLE);

  std::vector<const char*> arguments = {argv[0], "-Ku", "-I", RUBY_FOLDER, "-r", "prelude"};
  arguments.insert(arguments.end(), argv + 1, argv + argc + 1);
  return ruby_run_node(ruby_options(static_cast<int>(arguments.size()) - 1, const_cast<char**>(arguments.data())));
}
