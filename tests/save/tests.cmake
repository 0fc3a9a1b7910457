# Three programs that try to lose or break a save. Each takes how often to try and a seed; the tests
# here are short runs of them.
foreach(program save_killer import_killer file_fuzzer)
    add_executable(${program} ${CMAKE_CURRENT_LIST_DIR}/${program}.cpp)
    target_link_libraries(${program} PRIVATE game)
    target_include_directories(${program} PRIVATE tests)
endforeach()
add_executable(reward_killer ${CMAKE_CURRENT_LIST_DIR}/reward_killer.cpp tests/support/played_room.cpp)
target_link_libraries(reward_killer PRIVATE game)
target_include_directories(reward_killer PRIVATE tests)
add_test(NAME RewardsSurviveBeingKilled COMMAND reward_killer 14 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
add_test(NAME SaveSurvivesBeingKilled COMMAND save_killer 200)
add_test(NAME PhotosSurviveBeingKilled COMMAND import_killer 100)
add_test(NAME DamagedFilesAreSurvived COMMAND file_fuzzer 10000)
set_tests_properties(SaveSurvivesBeingKilled PhotosSurviveBeingKilled RewardsSurviveBeingKilled
    PROPERTIES LABELS slow TIMEOUT 300)
