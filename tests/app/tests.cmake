# The real app, started as a player would start it but without a display.
foreach(test AppStarts PlaysItself RoomChecksItself DrawsLooks)
    string(REGEX REPLACE "([a-z])([A-Z])" "\\1_\\2" script ${test})
    string(TOLOWER ${script} script)
    add_program_test(${test} NEEDS mossglade
        COMMAND ${CMAKE_CURRENT_LIST_DIR}/${script}.sh $<TARGET_FILE:mossglade>)
    set_tests_properties(${test} PROPERTIES TIMEOUT 240${TENFOLD})
endforeach()
