// Draws the speech bubble in each of its states, on screens from a small phone to a desktop, to be
// looked at:
//
//     speech_page FOLDER [only names that contain this]

#include <functional>
#include <string>
#include <vector>

#include "features/dialogue/dialogue_bubble.h"
#include "support/screens.h"

using dialogue::HeadPoint;
using dialogue::Step;

namespace {

// A picture is taken of a bubble that begin has set up, after the given seconds. To add a picture,
// add an entry to SCENES; main turns each entry into a ScreenScene.
struct Scene {
    const char* name;
    double seconds;  // of play before the picture
    // Gets a bubble that already has the usual head point and one frame behind it, so a scene that
    // wants another head point simply replaces anchor_provider.
    std::function<void(DialogueBubble&)> begin;
};

// Shared by the scenes "write" and "error", so that their pictures differ by the error message
// alone.
Step question() {
    Step step;
    step.kind = Step::Kind::INPUT;
    step.placeholder = "叫它……";
    step.submit = "就叫这个";
    step.max_len = 8;
    return step;
}

const Scene SCENES[] = {
    {"line", 4.5, [](DialogueBubble& b) { b.show_line({"你站了多久？"}); }},
    {"typing", 0.3, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"two_rows", 1.5, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"three_rows", 2.0,
     [](DialogueBubble& b) { b.show_line({"昨晚冰箱叫了四次，楼上有人找东西，找到了。"}); }},
    {"longest", 4.0,
     [](DialogueBubble& b) {
         b.show_line({"昨天那只勺子来过。……写“来过”。……又写“来过”。今天还来。"});
     }},
    {"big", 1.0, [](DialogueBubble& b) { b.show_line({"嘎！！", false, 0.0, true, "shout"}); }},
    {"replies", 1.5,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
     }},
    {"said", 1.2,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
         // Connected before the button is pressed, or the choice would go by unanswered. The
         // captured bubble owns the signal, so the reference holds as long as the handler can be
         // called.
         b.option_chosen.connect([&b](const std::string&) { b.show_line({"……写“听错”。"}); });
         b.find_below<Button>("Option_c")->press();
     }},
    {"flying", 0.3,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
         // Nothing is connected to option_chosen here, so no new line replaces the chosen reply,
         // and the picture comes after only 0.3 seconds.
         b.find_below<Button>("Option_a")->press();
     }},
    {"write", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"现在有两个，会弄混。"});
         b.show_input(question());
     }},
    {"error", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"现在有两个，会弄混。"});
         b.show_input(question());
         b.show_input_error("还空着。");
     }},
    {"mutter", 1.0,
     [](DialogueBubble& b) { b.show_line({"土豆\n窗户湿了。你没有。", true, 3.0}); }},
    {"thought", 1.0,
     [](DialogueBubble& b) { b.show_line({"“你好”……用过的。", true, 3.0, false, "think"}); }},
    {"high_head", 1.0,
     [](DialogueBubble& b) {
         // Worked out from the content size at each call, so that one scene fits all screens: on
         // 400 by 800 the head is at (320, 40), and the last value is 160.
         b.anchor_provider = [&b] {
             const Vec2 screen = b.tree()->content_size();
             return HeadPoint{screen * Vec2{0.8f, 0.05f}, true, 0.2f * screen.y};
         };
         b.show_line({"土豆\n窗户湿了。你没有。", true, 3.0});
     }},
    {"at_edge", 1.0,
     [](DialogueBubble& b) {
         b.anchor_provider = [&b] {
             return HeadPoint{b.tree()->content_size() * Vec2{0.9f, 0.4f}, true};
         };
         b.show_line({"笔先醒了。", true, 3.0});
     }},
    {"away", 1.0,
     [](DialogueBubble& b) {
         // A fixed point far to the right of the screen, with the second value of HeadPoint left
         // at its default where the other scenes set it to true.
         b.anchor_provider = [] { return HeadPoint{{9000.0f, 500.0f}}; };
         b.show_line({"风没登记就进来了。", true, 3.0});
     }},
};

}  // namespace

int main(int count, char** words) {
    std::vector<ScreenScene> scenes;
    for (const Scene& scene : SCENES) {
        // Capturing by reference is sound because scene refers to an element of the static SCENES,
        // which outlives this loop and the later drawing.
        scenes.push_back({scene.name, scene.seconds, [&scene](SceneTree& tree) {
                              auto& bubble = tree.root().add(std::make_unique<DialogueBubble>());
                              // The usual head point, a fraction of the content size. It is set
                              // before begin runs, so that a scene can still override it.
                              bubble.anchor_provider = [&tree] {
                                  return HeadPoint{tree.content_size() * CROW_HEAD, true};
                              };
                              tree.frame(1.0 / 60);
                              scene.begin(bubble);
                          }});
    }
    return draw_screens(count, words, scenes);
}
