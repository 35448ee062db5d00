-- Camera collision, by the room behind a point: the camera stays before the ground, rocks and houses, and is never in them.
-- Posts are in nobody's way, but nothing stands right before the lens. Nor does the camera dive.
--     local room = require "bay.room"
--     local metres = room(from, way, most)              how far from a point the camera can be in a direction, up to so many metres
local houses <const> = UT_Layer.MASK_SCENEOBJECT
local rocks <const> = UT_Layer.MASK_DEFAULT
local solid <const> = UT_Layer.MASK_GROUND | houses | rocks | UT_Layer.MASK_OBSTRUCT           -- lanterns, too
local overSea <const> = 0.25                            -- metres that the camera stays above the water, waves and all
local roundLens <const> = Probe.sphere(0.35)
local beforeLens <const> = 1                            -- metres that are free ahead of the lens
local middleOfPicture <const> = Probe.sphere(0.1)       -- nothing stands before the middle of the picture
local widthOfPost <const> = 0.25                        -- metres
local least <const> = 0.6                               -- metres: the camera never comes nearer
local beforeWall <const> = 0.3                          -- metres between the camera and a wall
local step <const> = 0.4                                -- metres that the camera tries to be nearer at a time
local widthOfCypress <const> = 1.2                      -- metres from the middle of a cypress to its sides, at the most …
local heightOfCypress <const> = 1.5                     -- … and to its top, at the least
local enoughRoom <const> = 2.2                          -- metres that show her
local widePost <const> = 2                              -- metres from a post that then covers half of the picture

-- How many metres off the first thing is that the camera can't be behind; nothing if there is none. It can be behind posts and cypresses: those of
-- the town fade, and a post among the rocks only matters near the lens. What neither of two more rays meets, left and right of the first, is a post.
local function firstWall(from, way, far, layers)
    local hit = Physics.hit(Ray(from, way), far, layers)
    if not hit then return nil end
    local isNearLens = far - hit.distance < widePost
    if layers == rocks and hit.distance > enoughRoom and isNearLens then return hit.distance end
    local levelLength = math.max(0.1, math.sqrt(way.x * way.x + way.z * way.z))
    local scale = widthOfPost / levelLength
    local aside = Vector3(way.z * scale, 0, -way.x * scale)     -- level, across the way, as long as a post is wide
    hit = Physics.hit(Ray(from + aside, way), far, layers) or Physics.hit(Ray(from - aside, way), far, layers)
    if not hit then return nil end
    local half = hit.collider.bounds.extents
    local isCypress = half.y >= heightOfCypress and math.max(half.x, half.z) <= widthOfCypress
    if layers == rocks or not isCypress then return hit.distance end
    local past = hit.distance + 0.05                    -- just inside the cypress: the search goes on from there
    local behind = past < far and firstWall(from + way * past, way, far - past, layers)
    return behind and past + behind or nil
end

-- Whether something would be round the lens or right before it, so many metres from a point.
local function isBlocked(from, way, metres)
    local lens = from + way * metres
    return #Physics.overlap(roundLens, lens, solid, false, 1) > 0
        or #Physics.sweepAll(middleOfPicture, Ray(lens, way * -1), math.min(beforeLens, metres), solid, false, 1) > 0
end

return function(from, way, most)
    if way.y < 0 then most = math.min(most, (from.y - overSea) / -way.y) end        -- downwards only as far as the sea
    local hit = Physics.hit(Ray(from, way), most + beforeWall, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - beforeWall or most
    local rock = firstWall(from, way, free + beforeWall, rocks)
    if rock then free = rock - beforeWall end
    local house = firstWall(from, way, free + beforeWall, houses)
    if house then free = house - beforeWall end
    -- The camera comes nearer, past things that would fill the picture. Along a wall it would come too near: then only what is right before it counts.
    local clear = free
    while clear > enoughRoom and #Physics.sweepAll(roundLens, Ray(from + way * clear, way * -1), beforeLens, solid, false, 1) > 0 do
        clear = clear - step
    end
    if clear > enoughRoom then return clear end
    while free > least and isBlocked(from, way, free) do free = free - step / 2 end
    return math.max(least, free)
end
