-- Camera collision: says how far from somebody the camera can be, so that ground, rocks and houses are behind the camera, and it is in none of them.
-- Posts may stand between her and the camera, but not right before the lens. The camera never dives into the sea.
--     local room = require "bay.room"
--     local metres = room(from, way, most)              how far from a point the camera can be in a direction, up to so many metres
local houses <const> = UT_Layer.MASK_SCENEOBJECT
local rocks <const> = UT_Layer.MASK_DEFAULT
local solid <const> = UT_Layer.MASK_GROUND | houses | rocks | UT_Layer.MASK_OBSTRUCT           -- lanterns, too
local overSea <const> = 0.25                            -- metres that the camera stays above the water, waves and all
local roundLens <const> = Probe.sphere(0.35)
local beforeLens <const> = 1                            -- metres ahead of the lens in which nothing shall stand
local middleOfPicture <const> = Probe.sphere(0.1)
local widthOfPost <const> = 0.25                        -- metres
local least <const> = 0.6                               -- metres: the camera never comes nearer
local beforeWall <const> = 0.3                          -- metres between the camera and a wall
local step <const> = 0.4                                -- metres that the camera tries to be nearer at a time
local halfWidthOfCypress <const> = 1.2                  -- metres from the middle of a cypress to its sides, at the most …
local halfHeightOfCypress <const> = 1.5                 -- … and to its top, at the least
local enoughRoom <const> = 2.2                          -- metres that show her
local postCoversWithin <const> = 2                      -- metres: a post that is nearer to the lens covers half of the picture

-- What a ray meets that is broader than a post. Two more rays, left and right of the first, pass a post.
local function hitBesidePost(from, way, far, layers)
    local levelLength = math.max(0.1, math.sqrt(way.x * way.x + way.z * way.z))
    local scale = widthOfPost / levelLength
    local aside = Vector3(way.z * scale, 0, -way.x * scale)     -- level, across the way, as long as a post is wide
    return Physics.hit(Ray(from + aside, way), far, layers) or Physics.hit(Ray(from - aside, way), far, layers)
end

local function isCypress(collider)
    local half = collider.bounds.extents
    return half.y >= halfHeightOfCypress and math.max(half.x, half.z) <= halfWidthOfCypress
end

-- How many metres off the first rock or house is that the camera can't be behind; nothing if there is none within "far" metres.
local function firstWall(from, way, far, layers)
    local hit = Physics.hit(Ray(from, way), far, layers)
    if not hit then return nil end
    -- Posts of the town fade before the lens. One among the rocks doesn't, and would cover half of the picture.
    local isNearLens = far - hit.distance < postCoversWithin
    if layers == rocks and hit.distance > enoughRoom and isNearLens then return hit.distance end
    hit = hitBesidePost(from, way, far, layers)
    if not hit then return nil end
    if layers == rocks or not isCypress(hit.collider) then return hit.distance end
    -- Cypresses fade, too. The search goes on just inside this one.
    local past = hit.distance + 0.05
    local behind = past < far and firstWall(from + way * past, way, far - past, layers)
    return behind and past + behind or nil
end

-- Whether something would be round the lens, or before the middle of the picture, with the camera so many metres from a point.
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
    -- Nothing shall stand close before the lens, where it would fill the picture: the camera comes nearer until it is past such things.
    local clear = free
    while clear > enoughRoom and #Physics.sweepAll(roundLens, Ray(from + way * clear, way * -1), beforeLens, solid, false, 1) > 0 do
        clear = clear - step
    end
    if clear > enoughRoom then return clear end
    -- Along a wall there is always something, and the camera would come too near. There only the middle of the picture has to be free.
    while free > least and isBlocked(from, way, free) do free = free - step / 2 end
    return math.max(least, free)
end
