#pragma once

// The folder that holds the sources and data of this test program.
extern const char* const kTestFolder;
