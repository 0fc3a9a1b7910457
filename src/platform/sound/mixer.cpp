/*
 * Mixes many sounds into one stereo stream, on three threads. The game's thread fills a voice and
 * publishes it as SOUNDING; from then on the mix thread works on its plain fields, and wishes such
 * as level, pitch or stop reach it as atomics. The mix thread marks it ENDED, and tidy or a later
 * start takes the slot back. The worker fills the feeds of packed sounds. Each block runs from the
 * voices through their buses into the main bus, then through master level and limiter.
 */
#include "platform/sound/mixer.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

#include "platform/sound/stream_feed.h"

namespace {

constexpr float LEAST_FADE_S = 0.01f;      // shorter would click
constexpr float MASTER_PER_BLOCK = 0.03f;  // the whole room after 90 ms
constexpr float GLIDE = 0.4f;              // share of the way to a new level or pitch, each block
constexpr int BUS_TAIL_BLOCKS = 64;        // a filter has rung out by then

// From 0 to 1 it goes 0.4, 0.64, 0.784 and so on. Close by, it lands on the target itself, so that
// levels become equal or quite zero and add_ramped and mix_voice can take their short ways.
float glide(float from, float to) {
    const float next = from + (to - from) * GLIDE;
    return std::abs(to - next) < 1e-4f * std::abs(to) + 1e-6f ? to : next;
}

float fade_step(float fade_s) {
    return Mixer::BLOCK / (Mixer::RATE * std::max(fade_s, LEAST_FADE_S));
}

float towards(float from, float to, float most) {
    return from + std::clamp(to - from, -most, most);
}

// Adds a block whose level moves from one value to the next.
void add_ramped(float* __restrict to, const float* __restrict from, float level, float next_level) {
    if (level == next_level) {
        for (int i = 0; i < Mixer::BLOCK; ++i)
            to[i] += from[i] * level;
        return;
    }
    // The last sample stays one step short of the next level, with which the next block begins, so
    // the ramp runs evenly across the seam.
    const float step = (next_level - level) / Mixer::BLOCK;
    for (int i = 0; i < Mixer::BLOCK; ++i)
        to[i] += from[i] * (level + step * static_cast<float>(i));
}

void unpack(float* __restrict to, const int16_t* __restrict from, int frames, int stride) {
    if (stride == 1) {
        for (int i = 0; i < frames; ++i)
            to[i] = static_cast<float>(from[i]) * (1.0f / 32768.0f);
    } else {
        for (int i = 0; i < frames; ++i)
            to[i] = static_cast<float>(from[i * stride]) * (1.0f / 32768.0f);
    }
}

}  // namespace

Mixer::Mixer() {
    buses_[MAIN].name = "Main";
}
Mixer::~Mixer() = default;

// ---- the game's thread

VoiceId Mixer::start(const Start& how) {
    if (!how.sound)
        return {};
    // Takes the first slot that is not SOUNDING, even an ENDED one that tidy has not seen. The mix
    // thread leaves such a slot alone, so its plain fields can be written here.
    for (int slot = 0; slot < VOICES; ++slot) {
        Voice& voice = voices_[slot];
        const Phase phase = voice.phase.load(std::memory_order_acquire);
        if (phase == Phase::SOUNDING)
            continue;

        ++voice.serial;
        voice.data = how.sound.data;
        voice.source = voice.data.get();
        voice.loop = how.sound.loop;
        // A bus that does not exist, such as the -1 of find_bus, becomes bus 0.
        voice.bus = std::clamp(how.bus, 0, bus_count_.load(std::memory_order_relaxed) - 1);
        voice.from_s = std::max(0.0, how.from_s);
        voice.begins_at = std::llround(how.at_s * RATE);
        voice.feed.reset();
        const bool unpacked =
            voice.source->state.load(std::memory_order_acquire) == SoundData::State::READY &&
            voice.source->packed.empty();
        // A sound still loading gets a feed too, as it is not known yet whether it will come
        // packed. If it does not, mix_voice passes the feed over.
        if (!unpacked) {
            voice.feed = std::make_shared<StreamFeed>(voice.data, voice.loop, voice.from_s);
            const std::lock_guard lock(feeds_lock_);
            feeds_.push_back(voice.feed);
        }
        voice.stream = voice.feed.get();
        voice.left.store(how.left, std::memory_order_relaxed);
        voice.right.store(how.right, std::memory_order_relaxed);
        voice.pitch.store(how.pitch, std::memory_order_relaxed);
        // Entered midway, a sound has no beginning of its own.
        voice.fades_in = how.fade_in_s > 0.0f || how.from_s > 0.0;
        voice.fade_step.store(fade_step(how.fade_in_s), std::memory_order_relaxed);
        voice.stopped.store(false, std::memory_order_relaxed);
        voice.held.store(false, std::memory_order_relaxed);
        voice.position_s.store(voice.from_s, std::memory_order_relaxed);
        voice.begun = false;
        // Must come last: the release hands all that was written above to the mix thread's
        // acquire.
        voice.phase.store(Phase::SOUNDING, std::memory_order_release);
        return {slot, voice.serial};
    }
    return {};
}

Mixer::Voice* Mixer::find(VoiceId id) {
    return const_cast<Voice*>(std::as_const(*this).find(id));
}

// Null once the voice has ended or its slot was taken again under a new serial, so late calls with
// an old id do nothing.
const Mixer::Voice* Mixer::find(VoiceId id) const {
    if (id.slot < 0 || voices_[id.slot].serial != id.serial)
        return nullptr;
    const Voice& voice = voices_[id.slot];
    return voice.phase.load(std::memory_order_acquire) == Phase::SOUNDING ? &voice : nullptr;
}

// Only asks for it: the voice fades first, and mix_voice ends it at zero. One that has not begun
// ends without a sound.
void Mixer::stop(VoiceId id, float fade_s) {
    if (Voice* voice = find(id)) {
        voice->fade_step.store(fade_step(fade_s), std::memory_order_relaxed);
        voice->stopped.store(true, std::memory_order_relaxed);
    }
}

void Mixer::hold(VoiceId id, bool held) {
    if (Voice* voice = find(id)) {
        voice->fade_step.store(fade_step(0.0f), std::memory_order_relaxed);
        voice->held.store(held, std::memory_order_relaxed);
    }
}

void Mixer::set_levels(VoiceId id, float left, float right) {
    if (Voice* voice = find(id)) {
        voice->left.store(left, std::memory_order_relaxed);
        voice->right.store(right, std::memory_order_relaxed);
    }
}

void Mixer::set_pitch(VoiceId id, float pitch) {
    if (Voice* voice = find(id))
        voice->pitch.store(pitch, std::memory_order_relaxed);
}

bool Mixer::sounding(VoiceId id) const {
    const Voice* voice = find(id);
    return voice && !voice->stopped.load(std::memory_order_relaxed);
}

double Mixer::position_s(VoiceId id) const {
    const Voice* voice = find(id);
    return voice ? voice->position_s.load(std::memory_order_relaxed) : 0.0;
}

int Mixer::find_bus(std::string_view name) const {
    for (int bus = 0; bus < bus_count_.load(std::memory_order_relaxed); ++bus)
        if (buses_[bus].name == name)
            return bus;
    return -1;
}

int Mixer::add_bus(std::string_view name) {
    if (const int known = find_bus(name); known >= 0)
        return known;
    const int bus = bus_count_.load(std::memory_order_relaxed);
    assert(bus < BUSES && "buses are few and stay for good");
    buses_[bus].name = name;
    bus_count_.store(bus + 1, std::memory_order_release);
    return bus;
}

void Mixer::set_bus_level(int bus, float level) {
    buses_[bus].level.store(level, std::memory_order_relaxed);
}

// The filter is complete before the count shows it to the mix thread. From then on that thread
// runs it, and set_cutoff changes only the wish, to which the filter glides.
int Mixer::add_filter(int bus, Filter::Kind kind, float cutoff_hz) {
    Bus& on = buses_[bus];
    const int filter = on.filters.load(std::memory_order_relaxed);
    assert(filter < FILTERS && "a bus has room for a few filters");
    on.filter[filter] = Filter(kind, cutoff_hz, RATE);
    on.cutoff_hz[filter].store(cutoff_hz, std::memory_order_relaxed);
    on.filters.store(filter + 1, std::memory_order_release);
    return filter;
}

void Mixer::set_cutoff(int bus, int filter, float cutoff_hz) {
    buses_[bus].cutoff_hz[filter].store(cutoff_hz, std::memory_order_relaxed);
}

int Mixer::filter_count(int bus) const {
    return buses_[bus].filters.load(std::memory_order_relaxed);
}
float Mixer::cutoff(int bus, int filter) const {
    return buses_[bus].cutoff_hz[filter].load(std::memory_order_relaxed);
}

void Mixer::set_awake(bool awake) {
    awake_.store(awake, std::memory_order_release);
}

// Lets go of sounds here so that the mix thread need not free memory. Without the voice's hold on
// it, a feed also drops out of the worker's list.
void Mixer::tidy() {
    for (Voice& voice : voices_) {
        if (voice.phase.load(std::memory_order_acquire) != Phase::ENDED)
            continue;
        voice.data.reset();
        voice.feed.reset();
        voice.phase.store(Phase::FREE, std::memory_order_relaxed);
    }
}

// ---- the worker's thread

bool Mixer::feed() {
    // Copied, so that filling runs without the lock and start need not wait for it.
    std::vector<std::shared_ptr<StreamFeed>> feeds;
    {
        const std::lock_guard lock(feeds_lock_);
        std::erase_if(feeds_, [](const auto& feed) { return feed.use_count() == 1; });
        feeds = feeds_;
    }
    for (const auto& feed : feeds)
        feed->fill();
    return !feeds.empty();
}

// ---- the mix thread

void Mixer::mix(float* stereo, int frames) {
    while (frames > 0) {
        // A request need not be a multiple of BLOCK. After one for BLOCK + 10 frames, BLOCK - 10
        // are left over, and the next call goes on at out_[20].
        if (left_over_ == 0) {
            mix_block();
            left_over_ = BLOCK;
        }
        const int count = std::min(frames, left_over_);
        stereo = std::copy_n(&out_[2 * (BLOCK - left_over_)], 2 * count, stereo);
        left_over_ -= count;
        frames -= count;
    }
}

void Mixer::mix_block() {
    const int buses = bus_count_.load(std::memory_order_acquire);
    Bus& main = buses_[MAIN];
    for (auto& channel : main.samples)
        channel.fill(0.0f);

    for (Voice& voice : voices_)
        if (voice.phase.load(std::memory_order_acquire) == Phase::SOUNDING)
            mix_voice(voice);

    for (int bus = 1; bus < buses; ++bus)
        mix_bus(buses_[bus]);

    // Bus level and master move apart, but the samples get one ramp, from the old product to the
    // new.
    const float level = main.now_level * master_;
    main.now_level = glide(main.now_level, main.level.load(std::memory_order_relaxed));
    master_ =
        towards(master_, awake_.load(std::memory_order_acquire) ? 1.0f : 0.0f, MASTER_PER_BLOCK);
    const float next_level = main.now_level * master_;
    const float step = (next_level - level) / BLOCK;
    for (auto& channel : main.samples)
        for (int i = 0; i < BLOCK; ++i)
            channel[i] *= level + step * static_cast<float>(i);

    limiter_.run(main.samples[0].data(), main.samples[1].data());
    for (int i = 0; i < BLOCK; ++i) {
        out_[2 * i] = main.samples[0][i];
        out_[2 * i + 1] = main.samples[1][i];
    }
    // Raised last: while a block is mixed, this is the number of its first frame, by which begin
    // and mix_voice time a start.
    mixed_.fetch_add(BLOCK, std::memory_order_relaxed);
}

// How many of its samples pass with each of ours.
double Mixer::wanted_step(const Voice& voice) {
    // At half our rate and pitch 1 that is 0.5, at pitch 2 it is 1. The lower limit keeps a voice
    // moving.
    const double speed = static_cast<double>(voice.source->rate) / RATE;
    return std::clamp(speed * static_cast<double>(voice.pitch.load(std::memory_order_relaxed)),
                      0.001, static_cast<double>(MOST_STEP));
}

void Mixer::begin(Voice& voice) {
    const SoundData& sound = *voice.source;
    voice.begun = true;
    // A stream starts at from_s by itself and counts from there. Otherwise from_s is a place in
    // the samples, which wraps in a loop: 10 s into 4 s begins at 2 s.
    voice.frame = voice.stream ? 0 : static_cast<int64_t>(voice.from_s * sound.rate);
    if (voice.loop && !voice.stream)
        voice.frame %= sound.frames;
    voice.at = 0.0;
    voice.step = wanted_step(voice);
    // The wait is in our frames, the lead in the sound's own samples: 40 frames at step 0.5 are 20
    // samples of silence. A start already past begins now, with nothing skipped.
    const int64_t wait = voice.begins_at - mixed_.load(std::memory_order_relaxed);
    voice.lead =
        wait > 0 ? static_cast<int>(std::lround(static_cast<double>(wait) * voice.step)) : 0;
    voice.now_left = voice.left.load(std::memory_order_relaxed);
    voice.now_right = voice.right.load(std::memory_order_relaxed);
    voice.fade = voice.fades_in ? 0.0f : 1.0f;
    voice.kept = resampler::BEFORE;
    voice.past_end = 0;
    for (auto& channel : voice.rest)
        channel.fill(0.0f);
}

// Appends samples to the window; what lies behind the end is silence, and counted.
int Mixer::take(Voice& voice, int offset, int count) {
    const SoundData& sound = *voice.source;
    const int channels = sound.channels;
    int done = std::min(count, voice.lead);
    voice.lead -= done;
    for (int channel = 0; channel < channels; ++channel)
        std::fill_n(&window_[channel][offset], done, 0.0f);
    const auto append = [&](const int16_t* from, int frames) {
        for (int channel = 0; channel < channels; ++channel)
            unpack(&window_[channel][offset + done], from + channel, frames, channels);
        done += frames;
    };

    if (voice.stream) {
        const int got = voice.stream->read(packed_window_.data(), count - done);
        append(packed_window_.data(), got);
        voice.frame += got;
        // The feed is late, not at its end. Returning 0 keeps mix_voice from taking the gap for
        // the end, and the sound goes on later from where it was.
        if (done < count && !voice.stream->drained()) {
            gaps_.fetch_add(1, std::memory_order_relaxed);
            for (int channel = 0; channel < channels; ++channel)
                std::fill_n(&window_[channel][offset + done], count - done, 0.0f);
            return 0;
        }
    } else {
        while (done < count) {
            // Up to the end of the sound at most: a loop of 100 frames, at 90 and asked for 30,
            // gives 10, wraps, and gives 20.
            const auto run =
                static_cast<int>(std::min<int64_t>(count - done, sound.frames - voice.frame));
            if (run > 0) {
                append(&sound.samples[static_cast<size_t>(voice.frame * channels)], run);
                voice.frame += run;
            } else if (voice.loop) {
                voice.frame = 0;
            } else {
                break;
            }
        }
    }
    for (int channel = 0; channel < channels; ++channel)
        std::fill_n(&window_[channel][offset + done], count - done, 0.0f);
    return count - done;
}

// A block of the window at the voice's own speed.
const float* Mixer::resampled(const Voice& voice, int channel) {
    const float* window = window_[channel].data();
    // At our own rate no sample falls between two others, so the window is used as it is, past its
    // history. Otherwise the result is in read_, which the next call overwrites, so one channel
    // must be added before the other is asked for.
    if (voice.step == 1.0 && voice.at == 0.0)
        return window + resampler::BEFORE;
    resampler::read(window, voice.at, voice.step, read_.data(), BLOCK);
    return read_.data();
}

void Mixer::mix_voice(Voice& voice) {
    // The last thing done to a voice: after the release the game's thread may take the slot.
    const auto end = [&] { voice.phase.store(Phase::ENDED, std::memory_order_release); };
    const bool stopped = voice.stopped.load(std::memory_order_relaxed);
    if (!voice.begun) {
        const SoundData::State state = voice.source->state.load(std::memory_order_acquire);
        if (stopped || state == SoundData::State::BROKEN)
            return end();
        if (state == SoundData::State::LOADING ||
            voice.begins_at >= mixed_.load(std::memory_order_relaxed) + BLOCK)
            return;
        // Once loaded, the sound shows whether it needs its feed. Only the pointer is dropped; the
        // feed itself is left to the game's thread.
        if (voice.source->packed.empty())
            voice.stream = nullptr;
        else if (!voice.stream->primed())
            return;
        begin(voice);
    }

    const bool quiet = stopped || voice.held.load(std::memory_order_relaxed);
    const float fade = voice.fade;
    // Tested before this block's step, so the ramp down to 0 has been mixed in full. A held voice
    // reads no further and keeps its place.
    if (quiet && fade == 0.0f) {
        if (stopped)
            end();
        return;
    }
    voice.fade =
        towards(fade, quiet ? 0.0f : 1.0f, voice.fade_step.load(std::memory_order_relaxed));

    const SoundData& sound = *voice.source;
    const double wanted = wanted_step(voice);
    if (std::abs(wanted - voice.step) < 1e-5)
        voice.step = wanted;
    else
        voice.step += (wanted - voice.step) * static_cast<double>(GLIDE);

    const int total = std::max(resampler::needed(voice.at, voice.step, BLOCK), voice.kept);
    for (int channel = 0; channel < sound.channels; ++channel)
        std::copy_n(voice.rest[channel].begin(), voice.kept, window_[channel].begin());
    voice.past_end += take(voice, voice.kept, total - voice.kept);

    // Level and fade share one ramp: a level of 0.5 on its way to 1 and a fade from 0.5 to 0.6
    // give 0.25 to 0.7 * 0.6 = 0.42.
    const float left = voice.now_left * fade, right = voice.now_right * fade;
    voice.now_left = glide(voice.now_left, voice.left.load(std::memory_order_relaxed));
    voice.now_right = glide(voice.now_right, voice.right.load(std::memory_order_relaxed));
    const float next_left = voice.now_left * voice.fade, next_right = voice.now_right * voice.fade;

    Bus& bus = buses_[voice.bus];
    if (!bus.used && voice.bus != MAIN) {
        for (auto& channel : bus.samples)
            channel.fill(0.0f);
        bus.used = true;
    }
    // A silent voice is not resampled but still moves on below, so it comes back at the right
    // place.
    if (left != 0.0f || right != 0.0f || next_left != 0.0f || next_right != 0.0f) {
        const float* heard = resampled(voice, 0);
        add_ramped(bus.samples[0].data(), heard, left, next_left);
        if (sound.channels == 2)
            heard = resampled(voice, 1);
        add_ramped(bus.samples[1].data(), heard, right, next_right);
    }

    // Whole samples leave the window and the fraction stays: reaching 192.25 drops 192 and leaves
    // 0.25. What is kept opens the next block's window.
    const double reached = voice.at + BLOCK * voice.step;
    const int passed = std::min(static_cast<int>(reached), total);
    voice.at = reached - passed;
    voice.kept = total - passed;
    for (int channel = 0; channel < sound.channels; ++channel)
        std::copy_n(window_[channel].begin() + passed, voice.kept, voice.rest[channel].begin());

    double position = static_cast<double>(voice.frame) / sound.rate;
    // A stream's frame count runs on through its loops: 10 s read from 3 s on in a loop of 4 s
    // make 13 s, which is at 1 s.
    if (voice.stream) {
        position += voice.from_s;
        if (voice.loop)
            position = std::fmod(position, static_cast<double>(sound.frames) / sound.rate);
    }
    voice.position_s.store(position, std::memory_order_relaxed);
    // Ends when all that is kept beyond the history lies behind the end: with 12 such samples,
    // once 12 have been counted. At least 1, or a voice with nothing kept ahead would end too
    // early.
    if (voice.past_end >= std::max(1, voice.kept - resampler::BEFORE))
        end();
}

void Mixer::mix_bus(Bus& bus) {
    // Without voices the bus gets silence for BUS_TAIL_BLOCKS more blocks, in which its filters
    // ring out; then it is skipped until a voice uses it again.
    if (!bus.used) {
        if (bus.idle_blocks >= BUS_TAIL_BLOCKS)
            return;
        ++bus.idle_blocks;
        for (auto& channel : bus.samples)
            channel.fill(0.0f);
    } else {
        bus.idle_blocks = 0;
    }
    bus.used = false;

    const int filters = bus.filters.load(std::memory_order_acquire);
    // One after the other in place, so the order of the add_filter calls is the order of the
    // chain.
    for (int filter = 0; filter < filters; ++filter)
        bus.filter[filter].run(bus.samples[0].data(), bus.samples[1].data(), BLOCK,
                               bus.cutoff_hz[filter].load(std::memory_order_relaxed), RATE);

    const float level = bus.now_level;
    bus.now_level = glide(level, bus.level.load(std::memory_order_relaxed));
    for (int channel = 0; channel < 2; ++channel)
        add_ramped(buses_[MAIN].samples[channel].data(), bus.samples[channel].data(), level,
                   bus.now_level);
}
