# Sheets of the window and what hangs there, for people to look at: see at_window.cpp.
add_executable(at_window ${CMAKE_CURRENT_LIST_DIR}/at_window.cpp)
target_link_libraries(at_window PRIVATE game)
target_include_directories(at_window PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
