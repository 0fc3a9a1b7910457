add_program(gallery gallery.cpp stages.cpp)
