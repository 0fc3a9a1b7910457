# Films a new player's first minutes: see first_minutes.cpp.
add_executable(first_minutes ${CMAKE_CURRENT_LIST_DIR}/first_minutes.cpp)
target_link_libraries(first_minutes PRIVATE game)
target_include_directories(first_minutes PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
