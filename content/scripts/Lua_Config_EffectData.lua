-- Effects of skills by their numbers: the name, metres ahead of the figure and above the ground, and how many seconds they last.
-- Those without seconds end by themselves.
return {
    { name = "blow", ahead = 0.75, height = 0.85 },
    { name = "shield", ahead = 0, height = 0, seconds = 3 },
    { name = "mark", ahead = 1.6, height = 0, seconds = 2 },
    { name = "cookfire", ahead = 1.5, height = 0.05, seconds = 4 },
}
