-- Camera collision, by the room behind a point: it stays before the ground, rocks and houses, and is never in them.
-- Posts are in nobody's way, but nothing stands right before the lens. Nor does it dive.
local houses <const>, rocks <const> = UT_Layer.MASK_SCENEOBJECT, UT_Layer.MASK_DEFAULT
local solid <const> = UT_Layer.MASK_GROUND | houses | rocks | UT_Layer.MASK_OBSTRUCT           -- lanterns, too
local sea <const>, lens <const>, deep <const> = 0.25, Probe.sphere(0.35), 1          -- metres over the water, waves and all; round the camera, and ahead of it
local middle <const> = Probe.sphere(0.1)                -- of the picture: nothing stands before that
local post <const> = 0.25                               -- metres: how wide a post is
local least <const>, step <const> = 0.6, 0.4
local slender <const>, tall <const> = 1.2, 1.5          -- metres from the middle of a cypress to its sides, at the most, and to its top, at the least
local enough <const>, broad <const> = 2.2, 2            -- metres that show her, and from a post that then covers half of the picture

-- How far off the first thing is that is broader than a post, or would be in the picture; posts and cypresses of the town fade there.
local function wall(from, way, far, layers)
    local hit = Physics.hit(Ray(from, way), far, layers)
    if not hit or layers == rocks and hit.distance > enough and far - hit.distance < broad then return hit and hit.distance end
    local flat = post / math.max(0.1, math.sqrt(way.x * way.x + way.z * way.z))
    local aside = Vector3(way.z * flat, 0, -way.x * flat)
    hit = Physics.hit(Ray(from + aside, way), far, layers) or Physics.hit(Ray(from - aside, way), far, layers)
    if not hit then return nil end
    local half, past = hit.collider.bounds.extents, hit.distance + 0.05
    if layers == rocks or half.y < tall or math.max(half.x, half.z) > slender then return hit.distance end
    local next = past < far and wall(from + way * past, way, far - past, layers)
    return next and past + next or nil
end

return function(from, way, away)
    if way.y < 0 then away = math.min(away, (from.y - sea) / -way.y) end
    local hit = Physics.hit(Ray(from, way), away + 0.3, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - 0.3 or away
    local rock = wall(from, way, free + 0.3, rocks)
    if rock then free = rock - 0.3 end
    local house = wall(from, way, free + 0.3, houses)
    if house then free = house - 0.3 end
    -- Past what would fill the picture from so near, but along a wall that is everywhere.
    local clear = free
    while clear > enough and #Physics.sweepAll(lens, Ray(from + way * clear, way * -1), deep, solid, false, 1) > 0 do clear = clear - step end
    if clear > enough then return clear end
    while free > least and (#Physics.overlap(lens, from + way * free, solid, false, 1) > 0
        or #Physics.sweepAll(middle, Ray(from + way * free, way * -1), math.min(deep, free), solid, false, 1) > 0) do free = free - step / 2 end
    return math.max(least, free)
end
