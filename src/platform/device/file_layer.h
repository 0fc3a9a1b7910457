#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct FileFacts {
    bool exists = false;
    bool folder = false;
    bool barred = false;  // its rights do not let the app read it
    std::uint64_t size = 0;
    double modified_unix = 0.0;
};

// The calls on a disk that can fail. Each returns 0 or the system's error number (errno).
// The game uses Files, which is built on this; a test puts a disk of its own underneath,
// lets any call fail and pulls the plug.
class FileLayer {
public:
    enum class Open { READ, WRITE, APPEND };  // WRITE makes the file or empties it

    virtual ~FileLayer() = default;

    virtual int open(const std::string& path, Open how, int& handle) = 0;
    virtual int read(int handle, char* to, std::size_t size, std::size_t& got) = 0;  // 0 got: end
    virtual int write(int handle, const char* from, std::size_t size) = 0;           // all of it
    virtual int flush(int handle) = 0;  // returns once the bytes are on the disk
    virtual int close(int handle) = 0;

    virtual int rename(const std::string& from, const std::string& to) = 0;  // replaces `to`
    virtual int link(const std::string& from, const std::string& to) = 0;    // `to` must be free
    virtual int remove(const std::string& path) = 0;  // a file or an empty folder
    virtual int make_folder(const std::string& path) = 0;
    virtual int flush_folder(const std::string& path) = 0;  // new, renamed and removed names

    virtual int facts(const std::string& path, FileFacts& facts) = 0;  // a missing file is no error
    virtual int list(const std::string& path, std::vector<std::string>& names) = 0;

    // The real disk, or what a test has put before it.
    static FileLayer& system();
    static void put_before_system(FileLayer* layer);  // null: nothing any more
};
