#pragma once

class CrowTailWagModifier;

// The developers' page that previews every mood on the crow and tunes its numbers. They stay on
// the device and hold in every build.
void register_crow_mood_page(CrowTailWagModifier& tail);
