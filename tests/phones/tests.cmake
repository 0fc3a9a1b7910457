# Every program, as the app puts it together, also pleases the reference compiler: phones' drivers
# refuse what a desktop's lets pass.
add_program_test(ProgramsAreStrict NEEDS all_programs
    COMMAND ${CMAKE_CURRENT_LIST_DIR}/programs_are_strict.sh $<TARGET_FILE:all_programs> ${CMAKE_CXX_COMPILER})
set_tests_properties(ProgramsAreStrict PROPERTIES LABELS slow TIMEOUT 600${TENFOLD} COST 100)

add_program_test(PhonePackagesFit COMMAND ${CMAKE_CURRENT_LIST_DIR}/packages_fit.py)
add_program_test(AndroidHalfCompiles COMMAND ${CMAKE_CURRENT_LIST_DIR}/android_compiles.py ${CMAKE_CXX_COMPILER})
add_program_test(IphoneHalfReads COMMAND ${CMAKE_CURRENT_LIST_DIR}/iphone_half_reads.sh ${CMAKE_CXX_COMPILER})
add_program_test(PhonesCompile COMMAND ${CMAKE_CURRENT_LIST_DIR}/phones_compile.sh)
set_tests_properties(PhonesCompile PROPERTIES LABELS slow TIMEOUT 1800${TENFOLD} COST 200)
set_tests_properties(AndroidHalfCompiles PhonesCompile PROPERTIES SKIP_RETURN_CODE 77)
