#pragma once

class CrowCarry;
class CrowHaul;
class SoftBeanbag;

// For developers: how the hand carries the crow, where the crow drags its things, and the
// beanbag's cloth.
void register_carry_page(CrowCarry& carry);
void register_haul_page(CrowHaul& haul);
void register_beanbag_page(SoftBeanbag& bag);
