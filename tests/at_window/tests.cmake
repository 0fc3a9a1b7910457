add_program(at_window)
