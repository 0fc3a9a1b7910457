add_program(still_views)
