add_program(first_minutes)
add_program_test(FirstStoryWaitsForItsReader NEEDS first_minutes COMMAND first_minutes paces=0.4 blind deaths=1)
set_tests_properties(FirstStoryWaitsForItsReader PROPERTIES LABELS slow TIMEOUT 300${TENFOLD})
