add_program(speech_page)
add_program(hud_page)
add_program(tin_film)

# Three players live with the crow for a month: no talk may leave them without a way on.
add_program_test(talk_for_a_month NEEDS talk COMMAND talk --live=30 --lives=3)
set_tests_properties(talk_for_a_month PROPERTIES TIMEOUT 120${TENFOLD})
