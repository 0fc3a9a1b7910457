# Films a cup of tea being poured: see the top of tea_pours.cpp.
add_executable(tea_pours ${CMAKE_CURRENT_LIST_DIR}/tea_pours.cpp)
target_link_libraries(tea_pours PRIVATE game)
target_include_directories(tea_pours PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)

# And a whole tea with the crow.
add_executable(tea_for_two tests/tea/tea_for_two.cpp)
target_link_libraries(tea_for_two PRIVATE game)
target_include_directories(tea_for_two PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
