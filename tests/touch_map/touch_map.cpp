// Touches the whole picture of the furnished room and tells what answers where:
//
//     touch_map [lying] [gazes=5] [open] [player=FOLDER]
//
// For each thing it prints how much of what is seen of it answers as it, and the largest square, in
// points, in which a finger meets nothing else. It looks from one end of the room to the other,
// in `gazes` steps, and once more with the gaze up at what hangs high. `open` also taps the middle
// of that square and tells what opens.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/space/glimpse.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/finger_aim.h"
#include "room/inspection.h"
#include "scenes/main_scene.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "ui/tokens.h"

namespace {

// What was found out about one thing. seen and itself are counts of samples summed over all gazes,
// while the other fields describe the single gaze that gave the largest square.
struct Answers {
    int seen = 0, itself = 0;
    float square_pt = 0.0f;  // the largest with nothing else in it
    Vec2 across_pt;          // from its middle to where others begin
    int fingertip = 0;       // percent of a fingertip there that answers as it
    // In pixels of the picture, and true only while the room is seen at the gaze kept below.
    Vec2 middle;
    Vec2 gaze;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords film(count, words);
    const auto said = [&](const char* word) { return std::ranges::count(film.names, word) > 0; };
    const Vec2 screen = said("lying") ? Vec2{1950, 900} : Vec2{900, 1950};

    Arguments given;
    given.tool_run = true;
    given.user = {"--portrait"};
    const OwnFolder folder("touch_map");
    // Without player= the run keeps its data in a folder of its own, so what it commits to the
    // session doesn't touch a player's folder.
    given.user_dir = film.text("player", folder.path.c_str());
    set_arguments(given);
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1781082000.0});
    SceneTree tree;
    tree.root().make<CanvasStage>("CanvasStage");
    tree.resize(screen, screen);
    Node& room = tree.root().add(make_main_scene());
    // Moves the clock before the tree, so a frame sees the time it belongs to. A span is rounded
    // up to whole frames: 0.07 s takes three of a thirtieth.
    const auto run = [&](double seconds) {
        for (double passed = 0.0; passed < seconds; passed += 1.0 / 30) {
            Clock::advance(1.0 / 30);
            tree.frame(1.0 / 30);
        }
    };
    run(0.1);
    // The picture is 900 by 1950 pixels while the window is 390 by 845 points, about 2.3 pixels to
    // a point. The tree is resized again so that it takes up this ratio.
    device().set_window_size(said("lying") ? Vec2{845, 390} : Vec2{390, 845});  // in points
    tree.resize(screen, device().screen().window);
    run(0.1);
    Gameplay& gameplay = *room.find<Gameplay>("Gameplay");
    // The section is read first and handed back with two values changed, so its other values stay
    // as they were.
    Json events = gameplay.session->section("events");  // the crow has moved in
    events.set("onboarding_done", 1767225600);
    events.set("box_opened", 1767225600);
    gameplay.session->commit_sections({{"events", events}});
    room.find<SpaceNode>("CrowAnchor")->set_visible(true);
    run(0.5);

    Inspection& inspection = *gameplay.inspection;
    CameraRig& rig = inspection.rig();
    const SpaceWorld& space = SpaceWorld::main(tree);
    const float pt = Tokens::scale(*space.camera());
    // One look at the whole picture, with six samples from the middle of a fingertip to its edge.
    const int reach = Surroundings().reach();
    const FingerAimTuning tuning;
    // The distance between two samples in pixels: half a fingertip's width, shared out over the
    // samples from its middle to its edge.
    const float step = pt * tuning.fingertip_pt / 2.0f / static_cast<float>(tuning.samples);
    // Half the side of a square grid that covers the longer side of the picture. The extra reach
    // is a margin, so the neighbourhood of a cell at the picture's edge still lies inside the
    // grid.
    const int half = static_cast<int>(std::max(screen.x, screen.y) / 2.0f / step) + reach;
    const int side_cells = 2 * half + 1;
    const auto hides = [&](const Visual& visual, const Material* material) {
        return hides_things(inspection.registry(), visual, material);
    };

    // Reading with [] makes an entry of zeros for a new name. Cells where nothing answers go under
    // the empty name.
    std::map<std::string, Answers> all;
    const int gazes = static_cast<int>(film.number("gazes", 5.0f));
    // The wanted angles are cut to what the rig allows before the pose is applied, so the picture
    // is one that a player can reach.
    const auto look = [&](Vec2 angles) {
        rig.room_angles = angles;
        rig.clamp_view();
        rig.apply_pose(1.0f);
    };
    // The first half of the turns looks level, the second goes over the same sides with the gaze
    // up.
    for (int turn = 0; turn < 2 * gazes; ++turn) {
        const float step_of = static_cast<float>(turn % gazes);
        // Spreads the gazes evenly from -1 to 1: five of them give -1, -0.5, 0, 0.5 and 1. A
        // single gaze looks straight ahead, which also avoids a division by zero.
        const float side = gazes == 1 ? 0.0f : 2.0f * step_of / (gazes - 1.0f) - 1.0f;
        const Vec2 gaze{side * rig.yaw_limit(), turn < gazes ? 0.0f : rig.tuning.room_look_up};
        look(gaze);
        std::vector<const Inspection::Entry*> seen;
        const Visual* last = nullptr;
        const Inspection::Entry* last_owner = nullptr;
        Glimpse(space, screen / 2.0f, step * half, half, hides)
            .each([&](const Glimpse::Sample& sample, Vec2) {
                // Neighbouring samples often meet the same visual, so its owner is looked up again
                // only when the visual changes. A sample that meets nothing leaves the remembered
                // one in place.
                if (sample.visual && sample.visual != last)
                    last_owner = owner_of(inspection.registry(), *(last = sample.visual));
                // One entry for each sample, also where nothing is met. The sums below read this
                // list as rows of side_cells, so a skipped sample would shift whatever follows it.
                seen.push_back(sample.visual ? last_owner : nullptr);
            });
        // The name of what a finger at each cell would reach. It stays empty where nothing
        // answers, in the margin and outside the picture.
        std::vector<std::string> map(seen.size());
        // Starts and ends reach cells from the border, so the window of neighbours below can't
        // leave the list.
        for (int row = reach; row < side_cells - reach; ++row)
            for (int column = reach; column < side_cells - reach; ++column) {
                const Vec2 point =
                    screen / 2.0f +
                    Vec2{static_cast<float>(column - half), static_cast<float>(row - half)} * step;
                if (point.x < 0 || point.y < 0 || point.x > screen.x || point.y > screen.y)
                    continue;
                Surroundings around;
                for (int down = -reach; down <= reach; ++down)
                    for (int right = -reach; right <= reach; ++right)
                        if (const auto* entry = seen[static_cast<std::size_t>(
                                (row + down) * side_cells + column + right)])
                            around.see(*entry, right, down);
                const auto index = static_cast<std::size_t>(row * side_cells + column);
                // What answers is chosen from the whole surroundings, so it may be a neighbour of
                // the thing right under the point.
                if (const auto* entry = around.meant())
                    map[index] = entry->target.target_id;
                if (seen[index]) {
                    Answers& answers = all[seen[index]->target.target_id];
                    // Counts a sample as itself when the thing seen there is also the one that
                    // answers. The difference between the two counts is what its neighbours take
                    // from it.
                    ++answers.seen, answers.itself += map[index] == seen[index]->target.target_id;
                }
            }
        // Each cell holds the side of the largest square of one name whose lower right corner it
        // is. Row 0 and column 0 are left out, since a cell needs its neighbours above and to the
        // left.
        std::vector<int> side_of(map.size());  // of the square that ends at this cell
        for (int row = 1; row < side_cells; ++row)
            for (int column = 1; column < side_cells; ++column) {
                const auto at = [&](int up, int left) {
                    return static_cast<std::size_t>((row - up) * side_cells + column - left);
                };
                const std::string& id = map[at(0, 0)];
                int& square = side_of[at(0, 0)] = 1;
                // A square can grow when the cells above, to the left and between them have the
                // same name; the smallest of their squares limits it. With sides 2, 3 and 2 there,
                // this cell gets 1 + 2 = 3.
                if (map[at(1, 0)] == id && map[at(0, 1)] == id && map[at(1, 1)] == id)
                    square += std::min({side_of[at(1, 0)], side_of[at(0, 1)], side_of[at(1, 1)]});
                Answers& answers = all[id];
                const float size = static_cast<float>(square) * step / pt;
                // Equal sizes don't replace the earlier one, so among equals the first gaze and
                // the first cell found are kept.
                if (size > answers.square_pt) {
                    answers.square_pt = size;
                    // From the corner back to the middle: a side of 4 gives 1.5 cells, so the
                    // middle lies between two cells. The tap uses that exact point, while mx and
                    // my take the whole cell one step back.
                    const float back = static_cast<float>(square - 1) / 2.0f;
                    answers.middle = screen / 2.0f + Vec2{static_cast<float>(column - half) - back,
                                                          static_cast<float>(row - half) - back} *
                                                         step;
                    answers.gaze = gaze;
                    const int mx = column - static_cast<int>(back),
                              my = row - static_cast<int>(back);
                    // The bounds are tested before the map is read, because a line or a fingertip
                    // from the middle may run out of the grid.
                    const auto is = [&](int right, int down) {
                        const int x = mx + right, y = my + down;
                        return x >= 0 && y >= 0 && x < side_cells && y < side_cells &&
                               map[static_cast<std::size_t>(y * side_cells + x)] == id;
                    };
                    // Counts cells in one direction up to the first that answers otherwise, the
                    // middle one included. It ends at the grid's border at the latest, but needs a
                    // direction other than 0, 0.
                    const auto length = [&](int x, int y) {
                        int cells = 0;
                        while (is(cells * x, cells * y))
                            ++cells;
                        return cells;
                    };
                    // Both directions count the middle cell, hence the minus one: 3 to the right
                    // and 2 to the left make 4 cells across.
                    answers.across_pt = Vec2{static_cast<float>(length(1, 0) + length(-1, 0) - 1),
                                             static_cast<float>(length(0, 1) + length(0, -1) - 1)} *
                                        (step / pt);
                    int all_cells = 0, own_cells = 0;
                    for (int y = -tuning.samples; y <= tuning.samples; ++y)
                        for (int x = -tuning.samples; x <= tuning.samples; ++x)
                            if (x * x + y * y <= tuning.samples * tuning.samples)
                                ++all_cells, own_cells += is(x, y);
                    answers.fingertip = 100 * own_cells / all_cells;
                }
            }
    }

    std::printf("%-26s %6s %7s %6s\n", "thing", "seen", "itself", "room");
    for (const Inspection::Entry& entry : inspection.registry()) {
        if (!entry.node || !entry.node->visible())
            continue;
        const std::string& id = entry.target.target_id;
        // A visible thing that no gaze met gets a fresh entry here, so it is printed with zeros
        // and isn't tapped.
        const Answers& answers = all[id];
        std::printf("%-26s %6d %5.0f %% %3.0f pt %3.0f x %3.0f  %3d %%", id.c_str(), answers.seen,
                    answers.seen ? 100.0 * answers.itself / answers.seen : 0.0, answers.square_pt,
                    answers.across_pt.x, answers.across_pt.y, answers.fingertip);
        if (said("open") && answers.square_pt > 0) {
            // The middle was measured at this gaze; from another one the same pixel would show
            // something else.
            look(answers.gaze);
            std::string opened;
            // Gathers every name that is reported while the tap runs, so an answer from a
            // different thing shows up in the table.
            const auto heard = inspection.target_activated.connect(
                [&](const std::string& target, bool) { opened += " " + target; });
            InputEvent event{.kind = InputEvent::Kind::touch, .position = answers.middle};
            event.pressed = true;
            tree.dispatch(event);
            // Holds the finger for three frames, so press and release reach the room in different
            // frames.
            run(0.07);
            event.pressed = false;
            tree.dispatch(event);
            run(1.0);
            std::printf("  answers:%-26s view: %s %s", opened.c_str(), CameraRig::name_of(rig.mode),
                        inspection.active_id.c_str());
            // The listener writes into opened, which ends with this block, so it has to go before
            // then.
            inspection.target_activated.disconnect(heard);
            inspection.return_to_room();
            run(1.0);
            if (!inspection.world_input_allowed()) {  // a page has opened
                InputEvent back{.kind = InputEvent::Kind::key, .pressed = true};
                back.key = Key::escape;
                // Where the return to the room wasn't enough, the escape key is pressed too, so
                // that the next thing is tried from the room again.
                tree.dispatch(back);
                run(1.0);
            }
        }
        std::printf("\n");
    }
    return 0;
}
