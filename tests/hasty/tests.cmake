# An impatient player without end: see hasty.cpp.
add_executable(hasty ${CMAKE_CURRENT_LIST_DIR}/hasty.cpp tests/support/played_room.cpp)
target_link_libraries(hasty PRIVATE game)
target_include_directories(hasty PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
