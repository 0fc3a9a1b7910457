/*
 * Loads pictures on threads of their own and keeps a shared future for each name, so that an early
 * request and a later use meet in the same load.
 */
#include "room/painted_pictures.h"

#include <future>
#include <map>
#include <memory>

#include "platform/device/folders.h"

namespace {

std::map<std::string, std::shared_future<TextureRef>>& pictures() {
    static std::map<std::string, std::shared_future<TextureRef>> all;
    return all;
}

// The kind counts at a name's first request. The map has no lock, so callers must stay on one
// thread.
const std::shared_future<TextureRef>& request(const std::string& name, PaintedAs what) {
    std::shared_future<TextureRef>& picture = pictures()[name];
    if (!picture.valid())
        picture = std::async(std::launch::async, [name, what] {
                      return Texture::of_file(data_path("materials/painted/" + name + ".png"),
                                              {.to_linear = what == PaintedAs::COLORS});
                  }).share();
    return picture;
}

}  // namespace

// Waits if the picture is still being read.
TextureRef painted_picture(const std::string& name, PaintedAs what) {
    return request(name, what).get();
}

void request_painted_pictures() {
    for (const char* name : {"sky_tile", "sky_heaps"})
        request(name, PaintedAs::DATA);
    request("curtain_paint_linen", PaintedAs::COLORS);
}
