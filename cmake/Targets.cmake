# The few kinds of target that the project has. Names without "::" are targets of our own.

# After so many seconds a test counts as hung. Sanitizers make everything slower.
set(test_time_out 120)
set(host_test_time_out 300)
set(long_host_test_time_out 1200)
if(LUMENTIDE_SANITIZE)
  set(test_time_out 1200)
  set(host_test_time_out 3600)
  set(long_host_test_time_out 3600)
endif()

function(_lumentide_library name precompiled)
  cmake_parse_arguments(arg "" "" "DEPENDS;PRIVATE" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS src/*.cpp src/*.c)
  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC include PRIVATE src)
    target_link_libraries(${name} PUBLIC ${arg_DEPENDS} PRIVATE ${arg_PRIVATE})
    if(precompiled)
      lumentide_precompile(${name} common)
    endif()
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE include)
    target_link_libraries(${name} INTERFACE ${arg_DEPENDS})
  endif()
endfunction()

# A library of our own under the interface of another one: platform/<name>.
function(lumentide_layer name)
  _lumentide_library(${name} OFF ${ARGN})
endfunction()

# A part of the product: src/<name>.
function(lumentide_component name)
  _lumentide_library(${name} ON ${ARGN})
endfunction()

# A program of tests/<name>, which can find its own folder.
function(_lumentide_test_program name)
  set(folder ${CMAKE_SOURCE_DIR}/tests/support/TestFolder.cpp)
  set_source_files_properties(${folder} PROPERTIES COMPILE_DEFINITIONS TEST_FOLDER="${CMAKE_CURRENT_SOURCE_DIR}")
  add_executable(${name} ${ARGN} ${folder})
endfunction()

# All sources of tests/<name> as one program.
function(lumentide_tests name)
  cmake_parse_arguments(arg "" "" "DEPENDS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  _lumentide_test_program(${name}_tests ${sources})
  target_link_libraries(${name}_tests PRIVATE ${arg_DEPENDS} test_support GTest::gtest_main)
  lumentide_precompile(${name}_tests testing)
  gtest_discover_tests(${name}_tests TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST
    PROPERTIES TIMEOUT ${test_time_out})
endfunction()

# Each NAME_test.rb of tests/<name> as a test that is played in the test host, with a home folder and a screen of its
# own. The newest variant plays all of them, the older one those listed after BOTH_SDKS.
# Those listed after LONG may take their time.
function(lumentide_host_tests name)
  cmake_parse_arguments(arg "" "" "BOTH_SDKS;LONG" ${ARGN})
  file(GLOB scripts CONFIGURE_DEPENDS *_test.rb)
  foreach(script ${scripts})
    get_filename_component(file ${script} NAME)
    string(REGEX REPLACE "_test.rb$" "" behaviour ${file})
    list(GET SKETCHUP_SDKS -1 sdks)
    if(file IN_LIST arg_BOTH_SDKS)
      set(sdks ${SKETCHUP_SDKS})
    endif()
    set(time_out ${host_test_time_out})
    if(file IN_LIST arg_LONG)
      set(time_out ${long_host_test_time_out})
    endif()
    foreach(sdk ${sdks})
      add_test(NAME ${name}.${behaviour}.${sdk}
        COMMAND ${CMAKE_SOURCE_DIR}/tests/sketchup-host/isolated $<TARGET_FILE:sketchup-host-${sdk}> ${script})
      set_tests_properties(${name}.${behaviour}.${sdk} PROPERTIES TIMEOUT ${time_out})
    endforeach()
  endforeach()
endfunction()

# One program for each source of benchmarks/<name>. A test runs each for a moment, with the arguments after BRIEFLY.
function(lumentide_benchmarks name)
  cmake_parse_arguments(arg "" "" "DEPENDS;BRIEFLY" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  foreach(source ${sources})
    get_filename_component(program ${source} NAME_WE)
    add_executable(${program}_benchmark ${source})
    target_link_libraries(${program}_benchmark PRIVATE ${arg_DEPENDS} benchmark::benchmark)
    lumentide_precompile(${program}_benchmark common)
    add_test(NAME benchmarks.${program} COMMAND ${program}_benchmark ${arg_BRIEFLY})
    set_tests_properties(benchmarks.${program} PROPERTIES TIMEOUT ${test_time_out}
      ENVIRONMENT BENCHMARK_MIN_TIME=0.01 FAIL_REGULAR_EXPRESSION "Failed to match any benchmarks")
  endforeach()
endfunction()

# A fuzz target as the program NAME_fuzzer; its source ends in .cc, so that the tests beside it leave it out. A test runs
# it for a second.
function(lumentide_fuzzer name source)
  cmake_parse_arguments(arg "" "" "DEPENDS" ${ARGN})
  _lumentide_test_program(${name}_fuzzer ${source} ${CMAKE_SOURCE_DIR}/tests/fuzzing/FuzzDriver.cc)
  target_include_directories(${name}_fuzzer PRIVATE ${CMAKE_SOURCE_DIR}/tests/fuzzing)
  target_link_libraries(${name}_fuzzer PRIVATE ${arg_DEPENDS} test_support)
  add_test(NAME fuzzing.${name} COMMAND ${name}_fuzzer 1)
  set_tests_properties(fuzzing.${name} PROPERTIES TIMEOUT ${test_time_out})
endfunction()
