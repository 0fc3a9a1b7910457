#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/space/model_data.h"

// The app's models by path without its ending ("assets/generated/crow/crow"), each read once and
// kept until somebody drops it. What is asked for ahead is read on worker threads.
class ModelLibrary {
public:
    explicit ModelLibrary(std::string folder) : folder_(std::move(folder)) {}
    ~ModelLibrary() { stop(); }
    ModelLibrary(const ModelLibrary&) = delete;
    ModelLibrary& operator=(const ModelLibrary&) = delete;

    [[nodiscard]] bool exists(const std::string& path) const;
    void request(const std::string& path);
    // Ends the threads, before the app gives up what they read with.
    void stop();
    [[nodiscard]] bool ready(const std::string& path) const;
    // Share of all requested models that are read; 1 when nothing is asked for.
    [[nodiscard]] float progress() const;

    // Waits for the model when it is not ready yet. A missing or broken one gives nothing and a
    // line in the log, once.
    ModelRef get(const std::string& path);
    // Gives back what a model takes, unless somebody still shows it. For the thread that calls
    // `get`.
    void drop(const std::string& path);
    // Pictures that nobody has drawn so far are read again for whoever does.
    void give_back_pixels() const;

private:
    enum class State { WAITING, READING, READY };
    struct Entry {
        State state = State::WAITING;
        ModelRef model;
    };
    [[nodiscard]] std::string file_of(const std::string& path) const;
    void read(std::unique_lock<std::mutex>& lock, const std::string& path);
    void work();

    std::string folder_;
    mutable std::mutex mutex_;
    std::condition_variable work_waits_, model_ready_;
    std::map<std::string, Entry> entries_;
    std::deque<std::string> queue_;
    std::vector<std::thread> workers_;
    std::size_t ready_count_ = 0;
    bool ending_ = false;
};

// The one that the whole app shares, over the data folder.
ModelLibrary& models();
