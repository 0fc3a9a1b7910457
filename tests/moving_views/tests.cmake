add_program(moving_views)
