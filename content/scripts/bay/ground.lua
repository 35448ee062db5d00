-- What a figure stands on and bumps into.
local ground = { step = 0.5 }                           -- metres: nobody climbs a higher one without a jump
local fall <const>, way <const> = Ray(Vector3(), Vector3(0, -1, 0)), Ray(Vector3(), Vector3())       -- one for all: the host copies what it gets
local walls <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local solid <const> = UT_Layer.MASK_DEFAULT | walls     -- people are passed round, not bumped into

-- Where the sole of a foot touches: its middle and four places round it, so that nobody falls between two planks.
local sole <const> = { { 0, 0 }, { 0.12, 0 }, { -0.12, 0 }, { 0, 0.12 }, { 0, -0.12 } }
local steep <const>, taller <const> = 0.4, 0.8          -- how much a floor looks up at least, and metres above a step where no foot gets

-- The height of the ground below a point, up to a depth, and the name of what lies there; nothing where there is none. Beside the middle only a floor
-- counts, and neither the side of a barrel nor what is inside of it: nobody climbs what a foot touches.
function ground.below(x, y, z, depth)
    local top, on
    local from = fall.origin
    for number, place in ipairs(sole) do
        local more = number > 1 and taller or 0
        from.x, from.y, from.z = x + place[1], y + more, z + place[2]
        local hit = Physics.hit(fall, depth + more, solid)
        local height = hit and y + more - hit.distance
        if hit and (number == 1 or height <= y and hit.normal.y > steep) and (not top or height > top) then top, on = height, hit end
    end
    return top, on and on.collider.name
end

local heights <const> = { ground.step, 1.3 }            -- at which a wall stops somebody: whatever is too high for a foot does

-- The way that is left of a step: it ends at a wall, and slides along it.
function ground.slide(x, y, z, dx, dz, radius)
    for _ = 1, 2 do
        local length = math.sqrt(dx * dx + dz * dz)
        if length < 1e-5 then return 0, 0 end
        local hit
        way.direction.x, way.direction.z = dx, dz
        for _, height in ipairs(heights) do
            way.origin.x, way.origin.y, way.origin.z = x, y + height, z
            local found = Physics.hit(way, length + radius, solid)
            if found and (not hit or found.distance < hit.distance) then hit = found end
        end
        if not hit then return dx, dz end
        local n = hit.normal
        local flat = math.sqrt(n.x * n.x + n.z * n.z)
        if flat < 0.3 then return dx, dz end            -- a slope, not a wall
        local nx, nz = n.x / flat, n.z / flat
        local into = dx * nx + dz * nz
        if into >= 0 then return dx, dz end
        dx, dz = dx - nx * into, dz - nz * into
    end
    return 0, 0
end

-- Whether a wall or a hill stands between two places; spare: metres before the second one where nothing counts.
function ground.hides(from, to, spare)
    local way = to - from
    return Physics.hit(Ray(from, way), way:length() - (spare or 0), walls) ~= nil
end

-- Whether there is room to stand for somebody who comes back here: no edge within a step.
function ground.isWide(x, y, z)
    for _, place in ipairs(sole) do
        local floor = ground.below(x + place[1] * 5, y + ground.step, z + place[2] * 5, 1)
        if not floor then return false end
    end
    return true
end

return ground
