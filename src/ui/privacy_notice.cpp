/*
 * Waits, frame by frame, until consent is needed and any boot page is revealed, then builds a card
 * that fades in and rises. showing_ steers this: process() starts show() only while it is false, a
 * new screen size rebuilds the card only while it is true, and agree() clears it. lay_out() places
 * the card and the boot page's crow together.
 */
#include "ui/privacy_notice.h"

#include <algorithm>

#include "core/boot_page.h"
#include "core/privacy_consent.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "ui/about_info.h"
#include "ui/legal_reader.h"
#include "ui/tokens.h"

namespace {

constexpr float WIDEST_PT = 440.0f;
constexpr float TIN_PT = 142, NARROWEST_PT = 230;
constexpr float SIDE_PT = 16.0f;
constexpr float MARGIN_PT = 20.0f;
constexpr float BOTTOM_PT = 12.0f;  // above the safe edge
constexpr float RISE_PT = 24.0f;
constexpr float FADE_IN_S = 0.25f, RISE_S = 0.3f, FADE_OUT_S = 0.2f;

}  // namespace

PrivacyNotice::PrivacyNotice() : CanvasLayer(LAYER, Unit::READING) {
    set_name("PrivacyNotice");
    set_visible(false);
}

bool PrivacyNotice::accepted() {
    return PrivacyConsent::accepted();
}

bool PrivacyNotice::tool_run() {
    return arguments().tool_run || arguments().has("--qa");
}

void PrivacyNotice::ready() {
    tree()->resized.connect(this, [this] {
        if (showing_)
            build();
    });
}

void PrivacyNotice::process(double) {
    if (showing_ || !needed())
        return;
    // Without a boot page there is nothing to wait for.
    const auto* page = tree()->first<BootPage>(BootPage::GROUP);
    if (!page || page->revealed())
        start(show());
}

// Built when it is needed, which is once in the app's life, and again for another screen size.
void PrivacyNotice::build() {
    // A reader survives the rebuild, so a new screen size does not close an open document.
    // Everything else is made anew, and card_ then points to the new card.
    for (const auto& child : children()) {
        if (!as<LegalReader>(child.get()))
            child->free_later();
    }
    blocker_ = &make<Control>("Blocker");
    blocker_->fill_parent();

    card_ = &make<Panel>("PrivacyCard");
    card_->set_theme(Tokens::make_theme(*this));
    card_->set_style(Tokens::card(*this, Tokens::SETTINGS_BG, Tokens::RADIUS.lg, MARGIN_PT));
    auto& column = card_->make<Column>("Column");
    column.set_gap(16);

    const float size = Tokens::TYPE.body;
    const auto words = [&](Node& parent, const char* text) -> Label& {
        auto& label = parent.make<Label>("", text);
        label.set_font_size(size);
        label.set_color(Tokens::PANEL_INK);
        label.set_wrap(true);
        return label;
    };
    auto& text = column.make<Column>("Words");
    text.set_gap(6);
    words(text, "欢迎来到苔苔盒子。");
    words(text, "继续使用，即表示你同意");
    auto& links = text.make<WrapRow>("Links");
    const auto link = [&](Node& parent, const char* title, const char* id) {
        auto& button = parent.make<Button>(id, title);
        button.set_flat(true);
        button.set_font_size(size);
        button.set_text_color(Tokens::ACCENT);
        button.pressed.connect(this, [this, id] { open_doc(id); });
    };
    link(links, "《隐私政策》", "privacy");
    words(links, "和").set_wrap(false);
    auto& last = links.make<Row>("Last");  // a full stop never begins a line
    link(last, "《用户协议》", "terms");
    words(last, "。").set_wrap(false);
    words_ = &text;

    go_ = &column.make<Button>("Agree", "同意并继续");
    Tokens::make_white_button(*this, *go_, Tokens::TYPE.body);
    go_->pressed.connect(this, &PrivacyNotice::agree);
    lay_out();
}

void PrivacyNotice::lay_out() {
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    // In a view of 390 by 844 without insets the card is 358 wide; if 200 high, its top is at 844
    // - 16 - 12 - 200 = 616. At a growth of 1 the tin ends at 422 + 71 = 493, so the crow stays.
    float width = std::min(view.x - 2 * SIDE_PT - safe.left - safe.right, WIDEST_PT);
    float height = card_->natural_size(width).y;
    float left = (view.x - width) / 2;
    float top = view.y - std::max(safe.bottom, SIDE_PT) - BOTTOM_PT - height;
    // The crow looks out of its tin in the middle, and goes aside where there is no room for both.
    // On a phone that lies the card stands beside it.
    const float tin = TIN_PT / 2 / reading_growth(*this);
    Vec2 crow = view / 2;
    if (top < crow.y + tin && view.x > view.y) {
        const float right = view.x - SIDE_PT - safe.right;
        // In 844 by 390 the same height would put the top at 162, over a tin that ends at 266. So
        // the card gets 828 - 422 - 71 = 335 points beside it, starting at 493, and its height is
        // measured again for that width.
        width = std::clamp(right - crow.x - tin, NARROWEST_PT, WIDEST_PT);
        height = card_->natural_size(width).y;
        left = std::min(crow.x + tin, right - width);
        top = (view.y - height) / 2;
        // Happens when the least width was forced: in 568 by 320 only 197 points are free, so the
        // card takes 230 from 322 on, and the crow moves to 161.
        if (left < crow.x + tin)
            crow.x = (safe.left + left) / 2;
    } else if (top < crow.y + tin) {
        crow.y = (safe.top + top) / 2;
    }
    if (auto* page = tree()->first<BootPage>(BootPage::GROUP))
        page->stand_at(to_screen(crow));
    // The rise is added only here, so it changes neither the choice of layout nor the crow's
    // place.
    card_->set_rect({{left, top + lowered_}, {width, height}});
}

Sequence PrivacyNotice::show() {
    // Set before the first wait, or process() could start a second run meanwhile.
    showing_ = true;
    set_visible(true);
    build();
    card_->set_opacity(0.0f);
    co_await frames(2);
    // Both steps reach card_ through this, so after a rebuild midway they go on with the new card.
    tween()
        ->run(FADE_IN_S, Ease::linear, [this](float t) { card_->set_opacity(t); })
        .with()
        .run(RISE_S, Ease::cubic_out, [this](float t) {
            lowered_ = RISE_PT * (1.0f - t);
            lay_out();
        });
}

void PrivacyNotice::agree() {
    if (!showing_)
        return;
    // Must come before showing_ is cleared: from then on process() asks needed() again, and would
    // reopen the card.
    PrivacyConsent::accept();
    showing_ = false;
    tween()
        ->run(FADE_OUT_S, Ease::linear, [this](float t) { card_->set_opacity(1.0f - t); })
        .call([this] { set_visible(false); });
    agreed.emit();
}

void PrivacyNotice::open_doc(std::string_view id) {
    const auto* doc = std::ranges::find(AboutInfo::DOCS, id, &AboutInfo::Document::id);
    if (doc == AboutInfo::DOCS.end() || (id != "privacy" && id != "terms"))
        return;
    if (!reader_) {
        reader_ = &make<LegalReader>("PrivacyReader");
        reader_->set_layer(LAYER + 1);
    }
    const std::string text = AboutInfo::text(id);
    reader_->open(doc->title, text.empty() ? LegalReader::NO_TEXT : text);
}
