#pragma once

#include <memory>

// A GL context of its own for a thread that works beside the frame. It shares nothing with the
// window's, which every phone's driver allows; what it makes goes through files.
class SideContext {
public:
    static constexpr int WIDTH = 74,
                         HEIGHT = 166;  // of its picture: no powers of two, as on phones

    // On the window's thread. Null where there is no such thing.
    [[nodiscard]] static std::unique_ptr<SideContext> like_the_windows();
    ~SideContext();

    // On the thread that uses it, each once; `leave` also when it could not enter. From then on
    // that thread steps back behind others.
    bool enter();
    void leave();

private:
    SideContext() = default;
    struct Inside;
    std::unique_ptr<Inside> inside_;
};
