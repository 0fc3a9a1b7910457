// Draws pages, menus and buttons over the real room, as a player has them, on one sheet:
//
//     page_views OUT.png room menu settings settings+settings_sound+down ...
//
// A view is a row of words: the id of a button, which is pressed, else that of a page, which is
// opened. `first:record_` presses the first button whose id begins so, `down` throws the list to
// its end, `keys` brings the keyboard up, `write:120` writes so many characters, `study` begins a
// quiet hour, `crow` goes along with the crow, `near:peanut` goes close to a thing, `at:50,30` taps
// there (percent), `dev:动作` opens a developers' page, `wait` lets two seconds pass.
//
// lies=1 turns the phone, tablet=1 is a larger one, size=360x640 any other, hour=23, notch=1 covers
// its edges, text=1.3 writes larger, scale=2 draws finer, columns=4 breaks the rows. photos=FOLDER
// kept=12: the player has kept these, one a day and again and again, with a few words to most;
// diary=0: photos alone. peanuts=45 is a player who owns only what all do, and that many. drawn=60
// draws so many frames before each picture, for pages that make theirs one by one; arrives=5 waits
// only so many after each word, to see what moves.

#include <cstdio>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "room/inspection.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"
#include "ui/dev_tools.h"

namespace {

int arrives = 45;  // frames until a page stands

// Notch, round corners and home bar, in points.
Sides covered(bool lies) {
    return lies ? Sides{47, 0, 47, 21} : Sides{0, 47, 0, 34};
}

void make_friends(GameSession& session) {
    Json profile = session.snapshot();
    Json& events = profile.edit("events");
    for (const char* event : {"met", "breath_learned", "free_view_tip_seen", "onboarding_done"})
        events.set(event, Json::object({{"at", 1}}));
    profile.edit("identity").set("player_name", "小满");
    session.commit_snapshot(profile);
}

void keep_days(Gameplay& gameplay, const std::string& folder, int count) {
    constexpr const char* WORDS[]{"它又占了我的椅子。我站着吃完了早饭，它一次都没有抬头。",
                                  "第三章背完了。", "", "忘了带伞。路上的灯都掉在水里。",
                                  "累了。放桌上了。"};
    const std::vector<std::string> files = Files().list(folder);
    CollectionService& collection = *gameplay.collection;
    for (int i = 0; i < count && !files.empty(); ++i) {
        const bool photo = i % 4 != 1;
        const std::string id =
            photo ? collection.import_photo(folder + "/" + files[i % files.size()]).id : "";
        collection.add_entry({.text = WORDS[i % std::size(WORDS)], .photo_id = id});
    }
    Json profile = gameplay.session->snapshot();
    Json& kept = profile.edit("collection");
    const std::int64_t now = gameplay.session->clock.now_unix();
    int day = 0;
    for (const auto& [id, entry] : Json(kept["entries"]).entries())
        kept.edit("entries").edit(id).set("at", now - 70000 * day++);
    day = 0;
    for (const auto& [id, photo] : Json(kept["photos"]).entries())
        kept.edit("photos").edit(id).set("added_at", now - 70000 * day++);
    gameplay.session->commit_snapshot(profile);
    gameplay.collection->changed.emit();
}

class Visit {
public:
    explicit Visit(FilmRoom& stage) : stage_(stage), ui_(*stage.gameplay->ui) {}

    void go(std::string_view word) {
        Node& root = stage_.tree.root();
        const auto button = ui_.buttons.find(word);
        if (word == "room")
            return;
        if (word == "wait")
            return stage_.run(120);
        if (word == "down")
            ui_.sheet().scroll->apply(1e6f);
        else if (word == "keys")
            root.set_meta("qa_keyboard_height", stage_.tree.content_size().y * 0.4);
        else if (word.starts_with("write:"))
            write(std::stoi(std::string(word.substr(6))));
        else if (word.starts_with("first:"))
            press_first(word.substr(6));
        else if (word == "study")
            stage_.gameplay->companion_from_star("study"), stage_.run(900);
        else if (word == "crow")
            stage_.gameplay->interactions->camera->start_follow(), stage_.run(120);
        else if (word.starts_with("dev:"))
            open_developers(std::string(word.substr(4)));
        else if (word.starts_with("at:"))
            tap(word.substr(3));
        else if (word.starts_with("near:"))
            stage_.gameplay->inspection->activate(std::string(word.substr(5))), stage_.run(120);
        else if (button != ui_.buttons.end() && button->second && button->second->visible_in_tree())
            button->second->pressed.emit();
        else
            open_page(word);
        stage_.run(arrives);
    }
    void tap(std::string_view share) {  // "50,30"
        const std::vector<std::string_view> at = split(share, ',');
        InputEvent touch;
        touch.kind = InputEvent::Kind::touch;
        touch.position = stage_.tree.content_size() * 0.01f *
                         Vec2{std::stof(std::string(at[0])), std::stof(std::string(at[1]))};
        for (const bool pressed : {true, false}) {
            touch.pressed = pressed;
            touch.handled = false;
            stage_.tree.dispatch(touch);
            stage_.run(2);
        }
    }
    void leave() {
        DevTools::close_panel();
        stage_.tree.root().set_meta("qa_keyboard_height", 0.0);
        stage_.gameplay->end_companion();
        for (int depth = 0; depth < 5; ++depth) {
            InputEvent back;
            back.kind = InputEvent::Kind::key;
            back.key = Key::escape;
            back.pressed = true;
            stage_.tree.dispatch(back);
            stage_.run(5);
        }
        stage_.run(arrives);
    }

private:
    void write(int characters) {
        constexpr std::u32string_view DAY =
            U"早上被雨声叫醒，窗台上的小花都低着头。它站在窗边看了很久，好像在数雨点。中午煮了面，"
            U"分了它"
            U"一小根，它叼着跑去床底下。晚上想给妈妈打电话，又怕她睡了。";
        InputEvent typed{.kind = InputEvent::Kind::text};
        for (int i = 0; i < characters; ++i) {
            typed.text = to_utf8(DAY.substr(static_cast<std::size_t>(i) % DAY.size(), 1));
            typed.handled = false;
            stage_.tree.dispatch(typed);
        }
    }
    void press_first(std::string_view beginning) {
        for (const auto& [id, button] : ui_.buttons)
            if (id.starts_with(beginning) && button && button->visible_in_tree())
                return button->pressed.emit();
    }
    void open_page(std::string_view word) {
        ui_.open_panel(word);
        if (ui_.page.empty())
            std::fprintf(stderr, "There is no button or page %s here\n", std::string(word).c_str());
    }
    void open_developers(const std::string& title) {
        Arguments given = arguments();
        given.tool_run = false;  // for tools there is no such panel
        set_arguments(given);
        stage_.gameplay->director->close();
        stage_.run(2);
        DevTools::open_panel(title);
    }

    FilmRoom& stage_;
    WorldUi& ui_;
};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    if (film.names.size() < 2) {
        std::fprintf(stderr, "page_views OUT.png VIEW ...\n");
        return 2;
    }
    const bool lies = film.number("lies", 0) > 0, tablet = film.number("tablet", 0) > 0;
    const float scale = film.number("scale", 1);
    Vec2 size = tablet ? Vec2{820, 1180} : Vec2{390, 844};
    if (const auto own = film.options.find("size"); own != film.options.end())
        size = {std::stof(own->second), std::stof(own->second.substr(own->second.find('x') + 1))};
    if (lies)
        std::swap(size.x, size.y);
    Screen screen;
    screen.window = size * scale;
    screen.scale = scale;
    screen.text_scale = film.number("text", 1);
    arrives = static_cast<int>(film.number("arrives", 45));
    Device phone;
    phone.set_screen(screen);
    use_device(&phone);

    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    std::vector<std::string> switches{"--qa"};
    if (!lies)
        switches.emplace_back("--portrait");
    if (film.options.contains("peanuts"))
        switches.emplace_back("--economy");
    FilmRoom stage({.name = "page_views",
                    .width = static_cast<int>(screen.window.x),
                    .height = static_cast<int>(screen.window.y),
                    .switches = switches,
                    .frame_s = 1.0 / 30});
    phone.set_screen(screen);  // the room has taken a phone's usual size for a preview
    stage.tree.root().set_meta("qa_ui_scale", static_cast<double>(scale));
    if (film.number("notch", 0) > 0) {
        const Sides edges = covered(lies);
        stage.tree.root().set_meta("qa_safe_insets",
                                   Sides{edges.left * scale, edges.top * scale, edges.right * scale,
                                         edges.bottom * scale});
    }
    make_friends(*stage.gameplay->session);
    if (const auto photos = film.options.find("photos"); photos != film.options.end())
        keep_days(*stage.gameplay, photos->second, static_cast<int>(film.number("kept", 12)));
    DeviceSettings::shared().set_value("records", "enabled", film.number("diary", 1) > 0);
    if (film.options.contains("peanuts")) {
        Json wallet = stage.gameplay->session->section("wallet");
        wallet.set("peanuts", static_cast<int>(film.number("peanuts", 0)));
        stage.gameplay->session->commit_sections({{"wallet", wallet}});
    }
    for (const Vec2 view : {screen.window + Vec2{2, 2}, screen.window})
        stage.tree.resize(view, view);  // everything lays itself out again
    stage.run(60);
    auto& sky = *stage.room->find<SkyClock>("SkyClock");
    sky.set_preview(static_cast<double>(film.number("hour", 17.5f)) * 60, {2026, 6, 10});
    sky.set_wish(weather_named("clear"), true);
    stage.run(100);

    Visit visit(stage);
    const int views = static_cast<int>(film.names.size()) - 1;
    stage.lay_sheet(views, static_cast<int>(film.number("columns", static_cast<float>(views))));
    for (int view = 1; view <= views; ++view) {
        for (const std::string_view word : split(film.names[static_cast<std::size_t>(view)], '+'))
            visit.go(word);
        stage.shoot_app(static_cast<int>(film.number("drawn", 4)));
        visit.leave();
    }
    use_device(nullptr);
    return stage.save(film.names[0]);
}
