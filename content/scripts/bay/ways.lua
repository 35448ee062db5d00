-- She finds her way: to wherever the player points, round corners, over bridges and up the stairs. A key takes the lead again.
local hero, ground, account, words, quality = require "bay.hero", require "bay.ground", require "bay.account", require "bay.words", require "bay.quality"

local ways = { number = 0, goesOn = false }             -- rises whenever the way that is left is another one; whether she walks on now
local map <const>, longest <const>, step <const> = "coastdata.bytes", 400, 0.05
local arrived <const>, slow <const>, patience <const> = 0.35, 1.6, 0.6  -- metres to a point, and to the end; seconds without getting on
-- Metres to a place where somebody stands already, seconds until she knows, and metres from a place to the nearest one that can be reached.
local arrives <const> = 1                               -- metres from the end where its ring goes
local taken <const>, crowded <const>, around <const> = 1.2, 0.4, 150
-- What lies so many metres from any ground where she can stand, and farther below it than a quay is high, is out at sea. She goes round for it only so many
-- times as far as straight ahead, and so many metres.
local beside <const>, ledge <const>, detour <const>, spare <const> = 2, 1.5, 1.5, 8
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local points, path = {}, nil
local dodges, side = 0, 1                               -- seconds that she still goes round somebody who stands in the way, and on which side
local goal, at, best, since                             -- where to, which point is next, how near she has come to it, and when
local guest                                             -- somebody to whom she goes, who may walk on himself
local secondsBetweenLooks <const>, gives <const> = 0.7, 8   -- seconds between two looks how far it is still, and until she gives up when she comes no nearer
-- How near she has come to where she is bound, for how long she has come no nearer and may do so, and until she looks again.
local nearest, waits, most, untilLook = math.huge, 0, 0, 0
local pace <const> = 3                                  -- metres a second
local stuck <const>, arm <const> = 2, 1                 -- seconds without coming nearer, as behind others or a bench, after which so many metres more will do
local level <const> = 1                                 -- metres between her feet and what the map knows there: farther down she is under a bridge
local mark, ring

-- The map is the largest thing that a start reads: it may begin while the town loads.
function ways.prepare() TqSpace.PrepareMap(map) end

function ways.init()
    if not TqSpace.IsInitialized then TqSpace.Initialize() end
    for i = 1, 4 * longest + 1 do points[i] = 0 end
    path = LuaArrAccessAPI.CreateLuaShareAccess()
    lua_safe_pin_bind(points, path)
    TqSpace.SetSharedPathDataAccess(path)
    TqSpace.InitMap(map)
    local object = Asset.load("town/aim", ObjectTemplate):instantiate()
    mark, ring = object.transform, object:getBelow(SkillIndicatorCom)
    ring:Hide()
end

-- Whether she comes there on a straight line, over ground that rises no more than a step.
local function isOpen(x, y, z)
    local dx, dz, height = x - hero.x, z - hero.z, hero.y
    local steps = math.ceil(math.sqrt(dx * dx + dz * dz) / 0.25)
    if Physics.hit(Ray(Vector3(hero.x, hero.y + 0.6, hero.z), Vector3(dx, y - hero.y, dz)), steps * 0.25, solid) then return false end
    for number = 1, steps do
        height = ground.below(hero.x + dx * number / steps, height + ground.step, hero.z + dz * number / steps, 3)
        if not height then return false end
    end
    return math.abs(height - y) < 0.3
end

-- Whether the map knows the ground on which she stands, and not only a bridge over her.
local function isKnown(x, y, z) return math.abs(TqSpace.GetNearlyWalkHeight(Vector3(x, y, z), false) - y) < level end

-- Where her way begins: where she stands, or the nearest place that she steps to from behind a house, from its foot, or out of the shallows.
local function beginning()
    if isKnown(hero.x, hero.y, hero.z) then return Vector3(hero.x, hero.y, hero.z) end
    for far = 0.5, 6, 0.5 do
        for angle = 0, 2 * math.pi, 0.5 / far do
            local x, z = hero.x + far * math.sin(angle), hero.z + far * math.cos(angle)
            local y = ground.below(x, hero.y + 1.2, z, 4)
            if y and isKnown(x, y, z) and isOpen(x, y, z) then return Vector3(x, y, z), true end
        end
    end
end

-- To the place itself, or to the one nearest to it that can be reached; whether there is one is known without a search.
local function find(place)
    best, since = math.huge, 0
    ways.number = ways.number + 1
    local from, isBeside = beginning()
    local isThere, x, y, z
    if from then isThere, x, y, z = TqSpace.FindReachable(from, place, around) end
    if not isThere then return false end
    TqSpace.GenericFindPathWithShareArr(from, Vector3(x, y, z), step)
    at = isBeside and 1 or 2                            -- whoever stands beside the way goes to its beginning first
    return points[1] > 1
end

-- Whether a way leads to the place itself, not only nearer to it.
function ways.reaches(x, y, z)
    local from = beginning()
    if not from then return false end
    local isThere, toX, _, toZ = TqSpace.FindReachable(from, Vector3(x, y, z), around)
    return isThere and (toX - x) ^ 2 + (toZ - z) ^ 2 < 1
end

local function rest()
    if not goal then return end
    goal, dodges, ways.number = nil, 0, ways.number + 1
    ring:Reset()
    ring:Hide()
end

-- Wherever she was bound: the place, the person and the way there.
function ways.stop()
    guest, nearest, waits, most, untilLook = nil, math.huge, 0, gives, secondsBetweenLooks
    rest()
end

local function set(place)
    rest()
    if not find(place) then return false end
    goal = place
    local last = 4 * points[1] - 2                      -- as near as one gets
    mark.position = { points[last] / 100, points[last + 1] / 100, points[last + 2] / 100 }
    ring:Init(mark, Vector3(0, 0, 0), 0, Vector3(0.5, 1, 0.5), 1, 0, SkillIndicatorCom.GfxRole.Bg, false, Vector3(0, 0, 0))
    quality.lay(ring)
    return true
end

-- Where no way even begins, below a wall or on a rock, she is fetched.
local function setOut(place)
    if set(place) then return true end
    if beginning() then return false end
    hero.fetch()
    return true
end

-- Metres of the way that was found last, from a place to one of its points and on to its end.
local function lengthFrom(first, x, z)
    local long = 0
    for i = first, points[1] do
        local nextX, nextZ = points[4 * i - 2] / 100, points[4 * i] / 100
        long = long + math.sqrt((nextX - x) ^ 2 + (nextZ - z) ^ 2)
        x, z = nextX, nextZ
    end
    return long
end

local function lengthTo(from, x, y, z)
    TqSpace.GenericFindPathWithShareArr(from, Vector3(x, y, z), step)
    return lengthFrom(1, from.x, from.z)
end

-- The nearest place that can be reached. Is it only a shore beyond the water, and the way there leads far round, then one that lies nearer to her.
local function nearestTo(from, place)
    for part = 0, 1, 0.1 do
        local isThere, x, y, z = TqSpace.FindReachable(from, place + (from - place) * part, around)
        if not isThere then return end
        local off = (x - place.x) ^ 2 + (z - place.z) ^ 2 + math.max(0, y - place.y - ledge) ^ 2
        local straight = math.sqrt((x - from.x) ^ 2 + (z - from.z) ^ 2)
        if off < beside ^ 2 or lengthTo(from, x, y, z) < detour * straight + spare then return x, y, z end
    end
end

-- Who points at the water comes to the shore, but a step or two short of its edge.
local function inland(place)
    local from = beginning()
    if not from then return place end
    local x, y, z = nearestTo(from, place)
    if not x then return place end
    local dx, dz = x - place.x, z - place.z
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.5 then return place end
    for back = 0, 1.6, 0.4 do
        local inner = Vector3(x + dx / far * back, y, z + dz / far * back)
        if TqSpace.IsWalkable(inner) and ground.isWide(inner.x, y, inner.z) then return inner end
    end
    return Vector3(x, y, z)
end

-- Sets out to a place, or as near to it as one gets; false when no way leads anywhere near.
function ways.go(place)
    ways.stop()
    return setOut(inland(place))
end

-- Goes to somebody, up to so many metres: where() says where he is now, or nothing once he has gone. Calls when she is there and has come to rest.
function ways.follow(where, near, call)
    ways.stop()
    local to = where()
    if not to or not setOut(Vector3(to.x, to.y, to.z)) then return false end
    guest = { where = where, near = near, call = call, x = to.x, z = to.z }
    return true
end

-- Metres that she still has to walk: a way may lead away from somebody for a while.
local function metresLeft() return lengthFrom(at, hero.x, hero.z) end

local function farFrom(to) return math.sqrt((to.x - hero.x) ^ 2 + (to.z - hero.z) ^ 2) + math.max(0, math.abs(to.y - hero.y) - 1) end

function ways.update(delta, leads)
    if not ways.goesOn or not goal and not guest then return end
    local to, far = guest and guest.where(), nil
    if guest and not to then return ways.stop() end
    waits, untilLook = waits + delta, untilLook - delta
    if guest then
        far = farFrom(to)
        if far < guest.near or waits > stuck and far < guest.near + arm then
            rest()
            if hero.speed > 0.5 or not leads then       -- out of breath, or the player still reads something
                if untilLook <= 0 and to.body then to.body:askToWait() end
                untilLook = untilLook > 0 and untilLook or secondsBetweenLooks
                return
            end
            local call = guest.call
            ways.stop()
            return call and call()
        end
    end
    if untilLook > 0 then return end
    untilLook = secondsBetweenLooks
    local long = goal and metresLeft() or far
    if long < nearest - 0.5 then nearest, waits, most = long, 0, gives end
    most = math.max(most, gives + (long - nearest) / pace)            -- she may have to go round
    if waits > most then return ways.stop() end
    if to and to.body then to.body:askToWait() end
    -- Told too often, she has no time to go round who stands in her way.
    if not guest or goal and (to.x - guest.x) ^ 2 + (to.z - guest.z) ^ 2 < 1 then return end
    guest.x, guest.z = to.x, to.z
    if not set(Vector3(to.x, to.y, to.z)) then ways.stop() end
end

-- Something has changed on the way: she finds another one, or stays.
function ways.findAnew()
    nearest = math.huge
    if goal and not find(goal) then rest() end
end

-- For a player who has pointed there: tells her why she stays.
function ways.tell(goes) if not goes then account.say(words.noWay) end end

-- To what lies in the middle of the picture, or under a finger.
function ways.point(ray)
    local hit = Physics.hit(ray, longest, solid)
    if hit then ways.tell(ways.go(hit.point)) end
end

-- What is left of the way, as pairs of x and z; empty when she goes nowhere.
function ways.points()
    local left = {}
    for i = goal and math.max(1, at - 1) or 1, goal and points[1] or 0 do left[#left + 1] = { points[4 * i - 2] / 100, points[4 * i] / 100 } end
    return left
end

-- Where she will be after so many metres; nothing when she goes nowhere.
function ways.ahead(metres)
    if not goal then return end
    local x, y, z = hero.x, hero.y, hero.z
    for i = at, points[1] do
        local dx, dy, dz = points[4 * i - 2] / 100 - x, points[4 * i - 1] / 100 - y, points[4 * i] / 100 - z
        local long = math.sqrt(dx * dx + dz * dz)
        local part = math.min(1, metres / math.max(0.01, long))
        x, y, z, metres = x + dx * part, y + dy * part, z + dz * part, metres - long
        if metres <= 0 then break end
    end
    return Vector3(x, y, z)
end

-- Round somebody who stands in the way, on the other side than last time; never off a terrace.
local function dodge(toX, toZ)
    for _ = 1, 2 do
        side = -side
        local isOn = true
        for far = 0.7, 2.1, 0.7 do isOn = isOn and ground.below(hero.x + far * side * toZ, hero.y + ground.step, hero.z - far * side * toX, 1) end
        if isOn then dodges = 0.5 return end
    end
end

-- Where to go now, as the keys would say it; she who leads herself needs no way.
function ways.lead(delta, right, ahead)
    if right ~= 0 or ahead ~= 0 then return ways.stop() end
    if not goal then return end
    local to = guest and guest.where()
    if to and farFrom(to) < guest.near then return rest() end          -- at each step: in a long frame she would run into him
    local slot = 4 * at - 2
    local dx, dz, isDetail = points[slot] / 100 - hero.x, points[slot + 2] / 100 - hero.z, points[slot + 3] == 0
    local far, isLast = math.sqrt(dx * dx + dz * dz), at == points[1]
    if dodges > 0 then
        dodges = dodges - delta
        return side * dz / far, -side * dx / far
    end
    since = since + delta
    if far < best - 0.1 then best, since = far, 0 end
    if far < arrived or since > patience or since > crowded and far < taken and isDetail and not isLast then
        if isLast and far < (since > patience and taken or arrived) or since > patience and not isDetail then return rest() end
        -- The rest of a long way is worked out when she gets there.
        if since > patience then dodge(dx / far, dz / far) end
        if since > patience or points[slot + 7] ~= 0 then
            if not find(goal) then rest() end
        else at, best, since, ways.number = at + 1, math.huge, 0, ways.number + 1 end
        return 0, 0
    end
    if isLast and far < arrives then ring:Hide() end    -- it would be painted on her boots
    local speed = isLast and math.max(0.25, math.min(1, far / slow)) or 1
    return dx / far * speed, dz / far * speed
end

function ways.close() TqSpace.ClearData() end

return ways
