// Links every program of data/ for every use it can have, on all cores; exits 1 when one does not.
// Given a folder, it notes them there and passes over those that stand there already:
//
//     all_programs [FOLDER]
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/render/canvas_program.h"
#include "platform/render/program_cache.h"
#include "platform/render/program_store.h"

namespace {

// Sets of flags, each tried on every model program. A combination that is not listed here is
// neither linked nor noted.
constexpr unsigned USES[]{0u,   1u,   2u,   4u,    8u,    9u,    10u,   12u,  24u,
                          25u,  26u,  40u,  16u,   17u,   64u,   65u,   66u,  128u,
                          130u, 132u, 192u, 256u,  257u,  258u,  320u,  322u, 384u,
                          512u, 576u, 578u, 1024u, 1088u, 1090u, 2048u, 2052u};

struct Linked {
    int programs = 0, known = 0, failed = 0;
    void add(bool good, const std::string& name, unsigned use = 0) {
        // Counts failures too; programs already known are counted apart and never come here.
        ++programs;
        failed += !good;
        if (!good)
            std::printf("FAILS %s use %u\n", name.c_str(), use);
    }
};

// Pieces of others.
bool is_part(const std::string& name) {
    // The search from 10 starts just behind "materials/", so the last test takes files that lie
    // directly in that folder, except those that begin with "crow". "materials/post/..." has a
    // further slash and is no part, save for the screen.
    return name.starts_with("materials/parts/") || name == "materials/post/screen" ||
           (name.starts_with("materials/") && name.find('/', 10) == std::string::npos &&
            !name.starts_with("materials/crow"));
}

std::vector<std::string> all_files() {
    const std::filesystem::path data = data_folder();
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(data)) {
        // The path below data/ without its ending, with which the programs are asked for.
        std::string name = std::filesystem::relative(entry.path(), data).replace_extension();
        if (entry.path().extension() == ".glsl" && !is_part(name))
            names.push_back(std::move(name));
    }
    return names;
}

void link_canvas(const std::string& name, Linked& linked) {
    ProgramSource source;
    if (canvas_program_kept(name, source))
        ++linked.known;
    else
        linked.add(build_canvas_program(name)->gl != 0, name);
}

void link_model(const std::string& name, ProgramStore& store, Linked& linked) {
    for (const unsigned use : USES) {
        // Skips uses that the source does not offer, which would otherwise be counted as failures.
        if ((use & USE_BAKED && !store.source(name).plain_paint) ||
            (use & USE_BARE && !store.source(name).does_without))
            continue;
        if (store.kept(name, use)) {
            ++linked.known;
            continue;
        }
        GpuProgram& program = store.get(name, use);
        store.use(program);
        // A program that comes back with the source of another name has failed as well, even if it
        // has linked.
        linked.add(program.gl != 0 && program.source == &store.source(name), name, use);
    }
}

// Called twice for each file, with the store's options one way and then the other. Canvas programs
// do not go through the store, so they are linked in the first round only.
void link(const std::string& name, bool half, Linked& linked) {
    ProgramStore store;  // one for each file: all of them at once fill 4 GB
    store.set_options({half, !half, half, half});
    if (name.starts_with("materials/post/"))
        linked.add(store.post(name.substr(15)) != 0, name);
    else if (name.starts_with("materials/"))
        link_model(name, store, linked);
    else if (!half)
        link_canvas(name, linked);
}

// The files whose turn is `first`, and each `step`-th after it.
int link_share(const std::vector<std::string>& names, std::size_t first, std::size_t step,
               const char* notes) {
    // A GL context does not carry over a fork, so each process opens its own window, before it
    // links anything.
    Window window;
    if (const std::string why = window.open("programs", {64, 64}, true); !why.empty())
        return std::puts(why.c_str()), 1;
    if (notes) {
        ProgramCache::open(notes, "");
        ProgramCache::hurry();
    }
    Linked linked;
    // Runs over the list twice, the second time with `half` set. With 10 names and 4 shares, share
    // 1 takes 1, 5, 9, 13 and 17: names 1, 5 and 9 in the first round, 3 and 7 in the second.
    for (std::size_t i = first; i < names.size() * 2; i += step)
        link(names[i % names.size()], i >= names.size(), linked);
    std::printf("%d programs linked, %d known, %d failed\n", linked.programs, linked.known,
                linked.failed);
    return linked.failed > 0;
}

}  // namespace

int main(int count, char** words) {
    // Listed before the fork, so that all processes divide the same names in the same order; a
    // folder is read in no fixed order.
    const std::vector<std::string> names = all_files();
    // The number of cores may be reported as 0 when it is unknown; one share then does it all.
    const unsigned shares = std::max(1u, std::thread::hardware_concurrency());
    // Finding no files at all counts as a failure, not as success.
    int bad = names.empty(), how = 0;
    for (unsigned share = 0; share < shares; ++share) {
        const pid_t process = ::fork();
        if (process == 0)
            return link_share(names, share, shares, count > 1 ? words[1] : nullptr);
        // Without its process a share would go unlinked unnoticed.
        bad |= process < 0;
    }
    // Waits until no child is left. `how` is not 0 for an exit code of 1 and also when a signal
    // ended the process, so a crash while linking is not missed.
    while (::wait(&how) > 0)
        bad |= how != 0;
    return bad;
}
