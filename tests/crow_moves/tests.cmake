add_program(crow_moves)
