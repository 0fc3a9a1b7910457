add_program(music_played)
