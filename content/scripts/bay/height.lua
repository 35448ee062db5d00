-- How high the camera has to be to see her. Where something hides her, or fills the picture before her, the camera rises round her and looks down over that.
-- Only where no height helps it comes nearer.
--     local risen, room = height.rise(delta, target, yaw, pitch, away, isHers)
--                                       in each frame: by how many degrees the camera has risen, and how many metres it can be away there
--     height.cut()                      at the next "height.rise" the camera is at its new height at once
-- The others tell what would be if the camera looked another way:
--     local rise, hasRoom = height.find(target, yaw, pitch, away, isHers)
--                                       by how many degrees the camera should rise; and whether any height has room enough, with her face in sight
--     height.hasRoom(target, yaw, pitch, away, isHers)
--                                       only the second of these
--     height.room(target, yaw, pitch, rise, away)
--                                       how many metres the camera can be away once it has risen so far
--     height.hiddenPart(lens)           which part of her isn't seen from a place: "face", "hips" or nil
-- Target: the point at which the camera looks. Yaw and pitch: its direction, in degrees, before it rises. Away: from how many metres it would like to look.
-- IsHers: it looks at her, and not at something else in a moment. A lens is the place of a camera.
local hero, view = require "bay.hero", require "bay.view"
local lensAt <const> = view.lensAt
local enoughRoom <const> = view.enoughRoom

local height = {
    risen = 0,                                          -- by how many degrees the camera has risen
    lacksRoom = false,                                  -- no height has room enough for the camera, with her face in sight
}
local partsOfHer <const> = { { name = "face", height = 1.45 }, { name = "hips", height = 0.8 } }        -- metres over the ground
local timesWorse <const> = { face = 3, hips = 2 }       -- while this part is hidden, the room there is divided by so much
local slim <const> = Probe.sphere(0.2)
local steepest <const> = 50                             -- degrees that the camera looks down at the most, if the player doesn't want more
local flattest <const> = 10                             -- degrees: below a bridge the camera sinks so far
local degreesBetweenTries <const> = 8
local heightOfEaves <const> = 3.2                       -- metres over her feet: from higher up one looks at roofs, not past them
local radiusOfTrunk <const> = 0.9                       -- metres, at the most
local secondsBetweenLooks <const> = 0.1                 -- for a better height, while nothing moves

-- ---- what would be ----

-- Whether a haystack or a rock stands on a way. Trunks hide nobody.
local function isBehindHay(lens, way, metres)
    for _, hit in ipairs(Physics.sweepAll(slim, Ray(lens, way), metres, UT_Layer.MASK_DEFAULT)) do
        local half = hit.collider.bounds.extents
        if math.max(half.x, half.z) > radiusOfTrunk then return true end
    end
    return false
end

-- Only what never fades hides her, such as a pier, the edge of a terrace, the top of a stair or hay.
function height.hiddenPart(lens)
    for _, part in ipairs(partsOfHer) do
        local way = Vector3(hero.x - lens.x, hero.y + part.height - lens.y, hero.z - lens.z)
        local metres = math.max(0.1, way:length() - 0.5)
        local isBehindGround = #Physics.sweepAll(slim, Ray(lens, way), metres, UT_Layer.MASK_GROUND) > 0
        if isBehindGround or isBehindHay(lens, way, metres) then return part.name end
    end
    return nil
end

-- A camera that rises comes nearer rather than be above the roofs round her.
function height.room(target, yaw, pitch, rise, away)
    if rise > 0 then
        local upPerMetre = math.sin(math.rad(pitch + rise))     -- how much higher the camera is for each metre that it is away
        local upBefore = away * math.sin(math.rad(pitch))       -- metres over the target, before it rises
        local mostUp = math.max(heightOfEaves - view.headHeight, upBefore)
        if away * upPerMetre > mostUp then away = math.max(enoughRoom, mostUp / upPerMetre) end
    end
    return view.roomBehind(target, yaw, pitch + rise, away)
end

-- How good a height is: gives the metres of room there, or fewer if a part of her is hidden; and whether there is room enough, with her face in sight.
local function judge(target, yaw, pitch, rise, away, isHers)
    local room = height.room(target, yaw, pitch, rise, away)
    local hidden = isHers and height.hiddenPart(lensAt(target, yaw, pitch + rise, room)) or nil
    local hasRoom = room >= math.min(enoughRoom, away) and hidden ~= "face"
    if hidden then room = math.min(room, enoughRoom) / timesWorse[hidden] end
    return room, hasRoom
end

-- The first height with room enough and nothing hidden is the best one; if there is none, that with the most room.
function height.find(target, yaw, pitch, away, isHers)
    local best, most = 0, 0                             -- a rise in degrees, and the room there
    local hasRoom = false
    local triesAbove = math.max(0, steepest - pitch) // degreesBetweenTries
    local triesBelow = math.max(0, pitch - flattest) // degreesBetweenTries
    for try = 0, triesAbove + triesBelow do             -- from the wanted pitch up, and then from there down
        local steps = try <= triesAbove and try or triesAbove - try
        local rise = steps * degreesBetweenTries
        local room, hasRoomHere = judge(target, yaw, pitch, rise, away, isHers)
        hasRoom = hasRoom or hasRoomHere
        if room > most + 0.1 then best, most = rise, room end
        if room >= math.min(enoughRoom, away) then break end
    end
    return best, hasRoom
end

function height.hasRoom(target, yaw, pitch, away, isHers)
    local _, hasRoom = height.find(target, yaw, pitch, away, isHers)
    return hasRoom
end

-- ---- each frame ----

local wanted                                            -- degrees that the camera is to have risen
local room                                              -- metres behind the target at the height of now; nil: to be measured
local isCut = false
local untilLook = 0
local last <const> = {}                                 -- the view for which a height was looked for last: x, y, z, yaw, pitch and away

local function isNewView(target, yaw, pitch, away)
    local isSameTarget = last.x == target.x and last.y == target.y and last.z == target.z
    return not isSameTarget or last.yaw ~= yaw or last.pitch ~= pitch or last.away ~= away
end

function height.cut() isCut = true end

function height.rise(delta, target, yaw, pitch, away, isHers)
    untilLook = untilLook - delta
    if untilLook <= 0 or isNewView(target, yaw, pitch, away) then
        untilLook = secondsBetweenLooks
        last.x, last.y, last.z = target.x, target.y, target.z
        last.yaw, last.pitch, last.away = yaw, pitch, away
        local hasRoom
        wanted, hasRoom = height.find(target, yaw, pitch, away, isHers)
        height.lacksRoom = not hasRoom
        room = nil
    end
    local part = isCut and 1 or math.min(1, delta * 5)
    isCut = false
    height.risen = height.risen + (wanted - height.risen) * part
    if math.abs(wanted - height.risen) < 0.01 then height.risen = wanted else room = nil end
    room = room or height.room(target, yaw, pitch, height.risen, away)
    return height.risen, room
end

return height
