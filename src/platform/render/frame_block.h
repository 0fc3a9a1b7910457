/*
 * Gathers the numbers that programs read for a picture, all as Vec4 or Mat4, even the lamp count;
 * order, types and MAX_LAMPS must agree with the block in frame.glsl.
 */
#pragma once

#include "platform/base/transform.h"

inline constexpr int MAX_LAMPS = 12;

// What data/materials/frame.glsl calls Frame, field by field.
struct FrameBlock {
    Mat4 near_view, far_view;
    Vec4 eye;
    Vec4 camera_x, camera_y, camera_z;
    Vec4 screen;
    Vec4 clip_range;
    Mat4 sun_matrix;
    Vec4 sun_direction, sunlight, sun_more;
    Vec4 sky, ground, fill, window, window_at, through, bounce, bounce_tilt;
    Mat4 spot_matrix;
    Vec4 spot_more;
    Vec4 far_blur;
    Vec4 lamp_count;
    Vec4 lamp_at[MAX_LAMPS], lamp_color[MAX_LAMPS], lamp_axis[MAX_LAMPS], lamp_more[MAX_LAMPS];
};
