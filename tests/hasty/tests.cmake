add_program(hasty)
add_program_test(RoomSurvivesBeingKilled NEEDS hasty COMMAND hasty seed=1 deaths=40)
set_tests_properties(RoomSurvivesBeingKilled PROPERTIES LABELS slow TIMEOUT 300${TENFOLD})
