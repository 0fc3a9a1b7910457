add_program(first_minutes)
