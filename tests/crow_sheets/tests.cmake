add_program(crow_sheets)
