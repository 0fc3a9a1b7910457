/*
 * Sets a player before the planter and plays a day's rewards there, with what the purse must hold
 * at each moment. begin_day() lays down the profile that the table of steps() starts from; each
 * step then acts, is waited for through `reached`, and has its `purse` to be compared with the
 * profile. The steps need their order, as each goes on from what the one before has left. Watering
 * goes through real touches on the bed, by wipe() and water_all().
 */
#pragma once

#include <functional>
#include <vector>

#include "core/game_session.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/plant_care.h"
#include "features/garden/watering_mode.h"
#include "features/play/hidden_peanut.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/room_director.h"
#include "room/inspection.h"
#include "support/played_room.h"
#include "ui/stone_widget.h"

// A player in front of the planter, with two golden drops.
class PlayedGarden : protected PlayedRoom {
protected:
    PlayedGarden() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(0.5);
        know_player(2);
        gameplay->inspection->activate("peanut");
        run(1.0);
    }

    // On the earth itself, in shares of the bed: the hint asks for no more.
    [[nodiscard]] Vec2 finger_at(Vec2 share) const {
        return on_screen(gameplay->planter->to_global(watering->bed().at(share)));
    }
    // One stroke from left to right at the height `down`, some twenty moves of three frames each,
    // so about two seconds. It stops early once the can no longer waters; the finger is lifted
    // even then, or it would stay down for the next touch.
    void wipe(float down) {
        touch(finger_at({0.0f, down}), true);
        for (float x = 0.0f; x <= 1.0f && watering->waters(); x += 0.05f) {
            InputEvent move;
            move.kind = InputEvent::Kind::drag;
            move.position = finger_at({x, down});
            tree->dispatch(move);
            run(0.1);
        }
        touch(finger_at({1.0f, down}), false);
    }
    void water_all() {
        // Six strokes at most, so that a bed which never gets wet ends the loop and shows as a
        // step that is not reached.
        for (int i = 0; i < 6 && watering->waters(); ++i)
            wipe(0.5f);
    }
    [[nodiscard]] std::int64_t drops() const {
        return gameplay->session->view("wallet")["golden_drops"].to_int();
    }

    // What must never be wrong, whenever the app ends.
    struct Purse {
        // `unformed` counts drops whose stone has yet to form. They are in `drops` already: in the
        // ritual it falls from 2 to 0 while `drops` stays at 2.
        std::int64_t peanuts = 0, drops = 0, unformed = 0;

        static Purse of(const Json& profile) {
            return {profile["wallet"]["peanuts"].to_int(),
                    profile["wallet"]["golden_drops"].to_int(),
                    profile["metadata"]["unformed_drops"].to_int()};
        }
        bool operator==(const Purse&) const = default;
    };
    struct Step {
        const char* name;
        Purse purse;  // once it is reached
        std::function<bool()> reached;
        // Does nothing by default, for steps that come by themselves as time runs on.
        std::function<void()> act = [] {};
    };
    // All rewards of a day, one after another.
    void begin_day() {
        // Leaves the golden drops alone, so the two from the constructor stand and the first step
        // finds {5, 2, 2}.
        Json profile = gameplay->session->snapshot();
        profile.edit("wallet").set("peanuts", 5);
        profile.edit("metadata").set("unformed_drops", 2);
        gameplay->session->commit_snapshot(profile);
    }
    // Rewards are booked whole, before their show is over: the first pull brings all 20 peanuts, 5
    // to 25, with two plants still to come, and digging out the hidden one brings 3 more. The drop
    // is paid only when the water has sunk in, not while the can pours. The steps hold on to the
    // present HarvestPop, so after open_again() they have to be asked for anew.
    [[nodiscard]] std::vector<Step> steps() {
        const auto waiting = [this] { return gameplay->companionship->unformed_drops(); };
        HarvestPop& harvest = *gameplay->harvest;
        return {
            {"the ritual begins",
             {5, 2, 2},
             [this] { return gameplay->world->find("StoneRitual") != nullptr; },
             [this] { gameplay->stone_counter->widget->form_requested.emit(); }},
            {"the first stone is home", {5, 2, 1}, [=] { return waiting() == 1; }},
            {"the second is", {5, 2, 0}, [=] { return waiting() == 0; }},
            {"the stone flies to the can",
             {5, 2, 0},
             [this] { return watering->waters(); },
             [this] { gameplay->plant_care->run("peanut"); }},
            {"half is wet",
             {5, 2, 0},
             [this] { return watering->waters(); },
             [this] { wipe(0.5f); }},
            {"all is wet",
             {5, 2, 0},
             [this] { return !watering->waters(); },
             [this] { water_all(); }},
            {"it has sunk in", {5, 1, 0}, [this] { return drops() == 1; }},
            {"the can is gone", {5, 1, 0}, [this] { return !watering->active(); }},
            {"the first plant is pulled",
             {25, 1, 0},
             [&harvest] { return harvest.remaining() == 2; },
             [this, &harvest] {
                 // The ripe plants get six frames in the room before the first is pulled.
                 gameplay->garden->ripen_for_first_harvest();
                 run(0.2);
                 harvest.pull();
             }},
            {"the second is", {25, 1, 0}, [&harvest] { return harvest.remaining() == 1; }},
            {"the earth has closed", {25, 1, 0}, [&harvest] { return !harvest.harvestable(); }},
            {"a peanut is hidden",
             {25, 1, 0},
             [this] { return gameplay->first_below<HiddenPeanut>()->to_be_found(); },
             [this] {
                 gameplay->inspection->return_to_room();
                 gameplay->director->hide_peanut_now();
             }},
            {"it is dug out",
             {28, 1, 0},
             [this] { return !gameplay->first_below<HiddenPeanut>()->to_be_found(); },
             [this] { gameplay->first_below<HiddenPeanut>()->find(true); }},
            {"it is gone",
             {28, 1, 0},
             [this] { return gameplay->director->hidden_peanut().is_null(); }},
        };
    }

    // Found once PlayedRoom has opened the room, and before the constructor's body runs. It
    // belongs to that tree: after open_again() it has to be looked up again before anything here
    // uses it.
    WateringMode* watering = gameplay->first_below<WateringMode>();
};
