#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/json.h"
#include "platform/tree/node.h"
#include "platform/tree/signal.h"

// Asks for one photo: on a phone the system's own list, which needs no permission, elsewhere
// whoever has set `open_chooser`. With an iPhone it talks through small files in the player's
// folder. Each pick ends with exactly one signal.
class PhotoPicker final : public Node {
public:
    enum class Source { LIBRARY, CAMERA };
    struct Bridge {
        std::string request, state, response, inbox;
    };

    PhotoPicker();

    void start(std::string request_id = "", Source source = Source::LIBRARY);
    void cancel();
    void complete(const std::string& path);
    [[nodiscard]] bool uses_native_bridge() const;
    [[nodiscard]] bool waits_for_phone() const { return plugin_asked_ || uses_native_bridge(); }

    std::function<void()> open_chooser, close_chooser;
    Bridge files;
    bool bridge_everywhere = false;  // for a harness
    float presentation_timeout_s = 15.0f;

    std::string active_id;              // "" when nobody picks
    std::string native_phase = "idle";  // "presenting", "presented", "processing"

    Signal<const std::string&> selected;  // path
    Signal<> cancelled;
    Signal<std::string_view> failed;  // "picker_unavailable", "invalid_response" ...

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] bool write_request(std::string_view action, Source source) const;
    [[nodiscard]] Json read(const std::string& path) const;
    void consume(const Json& response);
    void hear_plugin();
    [[nodiscard]] std::string inbox_file() const;
    void end();
    void fail(std::string_view code);

    double waited_s_ = 0.0;
    bool presented_ = false, suspended_ = false;
    bool plugin_asked_ = false;  // Android's
};
