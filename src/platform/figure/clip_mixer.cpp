/*
 * Blends clips into one local pose per bone. `advance` moves the clocks and fades, and `write`
 * samples at those times: first the body clip, then the fade from the clip before, then the layers
 * in the order they were added. Nothing reaches the `RigPose` until that is done.
 */
#include "platform/figure/clip_mixer.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"

namespace {

Pose mix(const Pose& from, const Pose& to, float t) {
    return {.position = lerp(from.position, to.position, t),
            .rotation = slerp(from.rotation, to.rotation, t),
            .scale = lerp(from.scale, to.scale, t)};
}

}  // namespace

ClipMixer::ClipMixer(const ClipLibrary& clips)
    : clips_(&clips), now_(clips.rig().size()), old_(clips.rig().size()) {}

void ClipMixer::start(int clip, float fade_s) {
    before_ = body_;
    // With no clip before there is nothing to blend from; a fade of zero keeps `write` from
    // sampling clip -1.
    fade_s_ = before_.clip < 0 ? 0.0f : fade_s;
    faded_s_ = 0.0f;
    body_.clip = clip;
    body_.position = 0.0f;
}

int ClipMixer::add_layer(const LayerSetup& setup) {
    Layer layer{.voice = {.clip = setup.clip},
                .moves = {},
                .adds = setup.adds,
                .once = setup.once,
                .fade_in_s = setup.fade_in_s,
                .fade_out_s = setup.fade_out_s,
                .swell = setup.once ? 0.0f : 1.0f,
                .running = !setup.once};
    // The bone filter is asked only here, so a layer's bones are fixed from now on.
    if (setup.clip >= 0)
        for (const ClipLibrary::Move& move : clips_->moves(setup.clip))
            if (!setup.moves || setup.moves(clips_->rig()[move.bone].name))
                layer.moves.push_back(move);
    layers_.push_back(std::move(layer));
    return static_cast<int>(layers_.size()) - 1;
}

void ClipMixer::fire(int layer) {
    layers_[layer].voice.position = 0.0f;
    // A layer without a clip must stay still, since `advance` asks for its clip's length.
    layers_[layer].running = layers_[layer].voice.clip >= 0;
}

void ClipMixer::advance(Voice& voice, float dt) const {
    if (voice.clip < 0)
        return;
    const float length = clips_->seconds(voice.clip);
    voice.position += dt * voice.speed;
    // A loop of 2 s that reaches 2.5 goes on at 0.5; other clips stop at their last pose.
    if (clips_->loops(voice.clip) && length > 0.0f)
        voice.position = std::fmod(voice.position, length);
    else
        voice.position = std::min(voice.position, length);
}

void ClipMixer::advance(float dt) {
    advance(body_, dt);
    if (faded_s_ < fade_s_) {
        faded_s_ += dt;
        advance(before_, dt);
    }
    for (Layer& layer : layers_) {
        if (!layer.running)
            continue;
        advance(layer.voice, dt);
        if (!layer.once)
            continue;
        // The swell goes on from where it is, so a layer fired twice does not start with a jump.
        const float left = clips_->seconds(layer.voice.clip) - layer.voice.position;
        // With a clip of 1 s, fades of 0.1 in and 0.2 out and steps of 0.05, the swell grows by
        // 0.5 a step, and from 0.8 s on shrinks by 0.25.
        const bool ending = left <= layer.fade_out_s;
        const float fade = ending ? layer.fade_out_s : layer.fade_in_s;
        layer.swell = move_toward(layer.swell, ending ? 0.0f : 1.0f, fade > 0 ? dt / fade : 1.0f);
        layer.running = left > 0.0f || layer.swell > 0.0f;
    }
}

void ClipMixer::add(const Layer& layer) {
    const float amount = layer.amount * layer.swell;
    if (amount <= 0.0f)
        return;
    for (const ClipLibrary::Move& move : layer.moves) {
        const Pose& rest = clips_->rig()[move.bone].rest;
        const Pose there = sample(*move.tracks, layer.voice.position, rest);
        Pose& pose = now_[move.bone];
        if (!layer.adds) {
            pose = mix(pose, there, amount);
            continue;
        }
        // Only the difference from rest is added: rest at 1, clip at 3 and an amount of 0.5 move
        // the bone by 1. Scale works by ratio instead, so rest 2 and clip 3 give a factor of 1.25.
        pose.position += (there.position - rest.position) * amount;
        pose.rotation = pose.rotation * slerp({}, rest.rotation.inverse() * there.rotation, amount);
        pose.scale = pose.scale * lerp(Vec3::all(1.0f), there.scale / rest.scale, amount);
    }
}

void ClipMixer::write(RigPose& pose) {
    if (body_.clip < 0)
        return;
    // Every bone is filled anew, so layers do not pile up from frame to frame.
    clips_->sample(body_.clip, body_.position, now_);
    if (faded_s_ < fade_s_) {
        clips_->sample(before_.clip, before_.position, old_);
        // At 0.1 s of a 0.4 s fade, a quarter comes from the new clip.
        for (std::size_t bone = 0; bone < now_.size(); ++bone)
            now_[bone] = mix(old_[bone], now_[bone], faded_s_ / fade_s_);
    }
    for (const Layer& layer : layers_)
        add(layer);
    for (std::size_t bone = 0; bone < now_.size(); ++bone)
        pose.set_local(static_cast<int>(bone), now_[bone]);
}
