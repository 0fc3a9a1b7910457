add_program(stories stories.cpp ../support/played_room.cpp)
