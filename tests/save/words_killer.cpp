// Kills the app while somebody writes in the diary, at random moments. Each restart must find every
// character that had been typed.
//
//     words_killer [times] [seed]

#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "save/killed.h"
#include "support/played_room.h"
#include "ui/draft.h"

namespace {

constexpr std::int64_t PAGE = 400;  // characters; then a new one begins

// Opened once, and written in by a copy of itself at each try.
class Diary : PlayedRoom {
public:
    void open() {
        gameplay->ui->close_panel();
        gameplay->ui->open_panel("record");
        run(0.1);
        if (gameplay->ui->page != "record")
            give_up("the page did not open");
    }
    [[noreturn]] void write(std::int64_t written, int pipe) {
        InputEvent typed{.kind = InputEvent::Kind::text};
        typed.text = "雨";
        for (;;) {
            typed.handled = false;
            tree->dispatch(typed);
            ++written;
            if (::write(pipe, &written, sizeof written) != sizeof written)
                ::_exit(1);
            if (written % 7 == 0)
                run(1.0 / 60);
            if (written == PAGE)
                ::pause();
        }
    }
};

}  // namespace

int main(int count, char** given) {
    const KillerWords words(count, given);
    Random random(static_cast<std::uint64_t>(words.seed));
    Arguments own = arguments();
    own.user_dir = temporary_folder("mossglade_words");
    set_arguments(own);
    Diary diary;
    std::int64_t written = 0, typed = 0;
    for (int time = 0; time < words.times; ++time) {
        if (written >= PAGE)
            Draft("record").clear(), written = 0;
        diary.open();
        std::int64_t told = written;
        Doomed<std::int64_t> writer([&](int pipe) { diary.write(written, pipe); });
        writer.hear(told);
        writer.kill_after(std::chrono::duration<double>(random.range(0.0f, 0.02f)), told);
        const auto found = static_cast<std::int64_t>(code_point_count(Draft("record").words()));
        if (found < told || found > told + 1)
            give_up(format("%lld characters typed, %lld found", static_cast<long long>(told),
                           static_cast<long long>(found)));
        typed += found - written;
        written = found;
    }
    if (typed == 0)
        give_up("nothing was typed");
    Files().remove_all(own.user_dir);
    std::printf("%d kills, %lld characters typed, none lost\n", words.times,
                static_cast<long long>(typed));
    return 0;
}
