# Plays records in the real room: see the top of music_played.cpp.
add_executable(music_played ${CMAKE_CURRENT_LIST_DIR}/music_played.cpp)
target_link_libraries(music_played PRIVATE game)
target_include_directories(music_played PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
