// Links every program of data/ for every use it can have; exits 1 when one does not.
#include <cstdio>
#include <filesystem>

#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/render/canvas_program.h"
#include "platform/render/program_store.h"

int main() {
    Window window;
    if (const std::string why = window.open("programs", {64, 64}, true); !why.empty())
        return std::puts(why.c_str()), 1;
    const std::filesystem::path data = data_folder();
    int linked = 0, failed = 0;
    for (const bool half : {false, true}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(data)) {
            const auto path = entry.path();
            if (path.extension() != ".glsl")
                continue;
            ProgramStore store;  // one for each file: all of them at once fill 4 GB
            store.set_options({half, !half, half, half});
            std::string name = std::filesystem::relative(path, data).replace_extension().string();
            if (!name.starts_with("materials/")) {
                if (!half) {
                    ++linked;
                    failed += build_canvas_program(name)->gl == 0;
                }
                continue;
            }
            if (name.starts_with("materials/post/")) {
                if (!name.ends_with("screen"))
                    failed += store.post(name.substr(15)) == 0, ++linked;
                continue;
            }
            if (name.starts_with("materials/parts/") ||
                (path.parent_path() == data / "materials" &&
                 !path.filename().string().starts_with("crow")))
                continue;  // pieces of others
            for (const unsigned use :
                 {0u,   1u,   2u,   4u,   8u,   9u,   10u,   12u,   24u,   25u,   26u,  40u,
                  16u,  17u,  64u,  65u,  66u,  128u, 130u,  132u,  192u,  256u,  257u, 258u,
                  320u, 322u, 384u, 512u, 576u, 578u, 1024u, 1088u, 1090u, 2048u, 2052u}) {
                if ((use & USE_BAKED) && !store.source(name).plain_paint)
                    continue;
                if ((use & USE_BARE) && !store.source(name).does_without)
                    continue;
                ++linked;
                const GpuProgram& program = store.get(name, use);
                if (program.gl == 0 || program.source != &store.source(name)) {
                    ++failed;
                    std::printf("FAILS %s use %u\n", name.c_str(), use);
                }
            }
        }
    }
    std::printf("%d programs, %d failed\n", linked, failed);
    return failed > 0;
}
