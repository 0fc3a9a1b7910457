/*
 * Loads each picture once on a thread of its own and keeps it in a map for as long as the program
 * runs. Asking ahead starts the loading; asking for the picture itself waits until it is done.
 */
#include "sky/sky_pictures.h"

#include <future>
#include <map>
#include <memory>

#include "platform/device/folders.h"

namespace {

std::map<std::string, std::shared_future<TextureRef>>& pictures() {
    static std::map<std::string, std::shared_future<TextureRef>> all;
    return all;
}

void request(const std::string& name) {
    std::shared_future<TextureRef>& picture = pictures()[name];
    // A valid future means that loading has begun, though perhaps not ended, so it is not started
    // twice.
    if (picture.valid())
        return;
    picture = std::async(std::launch::async, [name] {
                  return Texture::of_file(data_path("materials/painted/" + name + ".png"),
                                          {.to_linear = false});
              }).share();
}

}  // namespace

TextureRef sky_picture(const std::string& name) {
    request(name);
    return pictures()[name].get();
}

void request_sky_pictures() {
    for (const char* name : {"sky_tile", "sky_heaps"})
        request(name);
}
