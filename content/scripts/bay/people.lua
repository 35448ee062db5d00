-- Who else is in sight. The town is a world of its own, which knows who is where, also when nobody looks, and what the player has done;
-- "people/town.txt" says who lives there, and "bay.evening" what becomes of it. Here they come and go, each as a "bay.person", with a mark on the maps.
local hero, things, sight, person = require "bay.hero", require "bay.things", require "bay.sight", require "bay.person"
local looks, plates, eye, map = require "bay.looks", require "bay.plates", require "bay.eye", require "bay.map"
local coast, ground, day = require "bay.coast", require "bay.ground", require "bay.day"
local deeds, evening, folk, distance = require "bay.deeds", require "bay.evening", require "bay.folk", require "bay.distance"

local people = {}
local world                                             -- the town
-- The "bay.person" of each who is in sight, here his body; by what the town tells of him: his "neighbour".
local inSight = {}

-- ---- their marks on the maps ----

-- By "keyOf":
local marks = {}                                        -- whoever lives here has one, wherever he is
local atFeast = {}                                      -- where those stand who are at the feast while she is there

local function keyOf(who, which) return who .. which end

-- Nothing for other players.
local function lastSeen(who, which) return folk.of[who] and folk.of[who].lastSeen[which] end

-- Out of sight he is at the feast, or else where he lives or was seen last: she goes on to there, and sees him again on the way.
local function placeOf(mark)
    if mark.body then return mark.body.place end
    return atFeast[keyOf(mark.who, mark.which)] or lastSeen(mark.who, mark.which)
end

local function newMark(who, which)
    local mark = { who = who, which = which, transform = SceneObject("Mark of " .. who).transform }
    mark.dot = map.follow(mark.transform, function() return placeOf(mark) end)
    map.call(mark.dot, function() return mark.body and mark.body.plate:name() or plates.nameOf(who, which) end)
    return mark
end

-- It hangs on his body while he has one.
local function hangMark(mark)
    mark.transform:setParent(mark.body and mark.body.object.transform)
    local at = placeOf(mark)
    mark.transform.position = { at.x, at.y, at.z }
end

-- Somebody whom she knows stands there at the feast; without a place he is in town again.
function people.attend(who, which, place)
    local key = keyOf(who, which)
    atFeast[key] = place
    if marks[key] then hangMark(marks[key]) end
end

local function drawMarks()
    for _, mark in pairs(marks) do map.draw(mark.dot, evening.dot(mark.who)) end
end

local function markAll()
    for _, friend in ipairs(folk.all) do
        for which in ipairs(friend.lastSeen) do
            local mark = newMark(friend.who, which)
            marks[keyOf(friend.who, which)] = mark
            hangMark(mark)
        end
    end
    drawMarks()
    deeds.follow(drawMarks)
end

-- ---- where she has arrived ----

local metresApart <const> = 0.7                         -- two who stand side by side
local secondsToSettle <const> = 3                       -- in which she finds out that somebody stands where she has arrived
local untilSettled = 0                                  -- what is left of these; each guest who comes begins them anew
local hasWalkedOn = true                                -- since she arrived
local letInAs                                           -- the name by which the town knows her
local begun                                             -- where she stood before it did

local function isFree(x, z)
    for _, body in pairs(inSight) do
        local isThere = (body.place.x - x) ^ 2 + (body.place.z - z) ^ 2 < metresApart ^ 2
        if isThere and math.abs(body.place.y - hero.y) < 2 then return false end
    end
    return true
end

-- Who arrives stands beside whoever is there. Two who arrive together both make room.
local function stepAside()
    if isFree(hero.x, hero.z) then return end
    for try = 1, 24 do
        local angle, far = math.random() * 2 * math.pi, metresApart * (1 + try / 6)
        local dx, dz = ground.slide(hero.x, hero.y, hero.z, math.sin(angle) * far, math.cos(angle) * far)
        local x, z = hero.x + dx, hero.z + dz
        local isWalkable = isFree(x, z) and TqSpace.IsWalkable(Vector3(x, hero.y, z))         -- not on a crate
        if isWalkable and hero.stand(x, hero.y, z, hero.face) then return end
    end
end

local function settle(delta)
    if hasWalkedOn or hero.titled or coast.isAway() then return end
    hasWalkedOn = hero.speed > 0.5
    if hasWalkedOn or untilSettled <= 0 then return end
    stepAside()                                         -- also in a frame that is longer than all of this
    untilSettled = untilSettled - delta
end

-- What the town keeps of her. What she had before it did comes along once.
local function recallLook()
    if world.Look == "" then
        looks.former()
        if world.IsShared then looks.draw() end
    else
        looks.recall(world.Look)
    end
    hero.figure:dress(looks.mine())
end

local function arrive()
    deeds.recall()                                      -- she may have played elsewhere
    if letInAs == world.Name then return end            -- after a lost line the town hears where she is, and what she has done meanwhile
    local hasWalked = not letInAs and not distance.isWithin(hero, begun, 1)         -- before the town has answered: she stays there
    letInAs, hasWalkedOn, untilSettled = world.Name, false, secondsToSettle
    day.recall()
    recallLook()
    if not world.IsKnown or hasWalked then return end
    hero.stayInTitle()
    coast.comeBack(world.X, world.Y, world.Z, world.Face)
end

-- ---- who comes and who goes ----

-- She walks round whoever lives there. Past other players she can squeeze, on a narrow pier too, but doesn't stay in their place.
local function keepApart()
    local others = {}
    for _, body in pairs(inSight) do others[#others + 1] = body.place end
    hero.passPeople(others)
end

-- Where they are whom she can help. Of several of a kind the first one counts, by whose name they go.
local function keepPlace(who)
    if not folk.of[who] then return end                 -- another player
    local first
    for _, body in pairs(inSight) do
        if body.who == who and (not first or body.plate.which < first.plate.which) then first = body end
    end
    evening.keepPlace(who, first and first.place)
end

local function addBody(neighbour)
    local body = person.new(neighbour, world, inSight)
    local mark = marks[keyOf(neighbour.Who, neighbour.Which)] or newMark(neighbour.Who, neighbour.Which)
    inSight[neighbour] = body
    mark.body, body.mark = body, mark
    hangMark(mark)
    if body.isPlayer then untilSettled = secondsToSettle end
    keepPlace(body.who)
    things.add(body)
    sight.add(body)
    keepApart()
end

local leaving = {}                                      -- those who have gone: "body", and how many "steps" are behind it

local function removeBody(neighbour)
    local body, seen = inSight[neighbour], lastSeen(neighbour.Who, neighbour.Which)
    local mark = body.mark
    if seen then seen.x, seen.y, seen.z = body.place.x, body.place.y, body.place.z end
    if mark.body == body then                           -- else he has come again already
        mark.body = nil
        if seen then hangMark(mark) else mark.transform.sceneObject:destroy() end
    end
    things.remove(body)
    sight.remove(body)
    body:depart()
    inSight[neighbour] = nil
    leaving[#leaving + 1] = { body = body, steps = 0 }
    keepPlace(body.who)
    keepApart()
end

-- What becomes of such a body, first of whoever went first: one step in each frame, or somebody who looks on would feel it.
local steps <const> = {
    function(body) body.plate:close() end,
    function(body) body.figure:disembody() end,
    function(body) body.figure:close() end,
}

local function takeApart()
    local first = leaving[1]
    first.steps = first.steps + 1
    if first.steps == #steps then table.remove(leaving, 1) end
    steps[first.steps](first.body)
end

-- Somebody comes and goes, far below, before anybody looks: whatever happens for the first time takes several times as long.
local function rehearse()
    local silent = { add = function() end, remove = function() end }
    local passer = {
        Who = "hero", Which = 1, Name = "", Look = "", X = hero.x, Y = hero.y - 50, Z = hero.z, Face = 0, Speed = 0, Changes = 0,
        Waved = silent, Dressed = silent,
    }
    addBody(passer)
    inSight[passer].figure:whenReady(function()
        if inSight[passer] then removeBody(passer) end
    end)
end

-- ---- the town ----

local leap <const> = 20                                 -- metres that nobody walks in a frame
local secondsToAnswer <const> = 0.5                     -- until the town has said who is there
local seenX, seenZ = 0, 0                               -- from where she sees them
local secondsThere = 0                                  -- for how long she has been there

local function textOf(name) return Asset.load("people/" .. name, TextAsset).text end

function people.init()
    begun = { x = hero.x, z = hero.z }
    world = TownWorld(textOf "town", textOf "weather", textOf "doors")
    deeds.keep(world)
    day.follow(world)
    looks.onChange = function(look) world.Look = look end
    things.onDoor = function(number, isOpen) world:Swing(number, isOpen) end
    world.DoorsChanged:add(function() things.recall(function(number) return world:IsOpen(number) end) end)
    world.Came:add(addBody)
    world.Left:add(removeBody)
    world.Arrived:add(arrive)
    markAll()
    for _ = 1, 4 do people.update(0) end                -- until all are there, before anybody looks
    rehearse()
end

-- Who sees the town from the water, as in the title, sees who is there, wherever she is.
local function tellTown(delta)
    local at = hero.titled or eye.isGazing() and hero.hasLeft(25) and hero.start or hero
    local hasLeapt = (at.x - seenX) ^ 2 + (at.z - seenZ) ^ 2 >= leap ^ 2
    secondsThere = hasLeapt and 0 or secondsThere + delta
    seenX, seenZ = at.x, at.z
    world:Update(delta, at.x, at.y, at.z, at.face or hero.face, hero.speed, at ~= hero)
end

function people.update(delta)
    for _ = 1, math.ceil(#leaving / 10) do takeApart() end           -- of a crowd that leaves at once, nobody stands about for seconds
    tellTown(delta)
    settle(delta)
end

function people.close()
    if world then world:Close() end
end

-- ---- what others ask ----

-- Whether all whom she would see where she is now can be seen.
function people.isWhole()
    for _, body in pairs(inSight) do
        if not body.figure.isReady then return false end
    end
    return secondsThere > secondsToAnswer
end

local function orderOf(body) return ("%s %3d %s"):format(body.who, body.neighbour.Which, body.neighbour.Name) end

-- Somebody in sight begins to talk: they have numbers by their names. False when nobody has this one.
function people.talk(number)
    local all = {}
    for _, body in pairs(inSight) do all[#all + 1] = body end
    table.sort(all, function(a, b) return orderOf(a) < orderOf(b) end)
    if all[number] then all[number]:greet() end
    return all[number] ~= nil
end

-- Whoever is in sight waves.
function people.cheer()
    for _, body in pairs(inSight) do body:wave() end
end

-- Guests, or those who live here.
function people.count(areGuests)
    local count = 0
    for _, body in pairs(inSight) do
        if body.isPlayer == areGuests then count = count + 1 end
    end
    return count
end

-- What shows other services of the town's server who the player is.
function people.signature() return world.Signature end
function people.name() return world.Name end

-- How things stand with the town, in a word, and the milliseconds there and back; and what she does to come in again.
function people.line() return world.Line, world.Ping end
function people.comeBack() world:Return() end

return people
