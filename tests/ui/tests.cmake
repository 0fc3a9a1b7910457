add_program(sample_page)
add_program(panel_film)
add_program(sheet_film sheet_film.cpp kit_page.cpp)
add_program(page_views)

# A page with every control stays a handful of draw calls.
add_program_test(SamplePage NEEDS sample_page COMMAND sample_page ${CMAKE_BINARY_DIR} 390x844_2x)
