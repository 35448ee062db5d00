-- What players do in an evening, for those who make the game: which places they reach, and with whom they talk.
local hero, coast, distance = require "bay.hero", require "bay.coast", require "bay.distance"

local diary = {}
local places <const> = {
    { name = "pier", x = 1.2, z = -19.4 }, { name = "tea house", x = 8.2, z = 5 }, { name = "ship", x = -21, z = 2.2 },
    { name = "garden", x = 13.9, z = 13.6 }, { name = "terrace", x = 2, z = 26 }, { name = "lighthouse", x = 23, z = 32 },
}
for name, stop in pairs(coast.stops) do
    local at = stop.view or stop
    places[#places + 1] = { name = name, x = at.x, z = at.z }
end
local reachedWithin <const> = 4                         -- metres
local secondsBetweenLooks <const> = 0.5
local untilLook = 0                                     -- seconds

local eventPage <const> = 1                             -- where it is counted: on the page of the town's server
local noNumber <const> = 0                              -- events can have one besides their name

-- Tells what has happened, with one value: its key says what it is.
local function note(name, key, value) QorvSDKUtil.ReportCustomEventData(eventPage, name, noNumber, key, value) end

function diary.talked(who) note("talked", "who", who) end

function diary.update(delta, isPlaying)
    untilLook = untilLook - delta
    if untilLook > 0 or not isPlaying then return end
    untilLook = secondsBetweenLooks
    for _, place in ipairs(places) do
        if not place.isReached and distance.isWithin(place, hero, reachedWithin) then
            place.isReached = true
            note("place_reached", "place", place.name)
        end
    end
end

return diary
