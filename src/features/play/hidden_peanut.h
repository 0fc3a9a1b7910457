#pragma once

#include <string>

#include "platform/base/random.h"
#include "platform/space/space_node.h"
#include "room/touch.h"

class DialogueDirector;
struct Household;
class PlayHub;

// Now and then the crow hides a peanut and tells nobody where. A hill under its blanket or a tip
// that peeks out gives it away, and a touch digs it out. Talks decide when one is hidden.
class HiddenPeanut final : public Node, public DirectHandler {
public:
    void bind(Household& gameplay, PlayHub& games);

    bool tap(Vec2 point) override;
    void find(bool by_player);

    [[nodiscard]] bool to_be_found() const { return clue_ && !finding_; }
    [[nodiscard]] Vec3 place() const;                                // of what gives it away
    [[nodiscard]] const std::string& spot() const { return spot_; }  // its id
    [[nodiscard]] Vec3 beside() const;                               // where the crow can reach it

protected:
    void process(double dt) override;

private:
    void hide();
    [[nodiscard]] std::string gift_id() const;  // it is paid under this name, and only once
    void show_clue(Vec3 at, bool under_blanket);
    void add_hill();
    void take_away();
    Sequence dig_out(bool by_player);

    Household* gameplay_ = nullptr;
    DialogueDirector* director_ = nullptr;
    Ref<SpaceNode> clue_, peanut_, hill_;
    std::string spot_;
    bool finding_ = false;
    double look_s_ = 0.0;  // until the next try to hide it in view
    Random random_;
};
