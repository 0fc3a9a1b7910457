# Three players live with the crow for a month: no talk may leave them without a way on.
add_test(NAME talk_for_a_month COMMAND talk --live=30 --lives=3
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
set_tests_properties(talk_for_a_month PROPERTIES TIMEOUT 120)

# Pictures of the speech bubble in each of its states.
add_executable(speech_page tests/features/speech_page.cpp)
target_link_libraries(speech_page PRIVATE game)
target_include_directories(speech_page PRIVATE tests)

# Pictures of the small things over the room: the counter, a thought, the developers' panel.
add_executable(hud_page tests/features/hud_page.cpp)
target_link_libraries(hud_page PRIVATE game)
target_include_directories(hud_page PRIVATE tests)

# Strips of the photos in the tin.
add_executable(tin_film tests/features/tin_film.cpp)
target_link_libraries(tin_film PRIVATE game)
target_include_directories(tin_film PRIVATE tests)
