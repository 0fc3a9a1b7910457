// Asked by the leak checker of BUILD=sanitize.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus-1\n"  // the system's message bus keeps what a window has asked it
           "leak:libSDL2\n";   // and SDL the names of sound devices that were pulled out
}
