#pragma once

namespace util {

// From here on, the memory of pictures and other large blocks goes back to the system with them. By default the
// allocator soon keeps some for each thread that has ever held one.
void ReturnLargeBlocksToSystem();

}  // namespace util
