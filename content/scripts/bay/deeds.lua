-- What the player has done, and what she has with her: numbers by name. The town keeps them, so they are there the next time, wherever she plays.
--     deeds.get "lit angler"            0 for never
--     deeds.set("lit angler", 1)
--     deeds.has "Shell"                 how many of a thing she has
--     deeds.give("Shell", -2)           takes two from her; false when she has too few, or no room for what she gets
--     deeds.follow(call)                calls that whenever a number has changed
local safely = require "safely"

local deeds = { isKnown = false }                       -- isKnown: the town has told all that it kept of her
local followers = {}
local isTold = true                                     -- whether the followers know of all that has changed

-- Stands in for the town in scenes that have none: what is noted here lasts as long as the scene.
local done = {}
local things = {}
local town = {}
function town:Done(name) return done[name] or 0 end
function town:Note(name, value) done[name] = value end
function town:Has(thing) return things[thing] or 0 end
function town:Give(thing, number)
    if self:Has(thing) + number < 0 then return false end
    things[thing] = self:Has(thing) + number
    return true
end

-- From now on this town keeps all numbers.
function deeds.keep(world) town = world end

-- The town has told all that it kept of her.
function deeds.recall()
    deeds.isKnown = true
    isTold = false
end

function deeds.get(name) return town:Done(name) end

function deeds.set(name, value)
    town:Note(name, value)
    isTold = false
end

function deeds.add(name, number) deeds.set(name, deeds.get(name) + number) end

function deeds.has(thing) return town:Has(thing) end

function deeds.give(thing, number)
    isTold = false
    return town:Give(thing, number)
end

function deeds.follow(call) followers[#followers + 1] = call end

-- Calls the followers at most once a frame, however much has changed.
function deeds.update()
    if isTold then return end
    isTold = true
    for _, call in ipairs(followers) do safely(call) end
end

return deeds
