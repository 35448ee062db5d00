-- How far apart two places are over the ground, whatever their heights. A place is whatever has an x and a z: a figure, a thing, a vector.
--     local distance = require "bay.distance"
--     if distance.isWithin(hero, bell, 3) then ...
local distance = {}

function distance.isWithin(a, b, metres) return (a.x - b.x) ^ 2 + (a.z - b.z) ^ 2 < metres ^ 2 end

function distance.between(a, b) return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) end

return distance
