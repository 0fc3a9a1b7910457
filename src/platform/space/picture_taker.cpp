/*
 * Holds the program's one current picture taker without owning it.
 */
#include "platform/space/picture_taker.h"

namespace {
PictureTaker* current = nullptr;
}

PictureTaker* picture_taker() {
    return current;
}
void use_picture_taker(PictureTaker* taker) {
    current = taker;
}
