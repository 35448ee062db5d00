-- From where a moment is looked at. Whoever is to be seen is, no post grows out of a head or cuts the picture in two, a lantern that is lit is in it,
-- no roof fills its upper edge, and light falls on faces.
--     local yaw, pitch, hasLight = view.choose(middle, away, turns, places, light, isNew)
--                                       the best of these directions, for those who are to be seen; and perhaps for a light, most of all one that is new
--     view.between(eye, place)          all that stands before somebody
--     view.filled(eye, yaw, pitch, far) how much of the picture houses, stairs and rocks fill that stand nearer, from 0 to 1
--                                       and the colliders of small things there, which go out of sight if they are of no use
local room, day, figure = require "bay.room", require "bay.day", require "bay.figure"

-- Degrees from the lower edge of the picture to the upper; metres up to where it looks, and away that show her and what is ahead of her.
local view = { wide = 48, head = 1.45, enough = 2.2 }
local walls <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT
local tall <const>, chest <const>, skull <const>, slim <const> = 1.5, 1.3, Probe.sphere(0.3), Probe.sphere(0.2)  -- metres up to a face and to a chest
local body <const> = Probe(Vector3(0, 0.22, 0), 0.25, Quaternion(0, 0, 0, 1))        -- from the chest to the top of a head
local pitches <const>, good <const>, clean <const> = { 8, 22, 38 }, 1.6, 2.2 -- it looks down on nobody who is seen well enough from his own height
-- What counts how much against a direction. Whatever stands before a head comes first: ground never fades, and of all that does a ghost is left.
-- Metres are those that lack behind the camera. Others would have to give way.
local counts <const> = { wall = 6, house = 7, ground = 9, metre = 3, crown = 0.7, post = 0.55, steep = 1, roof = 0.3, dark = 0.5, late = 0.05,
    lantern = 2, lamp = 0.6, other = 1.5 }
-- Degrees, where the picture is looked through: to the right and down, at tall posts, low ones and crates before their feet; and at its upper edge.
local through <const> = {
    { -36, 4 }, { -27, 12 }, { -18, 4 }, { -9, 14 }, { 0, 16 }, { 9, 14 }, { 18, 4 }, { 27, 12 }, { 36, 4 }, { -18, 20 }, { -6, 21 }, { 6, 21 }, { 18, 20 },
}
local above <const> = { -16, 0, 16 }
local behindHead <const>, besideHead <const> = 14, 0.7  -- metres behind a head; and to both sides of it, where a wall goes on and a post doesn't

function view.towards(yaw, pitch)
    local round, up = math.rad(yaw), math.rad(pitch)
    return Vector3(math.sin(round) * math.cos(up), -math.sin(up), math.cos(round) * math.cos(up))
end

function view.placeOf(middle, yaw, pitch, away) return middle - view.towards(yaw, pitch) * away end
function view.roomBehind(from, yaw, pitch, away) return room(from, view.towards(yaw, pitch) * -1, away) end

-- Beside open windows she is seen in what they leave free: the camera stays where it is, and turns so many degrees. Half: of how much it sees.
function view.turnPast(half, free) return math.deg(math.atan((1 - 2 * free) * math.tan(half) * Screen.width / Screen.height)) end

function view.between(eye, place)
    local up = place.body and math.min(chest, place.body.height * 0.66) or chest               -- children are lower
    local way = Vector3(place.x - eye.x, place.y + up - eye.y, place.z - eye.z)
    return Physics.sweepAll(body, Ray(eye, way), math.max(0.1, way:length() - 0.6), walls)
end

-- Whether a post stands right behind somebody's head.
function view.isCrowned(eye, place)
    local x, z = place.x - eye.x, place.z - eye.z
    local long = math.sqrt(x * x + z * z)
    local way, head = Vector3(x / long, 0, z / long), Vector3(place.x, place.y + tall, place.z)
    local hit = Physics.sweepAll(skull, Ray(head, way), behindHead, walls)[1]
    if not hit then return false end
    local side = Vector3(way.z * besideHead, 0, -way.x * besideHead)
    return not Physics.hit(Ray(head + side, way), hit.distance + 1, walls) and not Physics.hit(Ray(head - side, way), hit.distance + 1, walls)
end

-- In how many of those places something stands nearer than whoever is looked at. The ground before his feet doesn't count.
local function covered(eye, yaw, pitch, away)
    local count, drop = 0, away * math.sin(math.rad(pitch)) + 1.2
    for _, way in ipairs(through) do
        local down = math.max(0.01, math.sin(math.rad(pitch + way[2])))
        local far = math.max(0.1, math.min(away * 0.9, drop / down))
        if #Physics.sweepAll(slim, Ray(eye, view.towards(yaw + way[1], pitch + way[2])), far, walls) > 0 then count = count + 1 end
    end
    return count
end

local near <const> = 0.75                               -- of the way to the middle
local paper <const>, clear <const> = Probe.sphere(0.4), 8         -- as large as a lantern; metres from which it is more than one light among others
local function dot(a, b) return a.x * b.x + a.y * b.y + a.z * b.z end

-- Whether a light would be outside of the picture, behind something or behind a head, far off, or so near that it hides the rest.
local function lacks(eye, yaw, pitch, away, places, light)
    local way, round = light - eye, math.rad(yaw)
    local deep, edge = dot(way, view.towards(yaw, pitch)), math.tan(math.rad(view.wide / 2)) * 0.72
    local right, up = way.x * math.cos(round) - way.z * math.sin(round), dot(way, view.towards(yaw, pitch - 90))
    if deep <= 0 or math.abs(right) > deep * edge * Screen.width / Screen.height or math.abs(up) > deep * edge then return true end
    if deep < near * away or deep > clear or #Physics.sweepAll(paper, Ray(eye, way), way:length() - 0.9, walls) > 0 then return true end
    for _, place in ipairs(places) do
        local to = Vector3(place.x, place.y + tall, place.z) - eye
        if dot(to, way) > 0.99 * to:length() * way:length() then return true end
    end
    return false
end

local columns <const>, rows <const>, flat <const> = 11, 7, 0.6
local small <const>, close <const> = 2, 3               -- metres from its middle to its sides; and within which a house fills the picture

-- Whether something that can be used is there, or what it lies on.
function view.isOfUse() return false end

local function isSmall(collider)
    local extents, layer = collider.bounds.extents, collider.sceneObject.layer
    local isSlight = layer == UT_Layer.ID_OBSTRUCT or layer == UT_Layer.ID_SCENEOBJECT and math.max(extents.x, extents.z) < small
    return isSlight and not view.isOfUse(collider.bounds.centre)
end

-- What one looks down on is the way.
function view.filled(eye, yaw, pitch, far)
    local ahead, up, round, count, things, known = view.towards(yaw, pitch), view.towards(yaw, pitch - 90), math.rad(yaw), 0, {}, {}
    local right, high = Vector3(math.cos(round), 0, -math.sin(round)), math.tan(math.rad(view.wide / 2))
    local wide = high * Screen.width / Screen.height
    for column = 1, columns do
        for row = 1, rows do
            local way = ahead + right * (((column * 2 - 1) / columns - 1) * wide) + up * (((row * 2 - 1) / rows - 1) * high)
            local from, left = eye, far
            while left > 0 do
                local hit = Physics.hit(Ray(from, way), left * way:length(), walls)
                if not hit then break end
                local collider = hit.collider
                if known[collider] == nil then known[collider] = isSmall(collider) end
                if known[collider] then things[collider] = (things[collider] or 0) + 1
                elseif hit.normal.y < flat and collider.sceneObject:get(MeshRenderer) then
                    if far - left + hit.distance / way:length() < close then count = count + 1 end
                    break
                end
                local past = hit.distance / way:length() + 0.2
                from, left = from + way * past, left - past
            end
        end
    end
    return count / (columns * rows), things
end

local function faults(middle, away, yaw, pitch, places, light, isNew)
    local free = view.roomBehind(middle, yaw, pitch, away)
    local eye, sum = view.placeOf(middle, yaw, pitch, free), (away - free) * counts.metre
    for _, place in ipairs(places) do
        for _, hit in ipairs(view.between(eye, place)) do
            local layer = hit.collider.sceneObject.layer
            sum = sum + (layer == UT_Layer.ID_GROUND and counts.ground or layer == UT_Layer.ID_SCENEOBJECT and counts.house or counts.wall)
        end
        if view.isCrowned(eye, place) then sum = sum + counts.crown end
    end
    local beside = places.beside
    for number = 1, beside and 2 or 0 do
        local other = places[number]
        if figure.isBetween(beside, eye, other) or figure.isBetween(other, eye, beside) then sum = sum + counts.house end
    end
    for _, other in ipairs(places.others or {}) do
        local isOne = other == places[1] or other == places[2] or other == beside
        if not isOne and (figure.isBetween(other, eye, places[1]) or figure.isBetween(other, eye, places[2])) then sum = sum + counts.other end
    end
    sum = sum + covered(eye, yaw, pitch, free) * counts.post
    for _, side in ipairs(above) do
        if Physics.hit(Ray(eye, view.towards(yaw + side, pitch - view.wide / 2 + 2)), 40, walls) then sum = sum + counts.roof end
    end
    if light and lacks(eye, yaw, pitch, free, places, light) then sum = sum + (isNew and counts.lantern or counts.lamp) end
    return sum + (1 - math.cos(math.rad(yaw - day.light))) / 2 * counts.dark
end

function view.choose(middle, away, turns, places, light, isNew)
    local yaw, pitch, least = turns[1], pitches[1], math.huge
    for step, up in ipairs(pitches) do
        for number, turn in ipairs(turns) do
            local sum = faults(middle, away, turn, up, places, light, isNew) + number * counts.late + step * counts.steep
            if sum < least then yaw, pitch, least = turn, up, sum end
        end
        if least < good then break end
    end
    local free = view.roomBehind(middle, yaw, pitch, away)
    local eye = view.placeOf(middle, yaw, pitch, free)
    return yaw, pitch, light and not lacks(eye, yaw, pitch, free, places, light), least < clean
end

return view
