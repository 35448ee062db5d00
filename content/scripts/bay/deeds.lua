-- What the player has done, and what she has: numbers by name. The town keeps them, so they are there the next time, wherever she plays.
--     deeds.get "lit angler"            0 for never
--     deeds.set("lit angler", 1)
--     deeds.follow(call)                calls that whenever one of them is another one, and when she has arrived
local deeds, followers, town, isTold = {}, {}, nil, true

-- The town that keeps them, as "bay.people" has it.
function deeds.keep(world)
    town = world
    deeds.tell()
end

function deeds.get(name) return town and town:Done(name) or 0 end

function deeds.set(name, value)
    if deeds.get(name) == value then return end
    town:Note(name, value)
    deeds.tell()
end

function deeds.add(name, number) deeds.set(name, deeds.get(name) + number) end

function deeds.follow(call) followers[#followers + 1] = call end

function deeds.tell() isTold = false end

-- Once a frame, however much has changed.
function deeds.update()
    if isTold then return end
    isTold = true
    for _, call in ipairs(followers) do call() end
end

return deeds
