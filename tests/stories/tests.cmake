# Plays the crow's talks in the real room: see the top of stories.cpp.
add_executable(stories ${CMAKE_CURRENT_LIST_DIR}/stories.cpp tests/support/played_room.cpp)
target_link_libraries(stories PRIVATE game)
target_include_directories(stories PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
