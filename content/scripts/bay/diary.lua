-- What players do in an evening, for those who make the game: which places they reach, and with whom they talk.
local hero, coast = require "bay.hero", require "bay.coast"

local diary, wait = {}, 0
local places <const> = {
    { "pier", 1.2, -19.4 }, { "tea house", 8.2, 5 }, { "ship", -21, 2.2 }, { "garden", 13.9, 13.6 }, { "terrace", 2, 26 }, { "lighthouse", 23, 32 }
}
for name, stop in pairs(coast.stops) do
    local at = stop.view or stop
    places[#places + 1] = { name, at[1], at[2] }
end
local near <const> = 4                                  -- metres

local function note(name, key, value) QorvSDKUtil.ReportCustomEventData(1, name, 0, key, value) end

function diary.talked(who) note("talked", "who", who) end

function diary.update(delta, isPlaying)
    wait = wait - delta
    if wait > 0 or not isPlaying then return end
    wait = 0.5
    for _, place in ipairs(places) do
        local dx, dz = place[2] - hero.x, place[3] - hero.z
        if not place.isReached and dx * dx + dz * dz < near * near then
            place.isReached = true
            note("place_reached", "place", place[1])
        end
    end
end

return diary
