add_program(quiet_hour)
