add_program(sitting)
add_program(hours_open)
