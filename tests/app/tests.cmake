# The real app, started as a player would start it but without a display.
add_test(NAME AppStarts COMMAND ${CMAKE_CURRENT_LIST_DIR}/app_starts.sh $<TARGET_FILE:mossglade>)
set_tests_properties(AppStarts PROPERTIES TIMEOUT 120)

add_test(NAME PlaysItself COMMAND ${CMAKE_CURRENT_LIST_DIR}/plays_itself.sh $<TARGET_FILE:mossglade>)
set_tests_properties(PlaysItself PROPERTIES TIMEOUT 240)

# The room tries its views, gestures and places by itself.
add_test(NAME RoomChecksItself
         COMMAND ${CMAKE_CURRENT_LIST_DIR}/room_checks.sh $<TARGET_FILE:mossglade>)
set_tests_properties(RoomChecksItself PROPERTIES TIMEOUT 120)

add_test(NAME DrawsLooks COMMAND ${CMAKE_CURRENT_LIST_DIR}/draws_looks.sh $<TARGET_FILE:mossglade>)
set_tests_properties(DrawsLooks PROPERTIES TIMEOUT 120)
