# Strips of the camera beside the crow, for people to look at: see crow_views.cpp.
add_executable(crow_views ${CMAKE_CURRENT_LIST_DIR}/crow_views.cpp)
target_link_libraries(crow_views PRIVATE game)
target_include_directories(crow_views PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
