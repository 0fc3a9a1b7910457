#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/log.h"

// Hears the log's errors and warnings from any thread and turns each new place into one usage
// event: what kind, where in the source, never the message.
class ErrorReport {
public:
    static constexpr std::size_t MAX_PER_RUN = 20;  // places
    static constexpr std::size_t QUEUE_MAX = 50;    // between two frames

    ErrorReport();
    ~ErrorReport();
    ErrorReport(const ErrorReport&) = delete;
    ErrorReport& operator=(const ErrorReport&) = delete;

    void drain();  // on the main thread, every frame
    [[nodiscard]] int recorded() const { return recorded_; }

    static std::string place(std::string_view file);  // "core.usage_log", "engine.node" or "other"
    static std::string name_of(std::string_view function);

private:
    struct Item {
        std::string kind, script;
        int line;
        std::string function;
    };
    void hear(const LogEntry& entry);

    std::mutex lock_;
    std::vector<Item> queue_;
    std::set<std::string> seen_;  // kind, place and line
    int recorded_ = 0;
    int hook_;
};
