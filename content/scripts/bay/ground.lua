-- What a figure stands on and bumps into.
local ground = { step = 0.5 }                           -- metres: nobody climbs a higher one without a jump
-- One ray of each kind for all: the host copies what it gets.
local fall <const> = Ray(Vector3(), Vector3(0, -1, 0))
local above <const> = Ray(Vector3(), Vector3(0, 1, 0))
local way <const> = Ray(Vector3(), Vector3())
local walls <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local solid <const> = UT_Layer.MASK_DEFAULT | walls     -- people are passed round, not bumped into

-- ---- what lies below ----

-- The four sides of a foot: metres from its middle along x and z. Opposite sides follow each other.
local footSides <const> = { { 0.12, 0 }, { -0.12, 0 }, { 0, 0.12 }, { 0, -0.12 } }
-- How much ground looks up: 1 is level, 0 a wall.
local floorLooksUp <const> = 0.4                        -- a floor does at least so much,
local flatLooksUp <const> = 0.8                         -- and one that bears a single side of a foot so much
-- Metres over a point from which the ground beside it is looked for: from the point itself a ray could begin inside of a barrel, and miss its top.
local overPoint <const> = 0.8

-- The height of the highest thing below a point, up to a depth, and where the ray has hit it; nothing where there is none.
local function touch(x, y, z, depth, layers)
    local from = fall.origin
    from.x, from.y, from.z = x, y, z
    local hit = Physics.hit(fall, depth, layers)
    return hit and y - hit.distance, hit
end

-- The height of the ground below a point, up to a depth, and the name of what lies there; nothing where there is none. The third result says whether
-- that is no floor, but the face of a wall, which leans a little, or the round edge above a wall. Boats may be left out.
-- Whatever lies below the middle of a foot bears her. Two opposite sides bear her on a floor, so that she doesn't fall between two planks. A single side
-- does only at an edge, where the rest lies more than a step deeper: nobody hovers beside a low plinth.
function ground.below(x, y, z, depth, isWithoutBoats)
    local layers = isWithoutBoats and walls or solid
    local top, topHit = touch(x, y, z, depth, layers)   -- the highest place that bears her
    local edge, edgeHit                                 -- the highest one that bears a single side
    local lowest = math.huge                            -- the height of the ground below the lowest side
    local heightBefore                                  -- what the side before stands on; nil if it finds no floor
    for number, side in ipairs(footSides) do
        local height, hit = touch(x + side[1], y + overPoint, z + side[2], depth + overPoint, layers)
        lowest = math.min(lowest, height or -math.huge)
        local isFloor = hit and height <= y and hit.normal.y > floorLooksUp
        if not isFloor then height = nil end
        if isFloor and hit.normal.y > flatLooksUp and (not edge or height > edge) then edge, edgeHit = height, hit end
        local isSecondOfTwo = number % 2 == 0           -- opposite sides
        if isSecondOfTwo and height and heightBefore then
            local both = math.min(height, heightBefore)
            if not top or both > top then top, topHit = both, hit end
        end
        heightBefore = height
    end
    if edge and (not top or edge > top + ground.step) then top, topHit = edge, edgeHit end
    if not topHit then return nil, nil, false end
    local isAtEdge = lowest < top - ground.step
    local leastUp = isAtEdge and flatLooksUp or floorLooksUp
    return top, topHit.collider.name, topHit.normal.y <= leastUp
end

local firmLooksUp <const> = 0.66                        -- how much ground looks up at least where a foot finds hold
local reach <const> = 0.4                               -- metres ahead where a foot looks for hold

-- Whether a foot finds hold on a step up, at a place or a little farther on along dx and dz (a metre long), and no more than a step higher.
-- The map of ways knows no steeper ground, either.
function ground.hasHold(x, y, z, dx, dz)
    for far = 0, reach, reach / 2 do
        local height, hit = touch(x + dx * far, y + ground.step, z + dz * far, 2 * ground.step, solid)
        if height and hit.normal.y >= firmLooksUp then return true end
    end
    return false
end

-- ---- walls ----

-- Her body, from what is too high for a foot up to the chest.
local middle <const> = 1                                -- metres from her feet up to the middle of her body
local halfWidth <const> = 0.25                          -- metres from that middle to her sides
local body <const> = Probe(Vector3(0, 0.25, 0), halfWidth, Quaternion(0, 0, 0, 1))      -- upright, with round ends
local gap <const> = 0.02                                -- metres that stay free before a wall
local low <const> = 0.5                                 -- metres up to the lowest thing that stops her
local mostPushed <const> = 0.1                          -- metres that she comes out of something at a time
local wallLooksAside <const> = 0.1                      -- how level the normal of a wall is at least, squared: 0 is a floor, 1 an upright wall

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
    local outX, outZ = 0, 0                             -- away from the closest thing
    local mostLacking = 0                               -- metres that she is too close to that thing
    for number = 0, 7 do                                -- eight directions round her
        way.direction.x, way.direction.z = math.sin(number * math.pi / 4), math.cos(number * math.pi / 4)
        local hit = firstAhead(x, y, z, halfWidth)
        if hit then
            local normal = hit.normal
            local towards = -(way.direction.x * normal.x + way.direction.z * normal.z)      -- 1 when the line meets the thing straight, 0 along it
            local toFace = hit.distance * towards       -- metres from her middle, by the shortest way
            local lacking = halfWidth + gap - toFace
            if lacking > mostLacking then
                local push = math.min(lacking, mostPushed)
                outX, outZ = normal.x * push, normal.z * push
                mostLacking = lacking
            end
        end
    end
    local long = math.sqrt(outX * outX + outZ * outZ)
    if long == 0 then return 0, 0 end
    way.direction.x, way.direction.z = outX / long, outZ / long
    local hit = firstAhead(x, y, z, long + halfWidth + gap)
    if not hit then return outX, outZ end
    -- Something stands on the other side, too: she goes no farther than to the middle between both.
    local toClosest = halfWidth + gap - mostLacking
    local toMiddle = (hit.distance - toClosest) / 2
    local part = math.max(0, math.min(1, toMiddle / long))
    return outX * part, outZ * part
end

local function isOfWall(normal) return normal.x * normal.x + normal.z * normal.z > wallLooksAside end

-- What stops her within so many metres along "way": the normal of its face, and how many metres she can go.
-- First her whole body is moved, unless something is too close to it already. A line then finds the low rails that the round body would slip over.
local function wall(x, y, z, length, isClose)
    way.origin.x, way.origin.y, way.origin.z = x, y + middle, z
    local hit = not isClose and Physics.sweepAll(body, way, length + gap, solid, true, 1)[1]
    local normal = hit and hit.normal
    if normal and isOfWall(normal) then return normal, hit.distance end
    hit = firstAhead(x, y, z, length + gap + halfWidth)
    normal = hit and hit.normal
    if normal and isOfWall(normal) then return normal, hit.distance - halfWidth end
end

-- How far a step of dx and dz really takes her: up to a wall, and with the rest of the step along that wall, up to the next one.
function ground.slide(x, y, z, dx, dz)
    local goneX, goneZ = 0, 0
    local isClose = not ground.hasRoom(x, y, z)         -- something is too close to her already
    if isClose then goneX, goneZ = comeOut(x, y, z) end
    for _ = 1, 3 do
        local length = math.sqrt(dx * dx + dz * dz)
        if length < 1e-5 then break end
        way.direction.x, way.direction.z = dx / length, dz / length
        local normal, far = wall(x + goneX, y, z + goneZ, length, isClose)
        if not normal then return goneX + dx, goneZ + dz end
        local level = math.sqrt(normal.x * normal.x + normal.z * normal.z)      -- how long the normal is, seen from above
        local into = -(dx * normal.x + dz * normal.z) / level / length          -- 1 when she walks straight at the wall, 0 along it
        local free = math.max(0, math.min(1, (far - gap / math.max(into, 0.1)) / length))       -- the part of the step that leads up to the wall
        goneX, goneZ = goneX + dx * free, goneZ + dz * free
        -- The rest of the step goes along the wall. What of it leads into the wall is taken back, by so many times the normal:
        local back = (1 - free) * into * length / level
        dx, dz = dx * (1 - free) + normal.x * back, dz * (1 - free) + normal.z * back
    end
    return goneX, goneZ
end

-- Whether a wall or a hill stands between two places. What stands less than "spare" metres before the second one doesn't count.
function ground.hides(from, to, spare)
    local between = to - from
    return Physics.hit(Ray(from, between), between:length() - (spare or 0), walls) ~= nil
end

-- Whether one can walk from a place to where a boat or a cart stops, or at least about. "bay.coast", which knows, puts its own here.
function ground.leadsOn(_) return true end

local highestFoot <const> = 5                           -- metres above the sea: from higher up one gets down, if only by falling

-- Whether nothing leads on from there, as at the foot of a cliff.
function ground.isCutOff(place) return place.y < highestFoot and not ground.leadsOn(place) end

-- ---- room to stand ----

-- Whether there is room to stand for somebody who comes back here: no edge within a step.
function ground.isWide(x, y, z)
    for _, side in ipairs(footSides) do                 -- five times as far out: 0.6 metres
        if not ground.below(x + side[1] * 5, y + ground.step, z + side[2] * 5, 1) then return false end
    end
    return true
end

local stance <const> = 0.45                             -- metres: as wide as she stands
local hop <const> = 1.35                                -- metres that she gets away from a post at the most
local eighth <const> = math.pi / 4                      -- of a turn, in radians
local apart <const> = 0.09                              -- metres between the places where the width of the ground is felt for

-- Metres to the first place without ground in a direction (its sine and cosine), up to as wide as she stands.
local function widthTo(x, y, z, sin, cos)
    for far = apart, stance, apart do
        if not touch(x + sin * far, y + 0.3, z + cos * far, 0.3 + ground.step / 2, solid) then return far end
    end
    return stance
end

-- Whether what she stands on is narrower than she stands, in any direction, as a post or a rail is.
local function isNarrow(x, y, z)
    for number = 0, 3 do
        local sin, cos = math.sin(number * eighth), math.cos(number * eighth)
        local width = widthTo(x, y, z, sin, cos) + widthTo(x, y, z, -sin, -cos) - apart     -- at each end the ground stops somewhat before that place
        if width < stance then return true end
    end
    return false
end

-- The direction (its sine and cosine) in which she gets off what is narrower than she stands: to the nearest ground that is wide enough.
-- Nothing where she stands on such ground already.
function ground.wayOff(x, y, z)
    if not isNarrow(x, y, z) then return end
    for far = stance, hop, 0.15 do
        for number = 0, 7 do
            local sin, cos = math.sin(number * eighth), math.cos(number * eighth)
            local toX, toZ = x + sin * far, z + cos * far
            local floor = ground.below(toX, y + ground.step, toZ, 3)
            local isDry = floor and floor > 0.2
            if isDry and ground.isWide(toX, floor, toZ) and ground.hasRoom(toX, y, toZ) and ground.hasRoom(toX, floor, toZ) then return sin, cos end
        end
    end
end

return ground
