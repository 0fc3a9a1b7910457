#pragma once

// A finger that rests on a text field is offered to copy, cut and paste, as phones do.
void offer_clip_menu();
