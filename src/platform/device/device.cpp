/*
 * Works out the layout's room and hands out the device in use.
 */
#include "platform/device/device.h"

#include <algorithm>

namespace {

Device* current = nullptr;

}  // namespace

Vec2 Screen::viewport() const {
    if (content.x <= 0.0f || content.y <= 0.0f)
        return window;
    // The tighter side decides: 1280x720 pixels for 900x1950 units give 720/1950, so the height is
    // 1950 units and the width about 3467.
    const float pixels_a_unit = std::min(window.x / content.x, window.y / content.y);
    return pixels_a_unit > 0.0f ? window / pixels_a_unit : content;
}

bool Device::open_link(const std::string& url) {
    link_ = url;
    return true;
}

bool Device::show_file(const std::string& path) {
    link_ = path;
    return true;
}

Device& device() {
    static Device stand_in;
    return current ? *current : stand_in;
}

void use_device(Device* device) {
    // Not owned: the caller keeps it alive while it is set.
    current = device;
}
