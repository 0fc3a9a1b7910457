// Draws the small things that stand over the room, on screens from a small phone to a desktop, to
// be looked at:
//
//     hud_page FOLDER [only names that contain this]

#include "features/crow_anim/crow_thought_bubble.h"
#include "features/sparkle/sparkle_trail.h"
#include "support/screens.h"
#include "ui/dev_panel.h"
#include "ui/stone_widget.h"
#include "ui/tokens.h"

namespace {

constexpr auto POINTS = CanvasLayer::Unit::POINTS;

// Returns the counter so that a scene can go on changing it; the layer in the tree keeps it.
StoneWidget& add_counter(SceneTree& tree) {
    auto& layer = tree.root().make<CanvasLayer>("Counter", Tokens::LAYERS.hud, POINTS);
    auto& counter = layer.add(std::make_unique<StoneWidget>());
    const Sides safe = Tokens::safe_insets(layer);
    // At the left the larger of inset and margin counts, at the top the two are added: insets of 0
    // and 47 give 14 and 61.
    counter.home = {std::max(safe.left, 14.0f), safe.top + 14.0f};
    counter.update_wallet(12, 5, 15);
    return counter;
}

// The six pages hold the same things, among them a text too long for a narrow line, so opening any
// one shows how a page is laid out.
void open_developers_page(SceneTree& tree) {
    DevPanel& panel = *DevTools::attach(tree.root());
    DevTools::register_button(&panel, "看窗", [] {});
    for (const char* title : {"模型", "动作", "乌鸦日常", "上传", "台词", "拍摄"}) {
        DevTools::register_page(&panel, title, [](Column& page) {
            page.make<Label>("Words", "安静的日常，写给开发的人看，一行放不下就折到下一行。")
                .set_wrap(true);
            page.make<Toggle>("Choice", "安静的日常");
            for (const char* name : {"看窗", "睡一会", "跳舞"})
                page.make<Button>(name, name);
        });
    }
    // A frame passes between registering the pages and opening one. The title has to be one of
    // those registered above.
    tree.frame(1.0 / 60);
    panel.open("动作");
}

// Joins a name to the function that fills the tree. The functions capture nothing: what a scene
// needs it builds in the tree, which keeps it after the function has returned.
const ScreenScene SCENES[] = {
    {"counter", 1.0,
     [](SceneTree& tree) {
         StoneWidget& counter = add_counter(tree);
         counter.set_speed(2);
         counter.arrived(2);
     }},
    {"full_counter", 1.0, [](SceneTree& tree) { add_counter(tree).set_unformed(1); }},
    {"spent_drop", 0.4,
     [](SceneTree& tree) {
         // Pinned first, the counter then gets 30 frames of 1/30 s, a whole second, to settle
         // before the drop is spent.
         StoneWidget& counter = add_counter(tree);
         counter.pinned = true;
         for (int i = 0; i < 30; ++i)
             tree.frame(1.0 / 30);
         counter.spend(1, tree.content_size() * 0.5f, {});
     }},
    {"sparkle", 0.4,
     [](SceneTree& tree) {
         // Both points are shares of the layer's room, so the trail spans a phone and a desktop
         // alike.
         auto& layer = tree.root().make<CanvasLayer>("Trails", Tokens::LAYERS.camera, POINTS);
         layer.add(std::make_unique<SparkleTrail>(layer.room() * 0.7f, layer.room() * 0.1f));
     }},
    {"thought", 0.1,
     [](SceneTree& tree) {
         auto& layer = tree.root().make<CanvasLayer>("Thought", 9, POINTS);
         auto& page = layer.make<Control>("Cloud");
         page.fill_parent();
         // Reads the size at each drawing, so the cloud keeps its place on whatever screen the
         // page fills. The function belongs to page, so the reference it holds does not outlive
         // it.
         page.on_draw = [&page](Canvas& canvas) {
             CrowThoughtBubble::draw_at(canvas, page.size() * CROW_HEAD, {"peanut"}, 2.0f, -1.0f,
                                        page.size().y);
         };
     }},
    {"developers_page", 0.5, open_developers_page},
};

}  // namespace

int main(int count, char** words) {
    return draw_screens(count, words, SCENES);
}
