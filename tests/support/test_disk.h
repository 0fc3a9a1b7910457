#pragma once

#include <algorithm>
#include <cerrno>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/device/files.h"

// A disk in memory whose calls can fail and whose power can be cut.
// What was written but not flushed is lost in a power cut, and so are new names in folders that
// were not flushed; real disks may also keep the names and lose only the bytes.
class TestDisk final : public FileLayer {
public:
    int fail_at = -1;  // the call with this number fails, counted from 0 ...
    int fail_with = EIO;
    int in_a_row = 1;  // ... and with it some after it
    bool cut = false;  // or all
    int calls = 0;     // changing calls so far: reading is not counted
    bool links = true;
    int refuses = 0;     // nothing can be read, for this reason: nobody has unlocked the phone yet
    int unreadable = 0;  // so many files cannot be opened, then all can
    std::string barred;  // a file that its owner may not read
    std::string broken;  // one that lies on a worn out place
    std::size_t room = std::numeric_limits<std::size_t>::max();  // bytes

    enum class Names { AS_FLUSHED, AS_LAST_SEEN };

    void restart(Names names) {
        if (names == Names::AS_FLUSHED)
            names_ = flushed_;
        for (auto& [path, file] : names_) {
            if (file)
                file->bytes = file->flushed;
        }
        flushed_ = names_;
        handles_.clear();
        fail_at = -1;
        calls = 0;
    }

    int open(const std::string& path, Open how, int& handle) override {
        if (how != Open::READ) {
            if (const int error = next())
                return error;
        }
        if (how == Open::READ && refuses != 0)
            return refuses;
        if (how == Open::READ && unreadable > 0)
            return --unreadable, EIO;
        if (how == Open::READ && path == barred)
            return EACCES;
        if (how == Open::READ && path == broken)
            return EIO;
        const auto found = names_.find(path);
        if (found != names_.end() && !found->second)
            return EISDIR;
        if (found == names_.end()) {
            if (how == Open::READ || !has_folder(folder_of(path)))
                return ENOENT;
            names_[path] = std::make_shared<File>();
        }
        if (how == Open::WRITE)
            names_[path]->bytes.clear();
        handle = ++last_handle_;
        handles_[handle] = {names_[path], 0};
        return 0;
    }
    int read(int handle, char* to, std::size_t size, std::size_t& got) override {
        Handle& open = handles_.at(handle);
        got = open.file->bytes.copy(to, size, open.at);
        open.at += got;
        return 0;
    }
    int write(int handle, const char* from, std::size_t size) override {
        std::string& bytes = handles_.at(handle).file->bytes;
        if (const int error = next()) {
            bytes.append(from, size / 2);  // a full disk takes what fits
            return error;
        }
        std::set<const File*> files;
        std::size_t taken = 0;
        for (const auto& [path, file] : names_)
            if (file && files.insert(file.get()).second)
                taken += file->bytes.size();
        const std::size_t fits = std::min(size, room - std::min(room, taken));
        bytes.append(from, fits);
        return fits < size ? ENOSPC : 0;
    }
    int flush(int handle) override {
        if (const int error = next())
            return error;
        File& file = *handles_.at(handle).file;
        file.flushed = file.bytes;
        return 0;
    }
    int close(int handle) override {
        handles_.erase(handle);
        return 0;
    }
    int rename(const std::string& from, const std::string& to) override {
        if (const int error = next())
            return error;
        const auto found = names_.find(from);
        if (found == names_.end())
            return ENOENT;
        if (found->second && names_.count(to) && names_[to] == found->second)
            return 0;  // two names of one file: both stay
        names_[to] = found->second;
        names_.erase(from);
        return 0;
    }
    int link(const std::string& from, const std::string& to) override {
        if (const int error = next())
            return error;
        if (!links)
            return EPERM;
        const auto found = names_.find(from);
        if (found == names_.end())
            return ENOENT;
        return names_.emplace(to, found->second).second ? 0 : EEXIST;
    }
    int remove(const std::string& path) override {
        if (const int error = next())
            return error;
        if (!names_.count(path))
            return ENOENT;
        std::vector<std::string> inside;
        list(path, inside);
        if (!inside.empty())
            return ENOTEMPTY;
        names_.erase(path);
        return 0;
    }
    int make_folder(const std::string& path) override {
        if (const int error = next())
            return error;
        return names_.emplace(path, nullptr).second ? 0 : EEXIST;
    }
    int flush_folder(const std::string& path) override {
        if (const int error = next())
            return error;
        std::erase_if(flushed_, [&](const auto& entry) { return folder_of(entry.first) == path; });
        for (const auto& entry : names_) {
            if (folder_of(entry.first) == path)
                flushed_.insert(entry);
        }
        return 0;
    }
    int facts(const std::string& path, FileFacts& facts) override {
        const auto found = names_.find(path);
        facts = {};
        facts.folder = found == names_.end() ? has_folder(path) : !found->second;
        facts.exists = facts.folder || found != names_.end();
        facts.barred = path == barred;
        facts.size = facts.exists && !facts.folder ? found->second->bytes.size() : 0;
        return 0;
    }
    int list(const std::string& path, std::vector<std::string>& names) override {
        for (const auto& [name, file] : names_) {
            if (name != path && folder_of(name) == path)
                names.push_back(file_name_of(name));
        }
        return 0;
    }

private:
    struct File {
        std::string bytes, flushed;
    };
    struct Handle {
        std::shared_ptr<File> file;
        std::size_t at = 0;
    };

    int next() {
        const int call = calls++;
        const bool fails = fail_at >= 0 && call >= fail_at && (cut || call < fail_at + in_a_row);
        return fails ? fail_with : 0;
    }
    [[nodiscard]] bool has_folder(const std::string& path) const {
        const auto found = names_.find(path);
        return path == "." || path == "/" || (found != names_.end() && !found->second);
    }

    std::map<std::string, std::shared_ptr<File>> names_, flushed_;  // a folder has no file
    std::map<int, Handle> handles_;
    int last_handle_ = 0;
};
