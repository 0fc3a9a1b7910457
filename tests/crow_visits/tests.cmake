add_program(crow_visits)
