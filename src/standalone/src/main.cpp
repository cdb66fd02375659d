#include <CLI/CLI.hpp>

int main(int argc, char** argv) {
  CLI::App program("Renders a scene file to a picture, or shows it in a window.", "lumentide");
  CLI11_PARSE(program, argc, argv);
  return 0;
}
