#include "platform/base/log.h"

#include <cstdio>
#include <map>
#include <mutex>

namespace {

struct Hooks {
    std::recursive_mutex lock;  // a hook may write to the log itself
    std::map<int, std::function<void(const LogEntry&)>> all;
    int next = 1;
};

Hooks& hooks() {
    static auto* const kept = new Hooks;  // outlives every static object that still logs
    return *kept;
}

void log_text(LogKind kind, const LogText& text) {
    // From the project's folder on: where checkouts share a cache, another may have compiled it.
    std::string_view file = text.place.file_name();
    if (const std::size_t at = file.rfind("/src/"); at != std::string_view::npos)
        file.remove_prefix(at + 1);
    log_entry({kind, std::string(text.text), std::string(file), text.place.function_name(),
               static_cast<int>(text.place.line())});
}

}  // namespace

void log_info(LogText text) {
    log_text(LogKind::info, text);
}
void log_warning(LogText text) {
    log_text(LogKind::warning, text);
}
void log_error(LogText text) {
    log_text(LogKind::error, text);
}

void log_entry(LogEntry entry) {
    constexpr const char* NAMES[] = {"", "warning: ", "error: ", "shader: "};
    if (entry.kind == LogKind::info)
        std::fprintf(stderr, "%s\n", entry.text.c_str());
    else
        std::fprintf(stderr, "%s%s (%s:%d)\n", NAMES[static_cast<int>(entry.kind)],
                     entry.text.c_str(), entry.file.c_str(), entry.line);

    thread_local int depth = 0;  // a hook's own lines reach no hook, or they would never end
    if (depth > 0)
        return;
    ++depth;
    {
        const std::scoped_lock guard(hooks().lock);
        const auto now = hooks().all;
        for (const auto& [id, hook] : now)
            hook(entry);
    }
    --depth;
}

int add_log_hook(std::function<void(const LogEntry&)> hook) {
    const std::scoped_lock guard(hooks().lock);
    hooks().all.emplace(hooks().next, std::move(hook));
    return hooks().next++;
}

void remove_log_hook(int id) {
    const std::scoped_lock guard(hooks().lock);
    hooks().all.erase(id);
}

void print_line(std::string_view text) {
    std::fprintf(stdout, "%.*s\n", static_cast<int>(text.size()), text.data());
    std::fflush(stdout);
}
