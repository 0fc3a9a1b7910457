/*
 * A column of controls for tuning moods while the crow shows them. Choosing a mood starts its
 * preview on the tail and builds one slider for each knob that applies; moving a slider writes to
 * CrowMood::tuned, saves at once and refreshes the face and the summary. The values shown come
 * from CrowMood::spec(), so they already include what was tuned before.
 */
#include "features/crow_anim/crow_mood_page.h"

#include <array>
#include <cmath>

#include "features/crow_anim/crow_tail_wag_modifier.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "ui/dev_tools.h"

namespace {

// An hour, so that the preview does not run out while someone is tuning.
constexpr float PREVIEW_S = 3600.0f;
constexpr float GAP = 8.0f;

struct MoodName {
    const char *mood, *label;
};
// The first field must be a name that CrowMood::spec() knows. The page keeps pointers to these
// rows, which works because the table is static.
constexpr std::array NAMES{
    MoodName{"calm", "平静（待机）"},  MoodName{"happy", "开心"},   MoodName{"proud", "得意"},
    MoodName{"curious", "好奇、在想"}, MoodName{"daze", "发呆"},    MoodName{"sleepy", "困"},
    MoodName{"startled", "吓一跳"},    MoodName{"cross", "小生气"}, MoodName{"sad", "难过"},
    MoodName{"shy", "害羞"},
};

struct Knob {
    const char *key, *label;
    float from, to, step;
};
// Each key has to be one that CrowMood::number() and set_number() understand. The step serves both
// the slider and the rounding in its title.
constexpr std::array KNOBS{
    Knob{"swing", "左右摆幅（度）", 0.0f, 80.0f, 1.0f},
    Knob{"lift", "抬起／垂下（度）", -40.0f, 40.0f, 1.0f},
    Knob{"breath", "随呼吸起落（度）", 0.0f, 40.0f, 1.0f},
    Knob{"period", "摆一下的时间（秒）", 0.15f, 8.0f, 0.05f},
    Knob{"burst", "连着摇多久（秒，0＝一直摇）", 0.0f, 5.0f, 0.1f},
    Knob{"rest", "停多久（秒）", 0.0f, 5.0f, 0.1f},
    Knob{"arc", "两头下沉（弧线）", 0.0f, 1.0f, 0.05f},
    Knob{"twist", "带点拧", 0.0f, 1.0f, 0.05f},
    Knob{"closed", "闭眼弧线转角（度，只害羞）", 0.0f, 360.0f, 5.0f},
};

// Rounds to the nearest multiple of the step. A period of 0.74 reads 0.75 in its title, where the
// step is 0.05, but 0.74 in the summary, which uses 0.01.
std::string rounded(float value, float step) {
    return format("%g", std::round(value / step) * static_cast<double>(step));
}

class CrowMoodPage final : public Column {
public:
    explicit CrowMoodPage(Ref<CrowTailWagModifier> tail) : tail_(std::move(tail)) {
        set_gap(GAP);
        auto& moods = make<Grid>("Moods", 3);
        moods.set_gaps({GAP, GAP});
        for (const MoodName& name : NAMES) {
            auto& button = moods.make<Button>(name.mood, name.label);
            button.set_toggle(true);
            button.pressed.connect(this, [this, &name] { select(name); });
            buttons_.push_back(&button);
        }
        rows_ = &make<Column>("Knobs");
        rows_->set_gap(GAP);
        auto& reset = make<Button>("Reset", "这种心情回到默认");
        reset.pressed.connect(this, [this] {
            // With the tuned row gone, spec() gives the table's numbers again, and the rebuilt
            // sliders show them.
            CrowMood::tuned.erase(mood_->mood);
            CrowMood::save_tuned();
            build_rows();
        });
        auto& stop = make<Button>("Stop", "停止预览（回到动作自己的心情）");
        stop.pressed.connect(this, [this] {
            if (tail_)
                tail_->set_mood("");
        });
        summary_ = &make<Label>("Summary", "");
        summary_->set_wrap(true);
        // Has to come last: select() reaches into buttons_, rows_ and summary_, which are all
        // filled by now.
        select(NAMES.front());
    }

private:
    void select(const MoodName& name) {
        mood_ = &name;
        // Works by position, so buttons_ must keep the order of NAMES.
        for (std::size_t i = 0; i < NAMES.size(); ++i)
            buttons_[i]->set_on(&NAMES[i] == mood_);
        if (tail_)
            tail_->set_mood(name.mood, PREVIEW_S);
        build_rows();
    }

    void build_rows() {
        rows_->free_children();
        const CrowMood spec = CrowMood::spec(mood_->mood);
        for (const Knob& knob : KNOBS) {
            if (std::string_view(knob.key) == "closed" && std::string_view(mood_->mood) != "shy")
                continue;
            const float value = spec.number(knob.key).value_or(0.0f);
            auto& title =
                rows_->make<Label>(std::string(knob.key) + "Title", title_of(knob, value));
            auto& slider = rows_->make<Slider>(knob.key);
            slider.set_range(knob.from, knob.to, knob.step);
            slider.show_value(value);
            slider.changed.connect(this, [this, &knob, &title](double now) {
                const auto number = static_cast<float>(now);
                // The entry appears when a slider is first moved, so knobs left alone keep
                // following the table.
                CrowMood::tuned[mood_->mood][knob.key] = number;
                CrowMood::save_tuned();
                title.set_text(title_of(knob, number));
                if (tail_)
                    tail_->refresh_face();
                sum_up();
            });
        }
        sum_up();
    }

    static std::string title_of(const Knob& knob, float value) {
        return std::string(knob.label) + "：" + rounded(value, knob.step);
    }

    // Lists what the mood really has, which can be more than the sliders offer: happy shows its
    // closed of 200 here, though only shy gets that slider.
    void sum_up() {
        const CrowMood spec = CrowMood::spec(mood_->mood);
        std::vector<std::string> numbers;
        for (const Knob& knob : KNOBS)
            if (const std::optional<float> value = spec.number(knob.key))
                numbers.push_back(std::string(knob.key) + " " + rounded(*value, 0.01f));
        summary_->set_text(std::string(mood_->label) + "：" + join(numbers, ", "));
    }

    Ref<CrowTailWagModifier> tail_;
    const MoodName* mood_ = nullptr;
    std::vector<Button*> buttons_;
    Column* rows_ = nullptr;
    Label* summary_ = nullptr;
};

}  // namespace

void register_crow_mood_page(CrowTailWagModifier& tail) {
    // The page is made later, when it is asked for, so the function keeps a Ref to the tail and
    // not the bare reference.
    DevTools::register_page(
        &tail, "乌鸦心情",
        [ref = Ref(&tail)](Column& page) { page.add(std::make_unique<CrowMoodPage>(ref)); }, 172);
}
