# Films toys and games under a replayed finger: see the top of toys_played.cpp.
add_executable(toys_played ${CMAKE_CURRENT_LIST_DIR}/toys_played.cpp)
target_link_libraries(toys_played PRIVATE game)
target_include_directories(toys_played PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
