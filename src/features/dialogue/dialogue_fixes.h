#pragma once

#include <string>

#include "platform/base/json.h"

namespace dialogue {

// What the loaded topics get from elsewhere than their own files.

// An opening ends before its teaser ("鸦想到一件事") on days when the crow follows up on the
// player's mood, and always when the main scenes come later in the visit.
void skip_teasers(Json& topics, const Json& config);

// Gestures, expressions and staging that a separate table gives to single lines.
void apply_line_actions(Json& topics, const Json& actions, const Json& line_actions);

// Before certain lines the crow teaches breathing first, as long as the player has not learned it.
void teach_breathing_first(Json& topics, const Json& config);

// What the crow says when an activity in the middle of this topic was stopped early: the id of a
// topic of its own, and that topic with these lines.
std::string after_stopped(const std::string& topic_id);
Json stopped_talk(const std::string& topic_id, const Json& lines);

}  // namespace dialogue
