add_program(music_played)
add_program(evening_heard)
