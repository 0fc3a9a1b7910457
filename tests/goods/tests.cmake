add_program(goods)
