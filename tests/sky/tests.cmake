# Draws the room at many hours and in many weathers on one sheet: see the top of skies.cpp.
add_executable(skies ${CMAKE_CURRENT_LIST_DIR}/skies.cpp)
target_link_libraries(skies PRIVATE game)
target_include_directories(skies PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
