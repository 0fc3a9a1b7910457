add_program(crow_day)
