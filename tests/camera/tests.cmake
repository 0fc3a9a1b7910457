# How the room's camera moves, in numbers: see camera_moves.cpp.
add_executable(camera_moves ${CMAKE_CURRENT_LIST_DIR}/camera_moves.cpp tests/support/played_room.cpp)
target_link_libraries(camera_moves PRIVATE game)
target_include_directories(camera_moves PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
