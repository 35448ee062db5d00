-- What a figure stands on and bumps into.
local ground = { step = 0.5 }                           -- metres: nobody climbs a higher one without a jump
-- One ray of each kind for all: the host copies what it gets.
local fall <const> = Ray(Vector3(), Vector3(0, -1, 0))
local above <const> = Ray(Vector3(), Vector3(0, 1, 0))
local way <const> = Ray(Vector3(), Vector3())
local walls <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local solid <const> = UT_Layer.MASK_DEFAULT | walls     -- people are passed round, not bumped into

-- Metres beside the middle of a foot where it touches, on two sides at a time.
local sole <const> = { { 0.12, 0 }, { -0.12, 0 }, { 0, 0.12 }, { 0, -0.12 } }
local floorLooksUp <const> = 0.4                        -- how much it does at least: 1 is level, 0 a wall
local flatLooksUp <const> = 0.8                         -- and one that bears a single side of a foot
local overStep <const> = 0.8                            -- metres above a step where no foot gets

local function touch(x, y, z, depth, layers)
    local from = fall.origin
    from.x, from.y, from.z = x, y, z
    local hit = Physics.hit(fall, depth, layers)
    return hit and y - hit.distance, hit
end

-- The height of the ground below a point, up to a depth, and the name of what lies there; nothing where there is none. Last comes whether it is no floor,
-- but the face of a wall, which leans a little, or the round edge above it. Boats may be left out.
-- Beside the middle only a floor counts, and neither the side of a barrel nor what is inside of it: nobody climbs what a foot touches. What only one side of
-- a foot is on bears her at an edge, where it goes down by more than a step: nobody hovers beside a low plinth, nor falls between two planks.
function ground.below(x, y, z, depth, isWithoutBoats)
    local layers = isWithoutBoats and walls or solid
    local top, on = touch(x, y, z, depth, layers)
    local edge, onEdge                                  -- the highest place that bears a single side
    local before                                        -- the height on the other side
    local least = math.huge
    for number, place in ipairs(sole) do
        local height, hit = touch(x + place[1], y + overStep, z + place[2], depth + overStep, layers)
        least = math.min(least, height or -math.huge)
        if not hit or height > y or hit.normal.y <= floorLooksUp then height = nil end
        if height and hit.normal.y > flatLooksUp and (not edge or height > edge) then edge, onEdge = height, hit end
        local both = number % 2 == 0 and height and before and math.min(height, before)
        if both and (not top or both > top) then top, on = both, hit end
        before = height
    end
    if edge and (not top or edge > top + ground.step) then top, on = edge, onEdge end
    local isFace = on ~= nil and on.normal.y <= (least < top - ground.step and flatLooksUp or floorLooksUp)
    return top, on and on.collider.name, isFace
end

local firmLooksUp <const> = 0.66                        -- how much ground does at least that gives hold
local reach <const> = 0.4                               -- metres

-- Whether a foot finds hold on a step up: there or a little farther on, no more than a step higher. The map of ways knows no steeper ground, either.
function ground.hasHold(x, y, z, dx, dz)
    for far = 0, reach, reach / 2 do
        local height, hit = touch(x + dx * far, y + ground.step, z + dz * far, 2 * ground.step, solid)
        if height and hit.normal.y >= firmLooksUp then return true end
    end
    return false
end

-- Her body, from what is too high for a foot up to the chest. Where something has come too close to that, only her very middle counts.
local middle <const> = 1                                -- metres: its height
local wide <const> = 0.25                               -- metres from its middle to its sides
local body <const> = Probe(Vector3(0, 0.25, 0), wide, Quaternion(0, 0, 0, 1))
local gap <const> = 0.02                                -- metres that stay free before a wall
local low <const> = 0.5                                 -- metres up to the lowest thing that stops her
local mostPushed <const> = 0.1                          -- metres that she comes out of something at a time
local wallLooksAside <const> = 0.1                      -- how much it does at least, squared

function ground.hasRoom(x, y, z) return #Physics.overlap(body, Vector3(x, y + middle, z), solid, true, 1) == 0 end

local tall <const> = 1.8                                -- metres, with her hat

-- Whether a lintel, a beam or a floor is right over her.
function ground.isUnder(x, y, z)
    above.origin.x, above.origin.y, above.origin.z = x, y + middle, z
    return Physics.hit(above, tall - middle, solid) ~= nil
end

-- The nearest thing that a line along "way" meets, from her middle or from as low as stops her.
local function firstAhead(x, y, z, far)
    local nearest
    way.origin.x, way.origin.z = x, z
    for _, up in ipairs { low, middle } do
        way.origin.y = y + up
        local hit = Physics.hit(way, far, solid)
        if hit and (not nearest or hit.distance < nearest.distance) then nearest = hit end
    end
    return nearest
end

-- The way out of what is too close, as a wall is after a step off its top.
local function comeOut(x, y, z)
    local outX, outZ, least = 0, 0, 0
    for number = 0, 7 do
        way.direction.x, way.direction.z = math.sin(number * math.pi / 4), math.cos(number * math.pi / 4)
        local hit = firstAhead(x, y, z, wide)
        local n = hit and hit.normal
        local lacks = n and wide + gap + hit.distance * (way.direction.x * n.x + way.direction.z * n.z) or 0
        if lacks > least then
            local push = math.min(lacks, mostPushed)
            outX, outZ, least = n.x * push, n.z * push, lacks
        end
    end
    local long = math.sqrt(outX * outX + outZ * outZ)
    if long == 0 then return 0, 0 end
    way.direction.x, way.direction.z = outX / long, outZ / long
    local hit = firstAhead(x, y, z, long + wide + gap)  -- no farther than to the middle, where something stands on the other side, too
    local part = hit and math.max(0, math.min(1, (hit.distance - (wide + gap - least)) / 2 / long)) or 1
    return outX * part, outZ * part
end

-- What stops her within so many metres: how it looks at her, and how far she can go. A line sees the low rails that a round body would slip over.
local function wall(x, y, z, length, isClose)
    way.origin.x, way.origin.y, way.origin.z = x, y + middle, z
    local hit = not isClose and Physics.sweepAll(body, way, length + gap, solid, true, 1)[1]
    local n = hit and hit.normal
    if n and n.x * n.x + n.z * n.z > wallLooksAside then return n, hit.distance end
    hit = firstAhead(x, y, z, length + gap + wide)
    n = hit and hit.normal
    if n and n.x * n.x + n.z * n.z > wallLooksAside then return n, hit.distance - wide end
end

-- What is left of a step: up to a wall, and then along it.
function ground.slide(x, y, z, dx, dz)
    local goneX, goneZ, isClose = 0, 0, not ground.hasRoom(x, y, z)
    if isClose then goneX, goneZ = comeOut(x, y, z) end
    for _ = 1, 3 do
        local length = math.sqrt(dx * dx + dz * dz)
        if length < 1e-5 then break end
        way.direction.x, way.direction.z = dx / length, dz / length
        local n, far = wall(x + goneX, y, z + goneZ, length, isClose)
        if not n then return goneX + dx, goneZ + dz end
        local level = math.sqrt(n.x * n.x + n.z * n.z)
        local into = -(dx * n.x + dz * n.z) / level / length
        local free = math.max(0, math.min(1, (far - gap / math.max(into, 0.1)) / length))
        local left = (1 - free) * into * length / level
        goneX, goneZ = goneX + dx * free, goneZ + dz * free
        dx, dz = dx * (1 - free) + n.x * left, dz * (1 - free) + n.z * left
    end
    return goneX, goneZ
end

-- Whether a wall or a hill stands between two places. Spare: metres before the second one where nothing counts.
function ground.hides(from, to, spare)
    local between = to - from
    return Physics.hit(Ray(from, between), between:length() - (spare or 0), walls) ~= nil
end

-- Whether there is room to stand for somebody who comes back here: no edge within a step.
function ground.isWide(x, y, z)
    for _, place in ipairs(sole) do
        if not ground.below(x + place[1] * 5, y + ground.step, z + place[2] * 5, 1) then return false end
    end
    return true
end

local stance <const> = 0.45                             -- metres: as wide as she stands
local hop <const> = 1.35                                -- metres that she gets away from a post at the most
local eighth <const> = math.pi / 4                      -- of a turn

-- How many metres the ground goes on that way, up to as wide as she stands.
local function widthTo(x, y, z, s, c)
    for far = 0.09, stance, 0.09 do
        if not touch(x + s * far, y + 0.3, z + c * far, 0.3 + ground.step / 2, solid) then return far end
    end
    return stance
end

-- The way off what is narrower than she stands, such as a post or a rail: to the nearest ground that is wide enough. Nothing where that holds already.
function ground.wayOff(x, y, z)
    local isNarrow = false
    for number = 0, 3 do
        local s, c = math.sin(number * eighth), math.cos(number * eighth)
        isNarrow = isNarrow or widthTo(x, y, z, s, c) + widthTo(x, y, z, -s, -c) - 0.09 < stance
    end
    if not isNarrow then return end
    for far = stance, hop, 0.15 do
        for number = 0, 7 do
            local s, c = math.sin(number * eighth), math.cos(number * eighth)
            local toX, toZ = x + s * far, z + c * far
            local floor = ground.below(toX, y + ground.step, toZ, 3)
            local isDry = floor and floor > 0.2
            if isDry and ground.isWide(toX, floor, toZ) and ground.hasRoom(toX, y, toZ) and ground.hasRoom(toX, floor, toZ) then return s, c end
        end
    end
end

return ground
