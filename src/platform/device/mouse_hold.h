#pragma once

struct SDL_Window;

// For a window that goes out of sight while a button is down. An X server tells nobody when that
// one is let go: what was dragged would hang on the mouse, and the next click would be lost.
void let_go_of_mouse(SDL_Window* window);
