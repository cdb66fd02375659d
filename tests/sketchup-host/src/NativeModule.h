#pragma once

// Gives Ruby the module Native: the objects that the C API reads, its faults, and the main loop.
void DefineNativeModule(int sdk_year, const char* bundle_path);
