add_program(arranging)
add_program(moved_things moved_things.cpp ../support/played_room.cpp)
