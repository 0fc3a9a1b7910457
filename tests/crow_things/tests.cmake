add_program(crow_things)
