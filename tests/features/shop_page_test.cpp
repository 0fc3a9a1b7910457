/*
 * Walks through the shop as a player sees it, in a played room with a phone-sized screen. The
 * tests set the wallet through the session, open the shop panel, press buttons found by name and
 * then ask the services what was bought or worn. They cover hasty taps, small and turned screens,
 * an app killed right after a purchase, the older tabs and the help on a first visit.
 */
#include "features/shop/shop_page.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/shop/shop_service.h"
#include "features/ui/help/help_layer.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/device.h"
#include "support/played_room.h"

class ShopPageTest : public testing::Test, protected PlayedRoom {
protected:
    ShopPageTest() : PlayedRoom({.screen = {450.0f, 975.0f}}) { run(1); }
};

TEST_F(ShopPageTest, AHastyFingerBuysOnceAndTriesNothingOn) {
    GameSession& session = *gameplay->session;
    Json wallet = session.section("wallet");
    wallet.set("peanuts", 60);
    ASSERT_TRUE(session.commit_sections({{"wallet", wallet}}));
    WorldUi& ui = *gameplay->ui;
    // Taps the middle of the button on the screen, so the touch has to find its way like a
    // finger's. Calling press() on the button would pass by whatever guards against a hasty tap.
    const auto press = [&](const std::string& id) {
        CanvasStage::of(ui)->settle();
        tap(ui.buttons[id]->screen_rect().center());
    };
    const auto peanuts = [&] { return session.view("wallet")["peanuts"].to_int(); };

    ui.open_panel("shop");
    run(0.5);
    // Scrolled before the detail page opens, so that the return can be checked below.
    ui.sheet().scroll->apply(300);
    const CatalogItem hat = *gameplay->shop->item("wear_beanie");
    ui.buttons["item_" + hat.id]->press();
    run(0.5);
    EXPECT_EQ(ui.sheet().heading->text(), hat.name);
    press("buy_" + hat.id);
    run(0.1);
    EXPECT_EQ(peanuts(), 60 - hat.price);
    // 0.1 s after buying, a tap at this spot still counts as a slip and is ignored. After a
    // further 0.7 s the same button works.
    press("wear_" + hat.id);  // where the price was a moment ago
    EXPECT_FALSE(gameplay->shop->worn(hat.id));
    run(0.7);
    press("wear_" + hat.id);
    EXPECT_TRUE(gameplay->shop->worn(hat.id));
    EXPECT_EQ(peanuts(), 60 - hat.price);

    ui.open_panel("shop");
    run(0.5);
    EXPECT_NEAR(ui.sheet().scroll->position_now(), 300, 1) << "the next hat is beside this one";
    ui.buttons["item_wear_scarf"]->press();
    run(0.5);
    // The hat cost 45 of the 60 peanuts, and the 15 left do not pay for the scarf.
    EXPECT_TRUE(ui.buttons["buy_wear_scarf"]->disabled()) << "too dear now";
    EXPECT_TRUE(ui.sheet().column->find("ShortMeter"));
}

TEST_F(ShopPageTest, ASmallPhoneShowsWhatAThingCosts) {
    constexpr Vec2 SMALL{360, 640};
    // Device and tree are both told, so that neither goes on with the old size.
    device().set_screen({.window = SMALL});
    tree->resize(SMALL, SMALL);
    WorldUi& ui = *gameplay->ui;
    ui.open_panel("shop");
    run(0.5);
    ui.buttons["item_wear_beret"]->press();
    run(0.5);
    CanvasStage::of(ui)->settle();
    EXPECT_LE(ui.buttons["buy_wear_beret"]->screen_rect().end().y, SMALL.y);
}

TEST_F(ShopPageTest, WhatWasPaidForIsThereThoughThePhoneIsTurnedAndTheAppKilled) {
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 60);
    ASSERT_TRUE(gameplay->session->commit_sections({{"wallet", wallet}}));
    // Reaches through gameplay at each call, so nothing from before the app was closed is held on
    // to.
    const auto look_at_hat = [&] {
        gameplay->ui->open_panel("shop");
        run(0.5);
        gameplay->ui->buttons["item_wear_beanie"]->press();
        run(0.5);
    };
    look_at_hat();
    tree->resize({975, 450}, {975, 450});
    run(0.5);
    EXPECT_EQ(gameplay->ui->page_detail(), "wear_beanie") << "still the same thing";
    gameplay->ui->buttons["buy_wear_beanie"]->press();
    // No frame runs between the press and the end, so the purchase must be on disk by the time
    // press() returns. 60 - 45 leaves 15.
    open_again(End::KILLED);
    run(0.5);
    EXPECT_EQ(gameplay->session->view("wallet")["peanuts"].to_int(), 15);
    look_at_hat();
    ASSERT_TRUE(gameplay->ui->buttons["wear_wear_beanie"]);

    gameplay->animator->play("sleeping");  // it may be dressed whatever it does
    gameplay->ui->buttons["wear_wear_beanie"]->press();
    run(3.0);
    EXPECT_TRUE(gameplay->wardrobe->node_of("wear_beanie"));
}

// Developers can still choose the shop as it was, by kind.
TEST_F(ShopPageTest, ShowsTheOlderTabsWhenAsked) {
    WorldUi& ui = *gameplay->ui;
    // A button that the present page does not offer is looked up as null.
    const auto offered = [&](const char* id) { return ui.buttons[id] != nullptr; };
    ui.open_panel("shop");
    run(0.5);
    EXPECT_FALSE(offered("category_wear"));
    ShopPage::use_shelves(false);
    // The open page keeps its old form until it is built again.
    ui.refresh_page();
    run(0.5);
    ASSERT_TRUE(offered("category_wear"));
    EXPECT_TRUE(offered("item_teapot_01"));
    ui.buttons["category_wear"]->press();
    run(0.5);
    EXPECT_TRUE(offered("item_wear_beanie"));
    EXPECT_FALSE(offered("item_teapot_01"));
    ui.buttons["item_wear_beanie"]->press();
    run(0.5);
    EXPECT_FALSE(ui.sheet().column->find("ShortMeter")) << "a plain line tells what is missing";
    // The choice belongs to the class and not to this page, so later tests would see the tabs too.
    ShopPage::use_shelves(true);
}

class FirstVisit : public testing::Test, protected PlayedRoom {};

TEST_F(FirstVisit, TellsOnceWhatTheShopIsFor) {
    run(0.5);
    Json events = gameplay->session->section("events");
    // A player still in the introduction is the wrong one for this test, so it is marked as done.
    events.set("onboarding_done", Json::object({{"at", 1}}));
    ASSERT_TRUE(gameplay->session->commit_sections({{"events", events}}));
    HelpLayer& help = *gameplay->ui->first_below<HelpLayer>();
    // The same visit twice: the help shows at the first and stays away at the second, where
    // dismiss() has nothing to close.
    for (const bool first : {true, false}) {
        gameplay->ui->open_panel("shop");
        run(1);
        EXPECT_EQ(help.shown(), first);
        help.dismiss();
        gameplay->ui->close_panel();
        run(1);
    }
}
