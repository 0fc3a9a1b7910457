# How the room's camera moves, in numbers: see camera_moves.cpp.
add_program(camera_moves)
