add_program(stories)
