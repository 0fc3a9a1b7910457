# Films a cup of tea being poured: see the top of tea_pours.cpp.
add_executable(tea_pours ${CMAKE_CURRENT_LIST_DIR}/tea_pours.cpp)
target_link_libraries(tea_pours PRIVATE game)
target_include_directories(tea_pours PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
