/*
 * Moves a fixed pool of particles through their lives and hands the living ones to the batch as
 * copies. process() cuts the frame's time into short steps; advance() ages and moves what lives,
 * then lets emit() fill free slots; show() turns the result into transforms and colours. A slot
 * with life 0 is free, and the passes over the pool rest on that mark. set_look() sizes the pool
 * and gives the batch its mesh, so it comes before the rest.
 */
#include "platform/space/particles.h"

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"

namespace {

// Seconds that one advance() may cover. A frame of 0.12 s becomes steps of 0.05, 0.05 and 0.02.
constexpr float LONGEST_STEP_S = 0.05f;

Vec3 any_in(Random& random, Vec3 box) {
    return Vec3{random.unit() - 0.5f, random.unit() - 0.5f, random.unit() - 0.5f} * box;
}

}  // namespace

Particles::Particles(ParticleLook look) : air_(7) {
    set_casts_shadow(false);
    set_look(std::move(look));
}

void Particles::set_look(ParticleLook look) {
    look_ = std::move(look);
    // Frees the whole pool. alive_ keeps its old count, so the next process() still calls show()
    // and the old copies go, even if nothing is born.
    particles_.assign(static_cast<std::size_t>(look_.count), {});
    due_ = 0.0f;
    born_ = 0;
    // A mesh comes with its own materials: picture, blend and brightness of the look count for the
    // quad below alone.
    if (look_.mesh) {
        BatchNode::set_mesh(look_.mesh);
        return;
    }
    DrawState state;
    state.blend = look_.blend;
    auto material = std::make_shared<Material>("materials/shaders/particle", state);
    material->set("picture", look_.picture);
    material->set("round_dot", look_.picture ? 0.0f : 1.0f);
    material->set("brightness", look_.brightness);
    BatchNode::set_mesh(make_quad({1.0f, 1.0f}, std::move(material)));
}

void Particles::ready() {
    // Whole steps only, so the run-in rounds up: 0.12 s takes three steps and covers 0.15 s.
    // speed_ has no say here.
    for (float t = 0.0f; t < look_.before_s; t += LONGEST_STEP_S)
        advance(LONGEST_STEP_S);
    show();
}

void Particles::restart() {
    for (Particle& p : particles_)
        p.life = 0.0f;
    born_ = 0;
    due_ = 0.0f;
    emitting_ = true;
}

void Particles::process(double dt) {
    const int before = alive_;
    // After a long pause at most one second is caught up, about twenty steps. At speed 0 no step
    // is made and the swarm stands still.
    float rest = std::min(static_cast<float>(dt) * speed_, 1.0f);
    for (; rest > 0.0f; rest -= LONGEST_STEP_S)
        advance(std::min(rest, LONGEST_STEP_S));
    // One more show() after the last has died, or its copy would stay in the batch.
    if (alive_ > 0 || before > 0)
        show();
}

void Particles::advance(float dt) {
    time_ += dt;
    alive_ = 0;
    // The exponential makes the loss independent of how time is cut: a drag of 1 leaves 37% of the
    // speed after a second, in few steps or many.
    const float keep = std::exp(-look_.drag * dt);
    for (Particle& p : particles_) {
        if (p.life == 0.0f)
            continue;
        p.age += dt;
        if (p.age >= p.life) {
            p.life = 0.0f;
            continue;
        }
        ++alive_;
        p.velocity = p.velocity * keep + look_.gravity * dt;
        Vec3 drift;
        if (look_.turbulence > 0.0f) {
            // Points are measured in eddies, so a larger swirl_m makes neighbours drift more
            // alike. The field slides along y with time, which keeps the air changing. swirl_m
            // must not be 0 here.
            const Vec3 at = p.position * (1.0f / look_.swirl_m) +
                            Vec3{0.0f, static_cast<float>(time_ * 0.3), 0.0f};
            // One noise gives one number, so three places far apart in it serve as x, y and z. The
            // drift is not added to the velocity, so it does not build up.
            drift = Vec3{air_.at(at), air_.at(at + Vec3{31, 0, 0}), air_.at(at + Vec3{0, 0, 47})} *
                    look_.turbulence;
        }
        p.position += (p.velocity + drift) * dt;
        p.angle += p.spin * dt;
    }
    if (!emitting_)
        return;
    const int wanted = static_cast<int>(static_cast<float>(look_.count) * share_ + 0.5f);
    // Births owed, with the fraction carried over. A steady 16 with a life of 2 s makes 8 a
    // second, or 0.4 per step of 0.05 s: the third step reaches 1.2, bears one and keeps 0.2. A
    // burst owes all that are still unborn at once.
    due_ += look_.once ? static_cast<float>(wanted - born_)
                       : static_cast<float>(wanted) / look_.life_s * dt;
    for (Particle& p : particles_) {
        if (due_ < 1.0f || alive_ >= wanted)
            break;
        if (p.life > 0.0f)
            continue;
        emit(p);
        due_ -= 1.0f;
        ++alive_;
        ++born_;
    }
    // Births held back by a full pool are not saved up beyond one, or they would come in a rush
    // once slots are free.
    due_ = std::min(due_, 1.0f);
    if (look_.once && born_ >= wanted)
        emitting_ = false;
}

void Particles::emit(Particle& p) {
    p.age = 0.0f;
    // The spread only shortens: 2 s with 0.3 gives 1.4 to 2 s. The result must stay above 0, which
    // would mark the slot as free.
    p.life = look_.life_s * (1.0f - look_.life_spread * random_.unit());
    p.size = random_.range(look_.size_from, look_.size_to);
    p.angle = look_.spin == 0.0f ? 0.0f : random_.range(0.0f, TAU);
    p.spin = random_.range(-look_.spin, look_.spin);
    p.position = look_.points.empty() ? any_in(random_, look_.box) : random_.pick(look_.points);
    // Even over the cap of a ball.
    const float cosine = random_.range(std::cos(radians(look_.spread_deg)), 1.0f);
    const float around = random_.range(0.0f, TAU), sine = std::sqrt(1.0f - cosine * cosine);
    const Vec3 way{std::cos(around) * sine, cosine, std::sin(around) * sine};
    p.velocity = Quat::between(UP, look_.direction.normalized()) * way *
                 random_.range(look_.speed_from, look_.speed_to);
    // Such particles live in world space from birth on. The velocity is turned but not scaled, so
    // the node's size does not change their speed.
    if (look_.stays_behind) {
        p.position = to_global(p.position);
        p.velocity = global_transform().basis.rotation() * p.velocity;
    }
}

void Particles::show() {
    std::vector<Copy>& copies = write();
    copies.clear();
    // Copies are placed in the node's space, so world places are taken back into it. The inverse
    // scale does the same for sizes: under a node scaled by 2 they are halved first. It reads x
    // alone, which fits an even scale.
    const Transform into = look_.stays_behind ? global_transform().inverse() : Transform{};
    const float scale = look_.stays_behind ? into.basis.scale().x : 1.0f;
    for (const Particle& p : particles_) {
        if (p.life == 0.0f)
            continue;
        // Stays below 1, since advance() frees a slot as soon as its age reaches its life.
        const float t = p.age / p.life;
        const float size =
            p.size * scale *
            (look_.size_over_life.stops().empty() ? 1.0f : look_.size_over_life.at(t));
        const Color color =
            (look_.color_over_life.stops().empty() ? WHITE : look_.color_over_life.at(t))
                .to_linear();
        copies.push_back(
            {Transform(Quat::axis_angle({0, 0, 1}, p.angle), into * p.position, Vec3::all(size)),
             {color.r, color.g, color.b, color.a}});
    }
}
