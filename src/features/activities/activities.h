#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"
#include "room/touch.h"

struct Household;

// What the player and the crow can do together: what the player knows already, what may begin now,
// and how it begins. The page draws it.
class Activities final : public Node {
public:
    static constexpr const char* NODE = "Activities";

    struct Small {
        const char *id, *icon, *name;
    };
    static constexpr Small SMALL[]{
        {"breathe", "drawn/breathe", "呼吸"},
        {"tea", "drawn/tea", "喝茶"},
        {"clap", "drawn/clap", "鼓掌"},
    };

    void bind(Household& gameplay);

    void open();  // the page, or first the talk that tells of it

    [[nodiscard]] bool offered(std::string_view id) const;  // there is somebody to do it
    [[nodiscard]] bool learned(std::string_view id) const;
    [[nodiscard]] bool can_start(std::string_view id) const;
    [[nodiscard]] std::string name(const Small& activity) const;  // perhaps the player's own word
    [[nodiscard]] std::string unlock_line(std::string_view id) const;  // how it will be learned

    void start_tea();
    void start_clap();  // the talk of it that was longest ago
    void start_breath(int minutes);

    // "study" or "relax". Set by who keeps the quiet hours; false when it cannot begin now.
    std::function<bool(std::string_view mode)> start_together;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] TeaHost* tea() const;
    [[nodiscard]] std::vector<std::string> claps() const;
    void offer_button();
    void point_out_new();

    Household* gameplay_ = nullptr;
    bool button_offered_ = false;
    double since_look_s_ = 0.0;
};
