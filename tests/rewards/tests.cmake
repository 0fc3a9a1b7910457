# Films the moments between a seed and a peanut: see the top of rewards_played.cpp.
add_executable(rewards_played ${CMAKE_CURRENT_LIST_DIR}/rewards_played.cpp)
target_link_libraries(rewards_played PRIVATE game)
target_include_directories(rewards_played PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)

add_executable(economy_days ${CMAKE_CURRENT_LIST_DIR}/economy_days.cpp)
target_link_libraries(economy_days PRIVATE game)
target_include_directories(economy_days PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
