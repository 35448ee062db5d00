-- Skills by their numbers. Change one while the bench runs and press "Read the skills again".
--     state      what the figure plays, so many "seconds" in all; "tool" is in its hand meanwhile
--     effects    each with the seconds after which it begins, and a number of "Lua_Config_EffectData"
--     grows      how much larger the effects are with every level
return {
    [111001] = { name = "Hammer blow", state = "Standby Hammering", seconds = 1.4, tool = "hammer_iron", grows = 0.15, effects = { { 0.45, 1 }, { 0.95, 1 } } },
    [111002] = { name = "Shield", state = "Wave", seconds = 1.2, grows = 0.1, effects = { { 0.3, 2 } } },
    [111003] = { name = "Broom storm", state = "Standby Sweeping", seconds = 2.2, tool = "broom_wood", grows = 0.1, effects = { { 0.3, 3 }, { 0.8, 1 }, { 1.3, 1 } } },
    [111004] = { name = "Campfire", state = "Wave", seconds = 1, grows = 0.2, effects = { { 0.5, 4 } } },
}
