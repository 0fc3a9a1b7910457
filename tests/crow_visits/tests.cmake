add_program(crow_visits crow_visits.cpp ../support/played_room.cpp)
