/*
 * Keeps the window's state as a checked part of the profile's `layout` section: a caller takes a
 * record from read(), changes it and hands it to save(), which refuses an invalid one and skips an
 * unchanged one.
 */
#include "core/window_state.h"

#include "core/game_session.h"

Json WindowState::defaults() {
    const Json none = Json::object({{"left", 0.0}, {"right", 0.0}});
    return Json::object({{"frame_id", FIXED}, {"open", none}, {"curtains", none}});
}

Json WindowState::read(const GameSession& session) {
    const Json* window = session.view("layout").find("window");
    Json record = window ? *window : defaults();
    record.erase(AS_FOUND);
    return record;
}

std::string WindowState::error(const Json& record) {
    const std::string& frame = record["frame_id"].to_text();
    if (frame.empty())
        return "Invalid window frame";
    for (const char* group : {"open", "curtains"}) {
        const Json& sides = record[group];
        if (!sides.is_object() || sides.size() != 2)
            return "Invalid window sides";
        for (const char* side : {"left", "right"}) {
            // A missing or non-numeric amount becomes -1 and fails, and the negated test also
            // refuses NaN.
            const double amount = sides[side].to_real(-1.0);
            if (!(amount >= 0.0 && amount <= 1.0))
                return "Invalid window amount";
        }
    }
    const Json& open = record["open"];
    if (frame == FIXED && (open["left"] != 0 || open["right"] != 0))
        return "Fixed window cannot open";
    return "";
}

bool WindowState::save(GameSession& session, const Json& record) {
    if (!error(record).empty())
        return false;
    const Json* stored = session.view("layout").find("window");
    // A stored record that still has AS_FOUND differs from one out of read() even with equal
    // amounts, so saving that one is a real write and ends the mark.
    if ((stored ? *stored : defaults()) == record)
        return true;
    const Json profile = session.snapshot();
    Json layout = profile["layout"];
    layout.set("window", record);
    return session.commit_sections(Json::object({{"layout", layout}}),
                                   profile["revision"].to_int());
}
