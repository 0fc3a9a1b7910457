#pragma once

#include "features/ui/page.h"

// Every piece that pages are made of, to be looked at.
class KitPage final : public Page {
public:
    KitPage(Household&, WorldUi& ui) : ui_(ui) {}

    [[nodiscard]] Look look() const override { return {.title = "界面样张", .tall = true}; }
    void build(PageSpace& page) override;

private:
    WorldUi& ui_;
};
