#pragma once

enum class Ease {
    linear,
    sine_in,
    sine_out,
    sine_in_out,
    quad_in,
    quad_out,
    quad_in_out,
    cubic_in,
    cubic_out,
    cubic_in_out,
    back_in,   // leans back first
    back_out,  // shoots over, then settles
    back_in_out,
    elastic_out,
    bounce_out,
};

// `t` runs from 0 to 1; so does the result at both ends, though it may leave that range between.
float ease(Ease curve, float t);
