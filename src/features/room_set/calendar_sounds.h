#pragma once

// The sounds of the tear-off calendar, in the group `calendar_audio`.
class CalendarSounds {
public:
    virtual ~CalendarSounds() = default;
    virtual void on_tear(float strength) = 0;  // 0 to 1
    virtual void on_tug() = 0;                 // today's page holds
};
