-- From where a moment is looked at, such as a talk: nothing hides those who are to be seen, no post grows out of a head or cuts the picture in two,
-- a lantern that is lit is in the picture, no roof fills its upper edge, and light falls on faces.
--     local yaw, pitch, hasLight, isClear = view.choose(target, away, yaws, places, light, isNew)
--                                       the best of these yaws for a camera that looks at the target from so many metres away; whether the light
--                                       is in the picture, and whether nothing is in the way. Places: of those who are to be seen.
--                                       Light: the place of a lamp, or nil; isNew: it has just been lit
--     view.between(lens, place)         all that stands before somebody
--     view.filled(lens, yaw, pitch, far)
--                                       how much of the picture is filled by houses, stairs and rocks right before the lens, from 0 to 1; and how many
--                                       of its points each small thing covers that is nearer than "far" and of no use, by its collider
-- What it tells of directions and places serves all files that move the camera, such as "bay.eye". A lens is the place of the camera.
local room, day, sightline = require "bay.room", require "bay.day", require "bay.sightline"

local view = {
    fieldOfView = 48,                                   -- degrees from the lower edge of the picture to the upper
    headHeight = 1.45,                                  -- metres from the ground to where the camera looks
    enoughRoom = 2.2,                                   -- metres from her to a camera that shows her and what is ahead of her
    keptFree = 0.75,                                    -- on this part of the way to her nothing near may fill the picture,
    hardlyFilled = 0.08,                                -- or only so little of it, from 0 to 1
}
view.halfPicture = math.rad(view.fieldOfView / 2)       -- from the middle of the picture to its upper edge, in radians
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT
local faceHeight <const> = 1.5                          -- metres
local chestHeight <const> = 1.3
local roundHead <const> = Probe.sphere(0.3)
local slim <const> = Probe.sphere(0.2)
local upperBody <const> = Probe(Vector3(0, 0.22, 0), 0.25, Quaternion(0, 0, 0, 1))        -- from the chest to the top of a head
local pitches <const> = { 8, 22, 38 }                   -- degrees that the camera looks down: the flattest first
-- Each direction has a sum of faults.
local fewFaults <const> = 1.6                           -- with fewer no steeper pitch is tried
local faultsWhenClear <const> = 2.2                     -- with fewer nothing is in the way

-- As how many faults each of these counts.
local counts <const> = {
    ground = 9,                                         -- before a head; it never fades
    house = 7,                                          -- before a head; when it fades, a ghost of it is left
    wall = 6,                                           -- before a head; it fades, too
    other = 1.5,                                        -- somebody who would have to give way
    metre = 3,                                          -- each metre that the camera has to be nearer, for want of room
    crown = 0.7,                                        -- a post right behind a head
    post = 0.55,                                        -- something in one of the directions of "lookedThrough"
    roof = 0.3,                                         -- something in one of those of "upperEdge"
    dark = 0.5,                                         -- no light falls on faces
    lantern = 2,                                        -- a light that is new isn't in the picture
    lamp = 0.6,                                         -- a light that burns already isn't
    steep = 1,                                          -- each steeper pitch
    late = 0.05,                                        -- each place farther back in the list of yaws
}
-- Where posts and crates would be in the way: degrees to the right of the picture's middle, and down from it.
local lookedThrough <const> = {
    { -36, 4 }, { -27, 12 }, { -18, 4 }, { -9, 14 }, { 0, 16 }, { 9, 14 }, { 18, 4 }, { 27, 12 }, { 36, 4 }, { -18, 20 }, { -6, 21 }, { 6, 21 }, { 18, 20 },
}
local upperEdge <const> = { -16, 0, 16 }                -- degrees to the right, along that edge of the picture
local behindHead <const> = 14                           -- metres within which a post seems to grow out of a head
local besideHead <const> = 0.7                          -- metres to both sides of a head, where a wall goes on and a post doesn't

-- Which way a camera looks, and what is to the right of that: both a metre long.
function view.towards(yaw, pitch)
    local round, down = math.rad(yaw), math.rad(pitch)
    return Vector3(math.sin(round) * math.cos(down), -math.sin(down), math.cos(round) * math.cos(down))
end

function view.right(yaw)
    local round = math.rad(yaw)
    return Vector3(math.cos(round), 0, -math.sin(round))
end

-- The point at which a camera looks when it looks at somebody.
function view.headOf(place) return Vector3(place.x, place.y + view.headHeight, place.z) end

-- Where a camera is that looks at a target, in a direction and from so many metres away; and how many of these metres there is room for.
function view.lensAt(target, yaw, pitch, away) return target - view.towards(yaw, pitch) * away end
function view.roomBehind(target, yaw, pitch, away) return room(target, view.towards(yaw, pitch) * -1, away) end

-- Beside open windows she is seen in what they leave free: the camera stays where it is, and turns so many degrees.
-- Half: from the middle of the picture to its upper edge, in radians; seenAt: where she is seen, from 0 on the left of the picture to 1.
function view.turnPast(half, seenAt) return math.deg(math.atan((1 - 2 * seenAt) * math.tan(half) * Screen.width / Screen.height)) end

function view.between(lens, place)
    local up = place.body and math.min(chestHeight, place.body.height * 0.66) or chestHeight         -- body: who stands there; a child's chest is lower
    local way = Vector3(place.x - lens.x, place.y + up - lens.y, place.z - lens.z)
    return Physics.sweepAll(upperBody, Ray(lens, way), math.max(0.1, way:length() - 0.6), solid)
end

-- Whether a post stands right behind somebody's head. It is no post, but a wall, if it goes on at a side of the head.
function view.isCrowned(lens, place)
    local x, z = place.x - lens.x, place.z - lens.z
    local far = math.sqrt(x * x + z * z)
    local way, head = Vector3(x / far, 0, z / far), Vector3(place.x, place.y + faceHeight, place.z)
    local hit = Physics.sweepAll(roundHead, Ray(head, way), behindHead, solid)[1]
    if not hit then return false end
    local side = Vector3(way.z * besideHead, 0, -way.x * besideHead)
    return not Physics.hit(Ray(head + side, way), hit.distance + 1, solid) and not Physics.hit(Ray(head - side, way), hit.distance + 1, solid)
end

-- In how many directions of "lookedThrough" something stands nearer than whoever is looked at. The ground before his feet doesn't count.
local function countPosts(lens, yaw, pitch, away)
    local count = 0
    local lensHeight = away * math.sin(math.rad(pitch)) + 1.2       -- metres over the ground, or a little less
    for _, degrees in ipairs(lookedThrough) do
        local right, down = yaw + degrees[1], pitch + degrees[2]
        local toGround = lensHeight / math.max(0.01, math.sin(math.rad(down)))
        local far = math.max(0.1, math.min(away * 0.9, toGround))
        if #Physics.sweepAll(slim, Ray(lens, view.towards(right, down)), far, solid) > 0 then count = count + 1 end
    end
    return count
end

-- ---- a light in the picture ----

local nearestLight <const> = 0.75                       -- of the way to the target: a nearer light hides the rest
local farthestLight <const> = 8                         -- metres: a farther one is one light among others
local insideEdge <const> = 0.72                         -- of the way from the middle of the picture to its edge: a light farther out is hardly in it
local roundLantern <const> = Probe.sphere(0.4)
local function dot(a, b) return a.x * b.x + a.y * b.y + a.z * b.z end

-- Whether a light would be outside of the picture, behind something or behind a head, far off, or so near that it hides the rest.
local function lacksLight(lens, yaw, pitch, away, places, light)
    local way = light - lens
    -- How many metres the light is ahead of the lens, to the right and up, as the picture shows it.
    local ahead = dot(way, view.towards(yaw, pitch))
    local right = dot(way, view.right(yaw))
    local up = dot(way, view.towards(yaw, pitch - 90))
    if ahead <= 0 or ahead < nearestLight * away or ahead > farthestLight then return true end
    local mostUp = ahead * math.tan(view.halfPicture) * insideEdge
    local mostAside = mostUp * Screen.width / Screen.height
    if math.abs(right) > mostAside or math.abs(up) > mostUp then return true end
    if #Physics.sweepAll(roundLantern, Ray(lens, way), way:length() - 0.9, solid) > 0 then return true end
    for _, place in ipairs(places) do
        local toFace = Vector3(place.x, place.y + faceHeight, place.z) - lens
        local cosine = 0.99                             -- of 8 degrees between the face and the light
        if dot(toFace, way) > cosine * toFace:length() * way:length() then return true end
    end
    return false
end

-- ---- how much of the picture is filled ----

-- The picture is looked at in so many columns and rows of points.
local columns <const> = 11
local rows <const> = 7
local flattest <const> = 0.6                            -- how far up a wall faces at the most, from 0 to 1: what is flatter is ground to walk on
local radiusOfSmall <const> = 2                         -- metres from the middle of a small thing to its sides
local fillsWithin <const> = 3                           -- metres from which a house fills the picture

-- Whether what stands at a place has to stay in the picture, such as what belongs to a thing that can be used. "bay.things" puts its own function here.
function view.isOfUse() return false end

local function isSmall(collider)
    local extents, layer = collider.bounds.extents, collider.sceneObject.layer
    local isSlight = layer == UT_Layer.ID_OBSTRUCT or (layer == UT_Layer.ID_SCENEOBJECT and math.max(extents.x, extents.z) < radiusOfSmall)
    return isSlight and not view.isOfUse(collider.bounds.centre)
end

-- Whether a house fills the picture at one of its points. The look goes on past small things, which are counted in "things", past ground, and past what
-- isn't drawn. Known: whether something is small, by its collider.
-- All distances are metres ahead of the lens. "Way" is longer than a metre towards the edges of the picture, but leads only one metre ahead.
local function isFilled(lens, way, far, things, known)
    local from, passed = lens, 0                        -- from where it looks on, and how far ahead that is
    while passed < far do
        local hit = Physics.hit(Ray(from, way), (far - passed) * way:length(), solid)
        if not hit then return false end
        local collider, ahead = hit.collider, hit.distance / way:length()
        if known[collider] == nil then known[collider] = isSmall(collider) end
        if known[collider] then things[collider] = (things[collider] or 0) + 1
        else
            local isWall = hit.normal.y < flattest and collider.sceneObject:get(MeshRenderer)
            if isWall then return passed + ahead < fillsWithin end
        end
        local step = ahead + 0.2                        -- just past what it has met
        from, passed = from + way * step, passed + step
    end
    return false
end

function view.filled(lens, yaw, pitch, far)
    local ahead, up, right = view.towards(yaw, pitch), view.towards(yaw, pitch - 90), view.right(yaw)
    -- Metres from the middle of the picture to its edges, a metre ahead.
    local high = math.tan(view.halfPicture)
    local wide = high * Screen.width / Screen.height
    local count, things, known = 0, {}, {}
    for column = 1, columns do
        local across = (column * 2 - 1) / columns - 1   -- from -1 at the left edge to 1 at the right one
        for row = 1, rows do
            local upwards = (row * 2 - 1) / rows - 1
            local way = ahead + right * (across * wide) + up * (upwards * high)
            if isFilled(lens, way, far, things, known) then count = count + 1 end
        end
    end
    return count / (columns * rows), things
end

-- ---- the best direction ----

-- The faults of all that stands between a lens and somebody.
local function faultsBefore(lens, place)
    local sum = 0
    for _, hit in ipairs(view.between(lens, place)) do
        local layer = hit.collider.sceneObject.layer
        if layer == UT_Layer.ID_GROUND then sum = sum + counts.ground
        elseif layer == UT_Layer.ID_SCENEOBJECT then sum = sum + counts.house
        else sum = sum + counts.wall end
    end
    return sum
end

-- The faults of people who hide each other. Places: a list of those who are to be seen; its "beside" is the place of somebody who belongs to the second one,
-- its "others" are those of all who are there.
local function faultsOfPeople(lens, places)
    local sum = 0
    local first, second, beside = places[1], places[2], places.beside
    if beside then
        for _, place in ipairs { first, second } do
            if sightline.isBetween(beside, lens, place) or sightline.isBetween(place, lens, beside) then sum = sum + counts.house end
        end
    end
    for _, other in ipairs(places.others or {}) do
        local isToBeSeen = other == first or other == second or other == beside
        if not isToBeSeen and sightline.disturbs(other, lens, first, second, 0) then sum = sum + counts.other end
    end
    return sum
end

-- The sum of faults of a direction. Places: as for "faultsOfPeople".
local function faults(target, away, yaw, pitch, places, light, isNew)
    local free = view.roomBehind(target, yaw, pitch, away)              -- metres that the camera can really be away
    local lens = view.lensAt(target, yaw, pitch, free)
    local sum = (away - free) * counts.metre
    for _, place in ipairs(places) do
        sum = sum + faultsBefore(lens, place)
        if view.isCrowned(lens, place) then sum = sum + counts.crown end
    end
    sum = sum + faultsOfPeople(lens, places)
    sum = sum + countPosts(lens, yaw, pitch, free) * counts.post
    local pitchOfEdge = pitch - view.fieldOfView / 2 + 2                -- two degrees inside the picture
    for _, side in ipairs(upperEdge) do
        if Physics.hit(Ray(lens, view.towards(yaw + side, pitchOfEdge)), 40, solid) then sum = sum + counts.roof end
    end
    if light and lacksLight(lens, yaw, pitch, free, places, light) then sum = sum + (isNew and counts.lantern or counts.lamp) end
    local against = (1 - math.cos(math.rad(yaw - day.lightYaw))) / 2   -- 0 where the camera looks the way that the light falls, 1 where it looks into it
    return sum + against * counts.dark
end

function view.choose(target, away, yaws, places, light, isNew)
    local bestYaw, bestPitch, least = yaws[1], pitches[1], math.huge
    for pitchNumber, pitch in ipairs(pitches) do
        for yawNumber, yaw in ipairs(yaws) do
            local sum = faults(target, away, yaw, pitch, places, light, isNew) + yawNumber * counts.late + pitchNumber * counts.steep
            if sum < least then bestYaw, bestPitch, least = yaw, pitch, sum end
        end
        if least < fewFaults then break end
    end
    local free = view.roomBehind(target, bestYaw, bestPitch, away)
    local lens = view.lensAt(target, bestYaw, bestPitch, free)
    local hasLight = light and not lacksLight(lens, bestYaw, bestPitch, free, places, light)
    return bestYaw, bestPitch, hasLight, least < faultsWhenClear
end

return view
