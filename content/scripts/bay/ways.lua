-- She finds her way: to wherever the player points, round corners, over bridges and up the stairs. A key takes the lead again.
-- "TqSpace" of the host knows from a map where one can walk, and searches the ways.
local hero, ground, account, words, quality = require "bay.hero", require "bay.ground", require "bay.account", require "bay.words", require "bay.quality"
local distance = require "bay.distance"

local ways = {
    number = 0,                                         -- rises whenever the way that is left changes
    goesOn = false,                                     -- whether she walks on now: "ways.allow" sets it
}
local map <const> = "coastdata.bytes"
local mostPoints <const> = 400                          -- of a way
local farthestPointed <const> = 400                     -- metres from the camera to the ground at which the player points
local partBetweenTries <const> = 0.05                   -- where an end can't be reached, ends nearer to her are tried: each by so much of the distance
local atPoint <const> = 0.35                            -- metres from a point of the way: nearer she has reached it
local slowsWithin <const> = 1.6                         -- metres to the end
local hidesRingWithin <const> = 1                       -- metres to the end: the ring there would be painted on her boots
local secondsBlocked <const> = 0.6                      -- without getting on, after which she goes round or finds another way
-- Somebody may stand on a point of the way. It counts as reached once she is as near to it as that, and has got on no more for so long:
local takenWithin <const> = 1.2                         -- metres
local secondsUntilTaken <const> = 0.4
local reachedWithin <const> = 150                       -- metres from a place to the nearest one that can be reached
-- What lies no farther than this from ground where she can stand isn't out at sea. How far below that ground it lies counts only from a quay's height on.
local besideShore <const> = 2                           -- metres
local heightOfQuay <const> = 1.5
-- The longest way that she goes to a shore beyond the water: so many times the straight line, and so many metres more.
-- As much longer may a way become when she goes round somebody who stands in it.
local longestDetour <const> = 1.5
local metresOfDetour <const> = 8
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
-- The way as "TqSpace" writes it here: the number of points, then for each point its x, y and z in centimetres, and 0 if the way to it is worked out
-- already. Of a long way only the first part is.
local points = {}
local sharedPoints                                      -- through this "TqSpace" gets at "points"
local dodgesFor = 0                                     -- seconds that she still goes round somebody who stands in the way,
local side = 1                                          -- and on which side: 1 or -1
local dodges = 0                                        -- how often she has done so in vain
-- Once she has tried both sides, she takes a way that keeps clear of those who stand there: for its search, their cells of the map are closed.
local keepsClear = false                                -- whether her way is such a one
local cellGroup <const> = 2                             -- the number that these cells have together; those below the barrier of "bay.gate" have 1
local blockLevel <const> = 2                            -- how much they stop of what flies
local besideHer <const> = 2                             -- metres: whoever is nearer may stand in her way
local goal                                              -- the place to which she walks; nil if she has no way
local nextPoint                                         -- the number of the point of the way to which she walks now
local nearestToPoint                                    -- metres: how near she has come to that point,
local secondsStuck                                      -- and for how long she has come no nearer
-- Her visit to somebody: "where", "within" (metres) and "call" as "ways.follow" got them, and x and z, where the way to him ends.
local visit
local secondsBetweenLooks <const> = 0.7                 -- at how far she still has to go
local untilLook = 0                                     -- seconds
local nearestToEnd = math.huge                          -- metres: how near she has come to where she is bound,
local secondsWaited = 0                                 -- for how long she has come no nearer,
local patience = 0                                      -- and for how many seconds she may come no nearer
local leastPatience <const> = 8
local pace <const> = 3                                  -- metres a second: so fast she is thought to go a way round
local secondsUntilContent <const> = 2                   -- without coming nearer, as behind others or a bench,
local contentWithin <const> = 1                         -- after which so many metres more will do
local underBridge <const> = 1                           -- metres from a place to the ground that the map knows there: if they are more, that is a bridge
local ring                                              -- shown at the end of her way,
local mark                                              -- and its transform

-- The map is the largest thing that a start reads: it may begin while the town loads.
function ways.prepare() TqSpace.PrepareMap(map) end

function ways.init()
    if not TqSpace.IsInitialized then TqSpace.Initialize() end
    for i = 1, 4 * mostPoints + 1 do points[i] = 0 end
    sharedPoints = LuaArrAccessAPI.CreateLuaShareAccess()
    lua_safe_pin_bind(points, sharedPoints)
    TqSpace.SetSharedPathDataAccess(sharedPoints)
    TqSpace.InitMap(map)
    local object = Asset.load("town/aim", ObjectTemplate):instantiate()
    mark, ring = object.transform, object:getBelow(SkillIndicatorCom)
    ring:Hide()
end

-- Whether she comes to a place on a straight line, over ground that rises no more than a step at a time.
local function isOpen(x, y, z)
    local dx, dz = x - hero.x, z - hero.z
    local height = hero.y
    local steps = math.ceil(math.sqrt(dx * dx + dz * dz) / 0.25)        -- of a quarter of a metre
    if Physics.hit(Ray(Vector3(hero.x, hero.y + 0.6, hero.z), Vector3(dx, y - hero.y, dz)), steps * 0.25, solid) then return false end
    for number = 1, steps do
        height = ground.below(hero.x + dx * number / steps, height + ground.step, hero.z + dz * number / steps, 3)
        if not height then return false end
    end
    return math.abs(height - y) < 0.3
end

-- Whether the map knows the ground at a place, and not only a bridge over it.
local function isKnown(x, y, z) return math.abs(TqSpace.GetNearlyWalkHeight(Vector3(x, y, z), false) - y) < underBridge end

-- The place where her way begins, and whether that is beside her. It is where she stands, or the nearest place that she steps to from behind a house,
-- from its foot, or out of the shallows.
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

-- The place of a point of the way.
local function pointAt(number)
    local slot = 4 * number - 2
    return points[slot] / 100, points[slot + 1] / 100, points[slot + 2] / 100
end

-- Finds a way between two places that keeps clear of those who stood in her way; false if there is none.
local function findClear(from, to)
    TqSpace.AddAirWall(cellGroup, blockLevel)
    TqSpace.GenericFindPathWithShareArr(from, to, partBetweenTries)
    TqSpace.RemoveAirWall(cellGroup)
    if points[1] < 2 then return false end
    local x, _, z = pointAt(points[1])
    return (x - to.x) ^ 2 + (z - to.z) ^ 2 < 1
end

-- Finds a way to the place itself, or to the one nearest to it that can be reached; false if there is none, which is known without a search.
local function find(place)
    nearestToPoint, secondsStuck = math.huge, 0
    ways.number = ways.number + 1
    local from, isBeside = beginning()
    local isThere, x, y, z
    if from then isThere, x, y, z = TqSpace.FindReachable(from, place, reachedWithin) end
    if not isThere then
        keepsClear = false
        return false
    end
    local to = Vector3(x, y, z)
    keepsClear = keepsClear and findClear(from, to)
    if not keepsClear then TqSpace.GenericFindPathWithShareArr(from, to, partBetweenTries) end
    nextPoint = isBeside and 1 or 2                     -- whoever stands beside the way goes to its beginning first
    return points[1] > 1
end

-- Whether a way leads to the place itself, not only nearer to it.
function ways.reaches(x, y, z)
    local from = beginning()
    if not from then return false end
    local isThere, toX, _, toZ = TqSpace.FindReachable(from, Vector3(x, y, z), reachedWithin)
    return isThere and (toX - x) ^ 2 + (toZ - z) ^ 2 < 1
end

-- Whether the way to a point is worked out already: of a long way, only the first part is.
local function isWorkedOut(number) return points[4 * number + 1] == 0 end

-- She has no way any more, but may still have a visit to make.
local function dropWay()
    if not goal then return end
    goal = nil
    dodgesFor = 0
    ways.number = ways.number + 1
    ring:Reset()
    ring:Hide()
end

-- Forgets wherever she was bound: the place, the person and the way there.
function ways.stop()
    visit = nil
    untilLook = secondsBetweenLooks
    nearestToEnd = math.huge
    secondsWaited = 0
    patience = leastPatience
    dodges, keepsClear = 0, false
    dropWay()
end

-- Finds the way to a place and marks its end; false if there is none.
local function setGoal(place)
    dropWay()
    if not find(place) then return false end
    goal = place
    mark.position = { pointAt(points[1]) }              -- the last point: as near as one gets
    ring:Init(mark, Vector3(0, 0, 0), 0, Vector3(0.5, 1, 0.5), 1, 0, SkillIndicatorCom.GfxRole.Bg, false, Vector3(0, 0, 0))
    quality.lay(ring)
    return true
end

-- Sets out to a place; false when no way leads there. Where no way even begins, as below a wall or on a rock, or leads on, as at the foot of a cliff, she is
-- brought back to where one does.
local function setOut(place)
    local from = beginning()
    if from and (ground.leadsOn(from) or ways.reaches(place.x, place.y, place.z)) then return setGoal(place) end
    hero.fetch()
    return true
end

-- Metres of the way that was found last, from a place to one of its points and on to its end.
local function lengthFrom(first, x, z)
    local long = 0
    for i = first, points[1] do
        local nextX, _, nextZ = pointAt(i)
        long = long + math.sqrt((nextX - x) ^ 2 + (nextZ - z) ^ 2)
        x, z = nextX, nextZ
    end
    return long
end

-- Metres of the way between two places. The way is written to "points", in place of the last one.
local function lengthTo(from, x, y, z)
    TqSpace.GenericFindPathWithShareArr(from, Vector3(x, y, z), partBetweenTries)
    return lengthFrom(1, from.x, from.z)
end

-- The place nearest to another one that can be reached. Where that is only a shore beyond the water, and the way there leads far round, it is a place
-- nearer to her instead.
local function nearestTo(from, place)
    for part = 0, 1, 0.1 do                             -- of the straight line from that place back to her
        local isThere, x, y, z = TqSpace.FindReachable(from, place + (from - place) * part, reachedWithin)
        if not isThere then return end
        local down = math.max(0, y - place.y - heightOfQuay)
        local isBesideShore = (x - place.x) ^ 2 + (z - place.z) ^ 2 + down ^ 2 < besideShore ^ 2
        if isBesideShore then return x, y, z end
        local straight = math.sqrt((x - from.x) ^ 2 + (z - from.z) ^ 2)
        if lengthTo(from, x, y, z) < longestDetour * straight + metresOfDetour then return x, y, z end
    end
end

-- Where she goes when the player points at a place. If that is in the water, it is on the shore, a step or two short of the edge.
local function inland(place)
    local from = beginning()
    if not from or not ground.leadsOn(from) then return place end
    local x, y, z = nearestTo(from, place)
    if not x then return place end
    local dx, dz = x - place.x, z - place.z
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.5 then return place end
    for back = 0, 1.6, 0.4 do                           -- metres from the edge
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

-- Goes to somebody, up to so many metres from him. Calls call() when she is there and has come to rest.
-- Where() gives his place now, or nothing once he has gone. If the place has a "body", that is somebody who can be asked to wait for her.
function ways.follow(where, metres, call)
    ways.stop()
    local to = where()
    if not to or not setOut(Vector3(to.x, to.y, to.z)) then return false end
    visit = { where = where, within = metres, call = call, x = to.x, z = to.z }
    return true
end

-- Metres that she still has to walk. They say more than the distance: a way may lead away from its end for a while.
local function metresLeft() return lengthFrom(nextPoint, hero.x, hero.z) end

-- Metres from her to somebody. A metre up or down doesn't count.
local function farFrom(to) return distance.between(to, hero) + math.max(0, math.abs(to.y - hero.y) - 1) end

-- Whether she walks on now: while the player reads something she may have to wait.
function ways.allow(goesOn) ways.goesOn = goesOn end

-- Whether she is near enough to whom she visits. If she has come no nearer for a while, as behind others or a bench, a metre more will do.
local function isNearEnough(to)
    local isContent = secondsWaited > secondsUntilContent
    return farFrom(to) < visit.within + (isContent and contentWithin or 0)
end

-- She has come to whom she visits: "call" follows once she has come to rest. Leads: whether the player leads her now, and no window is open.
local function meet(to, leads)
    dropWay()
    if hero.speed > 0.5 or not leads then               -- she still runs, or the player reads something
        if hero.speed <= 0.5 then nearestToEnd = math.huge end          -- she is there: if he walks on, she sets out anew
        if untilLook > 0 then return end
        untilLook = secondsBetweenLooks
        if to.body then to.body:askToWait() end
        return
    end
    local call = visit.call
    ways.stop()
    if call then call() end
end

-- Notes how near she has come, and for how long she may come no nearer. Metres: so many are still before her.
local function noteProgress(metres)
    if metres < nearestToEnd - 0.5 then
        nearestToEnd = metres
        secondsWaited = 0
        patience = leastPatience
        dodges, keepsClear = 0, false
    end
    patience = math.max(patience, leastPatience + (metres - nearestToEnd) / pace)            -- she may have to go round
end

function ways.update(delta, leads)
    local isBound = goal or visit
    if not ways.goesOn or not isBound then return end
    local to = visit and visit.where()
    if visit and not to then return ways.stop() end
    secondsWaited, untilLook = secondsWaited + delta, untilLook - delta
    if visit and isNearEnough(to) then return meet(to, leads) end
    if untilLook > 0 then return end
    untilLook = secondsBetweenLooks
    noteProgress(goal and metresLeft() or farFrom(to))
    if secondsWaited > patience then                    -- she gives up, and says so
        ways.stop()
        return ways.tell(false)
    end
    if not visit then return end
    if to.body then to.body:askToWait() end
    -- He has hardly moved, and the way still leads to him. Led anew too often, she has no time to go round whoever stands in her way.
    if goal and distance.isWithin(to, visit, 1) then return end
    visit.x, visit.z = to.x, to.z
    if not setGoal(Vector3(to.x, to.y, to.z)) then ways.stop() end
end

-- She finds another way to the place where she is bound, or stays.
local function findOrStay()
    if not find(goal) then dropWay() end
end

-- To be called when something has changed on the way.
function ways.findAnew()
    nearestToEnd = math.huge
    if goal then findOrStay() end
end

-- Tells the player why she stays, unless she goes.
function ways.tell(goes) if not goes then account.say(words.noWay) end end

-- She sets out to what a ray meets, as from the camera through the middle of the picture or a finger.
function ways.point(ray)
    local hit = Physics.hit(ray, farthestPointed, solid)
    if hit then ways.tell(ways.go(hit.point)) end
end

-- What is left of the way, as pairs of x and z; empty when she goes nowhere.
function ways.points()
    local left = {}
    if not goal then return left end
    for i = math.max(1, nextPoint - 1), points[1] do
        local x, _, z = pointAt(i)
        left[#left + 1] = { x, z }
    end
    return left
end

-- Where she will be after so many metres; nothing when she goes nowhere.
function ways.ahead(metres)
    if not goal then return end
    local x, y, z = hero.x, hero.y, hero.z
    for i = nextPoint, points[1] do
        local toX, toY, toZ = pointAt(i)
        local dx, dy, dz = toX - x, toY - y, toZ - z
        local long = math.sqrt(dx * dx + dz * dz)
        local part = math.min(1, metres / math.max(0.01, long))
        x, y, z = x + dx * part, y + dy * part, z + dz * part
        metres = metres - long
        if metres <= 0 then break end
    end
    return Vector3(x, y, z)
end

-- What leads her past somebody, on the side where she dodges: straight aside from her direction, and as long.
local function aside(toX, toZ) return side * toZ, -side * toX end

-- She goes round somebody who stands in the way, on the other side than last time; never off a terrace. ToX and toZ: her direction, a metre long.
local function dodge(toX, toZ)
    dodges = dodges + 1
    for _ = 1, 2 do
        side = -side
        local asideX, asideZ = aside(toX, toZ)
        local hasGround = true
        for far = 0.7, 2.1, 0.7 do                      -- metres
            hasGround = hasGround and ground.below(hero.x + far * asideX, hero.y + ground.step, hero.z + far * asideZ, 1)
        end
        if hasGround then
            dodgesFor = 0.5
            return
        end
    end
end

-- Whether a place lies in the cell of the map where she stands: cells are a metre wide.
local function isInHerCell(x, z) return math.floor(x) == math.floor(hero.x) and math.floor(z) == math.floor(hero.z) end

-- Whether somebody beside her may stand in her way: whoever gives way doesn't, nor does he whom she visits.
local function isInWay(other)
    if other.givesWay or visit and other == visit.where() then return false end
    return distance.isWithin(other, hero, besideHer) and math.abs(other.y - hero.y) < 1.7
end

local triesBeforeFar <const> = 5                        -- in vain, before she goes a long way round: whoever walks has gone on by then

-- She takes a way that keeps clear of those who stand beside her; false if none does.
local function avoidOthers()
    local cells, metresBefore = {}, metresLeft()
    for _, other in ipairs(hero.others) do
        if isInWay(other) then
            for number = 0, 8 do                        -- nine places: his own, and those half a metre from it
                local x, z = other.x + number % 3 / 2 - 0.5, other.z + number // 3 / 2 - 0.5
                if not isInHerCell(x, z) then cells[#cells + 1] = { x = x, y = other.y, z = z } end
            end
        end
    end
    TqSpace.SyncAirWallPoints(cellGroup, cells, true)
    keepsClear = #cells > 0
    if keepsClear then find(goal) end                   -- if it finds no such way, "keepsClear" is false again
    local isFar = keepsClear and metresLeft() > longestDetour * metresBefore + metresOfDetour
    if isFar and dodges < triesBeforeFar then keepsClear = false end
    if keepsClear then dodges = 0 end
    return keepsClear
end

-- She has reached a point of the way. The rest of a long way is worked out only now that she gets there.
local function passPoint()
    if not isWorkedOut(nextPoint + 1) then return findOrStay() end
    nextPoint = nextPoint + 1
    nearestToPoint, secondsStuck = math.huge, 0
    ways.number = ways.number + 1
end

-- Which way she goes now, along x and z, up to 1 long; nothing without a way.
-- "right" and "ahead" are what the keys say: a player who uses them needs no way.
function ways.lead(delta, right, ahead)
    if right ~= 0 or ahead ~= 0 then return ways.stop() end
    if not goal then return end
    local to = visit and visit.where()
    if to and farFrom(to) < visit.within then return dropWay() end       -- at each step: in a long frame she would run into him
    local x, _, z = pointAt(nextPoint)
    local dx, dz = x - hero.x, z - hero.z
    local far = math.sqrt(dx * dx + dz * dz)
    if dodgesFor > 0 then
        dodgesFor = dodgesFor - delta
        return aside(dx / far, dz / far)
    end
    secondsStuck = secondsStuck + delta
    if far < nearestToPoint - 0.1 then nearestToPoint, secondsStuck = far, 0 end
    local isLast = nextPoint == points[1]
    local isExact = isWorkedOut(nextPoint)              -- else there may be a wall before the point
    if secondsStuck > secondsBlocked then
        local isAsNearAsPossible = isLast and far < takenWithin
        if isAsNearAsPossible or not isExact then return dropWay() end
        if dodges >= 2 and avoidOthers() then return 0, 0 end
        dodge(dx / far, dz / far)
        findOrStay()
        return 0, 0
    end
    local isTaken = secondsStuck > secondsUntilTaken and far < takenWithin and isExact and not isLast
    if far < atPoint or isTaken then
        if isLast then return dropWay() end
        passPoint()
        return 0, 0
    end
    if isLast and far < hidesRingWithin then ring:Hide() end
    local speed = isLast and math.max(0.25, math.min(1, far / slowsWithin)) or 1
    return dx / far * speed, dz / far * speed
end

function ways.close() TqSpace.ClearData() end

return ways
