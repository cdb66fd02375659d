#pragma once

// What the whole process needs once, however many runs it sees.
namespace application {

// Starts the log. Later calls do nothing, also after ShutdownDll.
void InitDll(bool debug);
bool IsDllInitialized();
void ShutdownDll();

}  // namespace application
