# Programs that try to lose or break a save. Each takes how often to try and a seed; the tests here
# are short runs of them.
add_program(save_killer)
add_program(import_killer)
add_program(file_fuzzer)
add_program(input_fuzzer)
add_program(reward_killer)
add_program(words_killer)
add_program(odd_profiles)
add_program_test(WrittenWordsSurviveBeingKilled NEEDS words_killer COMMAND words_killer 200)
add_program_test(RewardsSurviveBeingKilled NEEDS reward_killer COMMAND reward_killer 14)
add_program_test(SaveSurvivesBeingKilled NEEDS save_killer COMMAND save_killer 200)
add_program_test(PhotosSurviveBeingKilled NEEDS import_killer COMMAND import_killer 100)
add_program_test(DamagedFilesAreSurvived NEEDS file_fuzzer COMMAND file_fuzzer 10000)
add_program_test(DamagedInputsAreSurvived NEEDS input_fuzzer COMMAND input_fuzzer 3000)
set_tests_properties(SaveSurvivesBeingKilled PhotosSurviveBeingKilled RewardsSurviveBeingKilled
    PROPERTIES LABELS slow TIMEOUT 300${TENFOLD})
# They wait more than they work: whoever comes last would be waited for.
set_tests_properties(WrittenWordsSurviveBeingKilled RewardsSurviveBeingKilled PROPERTIES COST 100)
