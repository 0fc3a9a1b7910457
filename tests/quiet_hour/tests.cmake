# Draws a quiet hour on one sheet and tells what the crow does: see the top of quiet_hour.cpp.
add_executable(quiet_hour ${CMAKE_CURRENT_LIST_DIR}/quiet_hour.cpp)
target_link_libraries(quiet_hour PRIVATE game)
target_include_directories(quiet_hour PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
