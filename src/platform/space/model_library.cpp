/*
 * Reads models in the background and keeps them by path. `request` queues a path and starts
 * workers when needed; an entry goes from WAITING over READING to READY, and `get` waits for that
 * or reads the file itself. One mutex guards the entries, queue and count, and is let go while a
 * file is read. A failed read also ends as READY, with a null model, so nobody waits forever.
 */
#include "platform/space/model_library.h"

#include <filesystem>

#include "platform/base/log.h"
#include "platform/device/folders.h"

namespace {
constexpr std::size_t WORKERS = 2;  // the frame and the sound need the rest
}

void ModelLibrary::stop() {
    {
        // Set under the lock, so that no worker can miss it between its test and its sleep. The
        // joins come after the lock is released, because workers need it to finish.
        const std::scoped_lock lock(mutex_);
        ending_ = true;
    }
    work_waits_.notify_all();
    for (std::thread& worker : workers_)
        worker.join();
    workers_.clear();
    ending_ = false;  // a phone may start the app again in the same process
}

std::string ModelLibrary::file_of(const std::string& path) const {
    return folder_ + "/" + path + (path.ends_with(".glb") || path.ends_with(".gltf") ? "" : ".glb");
}

bool ModelLibrary::exists(const std::string& path) const {
    const std::scoped_lock lock(mutex_);
    std::error_code error;
    return std::filesystem::is_regular_file(file_of(path), error);
}

void ModelLibrary::request(const std::string& path) {
    const std::scoped_lock lock(mutex_);
    // Only a new path is queued, so asking again does not read it twice. Workers start one per
    // call, up to the limit.
    if (entries_.try_emplace(path).second)
        queue_.push_back(path);
    if (queue_.empty())
        return;
    if (workers_.size() < WORKERS)
        workers_.emplace_back([this] { work(); });
    work_waits_.notify_one();
}

bool ModelLibrary::ready(const std::string& path) const {
    const std::scoped_lock lock(mutex_);
    const auto found = entries_.find(path);
    return found != entries_.end() && found->second.state == State::READY;
}

float ModelLibrary::progress() const {
    const std::scoped_lock lock(mutex_);
    // With nothing asked for, all is done; this also avoids 0 / 0. Three ready of four give 0.75,
    // failed ones included.
    return entries_.empty()
               ? 1.0f
               : static_cast<float>(ready_count_) / static_cast<float>(entries_.size());
}

ModelRef ModelLibrary::get(const std::string& path) {
    std::unique_lock lock(mutex_);
    Entry& entry = entries_[path];  // stays where it is: only this thread takes any out
    if (entry.state == State::WAITING)
        read(lock, path);  // at once, ahead of the queue
    // Returns at once after the read above; otherwise a worker has the file and will wake this
    // thread.
    model_ready_.wait(lock, [&] { return entry.state == State::READY; });
    return entry.model;
}

void ModelLibrary::drop(const std::string& path) {
    const std::scoped_lock lock(mutex_);
    const auto entry = entries_.find(path);
    // The library's own pointer counts as one, so more means that somebody still uses the model. A
    // failed entry counts zero and can go, after which it may be tried again.
    if (entry == entries_.end() || entry->second.state != State::READY ||
        entry->second.model.use_count() > 1)
        return;
    entries_.erase(entry);
    --ready_count_;
}

void ModelLibrary::give_back_pixels() const {
    const std::scoped_lock lock(mutex_);
    for (const auto& [path, entry] : entries_)
        if (entry.model)
            for (const TextureRef& texture : entry.model->textures)
                texture->give_back_pixels();
}

// Called with the lock held and returns with it held. READING is set before the lock is let go,
// which keeps other threads from starting the same file.
void ModelLibrary::read(std::unique_lock<std::mutex>& lock, const std::string& path) {
    Entry& entry = entries_[path];
    entry.state = State::READING;
    const std::string file = file_of(path);
    lock.unlock();
    std::string error;
    ModelRef model = read_model(file, &error);
    if (!model)
        log_warning("No model: " + error);
    lock.lock();
    entry.model = std::move(model);
    entry.state = State::READY;
    ++ready_count_;
    // Wakes all, as the waiting threads may want different models.
    model_ready_.notify_all();
}

void ModelLibrary::work() {
    std::unique_lock lock(mutex_);
    while (true) {
        work_waits_.wait(lock, [&] { return ending_ || !queue_.empty(); });
        if (ending_)
            return;
        const std::string path = std::move(queue_.front());
        queue_.pop_front();
        // `get` may have read it already while its path still stood in the queue.
        if (entries_[path].state == State::WAITING)
            read(lock, path);
    }
}

ModelLibrary& models() {
    // Made at the first call, so the data folder is asked for only then.
    static ModelLibrary library(data_folder());
    return library;
}
