# Pictures of the crow, for people to look at: see the top of crow_sheets.cpp.
add_executable(crow_sheets ${CMAKE_CURRENT_LIST_DIR}/crow_sheets.cpp)
target_link_libraries(crow_sheets PRIVATE game)
target_include_directories(crow_sheets PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
