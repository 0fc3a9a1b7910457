# What every spot of the room's picture answers to a finger: see touch_map.cpp.
add_executable(touch_map ${CMAKE_CURRENT_LIST_DIR}/touch_map.cpp)
target_link_libraries(touch_map PRIVATE game)
target_include_directories(touch_map PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
