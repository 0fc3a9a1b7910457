# Pictures of every control, and a check that a page stays a handful of draw calls.
add_executable(sample_page tests/ui/sample_page.cpp)
target_link_libraries(sample_page PRIVATE game)
add_test(NAME SamplePage COMMAND sample_page ${CMAKE_BINARY_DIR} 390x844_2x WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})

# The developer panel under replayed touches, as a film.
add_executable(panel_film tests/ui/panel_film.cpp)
target_link_libraries(panel_film PRIVATE game)

# The sheet under replayed touches, as a film.
add_executable(sheet_film tests/ui/sheet_film.cpp tests/ui/kit_page.cpp)
target_link_libraries(sheet_film PRIVATE game)
target_include_directories(sheet_film PRIVATE tests)

# Pages over the real room, on any screen: see the top of page_views.cpp.
add_executable(page_views tests/ui/page_views.cpp)
target_link_libraries(page_views PRIVATE game)
target_include_directories(page_views PRIVATE tests)
