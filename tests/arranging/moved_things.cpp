// Takes everything in the room up, moves, turns and puts it back, puts it away and fetches it, as a
// finger does, and tells what went astray:
//
//     moved_things things [lying]
//     moved_things crow [thing=snow_globe] [step=0.08]
//     moved_things goods [order=1] [only=set_beanbag,wall_l] [year] [things]
//
// `things` tells for each how many points it leapt when it was taken and strayed from the finger
// that led it about, and how far from its place it was offered again. `crow` holds a thing over the
// crow all over the desk and tells how long the crow stayed inside. `goods` buys everything, leaves
// each where it is offered, and tells where that was, which ways it closed, what it reaches into
// and where the crow is hidden since. Each `order` but 0 is another one. With `year` the room
// becomes one of more than a year, with clothes, hangings, photos, a diary and each talk heard, for
// whoever wants to open it.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <random>
#include <set>

#include "arranging/room_faults.h"
#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "features/collection/collection_service.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/edit_mode/edit_mode.h"
#include "features/edit_mode/room_things.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/window/hanging_decor.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/held_thing.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/placement_map.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "support/played_room.h"
#include "ui/tokens.h"

namespace {

constexpr float TAKES_PT = 12.0f;  // so far a finger goes until the thing comes along

// A played room with a single finger. take() sets finger_, the last touched point on the screen,
// and held_, the spot of the thing beneath it; lead(), off_finger() and lead_about() measure
// against these two and make sense only while a thing is held.
class Hand : PlayedRoom {
public:
    Hand(bool lying, std::vector<std::string> switches)
        : PlayedRoom({.switches = std::move(switches),
                      .tool_run = true,
                      .screen = lying ? Vec2{1950, 900} : Vec2{900, 1950}}) {
        settle_in();
        // Screen and window are swapped together when lying, so their ratio stays at about 2.3
        // either way, as in 900 to 390 and 1950 to 845.
        const Vec2 phone = lying ? Vec2{845, 390} : Vec2{390, 845};
        device().set_window_size(phone);
        tree->resize(tree->content_size(), phone);
        run(1.0);
        // Things without a name in the catalogue are passed over, as there is nothing to own for
        // them.
        for (const RoomThings::Item& item : gameplay->things->room_items())
            if (const std::string sold = gameplay->things->catalog_of(item.id); !sold.empty())
                own(sold);
        gameplay->edit_mode->begin();
        run(0.5);
    }

    void move_all() {
        // buy_all() leaves edit mode, and `things` may follow `goods` in the same run, so it is
        // begun again here.
        gameplay->edit_mode->begin();
        run(0.5);
        std::printf("%-26s %6s %6s  %-18s %-18s %s\n", "thing", "leaps", "strays", "put back",
                    "turned", "fetched");
        std::vector<float> leaps, strays;
        for (const RoomThings::Item& item : gameplay->things->room_items()) {
            const auto* thing = placement().thing(item.id);
            if (item.stored || !thing || !thing->node || !thing->node->visible_in_tree())
                continue;
            std::printf("%-26s ", item.id.c_str());
            if (!take(item.id)) {
                std::printf("is not taken%s%s\n", placement().active ? ", but another" : "",
                            gameplay->inspection->world_input_allowed() ? "" : ": covered");
                // The finger is still down after a failed take, and another thing may hang on it.
                // Both are cleared away, or the next thing would start with a touch and a
                // placement left over.
                touch(finger_, false);
                if (placement().active)
                    placement().cancel();
                run(0.3);
                continue;
            }
            lead_about();
            leaps.push_back(leap_);
            strays.push_back(stray_);
            std::printf("%6.0f %6.0f  %-18s", leap_, stray_, standing());
            if (placement().candidate && !placement().candidate->valid())
                std::printf("(%s, %s)", placement().candidate->blocker_id.c_str(),
                            placement().candidate->surface_id.c_str());
            // One turn is judged and three more follow, four in all before confirm(). With quarter
            // turns the thing is back at the angle it had.
            placement().rotate_item();
            std::printf(" %-18s", standing());
            for (int i = 0; i < 3; ++i)
                placement().rotate_item();
            // A refused place must not leave the placement active, since fetch() and the next
            // thing begin their own.
            if (!placement().confirm())
                placement().cancel();
            run(0.5);
            fetch(item.id);
        }
        if (leaps.empty())
            return;
        std::printf("%zu things; the farthest leap %.0f points, the farthest stray %.0f\n",
                    leaps.size(), std::ranges::max(leaps), std::ranges::max(strays));
    }

    void press_the_crow(const std::string& id, float step) {
        CrowBehavior& crow = *gameplay->behavior;
        // Keeps the crow from setting off by itself, so that what is timed is its way out from
        // under the thing. It is not switched on again afterwards.
        crow.brain->enabled = false;
        const PlacementSurface& desk = *placement().surface("desk");
        std::vector<float> seconds;
        // Begins one step inside the edge: across a width from 0 to 0.3, a step of 0.08 tries
        // 0.08, 0.16 and 0.24.
        for (float u = desk.lo().x + step; u < desk.hi().x; u += step) {
            for (float v = desk.lo().y + step; v < desk.hi().y; v += step) {
                const Vec3 at = desk.frame(*room).at({u, v}) + UP * 0.0055f;
                if (crow.is_moving() || !crow.may_stand(at))
                    continue;
                crow.locomotion->restore_pose(at, 0.7f);
                crow.idle();
                // The view follows the crow to each spot, and the run after it lets things settle
                // before the placement begins.
                gameplay->inspection->rig().look_at_room_point(at);
                run(0.6);
                placement().begin(id);
                // Replaces whatever place begin() offered with the very spot where the crow
                // stands.
                placement().set_candidate(
                    placement().evaluate({.id = id, .surface_id = "desk", .uv = {u, v}}));
                if (placement().candidate->valid()) {
                    // Copied once, because only the crow is meant to move while the time is taken.
                    const Box taken = placement().candidate->occupied;
                    float inside = 0.0f;
                    // Counts in sixtieths of a second until the crow's body is clear of the thing.
                    // The bound keeps a crow that never leaves from holding up the run; such a
                    // place shows up as about 6 seconds.
                    while (inside < 6.0f && crow.body_at(crow.position()).overlaps(taken, 0.0f)) {
                        run(1.0 / 60);
                        inside += 1.0f / 60;
                    }
                    seconds.push_back(inside);
                    if (inside > 0.8f)
                        std::printf("%5.2f %5.2f  %.2f s\n", at.x, at.z, inside);
                }
                placement().cancel();
                // A crow still walking would make the check above skip the next spot.
                until([&] { return !crow.is_moving(); });
            }
        }
        // The median and the worst below are read by index and need this order. For an even number
        // the upper middle counts: of four times, the third.
        std::ranges::sort(seconds);
        if (seconds.empty())
            return;
        const auto below = [&](float most) {
            return std::ranges::count_if(seconds, [&](float s) { return s <= most; });
        };
        std::printf(
            "%zu places: median %.2f s, worst %.2f s; within half a second %td, within one %td\n",
            seconds.size(), seconds[seconds.size() / 2], seconds.back(), below(0.5f), below(1.0f));
    }

    // `order` 0: as the shop lists them.
    void buy_all(unsigned order, const std::vector<std::string>& only) {
        gameplay->edit_mode->end();
        Json profile = gameplay->session->snapshot();
        // Edits a copy of the profile, which counts only once it is committed. The sum is there so
        // that the purse does not decide what can be bought.
        profile.edit("wallet").set("peanuts", 100'000);
        gameplay->session->commit_snapshot(profile);
        const auto* map = gameplay->placement->find<PlacementMap>(PlacementMap::NODE);
        for (std::size_t i = 0; map && i < map->ways.size(); ++i)  // players' builds have none
            if (map->ways[i].open())
                open_ways_.push_back(&map->ways[i]);
        std::printf("%zu ways are open\n", open_ways_.size());
        // Run before anything is bought, this tells the faults the room has already and remembers
        // them, so later calls name only what a purchase added.
        tell_faults();

        std::vector<std::string> wanted;
        for (const CatalogItem& item : gameplay->shop->catalog)
            if (item.available && !item.fixed && !gameplay->shop->owns(item.id) &&
                (item.kind == CatalogItem::Kind::PLAIN || item.kind == CatalogItem::Kind::ROOM))
                wanted.push_back(item.id);
        // The two nails are no goods but places to hang something; they join the list so that they
        // are shuffled among the purchases.
        for (const char* nail : {"wall_l", "wall_r"})
            wanted.emplace_back(nail);
        // Takes the place of the whole list, nails included, and skips the checks above. Names
        // given this way are still shuffled.
        if (!only.empty())
            wanted = only;
        // The order number is the seed, so the same number gives the same order again, and a fault
        // found with it can be repeated.
        if (order > 0)
            std::shuffle(wanted.begin(), wanted.end(), std::mt19937(order));
        std::map<std::string, int> on;
        int bought = 0;
        for (const std::string& id : wanted) {
            // A nail has to be sorted out before the lookup below, which expects the name of an
            // article in the shop.
            if (HangingDecor::slot(id)) {
                gameplay->shop->hang_buy("hang_wind_chime");
                std::printf("%-26s %s\n", id.c_str(),
                            gameplay->shop->hang_decor(id, "hang_wind_chime") ? "has a chime"
                                                                              : "stays free");
                tell_faults();
                continue;
            }
            const CatalogItem& item = *gameplay->shop->item(id);
            if (!gameplay->shop->purchase(id).ok)
                continue;
            ++bought;
            // A set is paid for once and set down piece by piece. One of four pieces adds 1 to the
            // things bought and up to 4 to the counts by surface.
            const bool set = item.kind == CatalogItem::Kind::ROOM;
            for (const std::string& piece : set ? item.pieces : std::vector{id})
                if (const std::string surface = place_new(piece); !surface.empty())
                    ++on[surface];
        }
        std::printf("%d bought, %zu ways are open\n", bought, open_ways_.size());
        for (const auto& [surface, count] : on)
            std::printf("%-16s %d\n", surface.c_str(), count);
    }

    // What else gathers in four hundred days.
    void remember_a_year() {
        PrivacyConsent::accept();
        for (const CatalogItem& item : gameplay->shop->catalog) {
            // Takes what buy_all() leaves aside along with the sets; what is already owned or
            // cannot be paid is skipped once the purchase fails. After `goods` the purse has been
            // filled.
            if (item.kind == CatalogItem::Kind::PLAIN || !gameplay->shop->purchase(item.id).ok)
                continue;
            // buy_all() passes fixed articles over, so they get their place here.
            if (item.fixed)
                gameplay->things->begin_item_placement(item.id);
            gameplay->shop->set_worn(item.id, true);
        }
        for (const auto& [slot, item] :
             {std::pair("wall_l", "hang_wind_chime"), std::pair("wall_r", "hang_star_pendant")}) {
            gameplay->shop->hang_buy(item);
            gameplay->shop->hang_decor(slot, item);
        }
        // Has to come before the collection is read below: that copy is dated and written back
        // whole, and photos imported later would be missing from it.
        take_photos();
        const std::int64_t now = gameplay->session->clock.now_unix();
        remember_talks(now);
        Json collection = gameplay->session->section("collection");
        // 135,000 seconds lie between two entries, so the oldest of the 250 is about 389 days old.
        // The number, padded to 32 hex digits, gives each a key of its own.
        for (int i = 0; i < 250; ++i)
            collection.edit("entries").set(
                format("%032x", i),
                Json::object({{"at", now - i * 135'000}, {"text", "下了一天雨，泡了一壶茶。"}}));
        int taken = 0;
        // Walks over a copy, because the loop changes the photos in the collection itself. With
        // 300 photos 115,000 seconds apart, the last one visited is dated about 398 days back.
        for (const auto& [id, photo] : Json(collection["photos"]).entries())
            collection.edit("photos").edit(id).set("added_at", now - taken++ * 115'000);
        // Writes this one section only, so the talks that remember_talks() committed before stay
        // as they are.
        gameplay->session->commit_sections({{"collection", collection}});
        std::printf(
            "./run --offscreen --portrait --start-time=2026-05-31T13:00 --zone=480 "
            "--user-dir=%s\n",
            arguments().user_dir.c_str());
    }

private:
    std::string place_new(const std::string& id) {
        gameplay->things->begin_item_placement(id);
        run(0.5);
        // A copy, since the place is still needed for the report after confirm() has ended the
        // placement.
        const auto at = placement().candidate;
        if (!placement().active || !placement().confirm()) {
            std::printf("%-26s finds no place\n", id.c_str());
            // An empty name tells buy_all() to count no surface; the cancel leaves the way free
            // for the next thing.
            placement().cancel();
            return "";
        }
        run(1.5);
        const Vec3 place = at->occupied.center();
        std::printf("%-26s %-14s %5.2f %5.2f %5.2f", id.c_str(), at->surface_id.c_str(), place.x,
                    place.y, place.z);
        // A way that has closed is struck from the list, so it is told once, with the thing after
        // which it was first found closed. erase() gives the next position, which is why only the
        // other branch steps on.
        for (auto way = open_ways_.begin(); way != open_ways_.end();) {
            if ((*way)->open()) {
                ++way;
                continue;
            }
            std::printf("  closes %s to %s", (*way)->who.c_str(), (*way)->to.c_str());
            way = open_ways_.erase(way);
        }
        if (!gameplay->inspection->rig().can_show(place))
            std::printf("  beyond every gaze");
        std::printf("\n");
        tell_faults();
        return at->surface_id;
    }

    // Those that are new.
    void tell_faults() {
        for (const auto& [pair, cm] : faults_.crossings())
            if (crossings_.insert(pair).second)
                std::printf("    %s reaches into %s, %.0f cm high\n", pair.first.c_str(),
                            pair.second.c_str(), cm);
        for (const auto& [place, share] : faults_.hidden_places()) {
            // A place not yet known starts at 0, so any share is news. From 20 % to 50 % is told,
            // a fall to 10 % is only noted, and a later rise to 30 % is told again.
            float& before = hidden_[place];
            if (share > before)
                std::printf("    %.0f %% of the crow are hidden at %s\n", 100.0f * share,
                            place.c_str());
            before = share;
        }
    }

    void remember_talks(std::int64_t now) {
        Json profile = gameplay->session->snapshot();
        const std::int64_t met_at = now - std::int64_t{400 * 86'400};
        for (const char* event : {"met", "box_opened", "onboarding_done", "first_petted",
                                  "plant_harvested", "breath_learned", "tea_learned"})
            profile.edit("events").set(event, Json::object({{"at", met_at}}));
        profile.edit("identity").set("crow_name", "豆豆");
        profile.edit("identity").set("player_name", "阿文");
        const auto& topics = gameplay->director->content->topics.entries();
        std::int64_t told = 0;
        for (const auto& [id, topic] : topics) {
            // Spreads the talks evenly over 390 days from the first meeting, so the last lies at
            // least ten days back. Of 100 topics, the 51st falls on day 195. Multiplying before
            // dividing keeps whole numbers from rounding each step to 0.
            const std::int64_t at =
                met_at + std::int64_t{390 * 86'400} * told++ / std::ssize(topics);
            profile.edit("dialogue")
                .edit("seen_topics")
                .set(id, Json::object({{"count", 1},
                                       {"first_at", at},
                                       {"last_at", at},
                                       {"version", topic["version"].to_int(1)}}));
        }
        gameplay->session->commit_snapshot(profile);
    }

    void take_photos() {
        constexpr const char* FRAMED[]{"photo_left", "photo_right", "polaroid", "frame_stand_01",
                                       "poster_frame_01"};
        CollectionService& collection = *gameplay->collection;
        const std::string picked = user_path("picked.jpg");
        for (std::size_t i = 0; i < 300; ++i) {
            // Only the first five are large and go into frames; the other 295 are small, which
            // keeps drawing and encoding them short.
            const bool framed = i < std::size(FRAMED);  // as large as phones take them
            Image photo(framed ? 4000 : 640, framed ? 3000 : 480, Image::Format::RGB);
            for (int y = 0; y < photo.height; ++y)
                for (int x = 0; x < photo.width; ++x) {
                    photo.at(x, y)[0] = static_cast<std::uint8_t>(255 * x / photo.width);
                    photo.at(x, y)[1] = static_cast<std::uint8_t>(255 * y / photo.height);
                    photo.at(x, y)[2] = static_cast<std::uint8_t>(i);
                }
            // Each round overwrites the same file, and it is removed at the end, so a photo has to
            // be imported before the next one is written.
            Files().write(picked, encode_jpeg(photo, 0.9f));
            const std::string id = collection.import_photo(picked).id;
            if (framed)
                collection.bind_frame(FRAMED[i], id);
        }
        Files().remove(picked);
    }

    [[nodiscard]] Placement& placement() const { return *gameplay->placement; }
    // How much one point measures on the screen. Distances given in points are multiplied by it,
    // measured ones divided by it before they are printed.
    [[nodiscard]] float pt() const { return Tokens::pt(*gameplay->edit_mode, 1.0f); }

    [[nodiscard]] const char* standing() const {
        // No candidate at all is told apart from one that is refused, which gives the code of its
        // reason.
        const auto& at = placement().candidate;
        return !at ? "nowhere" : at->valid() ? "stands" : PlacementEvaluation::code_of(at->reason);
    }

    // Tells how much farther the thing went than the finger did.
    void lead(Vec2 to) {
        const Vec2 thing = on_screen(placement().held()->seen_pose() * held_);
        // Measured before drag(), which overwrites finger_. If the finger goes 12 points and the
        // thing 30, the leap is 18; a thing that lags behind gives a negative number and leaves
        // leap_ as it was.
        const float way = distance(to, finger_);
        drag(to);
        const Vec2 now = on_screen(placement().held()->seen_pose() * held_);
        leap_ = std::max(leap_, (distance(thing, now) - way) / pt());
    }

    void drag(Vec2 to) {
        InputEvent event{.kind = InputEvent::Kind::drag, .position = to, .pressed = true};
        // Needs the old finger_, so it comes before the new point is stored; the other way round
        // each move would be 0 long.
        event.relative = to - finger_;
        finger_ = to;
        tree->dispatch(event);
        run(1.0 / 60);
    }

    // Where one sees it, a finger takes it.
    bool take(const std::string& id) {
        const auto* thing = placement().thing(id);
        const Transform pose = PlacementJudge::pose_of(*thing);
        CameraRig& rig = gameplay->inspection->rig();
        rig.look_at_room_point(pose * thing->box.center());
        // The camera has to come to rest first, because everything below is worked out from where
        // the thing appears on the screen.
        run(1.5);
        // Starts as an empty rectangle at the middle and grows to hold all eight corners of the
        // box.
        Rect shown = {on_screen(pose * thing->box.center()), {}};
        for (int i = 0; i < 8; ++i)
            shown = shown.merged({on_screen(pose * thing->box.corner(i)), {}});
        finger_ = Vec2::none();
        float nearest = HUGE_VALF;
        // Tries the middles of 15 by 15 cells, from 1/30 to 29/30 of each side, and keeps the one
        // nearest the centre where a touch would really meet this thing. Number 112 is column 7,
        // row 7, the exact centre.
        for (int i = 0; i < 15 * 15; ++i) {
            const Vec2 share{(0.5f + static_cast<float>(i % 15)) / 15.0f,
                             (0.5f + static_cast<float>(i / 15)) / 15.0f};
            const Vec2 point = shown.position + shown.size * share;
            const float off = distance(point, shown.center());
            if (off < nearest && gameplay->inspection->target_at(point) == id)
                nearest = off, finger_ = point;
        }
        if (!finger_.finite())  // where its dot is drawn, though something hides it
            finger_ = point_of(id);
        const Camera& camera = *SpaceWorld::main(*tree).camera();
        const Ray ray = camera.ray(finger_);
        const Vec3 middle = pose * thing->box.center();
        // The spot on the finger's ray level with the middle of the box, turned into the thing's
        // own space. There it stays the same while the thing moves, so its pose times held_ tells
        // where that spot has gone.
        held_ = pose.inverse() * ray.at(dot(middle - ray.from, ray.direction));
        touch(finger_, true);
        run(0.05);
        // Pulls far enough to the right for the touch to become a drag; lead_about() takes the
        // same stretch back at the end.
        drag(finger_ + Vec2{TAKES_PT * pt(), 0.0f});
        // Another thing may have been nearer the finger, so an active placement alone is not
        // enough.
        return placement().active && placement().selected_id == id;
    }

    [[nodiscard]] float off_finger() const {
        return distance(on_screen(placement().held()->pose() * held_), finger_) / pt();
    }

    void lead_about() {
        const Vec2 from = finger_;
        // The distance right after the taking counts as well, so a thing that starts off the
        // finger is noticed even if it follows evenly from then on.
        leap_ = 0.0f, stray_ = off_finger();
        constexpr int STEPS = 60;
        for (int i = 1; i <= STEPS; ++i) {
            const float turn = 2.0f * PI * static_cast<float>(i) / STEPS;
            // A circle of 25 points radius that begins and ends at the starting point, since the
            // cosine less 1 is 0 there; halfway round it is 50 points to the left. Each of the 60
            // steps is about 2.6 points long.
            lead(from + Vec2{std::cos(turn) - 1.0f, std::sin(turn)} * 25.0f * pt());
            stray_ = std::max(stray_, off_finger());
        }
        // Undoes the pull from take(), so the finger lets go where it first touched and the thing
        // should be back at its place.
        lead(from - Vec2{TAKES_PT * pt(), 0.0f});
        touch(finger_, false);
        run(0.1);
    }

    void fetch(const std::string& id) {
        // Read before the thing is put away, as the distance below compares the new offer with
        // this place.
        const Vec3 before = placement().thing(id)->node->global_position();
        const RoomThings::Result stored = gameplay->things->store_item(id);
        if (!stored.ok) {
            std::printf(" %s\n", std::string(stored.code).c_str());
            return;
        }
        run(0.3);
        gameplay->things->begin_item_placement(id);
        run(0.5);
        // A candidate may come without a transform, and then there is no distance to tell.
        if (const auto& at = placement().candidate; at && at->transform)
            std::printf(" %.2f m away %s\n", distance(at->transform->origin, before), standing());
        else
            std::printf(" nowhere %s\n", placement().active ? "" : "and refused");
        // Either way the placement is closed, so the next thing in move_all() finds none open.
        if (!placement().confirm())
            placement().cancel();
        run(0.3);
    }

    // Needs gameplay to be set by the PlayedRoom base, which is built before the members;
    // settle_in() runs only after this.
    RoomFaults faults_{*gameplay};
    std::vector<const PlacementMap::Way*> open_ways_;
    std::set<std::pair<std::string, std::string>> crossings_;
    std::map<std::string, float> hidden_;  // of the crow at its places

    Vec2 finger_;
    Vec3 held_;  // the spot that the finger took, in the thing's own space
    float leap_ = 0.0f, stray_ = 0.0f;
};

}  // namespace

int main(int count, char** words) {
    const auto words_of = [](const std::string& list) {
        const auto parts = split(list, ',');
        // An empty option has to give an empty list, because buy_all() takes any name in it as a
        // replacement for all its goods.
        return list.empty() ? std::vector<std::string>{}
                            : std::vector<std::string>(parts.begin(), parts.end());
    };
    const FilmWords given(count, words);
    const auto said = [&](const char* word) { return std::ranges::count(given.names, word) > 0; };
    const OwnFolder folder("moved_things");
    Arguments own;
    own.user_dir = folder.path;
    // Set before the Hand is built, so that the room starts in this folder. The folder is declared
    // earlier and therefore outlives the hand.
    set_arguments(own);
    Hand hand(said("lying"), said("goods") ? std::vector<std::string>{"--economy", "--portrait"}
                                           : std::vector<std::string>{});
    // The order here is fixed, however the words are given: the goods come first, so the year, the
    // crow and the things meet a room that is already full.
    if (said("goods"))
        hand.buy_all(static_cast<unsigned>(given.number("order", 0.0f)),
                     words_of(given.text("only", "")));
    if (said("year"))
        hand.remember_a_year();
    if (said("crow"))
        hand.press_the_crow(given.text("thing", "snow_globe"), given.number("step", 0.08f));
    if (said("things"))
        hand.move_all();
    return 0;
}
