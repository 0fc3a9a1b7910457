#pragma once

class CrowCarry;
class CrowHaul;

// For developers: how the hand carries the crow, and where the crow drags its things.
void register_carry_page(CrowCarry& carry);
void register_haul_page(CrowHaul& haul);
