/*
 * Lets a caller offer the gameplay pages without knowing their classes.
 */
#pragma once

class WorldUi;

void offer_pages(WorldUi& ui);
