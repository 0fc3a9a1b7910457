#include <SDL_main.h>  // phones start another function, which calls this one

#include <string>
#include <vector>

#include "app/app.h"

int main(int count, char** words) {
    return run_app(std::vector<std::string>(words + 1, words + count));
}
