#pragma once

#include <functional>
#include <optional>
#include <string>

#include "features/crow/crow_station_resolver.h"

class CrowBehavior;
class OpenBook;

// The crow calls a large book onto the desk, steps beside the page that turns and reads. Its
// clips turn the pages and carry its feet; at the end the book closes and shrinks away.
class BookReading final : public Node {
public:
    // Plays a clip of the crow for whoever stages this, so that they know what plays.
    using Play = std::function<void(const std::string& clip, float speed)>;

    void bind(CrowBehavior& actor);

    void begin(const BookPlace& place, Play play);
    void tick(double dt, Vec3 stands);  // where the crow should stand; `Vec3::none()`: anywhere
    void leave(Play play);              // tells `left` when the book has gone
    void stop_now();                    // the book shrinks away by itself
    void clip_started(const std::string& clip, float speed);

    [[nodiscard]] OpenBook* book() const;  // null while there is none to read
    [[nodiscard]] bool busy() const { return step_ != Step::READ; }

    Vec3 stand = Vec3::none();  // the place from which it reads

    Signal<OpenBook&> on_pages;  // the crow stands before the open book
    Signal<> left;

private:
    enum class Step { READ, TURN, CALL, APPEAR, PLACE, FACE, OFF, DISMISS, GONE };
    struct Travel {  // of its feet, by the clip that plays
        std::string clip;
        float at_s = 0.0f, speed = 1.0f;
        Vec3 from, forward, right;
        bool holding = false;
    };

    void enter(Step step);
    void hear(const std::string& clip, const std::string& event);
    void advance_step();
    void spawn();
    void follow_page(float dt);
    void travel(float dt, Vec3 stands);
    void end_travel();
    [[nodiscard]] bool still() const;
    [[nodiscard]] Vec3 read_target() const;
    [[nodiscard]] Vec3 reading_spot() const;
    [[nodiscard]] std::string clip_or(const char* wanted, const char* otherwise) const;

    CrowBehavior* actor_ = nullptr;
    BookPlace place_;
    Ref<OpenBook> book_;
    bool vanishing_ = false;
    Play play_;
    Step step_ = Step::READ;
    float step_s_ = 0.0f;
    bool appeared_ = false;
    bool called_ = false;  // the clip says that the book comes, or goes
    bool face_again_ = false;
    float curl_s_ = -1.0f, curl_span_s_ = 2.3f;
    std::optional<Travel> travel_;
};
