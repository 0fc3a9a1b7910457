/*
 * Fills three developer pages: a switch for the way of lifting, buttons that send the crow
 * hauling, and cloth colours for the beanbag. Each function registers a builder, which makes the
 * widgets and ties them to the feature. The builders keep references to the haul and the bag, so
 * these must live as long as their pages.
 */
#include "features/crow_interaction/interaction_pages.h"

#include "features/crow_interaction/crow_carry.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/room_set/soft_beanbag.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "ui/dev_tools.h"

void register_carry_page(CrowCarry& carry) {
    DevTools::register_page(
        &carry, "拎起",
        [](Column& page) {
            auto& natural = page.make<Button>(
                "Natural",
                "新的拎起（手指指桌面上的点，鸦悬在上面，松手直接落下；关掉就是原来的）");
            natural.set_toggle(true);
            DevTools::follow(natural, CrowCarry::NATURAL);
        },
        170);
}

void register_haul_page(CrowHaul& haul) {
    DevTools::register_page(
        &haul, "挪东西",
        [&haul](Column& page) {
            auto& status = page.make<Label>(
                "Status",
                "点一个位置，鸦自己把它拖过去（只在桌面上）。拖的时候双击鸦：它先说等一下。");
            status.set_wrap(true);
            // Places with the same id must stand next to each other in places(): a change of id
            // starts a new title and row, and offer() writes into the latest row.
            std::string_view last;
            WrapRow* row = nullptr;
            const auto offer = [&](std::string_view id, std::string_view where,
                                   std::string_view text) {
                auto& button = row->make<Button>(where, text);
                // The button outlives the builder, so it keeps its own strings. An empty answer
                // from go() only means that the crow has begun to think; a later refusal arrives
                // through finished below.
                button.pressed.connect(
                    &page, [&haul, &status, id = std::string(id), where = std::string(where)] {
                        const std::string why = haul.go(id, where);
                        status.set_text(why.empty() ? "开始挪了" : "没挪：" + why);
                    });
            };
            for (const CrowHaul::Place& place : CrowHaul::places()) {
                if (place.id != last) {
                    last = place.id;
                    page.make<Label>("Title", place.title);
                    row = &page.make<WrapRow>("Places");
                    row->set_gaps({6.0f, 6.0f});
                    offer(place.id, "sun", "有阳光的地方");
                }
                offer(place.id, place.name, place.name);
            }
            page.make<Button>("Stop", "停下").pressed.connect(&haul, &CrowHaul::cancel);
            page.make<Button>("Wait", "等一下（等于双击鸦）")
                .pressed.connect(&haul, &CrowHaul::ask_to_wait);
            auto& pace_text = page.make<Label>("PaceText", "");
            auto& pace = page.make<Slider>("Pace");
            pace.set_range(1.0, 6.0, 0.5);
            pace.changed.connect(&page, [&haul, &pace_text](double value) {
                haul.stride = static_cast<float>(value);
                pace_text.set_text(format("步幅 ×%.1f（只为试看：大于 1 脚会打滑）", value));
            });
            // Set after connecting, so that a change it signals can also fill PaceText, which
            // starts out empty.
            pace.set_value(haul.stride);
            haul.finished.connect(&page, [&haul, &status](const std::string&, bool) {
                if (!haul.last_reason().empty())
                    status.set_text("没挪：" + haul.last_reason());
            });
        },
        175);
}

void register_beanbag_page(SoftBeanbag& bag) {
    DevTools::register_page(
        &bag, "懒人沙发",
        [&bag, usual = bag.colour()](Column& page) {
            struct Cloth {
                const char* text;
                Color colour;
            };
            auto& row = page.make<WrapRow>("Cloths");
            row.set_gaps({6.0f, 6.0f});
            // The list lasts only for this loop, so the handler copies its colour.
            for (const auto& [text, colour] :
                 {Cloth{"原来的颜色", usual}, Cloth{"亚麻", Color::parse("#D8C19C")},
                  Cloth{"苔绿", Color::parse("#8FA37A")}, Cloth{"灰蓝", Color::parse("#8CA3B5")}})
                row.make<Button>("Cloth", text).pressed.connect(&bag, [&bag, colour] {
                    bag.set_colour(colour);
                });
        },
        177);
}
