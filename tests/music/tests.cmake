add_program(music_played)
add_program(evening_heard evening_heard.cpp ../support/played_room.cpp)
