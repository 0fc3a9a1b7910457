# What the crow does in a day that nobody disturbs: see crow_day.cpp.
add_executable(crow_day ${CMAKE_CURRENT_LIST_DIR}/crow_day.cpp)
target_link_libraries(crow_day PRIVATE game)
target_include_directories(crow_day PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
