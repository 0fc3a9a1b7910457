add_program(camera_moves camera_moves.cpp ../support/played_room.cpp)
