# Films what the crow wears, holds and thinks, in its room: see the top of crow_things.cpp.
add_executable(crow_things ${CMAKE_CURRENT_LIST_DIR}/crow_things.cpp)
target_link_libraries(crow_things PRIVATE game)
target_include_directories(crow_things PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
