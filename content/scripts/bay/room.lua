-- How much room a camera has behind a point: it stays before the ground, and behind a house or before it, but not in it.
return function(from, way, away)
    local hit = Physics.hit(Ray(from, way), away + 0.3, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - 0.3 or away
    local house = Physics.hit(Ray(from, way), free + 0.3, UT_Layer.MASK_SCENEOBJECT)
    if house then
        local behind = Ray(from + way * free, way * -1)
        if not Physics.hit(behind, free, UT_Layer.MASK_SCENEOBJECT) then free = house.distance - 0.3 end
    end
    return math.max(0.6, free)
end
