add_program(arranging)
