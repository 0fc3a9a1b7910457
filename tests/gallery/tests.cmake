# Draws one small stage for each capability of the picture: build/<flavour>/gallery [folder] [name]
add_executable(gallery ${CMAKE_CURRENT_LIST_DIR}/gallery.cpp ${CMAKE_CURRENT_LIST_DIR}/stages.cpp)
target_link_libraries(gallery PRIVATE game)
target_include_directories(gallery PRIVATE tests)
