/*
 * Sets up a full cup with spring flowers, a camera and a session that plays with the tea; the
 * camera is aimed and made current only on entering.
 */
#include "features/tea/tea_play.h"

#include "features/tea/tea_fx.h"

TeaPlay::TeaPlay(std::string_view name)
    : SpaceNode(name),
      cup_(add(make_tea_cup(TeaCup::PLAYER))),
      camera_(make<Camera>("Camera")),
      session_(
          make<TeaSession>("TeaSession", TeaSession::Things{.cups = {cup_.first_below<TeaFx>()}})) {
    auto& tea = *cup_.first_below<TeaFx>();
    tea.fill = 1.0f;
    tea.set_flowers("spring");
    camera_.set_position({0.0f, 0.2f, 0.24f});
    hear_unhandled_input();
}

void TeaPlay::entered() {
    camera_.look_at(cup_.to_global({0.0f, 0.055f, 0.0f}));
    camera_.make_current();
}
