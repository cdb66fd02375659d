/*
 * Holds the table of third-party credits as constant data that is built at compile time. The About
 * dialog walks over it in the order given here and draws one row for each entry, so a new entry
 * shows up there without another change. The array takes its size from its entries.
 */
#pragma once

namespace gui {

// The entries fill the fields by position, and all four have the same type. Two swapped texts
// would still compile, so keep the order of name, license, project and license text. The pointers
// refer to string literals, which live as long as the program, so nothing has to be freed.
struct Credit {
  // The text of the link in the first column, which may name several libraries at once, as "zlib,
  // minizip" does.
  const char* name;
  // The text of the link in the second column. It is only displayed, and many entries share the
  // same one.
  const char* license;
  // Opens when the user clicks the name.
  const char* project_url;
  // Opens when the user clicks the license.
  const char* license_url;
};

// What the product holds of others, as THIRD_PARTY.md lists it.
inline constexpr Credit kCredits[] = {
    {"Assimp", "BSD 3-Clause", "https://github.com/assimp/assimp",
     "https://github.com/assimp/assimp/blob/master/LICENSE"},
    {"CIE 1931", "CC BY-SA 4.0", "https://cie.co.at/data-tables", "https://creativecommons.org/licenses/by-sa/4.0/"},
    {"CLI11", "BSD 3-Clause", "https://github.com/CLIUtils/CLI11",
     "https://github.com/CLIUtils/CLI11/blob/main/LICENSE"},
    {"cpp-httplib", "MIT License", "https://github.com/yhirose/cpp-httplib",
     "https://github.com/yhirose/cpp-httplib/blob/master/LICENSE"},
    {"Dear ImGui", "MIT License", "https://github.com/ocornut/imgui",
     "https://github.com/ocornut/imgui/blob/master/LICENSE.txt"},
    {"Draco", "Apache 2.0", "https://google.github.io/draco/", "https://github.com/google/draco/blob/main/LICENSE"},
    {"Embree", "Apache 2.0", "https://www.embree.org", "https://github.com/RenderKit/embree/blob/master/LICENSE.txt"},
    {"{fmt}", "MIT License", "https://fmt.dev", "https://github.com/fmtlib/fmt/blob/master/LICENSE"},
    {"GLFW", "zlib License", "https://www.glfw.org", "https://www.glfw.org/license.html"},
    {"GTK", "LGPL 2.1", "https://www.gtk.org", "https://gitlab.gnome.org/GNOME/gtk/-/blob/main/COPYING"},
    {"Imath", "BSD 3-Clause", "https://github.com/AcademySoftwareFoundation/Imath",
     "https://github.com/AcademySoftwareFoundation/Imath/blob/main/LICENSE.md"},
    {"libcurl", "curl License", "https://curl.se", "https://curl.se/docs/copyright.html"},
    {"libepoxy", "MIT License", "https://github.com/anholt/libepoxy",
     "https://github.com/anholt/libepoxy/blob/master/COPYING"},
    {"Lucide", "ISC License", "https://lucide.dev", "https://lucide.dev/license"},
    {"nlohmann/json", "MIT License", "https://github.com/nlohmann/json",
     "https://github.com/nlohmann/json/blob/develop/LICENSE.MIT"},
    {"oneTBB", "Apache 2.0", "https://github.com/uxlfoundation/oneTBB",
     "https://github.com/uxlfoundation/oneTBB/blob/master/LICENSE.txt"},
    {"OpenImageIO", "BSD 3-Clause", "https://openimageio.org",
     "https://github.com/AcademySoftwareFoundation/OpenImageIO/blob/main/LICENSE.md"},
    {"OpenSSL", "Apache 2.0", "https://www.openssl.org", "https://github.com/openssl/openssl/blob/master/LICENSE.txt"},
    {"pugixml", "MIT License", "https://pugixml.org", "https://pugixml.org/license.html"},
    {"Roboto", "Apache 2.0", "https://github.com/googlefonts/roboto-2",
     "https://github.com/googlefonts/roboto-2/blob/main/LICENSE"},
    {"spdlog", "MIT License", "https://github.com/gabime/spdlog", "https://github.com/gabime/spdlog/blob/v1.x/LICENSE"},
    {"SWIG", "SWIG License", "https://www.swig.org", "https://www.swig.org/legal.html"},
    {"zlib, minizip", "zlib License", "https://zlib.net", "https://zlib.net/zlib_license.html"},
};

}  // namespace gui
