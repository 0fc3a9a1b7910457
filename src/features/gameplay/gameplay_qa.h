#pragma once

#include <map>
#include <memory>
#include <string>

#include "platform/base/image.h"
#include "platform/base/json.h"
#include "platform/tree/node.h"

class Button;
class Control;
class Gameplay;
class ProfileStore;

// `--qa --gameplay-qa`: plays the game from the first darkness to a bought cup by itself, on a
// profile of its own, and ends the app with exit code 0 when all of it held. A second start with
// `--gameplay-resume` finds everything again. What it saw stands in the player's folder under
// `qa_gameplay`.
class GameplayQa final : public Node {
public:
    static constexpr double LONGEST_RUN_S = 900.0;  // a software driver may take minutes

    explicit GameplayQa(Gameplay& gameplay) : Node("GameplayQA"), gameplay_(&gameplay) {}
    static bool wanted();

protected:
    void entered() override;

private:
    Sequence run();
    Sequence play();
    Sequence find_again();
    void freeze_time();
    Sequence meet_the_crow();
    Sequence live_on();
    Sequence come_back();
    void spend_time_together();
    void grow_and_harvest();
    Sequence buy_a_cup();
    void place_the_cup();
    void keep_photos();
    void read_anew();
    Sequence show_pages();
    Sequence draw_cards();
    Sequence open_phones_picker();

    void answer(std::string_view text, bool first);  // whatever the crow asks
    void skip_the_first_story();
    [[nodiscard]] bool shows_text(std::string_view text) const;  // in the speech bubble
    void verify(bool value, const std::string& label);
    void capture(const std::string& name);
    [[nodiscard]] bool cup_is_back() const;
    [[nodiscard]] Pause comes_to_rest(Ref<Control> control);
    Sequence tap_control(Ref<Button> control);
    Sequence press(std::string id);  // a button of the open page
    void finish(const std::string& filename);

    static Image test_photo();

    // While one lives, nothing can be saved.
    class NoSaving;

    Gameplay* gameplay_;
    std::map<std::string, bool> checks_;
    std::string folder_;
    double now_value_ = 0.0;
    Json collection_trace_ = Json::array();  // every change of the photos
    std::string last_checked_ = "the start";
};
