/*
 * Keeps a drawing as steps in absolute coordinates and turns it into lists of points. Quadratic
 * curves, circles and elliptic arcs are all rewritten as cubic curves on the way in, so flattening
 * knows only moves, lines, cubics and closes. The parser tracks the current point itself, while
 * bend() and close() read theirs from the steps before.
 */
#include "platform/canvas/path.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

Path& Path::move(Vec2 to) {
    return steps.push_back({Kind::MOVE, to, {}, {}}), *this;
}
Path& Path::line(Vec2 to) {
    return steps.push_back({Kind::LINE, to, {}, {}}), *this;
}
Path& Path::curve(Vec2 out, Vec2 in, Vec2 to) {
    return steps.push_back({Kind::CURVE, to, out, in}), *this;
}
// The same quadratic curve written as a cubic: each handle lies two thirds of the way to `over`.
// From 0,0 over 3,3 to 6,0 the handles are 2,2 and 4,2. An empty path starts at the origin.
Path& Path::bend(Vec2 over, Vec2 to) {
    const Vec2 from = steps.empty() ? Vec2{} : steps.back().to;
    return curve(lerp(from, over, 2.0f / 3.0f), lerp(to, over, 2.0f / 3.0f), to);
}
// The step carries the start of the latest stretch, which the parser reads back as its current
// point.
Path& Path::close() {
    Vec2 start;
    for (const Step& step : steps)
        if (step.kind == Kind::MOVE)
            start = step.to;
    return steps.push_back({Kind::CLOSE, start, {}, {}}), *this;
}

// Four quarter turns from the rightmost point. The factor is 4/3 * tan(PI / 8), the usual handle
// length for a quarter circle.
Path& Path::circle(Vec2 c, float r) {
    const float k = r * 0.5522847f;
    return move({c.x + r, c.y})
        .curve({c.x + r, c.y + k}, {c.x + k, c.y + r}, {c.x, c.y + r})
        .curve({c.x - k, c.y + r}, {c.x - r, c.y + k}, {c.x - r, c.y})
        .curve({c.x - r, c.y - k}, {c.x - k, c.y - r}, {c.x, c.y - r})
        .curve({c.x + k, c.y - r}, {c.x + r, c.y - k}, {c.x + r, c.y})
        .close();
}

namespace {

// An elliptic arc as curves of at most a quarter turn.
void add_arc(Path& path, Vec2 from, Vec2 radius, float turn_deg, bool large, bool sweep, Vec2 to) {
    // A flat ellipse or an arc without length becomes a line, which also keeps the divisions below
    // from meeting zero.
    Vec2 r{std::abs(radius.x), std::abs(radius.y)};
    if (r.x < 1e-5f || r.y < 1e-5f || from == to) {
        path.line(to);
        return;
    }
    const float turn = radians(turn_deg);
    // Half the chord, turned into the frame where the ellipse's axes lie straight.
    const Vec2 half = ((from - to) * 0.5f).rotated(-turn);
    // Above 1 the ellipse is too small to touch both ends, so both radii grow alike. A chord of 10
    // with radius 4 gives 25 / 16, whose root 1.25 makes the radius 5.
    const float reach = half.x * half.x / (r.x * r.x) + half.y * half.y / (r.y * r.y);
    if (reach > 1.0f)
        r *= std::sqrt(reach);
    const float a = r.x * r.x * half.y * half.y + r.y * r.y * half.x * half.x;
    // Two centres fit; the sign picks the one that suits both flags. After growing, the root's
    // argument should be 0, and max() catches a rounding below it.
    const float k = std::sqrt(std::max(0.0f, r.x * r.x * r.y * r.y / a - 1.0f)) *
                    (large == sweep ? -1.0f : 1.0f);
    const Vec2 middle{k * r.x * half.y / r.y, -k * r.y * half.x / r.x};
    const Vec2 center = middle.rotated(turn) + (from + to) * 0.5f;
    const auto angle = [&](Vec2 p) { return std::atan2(p.y / r.y, p.x / r.x); };
    const float start = angle(half - middle);
    // The difference may run the wrong way round, and one full turn mends it: from 170 to -170
    // degrees is -340, which becomes 20 with sweep.
    float span = angle(-half - middle) - start;
    if (sweep && span < 0.0f)
        span += TAU;
    if (!sweep && span > 0.0f)
        span -= TAU;
    // The small allowance keeps a half turn that rounds slightly high at two parts, not three.
    const int parts = std::max(1, static_cast<int>(std::ceil(std::abs(span) / (PI / 2) - 1e-3f)));
    const float part = span / static_cast<float>(parts);
    // Negative for a negative span, so the handles point the right way in both directions.
    const float handle = 4.0f / 3.0f * std::tan(part / 4.0f);
    const auto place = [&](float x, float y) {
        return Vec2{x * r.x, y * r.y}.rotated(turn) + center;
    };
    for (int i = 0; i < parts; ++i) {
        const float t = start + part * static_cast<float>(i), u = t + part;
        const float ct = std::cos(t), st = std::sin(t), cu = std::cos(u), su = std::sin(u);
        path.curve(place(ct - handle * st, st + handle * ct),
                   place(cu + handle * su, su - handle * cu), place(cu, su));
    }
}

}  // namespace

Path Path::parse(std::string_view text) {
    Path path;
    std::size_t at = 0;
    const auto skip = [&] {
        while (at < text.size() && (text[at] == ' ' || text[at] == ',' || text[at] == '\n'))
            ++at;
    };
    // Text that is no number counts as 0 and still moves on by one character.
    const auto number = [&] {
        skip();
        double value = 0.0;
        at += std::max<std::size_t>(1, read_number(text.substr(at), value));
        return static_cast<float>(value);
    };
    char command = 0;
    Vec2 now;
    while (skip(), at < text.size()) {
        const char c = text[at];
        // Without a new letter the last command holds, so "L1 1 2 2" draws two lines.
        if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z')) {
            command = c;
            ++at;
        }
        const bool relative = command >= 'a';
        // A copy taken before the step, so both handles and the end of a relative curve count from
        // where it began.
        const Vec2 base = relative ? now : Vec2{};
        const auto point = [&] {
            const float x = number();
            return base + Vec2{x, number()};
        };
        // Clearing bit 32 makes a lower-case letter upper case, so one case serves both forms.
        switch (command & ~32) {
            case 'M':
                path.move(now = point());
                // Further pairs after a move are lines: "m1 1 2 0" moves to 1,1 and draws to 3,1.
                command = relative ? 'l' : 'L';
                break;
            case 'L':
                path.line(now = point());
                break;
            case 'H':
                path.line(now = {base.x + number(), now.y});
                break;
            case 'V':
                path.line(now = {now.x, base.y + number()});
                break;
            case 'C': {
                const Vec2 out = point(), in = point();
                path.curve(out, in, now = point());
                break;
            }
            case 'Q': {
                const Vec2 over = point();
                path.bend(over, now = point());
                break;
            }
            case 'A': {
                const float rx = number(), ry = number(), turn = number();
                const bool large = number() != 0.0f, sweep = number() != 0.0f;
                const Vec2 to = point();
                // The arc still needs the old point, so `now` changes only afterwards.
                add_arc(path, now, {rx, ry}, turn, large, sweep, to);
                now = to;
                break;
            }
            case 'Z':
                path.close();
                now = path.steps.back().to;
                break;
            // An unknown letter ends the reading; what was drawn so far is returned.
            default:
                return path;
        }
    }
    return path;
}

std::vector<Path::Stretch> Path::flat(float step) const {
    std::vector<Stretch> result;
    for (const Step& s : steps) {
        // Any first step opens a stretch, and only its end point is kept.
        if (s.kind == Kind::MOVE || result.empty()) {
            result.push_back({{s.to}, false});
            continue;
        }
        std::vector<Vec2>& points = result.back().points;
        if (s.kind == Kind::CLOSE) {
            result.back().closed = true;
            // An end that falls on the start is dropped, since closing joins them anyway. A lone
            // point stays, so no stretch is ever empty.
            if (points.size() > 1 && distance(points.front(), points.back()) < step * 0.01f)
                points.pop_back();
        } else if (s.kind == Kind::LINE) {
            points.push_back(s.to);
        } else {
            // A copy, because adding points may move the vector's storage.
            const Vec2 from = points.back();
            const float length =
                distance(from, s.out) + distance(s.out, s.in) + distance(s.in, s.to);
            // The way along the handles is never shorter than the curve. At a step of 0.25, a
            // length of 10 gives 40 parts and 100 stops at 64.
            const int parts = std::clamp(static_cast<int>(length / step), 2, 64);
            for (int i = 1; i <= parts; ++i) {
                const float t = static_cast<float>(i) / static_cast<float>(parts), u = 1.0f - t;
                points.push_back(from * (u * u * u) + s.out * (3 * u * u * t) +
                                 s.in * (3 * u * t * t) + s.to * (t * t * t));
            }
        }
    }
    return result;
}
