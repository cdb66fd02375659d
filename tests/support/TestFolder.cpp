#include "TestFolder.h"

// The only source that is compiled with the path, so that a compiler cache serves all others to every clone.
const char* const kTestFolder = TEST_FOLDER;
