-- What a figure stands on and bumps into.
local ground = { step = 0.5 }                           -- metres: nobody climbs a higher one without a jump
-- One ray of each kind for all: the host copies what it gets.
local fall <const> = Ray(Vector3(), Vector3(0, -1, 0))
local above <const> = Ray(Vector3(), Vector3(0, 1, 0))
local way <const> = Ray(Vector3(), Vector3())
local walls <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local solid <const> = UT_Layer.MASK_DEFAULT | walls     -- people are passed round, not bumped into

-- Where a foot touches the ground beside its middle: metres along x and z. Opposite sides follow each other.
local footSides <const> = { { 0.12, 0 }, { -0.12, 0 }, { 0, 0.12 }, { 0, -0.12 } }
local floorLooksUp <const> = 0.4                        -- how much a floor looks up at least: 1 is level, 0 a wall
local flatLooksUp <const> = 0.8                         -- how much a floor does that bears a single side of a foot
local overStep <const> = 0.8                            -- metres above a step where no foot gets

-- The height of the highest thing below a point, and where the ray has hit it; nothing when that lies deeper.
local function touch(x, y, z, depth, layers)
    local from = fall.origin
    from.x, from.y, from.z = x, y, z
    local hit = Physics.hit(fall, depth, layers)
    return hit and y - hit.distance, hit
end

-- The height of the ground below a point, up to a depth, and the name of what lies there; nothing where there is none. The third result says whether
-- that is no floor, but the face of a wall, which leans a little, or the round edge above a wall. Boats may be left out.
-- Beside the middle of the foot only a floor counts, and neither the side of a barrel nor what is inside of it: nobody climbs what a foot
-- touches. What only one side of a foot is on bears her at an edge, where it goes down by more than a step: nobody hovers beside a low
-- plinth, nor falls between two planks.
function ground.below(x, y, z, depth, isWithoutBoats)
    local layers = isWithoutBoats and walls or solid
    local top, on = touch(x, y, z, depth, layers)
    local edge, onEdge                                  -- the highest place that bears a single side
    local opposite                                      -- the height on the side before, which is the opposite one at each second side
    local lowest = math.huge                            -- the height of the lowest side
    for number, place in ipairs(footSides) do
        local height, hit = touch(x + place[1], y + overStep, z + place[2], depth + overStep, layers)
        lowest = math.min(lowest, height or -math.huge)
        if not hit or height > y or hit.normal.y <= floorLooksUp then height = nil end
        if height and hit.normal.y > flatLooksUp and (not edge or height > edge) then edge, onEdge = height, hit end
        local isSecond = number % 2 == 0
        local both = isSecond and height and opposite and math.min(height, opposite)    -- the height that two opposite sides reach
        if both and (not top or both > top) then top, on = both, hit end
        opposite = height
    end
    if edge and (not top or edge > top + ground.step) then top, on = edge, onEdge end
    if not on then return nil, nil, false end
    local isAtEdge = lowest < top - ground.step
    local leastUp = isAtEdge and flatLooksUp or floorLooksUp
    return top, on.collider.name, on.normal.y <= leastUp
end

local firmLooksUp <const> = 0.66                        -- how much ground looks up at least where a foot finds hold
local reach <const> = 0.4                               -- metres ahead where a foot looks for hold

-- Whether a foot finds hold on a step up: there or a little farther on, no more than a step higher. The map of ways knows no steeper ground, either.
function ground.hasHold(x, y, z, dx, dz)
    for far = 0, reach, reach / 2 do
        local height, hit = touch(x + dx * far, y + ground.step, z + dz * far, 2 * ground.step, solid)
        if height and hit.normal.y >= firmLooksUp then return true end
    end
    return false
end

-- Her body, from what is too high for a foot up to the chest. Where something has come too close to that, only her very middle counts.
local middle <const> = 1                                -- metres from her feet up to the middle of her body
local wide <const> = 0.25                               -- metres from its middle to its sides
local body <const> = Probe(Vector3(0, 0.25, 0), wide, Quaternion(0, 0, 0, 1))
local gap <const> = 0.02                                -- metres that stay free before a wall
local low <const> = 0.5                                 -- metres up to the lowest thing that stops her
local mostPushed <const> = 0.1                          -- metres that she comes out of something at a time
local wallLooksAside <const> = 0.1                      -- how level the normal of a wall is at least, squared: 0 is a floor, 1 a wall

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

-- How far she moves along x and z to come out of what is too close, as a wall is after a step off its top.
local function comeOut(x, y, z)
    local outX, outZ = 0, 0
    local mostLacking = 0                               -- metres between her and the closest thing that are missing
    for number = 0, 7 do
        way.direction.x, way.direction.z = math.sin(number * math.pi / 4), math.cos(number * math.pi / 4)
        local hit = firstAhead(x, y, z, wide)
        if hit then
            local n = hit.normal
            local toFace = -hit.distance * (way.direction.x * n.x + way.direction.z * n.z)      -- metres from her middle, straight to the face of the thing
            local lacking = wide + gap - toFace
            if lacking > mostLacking then
                local push = math.min(lacking, mostPushed)
                outX, outZ = n.x * push, n.z * push
                mostLacking = lacking
            end
        end
    end
    local long = math.sqrt(outX * outX + outZ * outZ)
    if long == 0 then return 0, 0 end
    way.direction.x, way.direction.z = outX / long, outZ / long
    local hit = firstAhead(x, y, z, long + wide + gap)
    if not hit then return outX, outZ end
    -- Something stands on the other side, too: she goes no farther than to the middle between both.
    local toClosest = wide + gap - mostLacking
    local toMiddle = (hit.distance - toClosest) / 2
    local part = math.max(0, math.min(1, toMiddle / long))
    return outX * part, outZ * part
end

-- What stops her within so many metres along "way": the normal of its face, and how many metres she can go.
-- A line sees the low rails that a round body would slip over.
local function wall(x, y, z, length, isClose)
    way.origin.x, way.origin.y, way.origin.z = x, y + middle, z
    local hit = not isClose and Physics.sweepAll(body, way, length + gap, solid, true, 1)[1]
    local n = hit and hit.normal
    if n and n.x * n.x + n.z * n.z > wallLooksAside then return n, hit.distance end
    hit = firstAhead(x, y, z, length + gap + wide)
    n = hit and hit.normal
    if n and n.x * n.x + n.z * n.z > wallLooksAside then return n, hit.distance - wide end
end

-- How far a step of dx and dz really takes her: up to a wall, and then along that wall.
function ground.slide(x, y, z, dx, dz)
    local goneX, goneZ = 0, 0
    local isClose = not ground.hasRoom(x, y, z)         -- something is too close to her already
    if isClose then goneX, goneZ = comeOut(x, y, z) end
    for _ = 1, 3 do
        local length = math.sqrt(dx * dx + dz * dz)
        if length < 1e-5 then break end
        way.direction.x, way.direction.z = dx / length, dz / length
        local n, far = wall(x + goneX, y, z + goneZ, length, isClose)
        if not n then return goneX + dx, goneZ + dz end
        local level = math.sqrt(n.x * n.x + n.z * n.z)  -- how long the normal is, seen from above
        local into = -(dx * n.x + dz * n.z) / level / length            -- 1 when she walks straight at the wall, 0 along it
        local free = math.max(0, math.min(1, (far - gap / math.max(into, 0.1)) / length))    -- the part of the step before the wall
        local back = (1 - free) * into * length / level -- takes out of the rest what goes into the wall
        goneX, goneZ = goneX + dx * free, goneZ + dz * free
        dx, dz = dx * (1 - free) + n.x * back, dz * (1 - free) + n.z * back
    end
    return goneX, goneZ
end

-- Whether a wall or a hill stands between two places. What stands less than "spare" metres before the second one doesn't count.
function ground.hides(from, to, spare)
    local between = to - from
    return Physics.hit(Ray(from, between), between:length() - (spare or 0), walls) ~= nil
end

-- Whether there is room to stand for somebody who comes back here: no edge within a step.
function ground.isWide(x, y, z)
    for _, place in ipairs(footSides) do                -- five times as far out: 0.6 metres
        if not ground.below(x + place[1] * 5, y + ground.step, z + place[2] * 5, 1) then return false end
    end
    return true
end

local stance <const> = 0.45                             -- metres: as wide as she stands
local hop <const> = 1.35                                -- metres that she gets away from a post at the most
local eighth <const> = math.pi / 4                      -- of a turn, in radians
local apart <const> = 0.09                              -- metres between the places where the width of the ground is felt for

-- How many metres the ground goes on in a direction (its sine and cosine), up to as wide as she stands.
local function widthTo(x, y, z, s, c)
    for far = apart, stance, apart do
        if not touch(x + s * far, y + 0.3, z + c * far, 0.3 + ground.step / 2, solid) then return far end
    end
    return stance
end

-- The direction (its sine and cosine) in which she gets off what is narrower than she stands, such as a post or a rail: to the nearest ground that is wide
-- enough. Nothing where she stands on such ground already.
function ground.wayOff(x, y, z)
    local isNarrow = false
    for number = 0, 3 do
        local s, c = math.sin(number * eighth), math.cos(number * eighth)
        if not isNarrow then
            local width = widthTo(x, y, z, s, c) + widthTo(x, y, z, -s, -c) - apart
            isNarrow = width < stance
        end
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
