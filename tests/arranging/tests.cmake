add_program(arranging)
add_program(moved_things)
