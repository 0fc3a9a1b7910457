add_program(skies)
