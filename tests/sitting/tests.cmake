add_program(sitting)
