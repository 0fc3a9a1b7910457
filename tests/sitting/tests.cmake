add_program(sitting sitting.cpp ../support/played_room.cpp)
