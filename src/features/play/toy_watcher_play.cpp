// The crow plays by itself, and shows what it has learned.

#include <algorithm>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "features/play/toy_watcher.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

std::vector<PlayToy*> ToyWatcher::usable() const {
    std::vector<PlayToy*> found;
    for (const Ref<PlayToy>& toy : known_) {
        if (toy && can_use(*toy))
            found.push_back(toy.get());
    }
    return found;
}

// It stays where it is, more or less: a crow that runs from toy to toy has no rest, and gives none.
bool ToyWatcher::beside(const PlayToy& toy) const {
    // The straight line can't be longer than the way there, so this cheap test drops far toys
    // before way_to() searches.
    if (distance(toy.global_position(), crow_->position()) > tuning_.elsewhere_m)
        return false;  // no need to look for a way
    const std::vector<Vec3> legs = way_to(toy, true);
    Vec3 from = crow_->position();
    float far = 0.0f;
    // Adds up the legs from where the crow stands. Two legs of 0.12 m make 0.24 m and are too far
    // for the 0.2 m of beside_m, however near the toy looks. An empty way would sum to 0 and pass,
    // hence the separate test for it below.
    for (const Vec3 leg : legs) {
        far += distance(from, leg);
        from = leg;
    }
    return !legs.empty() && far <= tuning_.beside_m;
}

// What it played with a while ago is as good as new: no toy becomes a habit.
float ToyWatcher::appetite(const PlayToy& toy) const {
    constexpr float NEW_AGAIN_S = 7200.0f, LEAST = 0.1f;
    const auto used = used_at_.find(toy.toy_id);
    if (used == used_at_.end())
        return 1.0f;
    // A weight for the draw, not a ban: used 1800 s ago gives 0.25, and under 720 s it stays at
    // 0.1, so a lone toy can still be picked.
    return std::clamp(static_cast<float>(clock_ - used->second) / NEW_AGAIN_S, LEAST, 1.0f);
}

// Stricter than start_own_play() with null: besides the short way, the toy must be one it likes
// now and not be in enough_.
bool ToyWatcher::play_beside() {
    if (phase_ != Phase::IDLE || !safe() || crow_->is_moving())
        return false;
    std::vector<PlayToy*> near;
    for (const Ref<PlayToy>& toy : known_) {
        if (toy && likes(*toy) && std::ranges::count(enough_, toy) == 0 && beside(*toy))
            near.push_back(toy.get());
    }
    return play_one_of(near);
}

bool ToyWatcher::play_one_of(const std::vector<PlayToy*>& usable) {
    // A toy with likes 3 used half an hour ago weighs 0.25 * 3 = 0.75, less than an unused one
    // with likes 1.
    return !usable.empty() && start_own_play(random_.pick(usable, [this](const PlayToy* toy) {
        return appetite(*toy) * toy->crow_play().likes;
    }));
}

bool ToyWatcher::start_own_play(PlayToy* toy) {
    // One that sits would only get up now, and be sat down again.
    if (phase_ != Phase::IDLE || !safe() || crow_->is_moving() || crow_->seated())
        return false;
    // Comes back here with a toy that isn't null, so the two methods call each other just once.
    if (!toy)
        return play_one_of(usable());
    if (!can_use(*toy) || !crow_->prepare_for_dialogue())
        return false;
    // The watcher's own fields change only after the last refusal, so a false return leaves it
    // IDLE without a target.
    target_ = toy;
    own_play_ = true;
    lead();
    engaged_at_ = last_event_ = clock_;
    legs_ = way_to(*toy, true);
    // Whether a leg is left doesn't matter here: the phase is APPROACHING in both cases.
    go_on();
    phase_ = Phase::APPROACHING;
    return true;
}

bool ToyWatcher::begin_use(std::string_view given) {
    std::string clip(given);
    if (clip.empty()) {
        const PlayToy::CrowPlay play = target_->crow_play();
        // Ways without a clip weigh nothing in the draw.
        clip = random_
                   .pick(play.ways,
                         [](const auto& way) { return way.clip.empty() ? 0.0f : way.weight; })
                   .clip;
    }
    if (clip.empty() || !crow_->has_clip(clip) || !animator_->play(clip))
        return false;
    // Reached only when the clip really plays; a failed start must not raise uses_, which decides
    // about counting and repeating.
    my_clip_ = clip;
    ++uses_;
    use_fired_ = false;
    const CrowClip& about = *animator_->manifest.clip(clip);
    // The earliest frame of any event is taken as the moment of contact: frame 12 at 24 fps is 0.5
    // s. A clip without events gets 40% of its length, 0.8 s of 2 s.
    int first = -1;
    for (const CrowClip::Event& event : about.events) {
        for (const int frame : event.frames)
            first = first < 0 ? frame : std::min(first, frame);
    }
    const float fps = animator_->manifest.fps > 0.0f ? animator_->manifest.fps : 24.0f;
    contact_left_ = first >= 0 ? static_cast<float>(first) / fps : 0.4f * about.seconds;
    left_s_ = about.seconds;
    phase_ = Phase::USING;
    return true;
}

void ToyWatcher::use(float dt) {
    if (!safe()) {
        release(true);
        return;
    }
    if (crow_->is_moving()) {
        release();
        return;
    }
    contact_left_ -= dt;
    left_s_ -= dt;
    // Contact comes before the end of the clip, so a long frame that passes both still uses the
    // toy before end_use() runs.
    if (!use_fired_ && contact_left_ <= 0.0f) {
        use_fired_ = true;
        // Only the first use counts as a play, and only its refusal breaks off. If the toy refuses
        // the repeat, the clip just runs out.
        if (target_->crow_use()) {
            last_event_ = clock_;
            if (uses_ == 1)
                count_play(target_->toy_id);
        } else if (uses_ == 1) {
            release();
            return;
        }
    }
    if (left_s_ <= 0.0f)
        end_use();
}

void ToyWatcher::end_use() {
    if (!playing_trick_.empty()) {
        // Both names are emptied before the signal goes out, so a listener that starts something
        // new isn't mixed up with this trick. Only a trick asked for through perform_trick() is
        // noted as shown.
        const std::string id = std::exchange(playing_trick_, {});
        if (std::exchange(forced_trick_, {}) == id)
            note_trick(id);
        trick_done.emit(id);
    }
    if (!target_)
        return;
    const PlayToy::CrowPlay play = target_->crow_play();
    // begin_use() raises uses_ to 2, so there is no third time. The repeat takes the first way,
    // whatever was drawn before; if it can't start, the crow goes on to watch.
    if (uses_ == 1 && random_.chance(play.again_chance) && begin_use(play.ways[0].clip))
        return;
    phase_ = Phase::WATCHING;
    clip_left_ = random_.range(0.4f, 1.0f);
}

bool ToyWatcher::perform_trick(std::string_view id) {
    for (const Ref<PlayToy>& toy : known_) {
        if (!toy || toy->toy_id != id)
            continue;
        if (phase_ != Phase::IDLE)
            release();
        // Without its last use the toy has full appetite again. The name is set before the start
        // and cleared if that fails, or a later play would pass for the forced trick.
        used_at_.erase(toy->toy_id);
        forced_trick_ = id;
        if (start_own_play(toy.get()))
            return true;
        forced_trick_.clear();
        return false;
    }
    return false;
}

// What it can do for the first time is for the player's eyes.
bool ToyWatcher::show_new_trick() {
    const std::string id = trick_ready();
    const PlayToy* toy = id.empty() ? nullptr : toys_.toy(id);
    const Camera* camera = SpaceWorld::of(crow_->world()).camera();
    // perform_trick() stands last because it acts: it may break off what the crow is doing, so the
    // toy must be in view first.
    return toy && camera && camera->in_view(look_point(*toy)) && perform_trick(id);
}

std::string ToyWatcher::trick_ready() const {
    for (const Ref<PlayToy>& toy : known_) {
        // The first fitting toy in the order of known_ wins. The search for a way comes last, so
        // it is spared for toys that fail the simpler tests.
        if (toy && !toy->crow_play().trick.empty() && plays(toy->toy_id) >= LEARN_AFTER &&
            !trick_shown(toy->toy_id) && toy->visible_in_tree() && !way_to(*toy, true).empty())
            return toy->toy_id;
    }
    return "";
}

// ---- what the profile remembers

int ToyWatcher::plays(std::string_view id) const {
    return static_cast<int>(gameplay_.session->view("events")["toy_plays"][id].to_int());
}

bool ToyWatcher::trick_shown(std::string_view id) const {
    // The key alone counts, not its value; note_trick() must build it in the same way.
    return gameplay_.session->view("events").contains("trick_" + std::string(id));
}

void ToyWatcher::write_events(const std::string& key, Json value) {
    // The section is committed whole, so it is copied and one key changed; otherwise the other
    // events would be lost.
    Json events = gameplay_.session->section("events");
    events.set(key, std::move(value));
    gameplay_.session->commit_sections({{"events", std::move(events)}});
}

void ToyWatcher::count_play(const std::string& id) {
    Json counts = gameplay_.session->view("events")["toy_plays"];
    // Before the first play there may be no such object yet. With a count of 4, this play makes it
    // 5, and trick_ready() can name the toy.
    if (!counts.is_object())
        counts = Json::object();
    counts.set(id, plays(id) + 1);
    write_events("toy_plays", std::move(counts));
}

void ToyWatcher::note_trick(const std::string& id) {
    // Keeps the time of the first showing.
    if (!trick_shown(id))
        write_events("trick_" + id, Json::object({{"at", gameplay_.session->clock.now_unix()}}));
}
