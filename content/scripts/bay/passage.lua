-- In a passage, and round its corners, there is room for the camera only where she was a moment ago. While she finds her way alone the camera comes after
-- her there, from nearer than usual.
--     passage.note()                    in each frame, first: remembers where she is
--     local turn = passage.follow(delta, eye, wayAhead)
--                                       in each frame: by how many degrees the camera comes round to follow her; nil if it doesn't.
--                                       Eye: "bay.eye". WayAhead: a function that tells where she will be after so many metres; nil while the player leads her
--     away = passage.closeUp(delta, away)
--                                       in each frame: from how many metres the camera looks
local hero, view, height = require "bay.hero", require "bay.view", require "bay.height"
local bearing, distance = require "bay.bearing", require "bay.distance"

local passage = {}
local metresBetweenPlaces <const> = 0.25
local placesKept <const> = 8
local secondsAhead <const> = 0.8                        -- so long before she comes to where there is no room behind her, the camera begins to follow
local secondsAfter <const> = 0.5                        -- so long after there was no room, the camera no longer follows
local awayInPassage <const> = 2.6                       -- metres
local metresAhead <const> = 0.5                         -- from her to the point of her way at which the camera looks
local fastestTurn <const> = 240                         -- degrees a second
local eagerness <const> = 14                            -- the higher, the sooner the camera has come round
local secondsBetweenLooks <const> = 0.1                 -- for room behind her

local places = {}                                       -- where she was last, the oldest place first
local secondsLeft = 0                                   -- for which the camera still follows
local closeness = 0                                     -- how far the camera has come on its way to "awayInPassage", from 0 to 1
local untilLook = 0

function passage.note()
    local last = places[#places]
    local metres = last and distance.between(hero, last) or math.huge
    if metres < metresBetweenPlaces then return end
    if metres > 2 then places = {} end                  -- she was put elsewhere: no way leads here from there
    places[#places + 1] = { x = hero.x, z = hero.z }
    if #places > placesKept then table.remove(places, 1) end
end

function passage.isFollowing() return secondsLeft > 0 end

function passage.stop() secondsLeft = 0 end

-- Whether there is no room behind her, or soon won't be.
local function lacksRoomSoon(eye, wayAhead)
    local next = wayAhead(hero.speed * secondsAhead) + Vector3(0, view.headHeight, 0)
    return height.lacksRoom or not height.hasRoom(next, eye.yaw, eye.pitch, eye.away, false)
end

function passage.follow(delta, eye, wayAhead)
    secondsLeft = math.max(0, secondsLeft - delta)
    untilLook = untilLook - delta
    local goesAlone = wayAhead and hero.speed > 0.5 and not eye.isTurned()
    local ahead = goesAlone and wayAhead(metresAhead)
    if not ahead then
        passage.stop()
        return nil
    end
    if untilLook <= 0 then
        untilLook = secondsBetweenLooks
        if lacksRoomSoon(eye, wayAhead) then secondsLeft = secondsAfter end
    end
    local behind = places[1]
    if secondsLeft <= 0 or distance.isWithin(hero, behind, 1) then return nil end
    local alongWay = math.deg(math.atan(ahead.x - behind.x, ahead.z - behind.z))
    local turn = bearing(eye.yaw, alongWay) * math.min(1, delta * eagerness)
    local most = fastestTurn * delta
    return math.max(-most, math.min(most, turn))
end

function passage.closeUp(delta, away)
    local wanted = passage.isFollowing() and 1 or 0
    closeness = closeness + (wanted - closeness) * math.min(1, delta * 4)
    if math.abs(wanted - closeness) < 0.01 then closeness = wanted end
    return away - math.max(0, away - awayInPassage) * closeness
end

return passage
