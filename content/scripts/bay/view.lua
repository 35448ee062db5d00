-- From where a moment is looked at. Whoever is to be seen is, no post grows out of a head or cuts the picture in two, a lantern that is lit is in it,
-- no roof fills its upper edge, and light falls on faces.
--     local yaw, pitch, hasLight = view.choose(middle, away, turns, places, light, isNew)
--                                       the best of these directions, for those who are to be seen; and perhaps for a light, most of all one that is new
--     view.between(lens, place)         all that stands before somebody
--     view.filled(lens, yaw, pitch, far) how much of the picture houses, stairs and rocks fill that stand nearer, from 0 to 1
--                                       and the colliders of small things there, which go out of sight if they are of no use
-- A lens is the place of the camera.
local room, day, figure = require "bay.room", require "bay.day", require "bay.figure"

local view = {
    wide = 48,                                          -- degrees from the lower edge of the picture to the upper
    headHeight = 1.45,                                  -- metres up to where it looks
    enoughRoom = 2.2,                                   -- metres away that show her and what is ahead of her
}
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT
local faceHeight <const> = 1.5                          -- metres
local chestHeight <const> = 1.3
local roundHead <const> = Probe.sphere(0.3)
local slim <const> = Probe.sphere(0.2)
local upperBody <const> = Probe(Vector3(0, 0.22, 0), 0.25, Quaternion(0, 0, 0, 1))        -- from the chest to the top of a head
local pitches <const> = { 8, 22, 38 }                   -- it looks down on nobody who is seen well enough from his own height
local wellEnough <const> = 1.6                          -- faults: no steeper pitch is tried then
local clean <const> = 2.2                               -- faults: with fewer nothing is in the way

-- What counts how much against a direction.
local counts <const> = {
    ground = 9, house = 7, wall = 6,                    -- stands before a head. Ground never fades, and of all that does a ghost is left
    other = 1.5,                                        -- somebody who would have to give way
    metre = 3,                                          -- that lacks behind the camera
    crown = 0.7,                                        -- a post right behind a head
    post = 0.55,                                        -- in one of the places of "lookedThrough"
    roof = 0.3,                                         -- at the upper edge
    dark = 0.5,                                         -- no light falls on faces
    lantern = 2, lamp = 0.6,                            -- isn't in the picture: a light that is new, or one that burns already
    steep = 1, late = 0.05,                             -- for each steeper pitch, and for each direction farther back in the list
}
-- Degrees, where the picture is looked through: to the right and down, at tall posts, low ones and crates before their feet; and at its upper edge.
local lookedThrough <const> = {
    { -36, 4 }, { -27, 12 }, { -18, 4 }, { -9, 14 }, { 0, 16 }, { 9, 14 }, { 18, 4 }, { 27, 12 }, { 36, 4 }, { -18, 20 }, { -6, 21 }, { 6, 21 }, { 18, 20 },
}
local upperEdge <const> = { -16, 0, 16 }
local behindHead <const> = 14                           -- metres within which a post seems to grow out of it
local besideHead <const> = 0.7                          -- metres to both sides, where a wall goes on and a post doesn't

function view.towards(yaw, pitch)
    local round, up = math.rad(yaw), math.rad(pitch)
    return Vector3(math.sin(round) * math.cos(up), -math.sin(up), math.cos(round) * math.cos(up))
end

function view.placeOf(middle, yaw, pitch, away) return middle - view.towards(yaw, pitch) * away end
function view.roomBehind(from, yaw, pitch, away) return room(from, view.towards(yaw, pitch) * -1, away) end

-- Beside open windows she is seen in what they leave free: the camera stays where it is, and turns so many degrees.
-- Half: of how much it sees, as an angle; freeMiddle: where the middle of the free part is, from 0 on the left to 1.
function view.turnPast(half, freeMiddle) return math.deg(math.atan((1 - 2 * freeMiddle) * math.tan(half) * Screen.width / Screen.height)) end

function view.between(lens, place)
    local up = place.body and math.min(chestHeight, place.body.height * 0.66) or chestHeight         -- children are lower
    local way = Vector3(place.x - lens.x, place.y + up - lens.y, place.z - lens.z)
    return Physics.sweepAll(upperBody, Ray(lens, way), math.max(0.1, way:length() - 0.6), solid)
end

-- Whether a post stands right behind somebody's head.
function view.isCrowned(lens, place)
    local x, z = place.x - lens.x, place.z - lens.z
    local long = math.sqrt(x * x + z * z)
    local way, head = Vector3(x / long, 0, z / long), Vector3(place.x, place.y + faceHeight, place.z)
    local hit = Physics.sweepAll(roundHead, Ray(head, way), behindHead, solid)[1]
    if not hit then return false end
    local side = Vector3(way.z * besideHead, 0, -way.x * besideHead)
    return not Physics.hit(Ray(head + side, way), hit.distance + 1, solid) and not Physics.hit(Ray(head - side, way), hit.distance + 1, solid)
end

-- In how many of those places something stands nearer than whoever is looked at. The ground before his feet doesn't count.
local function countPosts(lens, yaw, pitch, away)
    local count, drop = 0, away * math.sin(math.rad(pitch)) + 1.2
    for _, way in ipairs(lookedThrough) do
        local down = math.max(0.01, math.sin(math.rad(pitch + way[2])))
        local far = math.max(0.1, math.min(away * 0.9, drop / down))
        if #Physics.sweepAll(slim, Ray(lens, view.towards(yaw + way[1], pitch + way[2])), far, solid) > 0 then count = count + 1 end
    end
    return count
end

local nearestLight <const> = 0.75                       -- part of the way to the middle: from nearer it hides the rest
local farthestLight <const> = 8                         -- metres: farther off it is one light among others
local roundLantern <const> = Probe.sphere(0.4)
local function dot(a, b) return a.x * b.x + a.y * b.y + a.z * b.z end

-- Whether a light would be outside of the picture, behind something or behind a head, far off, or so near that it hides the rest.
local function lacksLight(lens, yaw, pitch, away, places, light)
    local way, round = light - lens, math.rad(yaw)
    local deep, edge = dot(way, view.towards(yaw, pitch)), math.tan(math.rad(view.wide / 2)) * 0.72
    local right, up = way.x * math.cos(round) - way.z * math.sin(round), dot(way, view.towards(yaw, pitch - 90))
    if deep <= 0 or math.abs(right) > deep * edge * Screen.width / Screen.height or math.abs(up) > deep * edge then return true end
    if deep < nearestLight * away or deep > farthestLight then return true end
    if #Physics.sweepAll(roundLantern, Ray(lens, way), way:length() - 0.9, solid) > 0 then return true end
    for _, place in ipairs(places) do
        local toFace = Vector3(place.x, place.y + faceHeight, place.z) - lens
        if dot(toFace, way) > 0.99 * toFace:length() * way:length() then return true end
    end
    return false
end

local columns <const> = 11                              -- of places in the picture
local rows <const> = 7
local flattest <const> = 0.6                            -- how much a wall looks up at the most; what one looks down on is the way
local radiusOfSmall <const> = 2                         -- metres from the middle of a small thing to its sides
local fillsWithin <const> = 3                           -- metres from which a house fills the picture

-- Whether something that can be used is there, or what it lies on: "bay.things" knows.
function view.isOfUse() return false end

local function isSmall(collider)
    local extents, layer = collider.bounds.extents, collider.sceneObject.layer
    local isSlight = layer == UT_Layer.ID_OBSTRUCT or layer == UT_Layer.ID_SCENEOBJECT and math.max(extents.x, extents.z) < radiusOfSmall
    return isSlight and not view.isOfUse(collider.bounds.centre)
end

-- Whether a house fills the picture that way, past small things, which are counted. Way: longer than a metre at the edges; far: so many of it.
-- Known: whether something is small, by its collider.
local function isFilled(lens, way, far, things, known)
    local from, left = lens, far
    while left > 0 do
        local hit = Physics.hit(Ray(from, way), left * way:length(), solid)
        if not hit then return false end
        local collider = hit.collider
        if known[collider] == nil then known[collider] = isSmall(collider) end
        if known[collider] then things[collider] = (things[collider] or 0) + 1
        elseif hit.normal.y < flattest and collider.sceneObject:get(MeshRenderer) then
            return far - left + hit.distance / way:length() < fillsWithin
        end
        local past = hit.distance / way:length() + 0.2
        from, left = from + way * past, left - past
    end
    return false
end

function view.filled(lens, yaw, pitch, far)
    local ahead, up, round = view.towards(yaw, pitch), view.towards(yaw, pitch - 90), math.rad(yaw)
    local right, high = Vector3(math.cos(round), 0, -math.sin(round)), math.tan(math.rad(view.wide / 2))
    local wide = high * Screen.width / Screen.height
    local count, things, known = 0, {}, {}
    for column = 1, columns do
        for row = 1, rows do
            local way = ahead + right * (((column * 2 - 1) / columns - 1) * wide) + up * (((row * 2 - 1) / rows - 1) * high)
            if isFilled(lens, way, far, things, known) then count = count + 1 end
        end
    end
    return count / (columns * rows), things
end

local function countBefore(lens, place)
    local sum = 0
    for _, hit in ipairs(view.between(lens, place)) do
        local layer = hit.collider.sceneObject.layer
        if layer == UT_Layer.ID_GROUND then sum = sum + counts.ground
        elseif layer == UT_Layer.ID_SCENEOBJECT then sum = sum + counts.house
        else sum = sum + counts.wall end
    end
    return sum
end

-- Places: of those who are to be seen; beside: somebody who belongs to the second one; others: who else is there.
local function faults(middle, away, yaw, pitch, places, light, isNew)
    local free = view.roomBehind(middle, yaw, pitch, away)
    local lens, sum = view.placeOf(middle, yaw, pitch, free), (away - free) * counts.metre
    for _, place in ipairs(places) do
        sum = sum + countBefore(lens, place)
        if view.isCrowned(lens, place) then sum = sum + counts.crown end
    end
    local first, second, beside = places[1], places[2], places.beside
    if beside then
        for _, place in ipairs { first, second } do
            if figure.isBetween(beside, lens, place) or figure.isBetween(place, lens, beside) then sum = sum + counts.house end
        end
    end
    for _, other in ipairs(places.others or {}) do
        local isSeen = other == first or other == second or other == beside
        if not isSeen and (figure.isBetween(other, lens, first) or figure.isBetween(other, lens, second)) then sum = sum + counts.other end
    end
    sum = sum + countPosts(lens, yaw, pitch, free) * counts.post
    for _, side in ipairs(upperEdge) do
        if Physics.hit(Ray(lens, view.towards(yaw + side, pitch - view.wide / 2 + 2)), 40, solid) then sum = sum + counts.roof end
    end
    if light and lacksLight(lens, yaw, pitch, free, places, light) then sum = sum + (isNew and counts.lantern or counts.lamp) end
    return sum + (1 - math.cos(math.rad(yaw - day.light))) / 2 * counts.dark
end

-- Last comes whether nothing is in the way there.
function view.choose(middle, away, turns, places, light, isNew)
    local yaw, pitch, least = turns[1], pitches[1], math.huge
    for step, down in ipairs(pitches) do
        for number, turn in ipairs(turns) do
            local sum = faults(middle, away, turn, down, places, light, isNew) + number * counts.late + step * counts.steep
            if sum < least then yaw, pitch, least = turn, down, sum end
        end
        if least < wellEnough then break end
    end
    local free = view.roomBehind(middle, yaw, pitch, away)
    local lens = view.placeOf(middle, yaw, pitch, free)
    return yaw, pitch, light and not lacksLight(lens, yaw, pitch, free, places, light), least < clean
end

return view
