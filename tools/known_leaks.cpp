// For the leak checker of BUILD=sanitize, in each of its programs.

// What a library held can only be told while it is there: a driver that was closed seems to leak.
extern "C" int dlclose(void*) {
    return 0;
}

extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus-1\n"  // the system's message bus keeps what a window has asked it
           "leak:libSDL2\n";   // and SDL the names of sound devices that were pulled out
}
