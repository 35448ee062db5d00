-- Camera collision, by the room behind a point: the camera stays before the ground, rocks and houses, and is never in them.
-- Posts are in nobody's way, but nothing stands right before the lens. Nor does it dive.
--     local room = require "bay.room"
--     local metres = room(from, way, away)              how far one gets that way, up to so many metres
local houses <const> = UT_Layer.MASK_SCENEOBJECT
local rocks <const> = UT_Layer.MASK_DEFAULT
local solid <const> = UT_Layer.MASK_GROUND | houses | rocks | UT_Layer.MASK_OBSTRUCT           -- lanterns, too
local overSea <const> = 0.25                            -- metres that it stays above the water, waves and all
local roundLens <const> = Probe.sphere(0.35)
local beforeLens <const> = 1                            -- metres that are free ahead of it
local middleOfPicture <const> = Probe.sphere(0.1)       -- nothing stands before that
local widthOfPost <const> = 0.25                        -- metres
local least <const> = 0.6                               -- metres: it never comes nearer
local step <const> = 0.4                                -- metres that it tries to be nearer at a time
local widthOfCypress <const> = 1.2                      -- metres from its middle to its sides, at the most
local heightOfCypress <const> = 1.5                     -- and to its top, at the least
local enoughRoom <const> = 2.2                          -- metres that show her
local widePost <const> = 2                              -- metres from a post that then covers half of the picture

-- How far off the first thing is that is broader than a post, or would be in the picture; posts and cypresses of the town fade there.
local function firstWall(from, way, far, layers)
    local hit = Physics.hit(Ray(from, way), far, layers)
    if not hit then return nil end
    if layers == rocks and hit.distance > enoughRoom and far - hit.distance < widePost then return hit.distance end
    local flat = widthOfPost / math.max(0.1, math.sqrt(way.x * way.x + way.z * way.z))
    local aside = Vector3(way.z * flat, 0, -way.x * flat)
    hit = Physics.hit(Ray(from + aside, way), far, layers) or Physics.hit(Ray(from - aside, way), far, layers)
    if not hit then return nil end
    local half = hit.collider.bounds.extents
    local isCypress = half.y >= heightOfCypress and math.max(half.x, half.z) <= widthOfCypress
    if layers == rocks or not isCypress then return hit.distance end
    local past = hit.distance + 0.05
    local next = past < far and firstWall(from + way * past, way, far - past, layers)
    return next and past + next or nil
end

-- Whether something stands right before a lens there, or round it.
local function isBlocked(from, way, metres)
    local lens = from + way * metres
    return #Physics.overlap(roundLens, lens, solid, false, 1) > 0
        or #Physics.sweepAll(middleOfPicture, Ray(lens, way * -1), math.min(beforeLens, metres), solid, false, 1) > 0
end

return function(from, way, away)
    if way.y < 0 then away = math.min(away, (from.y - overSea) / -way.y) end
    local hit = Physics.hit(Ray(from, way), away + 0.3, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - 0.3 or away
    local rock = firstWall(from, way, free + 0.3, rocks)
    if rock then free = rock - 0.3 end
    local house = firstWall(from, way, free + 0.3, houses)
    if house then free = house - 0.3 end
    -- Past what would fill the picture from so near, but along a wall that is everywhere.
    local clear = free
    while clear > enoughRoom and #Physics.sweepAll(roundLens, Ray(from + way * clear, way * -1), beforeLens, solid, false, 1) > 0 do
        clear = clear - step
    end
    if clear > enoughRoom then return clear end
    while free > least and isBlocked(from, way, free) do free = free - step / 2 end
    return math.max(least, free)
end
