add_program(first_minutes first_minutes.cpp ../support/played_room.cpp)
