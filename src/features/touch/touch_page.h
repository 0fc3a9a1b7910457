#pragma once

class SendCrow;
class WorldInteractions;

// For developers: who hears a touch first, and what became of sending the crow.
void register_touch_page(WorldInteractions& touches, SendCrow& send);
