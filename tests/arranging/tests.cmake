# A strip of the room being arranged, for people to look at: see arranging.cpp.
add_executable(arranging ${CMAKE_CURRENT_LIST_DIR}/arranging.cpp)
target_link_libraries(arranging PRIVATE game)
target_include_directories(arranging PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
