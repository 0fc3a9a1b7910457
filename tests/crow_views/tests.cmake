add_program(crow_views)
