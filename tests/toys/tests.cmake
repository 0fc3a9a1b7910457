add_program(toys_played)
