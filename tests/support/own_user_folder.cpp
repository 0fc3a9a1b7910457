// Gives every test run a player's folder of its own, so that none touches the developer's.
#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

#include "platform/device/arguments.h"
#include "platform/device/files.h"

namespace {

class OwnUserFolder final : public testing::Environment {
public:
    void SetUp() override {
        const char* temporary = std::getenv("TMPDIR");
        std::string place = join_path(temporary ? temporary : "/tmp", "mossglade_test_XXXXXX");
        Arguments own = arguments();
        own.user_dir = folder_ = ::mkdtemp(place.data());
        set_arguments(own);
    }
    void TearDown() override { Files().remove_all(folder_); }

private:
    std::string folder_;
};

const testing::Environment* const environment =
    testing::AddGlobalTestEnvironment(new OwnUserFolder);

}  // namespace
