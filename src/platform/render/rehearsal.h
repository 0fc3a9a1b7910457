#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/device/clock.h"
#include "platform/device/side_context.h"
#include "platform/render/first_use.h"
#include "platform/render/picture.h"
#include "platform/render/program_store.h"
#include "platform/space/render_quality.h"

// Has the driver make the game's programs before anybody waits for them: on threads of their own,
// which come after all others. The window's context finds them in ProgramCache, and what a driver
// only makes for the first draw in the driver's own cache.
class Rehearsal {
public:
    // On the window's thread. `pixels` are those of the window; `list` is a file of FirstUse.
    Rehearsal(const RenderQuality& quality, Vec2 pixels, std::string list);
    ~Rehearsal();

    // Nothing moves on the screen any more. Until then it waits: a driver that compiles holds up
    // whoever draws.
    void begin();

    // The opening is over. What the room needs later waits for that: both at once take much memory.
    void go_on();

    // Programs that the room needs at once are still being made.
    [[nodiscard]] bool busy() const { return at_once_left_ > 0 && Clock::real_us() < until_us_; }
    // All of those have been.
    [[nodiscard]] bool done() const { return done_; }
    // Nothing is left to be made, or nobody can.
    [[nodiscard]] bool over() const { return over_; }

private:
    using Uses = std::vector<FirstUse>;  // of one program
    struct Player;

    void read_list();
    void make_at_once();
    void make_later();
    void work(SideContext& context, std::size_t end, bool finishes = false);
    [[nodiscard]] const Uses* next(std::size_t end);

    std::string list_;
    ScenePicture::Size size_;  // of the room's picture
    ProgramStore::Options options_;
    std::vector<std::unique_ptr<SideContext>> contexts_;
    std::mutex mutex_;
    std::vector<Uses> programs_;  // those of the room first
    std::size_t at_once_ = 0, next_ = 0;
    std::atomic<std::size_t> at_once_left_ = 1;  // until the list is read
    std::atomic<bool> begun_ = false, goes_on_ = false, ending_ = false, done_ = false,
                      over_ = false;
    std::int64_t until_us_;  // then nobody waits for it any longer
    std::thread first_;
};
