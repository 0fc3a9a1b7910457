add_program(hasty hasty.cpp ../support/played_room.cpp)
