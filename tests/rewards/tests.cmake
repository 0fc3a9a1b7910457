add_program(rewards_played)
add_program(economy_days)
