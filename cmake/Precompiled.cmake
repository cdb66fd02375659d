# Headers that most sources need and that are slow to read, compiled once.
set(common_headers
  <algorithm> <array> <chrono> <cmath> <cstdint> <filesystem> <functional> <map> <memory> <mutex> <optional> <ranges>
  <set> <span> <string> <string_view> <thread> <unordered_map> <unordered_set> <variant> <vector>
  <fmt/format.h> <nlohmann/json.hpp> <spdlog/spdlog.h>)
set(common_libraries fmt::fmt spdlog::spdlog nlohmann_json::nlohmann_json)
set(testing_headers ${common_headers} <fstream> <gmock/gmock.h> <gtest/gtest.h>)
set(testing_libraries ${common_libraries} GTest::gmock)

set(kinds common)
if(BUILD_TESTING)
  list(APPEND kinds testing)
endif()
foreach(kind ${kinds})
  add_library(precompiled_${kind} STATIC ${CMAKE_CURRENT_LIST_DIR}/precompiled.cpp)
  target_precompile_headers(precompiled_${kind} PRIVATE ${${kind}_headers})
  target_link_libraries(precompiled_${kind} PRIVATE ${${kind}_libraries})
  if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    # Clang's header names the folder that it was made in. Out of the cache, that may be one that is gone.
    set_target_properties(precompiled_${kind} PROPERTIES CXX_COMPILER_LAUNCHER "")
  endif()
endforeach()

# Lets a target use the headers of a kind: common or testing.
function(lumentide_precompile name kind)
  target_link_libraries(${name} PRIVATE ${${kind}_libraries})
  target_precompile_headers(${name} REUSE_FROM precompiled_${kind})
  # Programs too: the header fits only sources compiled like it.
  set_target_properties(${name} PROPERTIES POSITION_INDEPENDENT_CODE OFF)
  target_compile_options(${name} PRIVATE -fPIC)
endfunction()
