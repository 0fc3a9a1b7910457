// Draws a page with every control in every state, to be looked at:
//
//     sample_page FOLDER [only names that contain this]

#include <cstdio>
#include <string>

#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/picture_box.h"
#include "platform/canvas/rich_text.h"
#include "platform/canvas/slider.h"
#include "platform/canvas/text_field.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"
#include "ui/touch_scroll.h"

namespace {

// Pairs the node that carries the theme with the column that takes the samples. It holds
// references only, so it is cheap to pass by value but must not outlive the panel. The helpers
// return the control they add, for the caller to go on setting.
struct Page {
    Node& node;
    Column& column;

    Label& heading(const char* text) {
        auto& label = column.make<Label>("heading", text);
        label.set_font(Font::standard()->bold());
        return label;
    }
    Row& row(float gap = Tokens::SPACE.sm) {
        auto& made = column.make<Row>("row");
        made.set_gap(gap);
        return made;
    }
    // Styling is given the panel, whichever row the button hangs in.
    Button& button(Node& parent, const char* text, Tokens::Kind kind) {
        auto& made = parent.make<Button>("button", text);
        Tokens::style_button(node, made, kind);
        return made;
    }
};

// Adds the samples in the order they are seen. dark swaps the secondary ink and the button kinds,
// and leaves out the white, glass and chrome buttons.
void fill(Page page, bool dark) {
    Node& node = page.node;
    const Color second = dark ? Tokens::PANEL_INK2 : Tokens::TEXT_SECONDARY;

    page.heading("雨天的书桌");
    auto& story = page.column.make<Label>("story",
                                          "“今天的雨下得真久。”小乌鸦把那本 Moby-Dick "
                                          "推到窗边，说：“你看（那片云），像不像一只睡着的鲸？”"
                                          "我笑了……它不信，又数了 3 遍——最后只肯承认：是 25 分 · "
                                          "歇 5 分的那一种云！《云的名字》里写过的，在第 42 页。");
    // The paragraph mixes Chinese with Latin words, digits, dashes and nested quotes, so wrapping
    // meets many kinds of line break.
    story.set_wrap(true);

    auto& small = page.column.make<Label>("small", "昨天 21:40 · 和你一起读了 45 分钟");
    small.set_font_size(Tokens::TYPE.caption);
    small.set_color(second);

    const auto kinds = dark ? std::vector{Tokens::Kind::panel, Tokens::Kind::panel_primary}
                            : std::vector{Tokens::Kind::secondary, Tokens::Kind::primary};
    // One row for each kind, with its three states side by side: free, switched on, disabled.
    for (const Tokens::Kind kind : kinds) {
        auto& row = page.row();
        for (const char* text : {"可以按", "按下", "不能按"}) {
            Button& button = page.button(row, text, kind);
            button.set_stretch(1.0f, 0.0f);
            button.set_toggle(true);
            // The std::string makes this compare letters, not the addresses of two literals.
            button.set_on(text == std::string("按下"));
            button.set_disabled(text == std::string("不能按"));
        }
    }
    auto& over = page.column.make<WrapRow>("over");
    over.set_gaps({8, 8});
    if (!dark) {
        auto& white = over.make<Button>("white", "收下");
        Tokens::make_white_button(node, white, Tokens::TYPE.body, 44);
        page.button(over, "玻璃", Tokens::Kind::glass);
        page.button(over, "镶边", Tokens::Kind::chrome);
    }
    for (const char* icon : {"camera", "shop", "settings"}) {
        auto& round =
            over.make<Button>("round", Graphic(Icon::load(std::string("ui/icons/white/") + icon)));
        round.set_icon_size(Tokens::ICON.standard);
        round.set_min_size({44, 44});
        round.set_fit(Fit::CENTER, Fit::CENTER);
        // On the dark panel the icons stand bare, with an empty style in place of the round one.
        round.set_style(dark ? StyleBox{} : Tokens::round_style(node));
    }

    // The first entry spells out the tuple, which fixes the type for the braces after it. The last
    // one is both on and disabled, a look that neither flag shows alone.
    for (const auto& [text, on, disabled] : {std::tuple{"开启声音", true, false},
                                             {"下雨时提醒我", false, false},
                                             {"只在这台设备", true, true}}) {
        auto& toggle = page.column.make<Toggle>("toggle", text);
        toggle.set_on(on);
        toggle.set_disabled(disabled);
    }
    auto& slider = page.column.make<Slider>("slider");
    slider.show_value(0.72);
    auto& still = page.column.make<Slider>("still");
    still.show_value(0.4);
    still.set_disabled(true);

    auto& name = page.column.make<TextField>("name");
    name.set_placeholder("它该怎么叫你？");
    auto& written = page.column.make<TextField>("written");
    written.set_text("小苔 and friends");
    // Focus comes with a full selection, so the picture shows both. It can also scroll the list to
    // this field, which is why main puts the list back before drawing.
    written.take_focus();
    written.select_all();
    auto& area = page.column.make<TextArea>("area");
    area.set_text("写给明天的自己：\n早点睡，花生要浇水。");

    auto& icons = page.column.make<WrapRow>("icons");
    icons.set_gaps({10, 8});
    for (const char* icon : {"white/arrange", "white/cat_read", "white/record", "white/tea",
                             "white/timer", "white/water", "drawn/study", "drawn/breathe",
                             "drawn/tea", "stone_counter", "boost_peanut"}) {
        auto& picture =
            icons.make<PictureBox>("icon", Graphic(Icon::load(std::string("ui/icons/") + icon)));
        // The first letter of the path decides size and colour: drawn/tea is 44 and tinted,
        // white/tea is 24 and tinted, boost_peanut is 24 and drawn with WHITE. A new folder that
        // begins with w or d would be tinted too.
        const float side = icon[0] == 'd' ? 44 : 24;
        picture.set_min_size({side, side});
        const bool tinted = icon[0] == 'w' || icon[0] == 'd';
        picture.set_color(tinted ? (dark ? Tokens::PANEL_INK : Tokens::TEXT) : WHITE);
        picture.set_fit(Fit::FILL, Fit::CENTER);
    }

    // Text and links are parts of one flowing line; the last value of a link part is the id that
    // tells the two links apart.
    auto& links = page.column.make<RichText>("links");
    links.set_font_size(Tokens::TYPE.secondary);
    links.set_color(second);
    links.add_text("继续就表示你读过")
        .add_part({"《用户协议》", Tokens::ACCENT, 0, false, "terms"});
    links.add_text("和")
        .add_part({"《隐私政策》", Tokens::ACCENT, 0, false, "privacy"})
        .add_text("。");
}

// Stacks a painted room and, over it, the panel with its scrolled column. The room is made first
// so that it lies behind.
void build(SceneTree& tree, bool dark) {
    auto& layer = tree.root().make<CanvasLayer>("page", Tokens::LAYERS.panel);
    auto& back = layer.make<Control>("room");
    back.fill_parent();
    // The reference to back is good for as long as the handler, since back itself holds it. The
    // size is read at each drawing, so the colours follow the layout.
    back.on_draw = [&back](Canvas& canvas) {
        canvas.gradient({{}, back.size()}, {{0.0f, Color::hex(0xf4dcae)},
                                            {0.55f, Color::hex(0xd79a5c)},
                                            {1.0f, Color::hex(0x70492f)}});
        // Places are shares of the size, while the 90 by 90 extent stays fixed. i = 3 lands at
        // 0.55 across and 0.5 down; i = 4 goes on to 0.7 across but back up to 0.2.
        for (int i = 0; i < 7; ++i)
            canvas.glow(Vec2{0.1f + 0.15f * static_cast<float>(i),
                             0.2f + 0.1f * static_cast<float>(i % 4)} *
                            back.size(),
                        Vec2{90, 90},
                        {{0.0f, Color::hex(0xfff0c8, 0.8f)}, {1.0f, Color::hex(0xfff0c8, 0.0f)}});
    };
    auto& panel = layer.make<Panel>("panel");
    panel.set_theme(dark ? Tokens::make_panel_theme(panel) : Tokens::make_theme(panel));
    panel.set_style(
        Tokens::card(panel, dark ? Tokens::SETTINGS_BG : Tokens::SURFACE, Tokens::RADIUS.lg, 20));
    // The margin of 12 leaves a rim of the room in sight around the panel.
    panel.fill_parent(Sides::all(12));
    auto& scroll = panel.make<TouchScroll>("scroll");
    auto& column = scroll.make<Column>("column");
    column.set_gap(Tokens::SPACE.md);
    fill({panel, column}, dark);
}

}  // namespace

int main(int count, char** words) {
    const std::string folder = count > 1 ? words[1] : ".", only = count > 2 ? words[2] : "";
    Window window;
    if (const std::string problem = window.open("sample", {390, 844}, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    // One store and one renderer serve all the pictures. Locals go in reverse order, so the
    // renderer is destroyed before the textures it was given, and both before the window.
    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    int most_calls = 0;
    // Four sizes, three scales and two themes make 24 pictures when none is filtered out.
    for (const Vec2 points : {Vec2{390, 844}, Vec2{844, 390}, Vec2{820, 1180}, Vec2{1180, 820}}) {
        for (const float scale : {1.0f, 2.0f, 3.0f}) {
            for (const bool dark : {false, true}) {
                const std::string name = format("%.0fx%.0f_%.0fx_%s", points.x, points.y, scale,
                                                dark ? "dark" : "light");
                // Matches anywhere in the name: 2x_dark picks four pictures, one for each size.
                if (name.find(only) == std::string::npos)
                    continue;
                // 390 by 844 points at scale 3 become 1170 by 2532 pixels.
                const Vec2 pixels = points * scale;
                window.set_window_size(pixels);
                Device screen_of_that_size;
                Screen screen = window.screen();
                // Size and scale are set by hand over what the window reports, so the layout gets
                // exactly the values in the picture's name.
                screen.window = pixels;
                screen.scale = scale;
                screen_of_that_size.set_screen(screen);
                use_device(&screen_of_that_size);
                // A new tree for each picture, so no scroll, focus or theme carries over from the
                // last one.
                SceneTree tree;
                tree.resize(pixels, pixels);
                auto& stage = tree.root().make<CanvasStage>("stage");
                build(tree, dark);
                tree.frame(0.016);
                stage.settle();
                // Must follow the first frame and the settling, when the focused field has had its
                // chance to move the list; earlier, that move would come after it.
                tree.root().find_below<TouchScroll>("scroll")->apply(
                    0.0f);  // from the field that is written in
                // One step of two seconds lets movements that are still under way run out before
                // the drawing.
                tree.frame(2.0);
                canvas.begin(pixels, pixels);
                stage.draw(canvas);
                clear_screen(BLACK);
                renderer.draw(
                    canvas, {0, static_cast<int>(pixels.x), static_cast<int>(pixels.y), true}, 0.0);
                // Keeps the costliest page of the run, which decides the exit code.
                most_calls = std::max(most_calls, renderer.draw_calls());
                const Image image =
                    read_screen(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
                if (image.empty() || !save_png(image, folder + "/" + name + ".png"))
                    return 1;
                // The device is a local of this pass, so it is taken out of use before it goes.
                use_device(nullptr);
            }
        }
    }
    std::printf("at most %d draw calls a page\n", most_calls);
    // Zero calls means that nothing was drawn, as when the filter matches no name, and that fails
    // as well. 39 calls still pass, 40 do not.
    return most_calls > 0 && most_calls < 40 ? 0 : 1;
}
