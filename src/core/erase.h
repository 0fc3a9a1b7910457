#pragma once

#include <string>
#include <vector>

#include "platform/device/files.h"

// Removes files and folders and keeps a list of what went and what refused.
class Eraser {
public:
    Eraser(std::vector<std::string>& removed, std::vector<std::string>& failed)
        : removed_(removed), failed_(failed) {}

    void spare(std::vector<std::string> paths) { spared_ = std::move(paths); }

    // A folder goes with all it holds, unless something in it stays. What is missing is fine.
    void erase(const std::string& path);
    // What the game itself keeps directly in the player's folder. The device settings stay.
    void erase_own_files(const std::string& root);
    // `folder` and those above it, as long as they are empty and below `root`.
    void erase_empty_folders(std::string folder, const std::string& root);

private:
    void take(const std::string& path);

    Files files_;
    std::vector<std::string>& removed_;
    std::vector<std::string>& failed_;
    std::vector<std::string> spared_;
};
