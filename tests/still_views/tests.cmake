# What calm views cost, in drawn pixels: see the top of still_views.cpp.
add_executable(still_views ${CMAKE_CURRENT_LIST_DIR}/still_views.cpp)
target_link_libraries(still_views PRIVATE game)
target_include_directories(still_views PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
