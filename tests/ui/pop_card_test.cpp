/*
 * Checks that a card hung from a button sits low beside it, stays inside the screen, and is gone
 * once that button is freed.
 */
#include "ui/pop_card.h"

#include "platform/canvas/button.h"
#include "platform/canvas/stage_fixture.h"

class PopCardTest : public StageTest {};

TEST_F(PopCardTest, HangsFromItsButtonAndGoesWithIt) {
    auto& more = layer->make<Button>("More", "…");
    // Ends at x = 396, so a card flush with its right side would miss the 390 limit below.
    more.set_rect({{360, 100}, {36, 36}});
    const Ref card = &tree.root().add(std::make_unique<PopCard>(PopCard::Look{.width = 200}));
    card->hang_from(more);
    frames(2);
    const Rect seen = card->find_below<Panel>("Card")->screen_rect();
    EXPECT_GT(seen.position.y, 130);
    EXPECT_LT(seen.end().x, 390) << "clear of the screen's edge";
    more.free_later();
    frames(2);
    EXPECT_FALSE(card);
}
