/*
 * Draws the launch picture from separate layers and moves them with three numbers from 0 to 1:
 * opened_, crow_up_ and paws_on_. read_ahead() starts reading the files on other threads, and the
 * constructor collects them, waiting for what is not there yet. play() runs the numbers through a
 * tween, each step calls pose(), and the end emits revealed. Meanwhile another thread paints the
 * last pose into one image, which fade_out() puts in place of the layers. Progress comes in from
 * outside and only moves the bar.
 */
#include "scenes/launch_reveal.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <utility>

#include "platform/device/folders.h"

namespace {

constexpr const char* DIR = "features/ui/launch/";

// The frame's side in the page's units. The tin and its corners are measured from it as shares of
// the art, so this one number scales them together.
constexpr float FRAME = 110.0f;
// The frame's art is 329 pixels wide; the box lies so far inside it, with such corners.
constexpr float ART_INSET = 4.0f / 329.0f;
constexpr float RADIUS = 57.0f / 329.0f;
// Shares of the box's side.
constexpr float LID_OPEN = -497.0f / 2048.0f;
constexpr float CROW_FROM = 0.72f;

constexpr float HOLD_S = 0.35f;
constexpr float LID_S = 0.55f;
constexpr float CROW_DELAY_S = 0.18f;
constexpr float CROW_S = 0.55f;
constexpr float PAWS_S = 0.16f;
constexpr float PAWS_AT = 0.8f;  // of the crow's rise

constexpr float ASIDE_S = 0.4f;

constexpr float BAR_GAP = 34.0f;
constexpr float BAR_WAIT_S = 0.3f;
constexpr float BAR_FADE_S = 0.25f;
constexpr float BAR_LEAVES_AFTER_S = 0.2f;

constexpr TextureOptions FLAT{.to_linear = false, .repeat = false};
constexpr int GROUND_X = 292, GROUND_Y = 1000;  // where the background's own colour is taken

Color darkened(Color color, float by) {
    return {color.r * (1.0f - by), color.g * (1.0f - by), color.b * (1.0f - by), color.a};
}

TextureRef as_texture(Image image) {
    if (image.empty())
        return nullptr;
    return std::make_shared<Texture>(std::move(image), FLAT);
}

// The layer over the picture, moved down by whole rows.
void paint_over(Image& picture, const Image& layer, int down) {
    // Only rows that both images have are visited. For a layer 2048 rows high and down = -497, the
    // picture's row 0 takes the layer's row 497, and the loop ends at row 1551.
    for (int y = std::max(0, down); y < std::min(picture.height, layer.height + down); ++y) {
        const std::uint8_t* from = layer.at(0, y - down);
        std::uint8_t* to = picture.at(0, y);
        for (int x = 0; x < std::min(picture.width, layer.width); ++x, from += 4, to += 4) {
            // Blends by the layer's alpha in whole numbers: 200 at alpha 128 over 100 gives (25600
            // + 12700) / 255 = 150. The picture's own alpha is left alone, so a layer shows only
            // where the lowest picture is opaque.
            for (int c = 0; c < 3; ++c)
                to[c] =
                    static_cast<std::uint8_t>((from[c] * from[3] + to[c] * (255 - from[3])) / 255);
        }
    }
}

// Ground and frame are files' own textures: their pixels, the most by far, go when the GPU has
// them. Those of the layers are put together once more.
struct Art {
    std::future<TextureRef> ground, frame;
    std::array<std::future<Image>, 5> layers;
};

// Keeps the reads between read_ahead() and the constructor. Futures from std::async wait for their
// thread when they are destroyed, so reads that nobody collects are waited for at exit.
Art& reading() {
    static Art art;
    return art;
}

}  // namespace

void LaunchReveal::read_ahead() {
    constexpr std::array names{"base.png", "lid.png", "crow.png", "front.png", "paws.png"};
    // A valid future means that the reading is under way, so the constructor can call this again
    // without reading twice.
    if (reading().ground.valid())
        return;
    const auto file = [](const char* name) { return data_path(std::string(DIR) + name); };
    reading().ground =
        std::async(std::launch::async, Texture::of_file, file("background.jpg"), FLAT);
    reading().frame = std::async(std::launch::async, Texture::of_file, file("frame.png"), FLAT);
    for (std::size_t i = 0; i < names.size(); ++i)
        reading().layers[i] = std::async(std::launch::async, load_image, file(names[i]));
}

LaunchReveal::LaunchReveal() {
    set_name("LaunchReveal");
    set_pointer_mode(PointerMode::IGNORE);

    read_ahead();
    // Taken out of the shared place, which leaves it empty: a second reveal, after a reload for
    // instance, reads its files anew.
    Art art = std::exchange(reading(), {});
    const TextureRef ground = art.ground.get();
    Color color = Color::hex(0xd8c3a0);
    // The bar takes its colours from one pixel of the background. When the picture is missing or
    // too small for that point, the fixed colour above stands in.
    if (ground && ground->width() > GROUND_X && ground->height() > GROUND_Y) {
        const std::uint8_t* at = ground->image().at(GROUND_X, GROUND_Y);
        color = {at[0] / 255.0f, at[1] / 255.0f, at[2] / 255.0f};
    }

    const auto layer = [&art](Node& parent, const char* name, std::size_t i) {
        return &parent.make<PictureBox>(name, as_texture(art.layers[i].get()),
                                        PictureBox::Fill::STRETCH);
    };
    background_ = &make<PictureBox>("Background", ground, PictureBox::Fill::COVER);
    box_ = &make<Control>("Box");
    box_->set_pointer_mode(PointerMode::IGNORE);
    base_ = layer(*box_, "Base", 0);
    lid_ = layer(*box_, "Lid", 1);
    crow_ = layer(*box_, "Crow", 2);
    front_ = layer(*box_, "Front", 3);
    paws_ = layer(*box_, "Paws", 4);
    frame_ = &make<PictureBox>("Frame", art.frame.get(), PictureBox::Fill::STRETCH);
    // The names here follow the order in which the layers lie over each other. The thread holds
    // the textures itself, and the destructor of open_box_ waits for it if the reveal goes before
    // fade_out() was called.
    open_box_ = std::async(
        std::launch::async,
        [layers =
             std::array{base_->graphic().texture, lid_->graphic().texture, crow_->graphic().texture,
                        front_->graphic().texture, paws_->graphic().texture}] {
            Image box = layers[0] ? layers[0]->image() : Image();
            for (std::size_t i = 1; i < layers.size() && !box.empty(); ++i) {
                // This has to match pose() with all three numbers at 1: the lid up by LID_OPEN,
                // the rest at 0. Otherwise the picture would jump as the fade begins.
                const float down = i == 1 ? LID_OPEN * static_cast<float>(box.height) : 0.0f;
                if (layers[i])
                    paint_over(box, layers[i]->image(), static_cast<int>(std::lround(down)));
            }
            return box;
        });

    bar_ = &make<ColorBox>("Bar", darkened(color, 0.10f));
    fill_ = &bar_->make<ColorBox>("Fill", darkened(color, 0.45f));
    bar_->set_pointer_mode(PointerMode::IGNORE);
    fill_->set_pointer_mode(PointerMode::IGNORE);
    bar_->set_visible(false);
    bar_->set_opacity(0.0f);
}

void LaunchReveal::ready() {
    fill_parent();
    revealed.connect(this, [this] {
        // When loading is done within this wait, the bar never appears.
        after(BAR_WAIT_S, [this] {
            if (!done())
                show_bar();
        });
    });
}

// 0.35 + 0.18 + 0.8 * 0.55 + 0.16 = 1.13 seconds, the end of the paws in play(). The lid ends at
// 0.90 and the crow at 1.08, so the paws are last; with other times this sum would have to change
// too.
float LaunchReveal::length_s() {
    return HOLD_S + CROW_DELAY_S + PAWS_AT * CROW_S + PAWS_S;
}

void LaunchReveal::play() {
    if (animation_)
        animation_->stop();
    opened_ = crow_up_ = paws_on_ = 0.0f;
    pose();
    // Makes the step for one of the three numbers: store it, then place all layers by it.
    const auto track = [this](float* value) {
        return [this, value](float t) {
            *value = t;
            pose();
        };
    };
    const float crow_at = HOLD_S + CROW_DELAY_S;
    animation_ = tween();
    animation_->run(LID_S, Ease::cubic_out, track(&opened_))
        .delay(HOLD_S)
        .with()
        .run(CROW_S, Ease::cubic_out, track(&crow_up_))
        .delay(crow_at)
        .with()
        .run(PAWS_S, Ease::linear, track(&paws_on_))
        .delay(crow_at + PAWS_AT * CROW_S)
        .call([this] { revealed.emit(); });
}

void LaunchReveal::arrange() {
    const Vec2 view = size();
    background_->set_rect({{}, view});

    // aside_ moves frame, tin and bar together, while the background stays.
    const Vec2 corner = (view - Vec2{FRAME, FRAME}) / 2 + aside_;
    frame_->set_rect({corner, {FRAME, FRAME}});

    constexpr float INSET = FRAME * ART_INSET, SIDE = FRAME - 2 * INSET;
    box_->set_rect({corner + Vec2{INSET, INSET}, {SIDE, SIDE}});
    // The box lies inside the frame, so its corner radius is smaller by the inset: 110 * 57 / 329
    // - 1.34 = 17.7.
    box_->set_clip(true, FRAME * RADIUS - INSET);
    // The layers are placed by the box's size, so they have to follow each change of it.
    pose();

    const Vec2 bar{std::min(view.x / 2, 220.0f), 2.5f};
    bar_->set_rect({{(view.x - bar.x) / 2 + aside_.x, corner.y + FRAME + BAR_GAP}, bar});
    place_fill();
}

void LaunchReveal::stand_at(Vec2 middle) {
    // Starts from where the tin is now, even in the middle of a glide. A target less than one unit
    // from the last one is ignored, so that repeated calls do not start the movement over.
    const Vec2 from = aside_, to = middle - size() / 2;
    if (distance(std::exchange(aside_to_, to), to) < 1.0f)
        return;
    tween()->run(ASIDE_S, Ease::cubic_out, [this, from, to](float t) {
        aside_ = lerp(from, to, t);
        arrange();
    });
}

void LaunchReveal::pose() {
    const float side = box_->size().y;
    const auto place = [side](PictureBox* layer, float down) {
        layer->set_rect({{0.0f, side * down}, {side, side}});
    };
    // The crow begins 0.72 of the side lower, about 77 units, and the box clips what hangs out.
    // The paws share this offset, though they appear only near the end of the rise.
    const float crow_down = CROW_FROM * (1.0f - crow_up_);
    // Its picture need not reach the GPU with the first frame, and fades away as part of the base.
    crow_->set_visible(crow_up_ > 0.0f && front_->visible());
    place(base_, 0.0f);
    place(lid_, LID_OPEN * opened_);
    place(crow_, crow_down);
    place(front_, 0.0f);
    place(paws_, crow_down);
    paws_->set_opacity(paws_on_);
}

void LaunchReveal::place_fill() {
    fill_->set_rect({{}, {bar_->size().x * progress_, bar_->size().y}});
}

std::shared_ptr<Tween> LaunchReveal::fade_out(float seconds) {
    // get() empties the future, so a second call only fades. It waits if the painting is not
    // finished.
    if (open_box_.valid()) {
        base_->set_graphic(as_texture(open_box_.get()));
        for (PictureBox* layer : {lid_, crow_, front_, paws_}) {
            layer->set_visible(false);
            layer->set_graphic(TextureRef());  // the room takes the most memory just now
        }
    }
    return fade_to(0.0f, seconds);
}

void LaunchReveal::set_progress(float value) {
    progress_ = std::max(progress_, std::clamp(value, 0.0f, 1.0f));
    place_fill();
    // The bar leaves once, and only if it was shown: when loading ends before that, done() keeps
    // show_bar() from being called.
    if (!bar_->visible() || !done() || bar_leaving_)
        return;
    bar_leaving_ = true;
    tween()
        ->wait(BAR_LEAVES_AFTER_S)
        .run(BAR_FADE_S, Ease::linear, [this](float t) { bar_->set_opacity(1.0f - t); })
        .call([this] { bar_->set_visible(false); });
}

void LaunchReveal::show_bar() {
    bar_->set_visible(true);
    bar_->fade_to(1.0f, BAR_FADE_S);
}
