/*
 * Records the last WINDOW frames of the crow's place, heading and bones along with its clip
 * changes, and turns them into a text that counts jumps back and forth. process() fills the lists,
 * jumps() and bone_flips() judge them, and readout() puts the results together for the page made
 * in build(). The toggles there switch off parts of the movement, so that the counts can be
 * compared with and without them. bind() must come first, since process() and the page go through
 * game_.
 */
#include "lookdev/crow_flicker_probe.h"

#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_bag_modifier.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_neck_modifier.h"
#include "features/crow_anim/crow_switch_blend.h"
#include "features/crow_anim/crow_wing_modifier.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/device/device.h"
#include "platform/figure/skeleton.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"
#include "ui/dev_tools.h"

namespace {

constexpr std::size_t SWITCHES_KEPT = 40, SWITCHES_SHOWN = 6;
constexpr double REFRESH_S = 0.3;

template <typename T>
void keep(std::deque<T>& list, T value, std::size_t most) {
    list.push_back(std::move(value));
    if (list.size() > most)
        list.pop_front();
}

const char* said(bool value) {
    return value ? "true" : "false";
}

}  // namespace

void CrowFlickerProbe::bind(Household& gameplay) {
    game_ = &gameplay;
    DevTools::register_page(this, "乌鸦闪", [this](Column& page) { build(page); }, 180);
}

// A frame counts when it is near the one two back yet far from the one between. With 0.5 mm and 4
// mm, places 0, 5, 0 mm count once, while a steady walk 0, 5, 10 counts nothing. Something that
// alternates through all 30 frames reaches 28.
int CrowFlickerProbe::jumps(const std::deque<Vec3>& places, float back_m, float away_m) {
    int count = 0;
    for (std::size_t i = 2; i < places.size(); ++i)
        count += distance(places[i], places[i - 2]) < back_m &&
                 distance(places[i], places[i - 1]) > away_m;
    return count;
}

void CrowFlickerProbe::process(double dt) {
    // A running mean that moves a tenth of the way to each new value. The check keeps a dt of zero
    // from dividing.
    if (dt > 0.0)
        frames_a_second_ += (1.0 / dt - frames_a_second_) * 0.1;
    // Without skeleton or behavior nothing is added, and the lists keep their older frames.
    const Skeleton* skeleton = game_->animator ? game_->animator->skeleton_node() : nullptr;
    if (!skeleton || !game_->behavior)
        return;
    const Transform& root = game_->behavior->anchor->global_transform();
    keep(places_, root.origin, WINDOW);
    // The heading about the vertical: 0 when the anchor's z axis points along +z, a quarter turn
    // when it points along +x.
    keep(yaws_, std::atan2(root.basis.z.x, root.basis.z.z), WINDOW);
    bones_.resize(static_cast<std::size_t>(skeleton->rig().size()));
    for (std::size_t bone = 0; bone < bones_.size(); ++bone)
        keep(bones_[bone], skeleton->pose().at(static_cast<int>(bone)).origin, WINDOW);
    const std::string& clip = game_->animator->current();
    // Only a change of name is noted, so a clip that starts over does not show. The first clip
    // seen counts as a switch too.
    if (switches_.empty() || switches_.back().clip != clip)
        keep(switches_, {tree()->time(), clip}, SWITCHES_KEPT);
}

// Needs the animator to exist; readout() checks that before it calls this.
std::map<std::string, int> CrowFlickerProbe::bone_flips() const {
    std::map<std::string, int> flips;
    const Skeleton* skeleton = game_->animator->skeleton_node();
    for (std::size_t bone = 0; skeleton && bone < bones_.size(); ++bone)
        if (const int count = jumps(bones_[bone], 0.0005f, 0.004f); count >= FLICKERS)
            flips[skeleton->rig()[static_cast<int>(bone)].name] = count;
    return flips;
}

int CrowFlickerProbe::clip_switches_last_second() const {
    int count = 0;
    for (const Switch& one : switches_)
        count += one.at_s >= tree()->time() - 1.0;
    return count;
}

std::string CrowFlickerProbe::readout() const {
    const CrowBehavior* crow = game_->behavior;
    if (!crow || !crow->brain || !game_->animator)
        return "还没准备好";
    std::string bones, clips, worn;
    for (const auto& [name, count] : bone_flips())
        bones += format("%s %d  ", name.c_str(), count);
    int turns = 0;
    // The same test as in jumps(), for angles. Without wrapping, 3.13 and -3.13 would seem 6.26
    // apart instead of about 0.02.
    for (std::size_t i = 2; i < yaws_.size(); ++i)
        turns += std::abs(wrap_angle(yaws_[i] - yaws_[i - 2])) < 0.01f &&
                 std::abs(wrap_angle(yaws_[i] - yaws_[i - 1])) > 0.03f;
    // Where the last six begin: 0 for four switches, 4 for ten. Taking the smaller number keeps
    // the unsigned difference from running below zero.
    const std::size_t first = switches_.size() - std::min(switches_.size(), SWITCHES_SHOWN);
    for (std::size_t i = first; i < switches_.size(); ++i)
        clips += (i == first ? "" : " → ") + switches_[i].clip;
    for (const auto& [id, item] : game_->session->view("inventory").entries())
        if (item["worn"].to_bool())
            worn += id + " ";
    std::string text = format("【骨骼】最近 %zu 帧里每帧来回的骨头：%s\n", WINDOW,
                              bones.empty() ? "没有" : bones.c_str());
    text += format("【根节点】朝向来回 %d 次、位置来回 %d 次（%zu 帧内）\n", turns,
                   jumps(places_, 0.001f, 0.005f), WINDOW);
    text += format("【动作】最近 1 秒切换 %d 次；最近几个：%s\n", clip_switches_last_second(),
                   clips.c_str());
    text += format("【状态】休息点 %s；在走 %s；活动 %s；对白 %s；staged %s；穿戴 %s\n",
                   crow->brain->current_spot.c_str(), said(crow->is_moving()),
                   crow->brain->activity.c_str(), said(game_->director->is_busy()),
                   said(crow->claimed_kind(CrowClaims::Kind::STAGED)), worn.c_str());
    PictureTaker* taker = picture_taker();
    const PictureTaker::Facts facts = taker ? taker->facts(*tree()) : PictureTaker::Facts{};
    text += format("【渲染】%d 帧/秒（上限 %d）；渲染器 %s；显卡 %s\n",
                   static_cast<int>(std::lround(frames_a_second_)), device().frame_cap(),
                   facts.renderer.c_str(), facts.driver.c_str());
    return text + "一闪就截这一页。再逐个打开下面的冻结开关，看哪一个打开后就不闪了。";
}

void CrowFlickerProbe::build(Column& page) {
    auto& text = page.make<Label>("Readout", readout());
    text.set_wrap(true);
    // Going through all the bones is spared while the page is out of sight.
    text.every(REFRESH_S, [this, &text] {
        if (text.visible_in_tree())
            text.set_text(readout());
    });
    const auto offer = [&](const char* title, std::function<void(bool)> freeze) {
        page.make<Toggle>("Freeze", title).toggled.connect(this, std::move(freeze));
    };
    // Taken once, when the page is built. Toggles b, c and e keep this pointer, while a and d look
    // through game_ at each press.
    CrowAnimator* body = game_->animator;
    const auto stop = [](PoseModifier* part, bool on) {
        if (part)
            part->active = !on;
    };
    offer("冻结 a）乌鸦的 brain（它自己的行为：发呆、看、走）",
          [this](bool on) { game_->behavior->brain->enabled = !on; });
    offer("冻结 b）看向层、脖子和眨眼", [body, stop](bool on) {
        stop(body->look(), on);
        stop(body->neck(), on);
        body->set_blinking(!on);
    });
    offer("冻结 c）挎包和翅膀的摆动修改器", [body, stop](bool on) {
        stop(body->bag(), on);
        stop(body->wing_flex(), on);
    });
    offer("冻结 d）穿戴（鹿角等）的跟随", [this](bool on) { freeze_wardrobe(on); });
    offer("冻结 e）动作切换的平滑混合", [body, stop](bool on) { stop(body->switch_blend(), on); });
}

// Hides the worn things while the toggle is on. It reaches what is worn at that moment; something
// put on later is not touched.
void CrowFlickerProbe::freeze_wardrobe(bool on) {
    if (!game_->wardrobe)
        return;
    for (const auto& [slot, id] : game_->wardrobe->worn())
        if (MeshNode* worn = game_->wardrobe->node_of(id))
            worn->set_visible(!on);
}
