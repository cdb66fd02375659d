#pragma once

namespace util {

// Gives the calling thread, until it ends, a second stack for signal handlers. Without one no crash report can be
// written when its own stack overflows. For threads that walk structures whose depth a file or a user decides.
void EnsureSignalStack();

}  // namespace util
