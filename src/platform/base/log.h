#pragma once

#include <functional>
#include <source_location>
#include <string>
#include <string_view>

// One line for the developer, with the place in the source that wrote it. Safe from any thread.

enum class LogKind { info, warning, error, shader };

struct LogEntry {
    LogKind kind = LogKind::info;
    std::string text;
    std::string file;
    std::string function;
    int line = 0;
};

// Takes its place from where it is made: the caller's.
struct LogText {
    template <typename Text>
    LogText(const Text& t, std::source_location p = std::source_location::current())
        : text(t), place(p) {}
    std::string_view text;
    std::source_location place;
};

void log_info(LogText text);
void log_warning(LogText text);
void log_error(LogText text);
void log_entry(LogEntry entry);  // for lines whose place is not in C++: a shader, a data file

// Hears every entry, on the thread that wrote it. Remove it before what it uses is gone.
int add_log_hook(std::function<void(const LogEntry&)> hook);
void remove_log_hook(int id);

// A line on standard output at once, for milestones that tools read.
void print_line(std::string_view text);
