-- Camera collision, by the room behind a point: it stays before the ground, and behind a house or before it, but not in it. Posts are in nobody's way.
-- One that has risen stays before houses: it would come down in an attic.
local houses <const>, up <const> = UT_Layer.MASK_SCENEOBJECT, Vector3(0, 1, 0)
local post <const>, frame <const>, roof <const> = 0.25, 0.5, 9          -- metres: how wide a post is, how deep a window with its flowers, and how high a roof

return function(from, way, away, hasRisen)
    local hit = Physics.hit(Ray(from, way), away + 0.3, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - 0.3 or away
    local house = Physics.hit(Ray(from, way), free + 0.3, houses)
    if house then
        local flat = post / math.max(0.1, math.sqrt(way.x * way.x + way.z * way.z))
        house = Physics.hit(Ray(from + Vector3(way.z * flat, 0, -way.x * flat), way), free + 0.3, houses)
    end
    if house then
        local eye = from + way * free
        local back = Physics.hit(Ray(eye, way * -1), free, houses)
        -- Who is in a house sees the backs of its windows, too, but has a roof overhead.
        local isBehind = not hasRisen and back and (free - back.distance - house.distance > frame or not Physics.hit(Ray(eye, up), roof, houses))
        if not isBehind then free = house.distance - 0.3 end
    end
    return math.max(0.6, free)
end
