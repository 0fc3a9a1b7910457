// Every test begins as on a device that has just got the app, whatever ran before it in the same
// process, and none touches the developer's own player.
#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/system_info.h"

namespace {

class FreshInstall final : public testing::EmptyTestEventListener {
    void OnTestProgramStart(const testing::UnitTest&) override {
        const char* temporary = std::getenv("TMPDIR");
        std::string place = join_path(temporary ? temporary : "/tmp", "mossglade_test_XXXXXX");
        given_.user_dir = ::mkdtemp(place.data());
    }
    void OnTestStart(const testing::TestInfo&) override {
        Files().remove_all(given_.user_dir);
        Files().make_folder(given_.user_dir);
        set_arguments(given_);
        Clock::start({});
        use_device(nullptr);
        device() = {};
        set_system_info(system_);
        DeviceSettings::use_path(DeviceSettings::default_path());
    }
    void OnTestProgramEnd(const testing::UnitTest&) override {
        Files().remove_all(given_.user_dir);
    }

    Arguments given_ = arguments();
    const SystemInfo system_ = system_info();
};

[[maybe_unused]] const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new FreshInstall);
    return true;
}();

}  // namespace
