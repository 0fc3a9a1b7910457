# Strips of the crow going about the real room, for people to look at: see crow_moves.cpp.
add_executable(crow_moves ${CMAKE_CURRENT_LIST_DIR}/crow_moves.cpp)
target_link_libraries(crow_moves PRIVATE game)
target_include_directories(crow_moves PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
