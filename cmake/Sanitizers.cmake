if(NOT LUMENTIDE_SANITIZE)
  return()
endif()

add_compile_options(-fsanitize=${LUMENTIDE_SANITIZE} -fno-omit-frame-pointer -g1)
add_link_options(-fsanitize=${LUMENTIDE_SANITIZE})

# GCC tells the sources itself what they are compiled with; Clang 19 doesn't yet.
string(REGEX MATCH "address|thread" sanitizer "${LUMENTIDE_SANITIZE}")
string(TOUPPER "-D__SANITIZE_${sanitizer}__" definition)
add_compile_options($<$<CXX_COMPILER_ID:Clang>:${definition}>)

add_library(sanitizer_options OBJECT ${CMAKE_CURRENT_LIST_DIR}/SanitizerOptions.cpp)
target_link_libraries(sanitizer_options PRIVATE TBB::tbb)
link_libraries($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:sanitizer_options>)
