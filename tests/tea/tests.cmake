add_program(tea_pours)
add_program(tea_for_two)
