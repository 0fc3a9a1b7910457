#pragma once

#include "platform/base/random.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"

class CrowAnimator;
class CrowThoughtBubble;
class OpenBook;

// Lets the seated crow really read an open book: its gaze follows the lines, and between them it
// thinks, nods, yawns or peeks at the player.
class CrowReader final : public Node {
public:
    void setup(CrowAnimator& animator, CrowThoughtBubble& thoughts);

    [[nodiscard]] bool reading() const { return on_; }
    void start(OpenBook& book, int from_page = 0, int from_line = 0);
    void stop();

    // Points on the book, in the world. Page 0 is the reader's left one.
    // u: from the spine to the outer edge, v: from the top down.
    [[nodiscard]] Vec3 page_point(int page, float u, float v) const;
    [[nodiscard]] Vec3 read_point(int page, int line, float k) const;  // k: along the line

    [[nodiscard]] int page() const { return page_; }
    [[nodiscard]] int line() const { return line_; }

    void process(double dt) override;

private:
    enum class Phase { LINE, BACK, EXTRA, TURN };
    void enter(Phase phase, float from_s = 0.0f);
    void aim(Vec3 point);
    void begin_line();
    void finish_line();
    void next_line();
    void new_page();

    // Between two lines.
    struct Extra {
        float chance, seconds;
        void (CrowReader::*act)();
    };
    static const Extra EXTRAS[];
    void think_of_it();
    void nod();
    void reread();
    void blink();
    void yawn();
    void shift();
    void peek();
    [[nodiscard]] std::string idea();
    [[nodiscard]] float either_way(float from_deg, float to_deg);

    Ref<CrowAnimator> animator_;
    Ref<CrowThoughtBubble> thoughts_;
    Ref<OpenBook> book_;
    Random random_;
    bool on_ = false;
    int page_ = 0, line_ = 0;
    Phase phase_ = Phase::LINE;
    float phase_s_ = 0.0f, line_s_ = 0.0f, extra_s_ = 0.0f;
    Ticket blushing_;
};
