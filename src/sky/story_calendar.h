#pragma once

// `DialogueDirector`. Some days of the crow's story want a clear sky.
class StoryCalendar {
public:
    virtual ~StoryCalendar() = default;
    [[nodiscard]] virtual int content_day_today() const = 0;
};
