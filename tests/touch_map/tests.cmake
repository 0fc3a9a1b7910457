add_program(touch_map)
