-- Who else is in sight. The town is a world of its own, which knows who is where, also when nobody looks, and what the player has done;
-- "people/town.txt" says who lives there, and "bay.evening" what becomes of it. Here they come and go, each as a "bay.person", with a mark on the maps.
local hero, things, sight, person = require "bay.hero", require "bay.things", require "bay.sight", require "bay.person"
local looks, plates, eye, map = require "bay.looks", require "bay.plates", require "bay.eye", require "bay.map"
local coast, ground, day = require "bay.coast", require "bay.ground", require "bay.day"
local deeds, evening, folk, distance = require "bay.deeds", require "bay.evening", require "bay.folk", require "bay.distance"

local people = {}
local world                                             -- the town
-- Who is in sight: inSight[neighbour] = body. A neighbour is what the town tells of somebody, and his body is a "bay.person".
local inSight = {}

-- Two values say who somebody of the town is: "who", such as "angler", and "which" of several who go by that name, from 1.

-- ---- their marks on the maps ----

-- By "keyOf(who, which)":
local marks = {}                                        -- of all who live here, wherever they are
local atFeast = {}                                      -- the places of those who stand at the feast while she is there

local function keyOf(who, which) return who .. which end

-- The place where somebody of the town was last seen; before that, where he lives. Nil for other players.
local function lastSeen(who, which) return folk.of[who] and folk.of[who].lastSeen[which] end

-- Where somebody's mark belongs: where he is, while he is in sight; else at the feast, or where he was last seen. If she goes there, she sees him again on
-- the way.
local function placeOf(mark)
    if mark.body then return mark.body.place end
    return atFeast[keyOf(mark.who, mark.which)] or lastSeen(mark.who, mark.which)
end

-- The mark of somebody new. It has a "body" while he is in sight.
local function newMark(who, which)
    local mark = { who = who, which = which, transform = SceneObject("Mark of " .. who).transform }
    mark.dot = map.follow(mark.transform, function() return placeOf(mark) end)
    map.call(mark.dot, function() return mark.body and mark.body.plate:name() or plates.nameOf(who, which) end)
    return mark
end

-- Puts a mark where it belongs. It moves along with his body while he has one.
local function placeMark(mark)
    mark.transform:setParent(mark.body and mark.body.object.transform)
    local place = placeOf(mark)
    mark.transform.position = { place.x, place.y, place.z }
end

-- "bay.guests" tells that somebody whom she knows stands at this place of the feast; without a place he is in town again.
function people.attend(who, which, place)
    local key = keyOf(who, which)
    atFeast[key] = place
    if marks[key] then placeMark(marks[key]) end
end

local function drawMarks()
    for _, mark in pairs(marks) do map.draw(mark.dot, evening.dot(mark.who)) end
end

local function markAll()
    for _, friend in ipairs(folk.all) do
        for which in ipairs(friend.lastSeen) do
            local mark = newMark(friend.who, which)
            marks[keyOf(friend.who, which)] = mark
            placeMark(mark)
        end
    end
    drawMarks()
    deeds.follow(drawMarks)
end

-- ---- where she has arrived ----

local metresApart <const> = 0.7                         -- between two who stand side by side
-- For so many seconds after she has arrived, or another player has come, she makes room for whoever stands where she does:
local secondsToSettle <const> = 3
local untilSettled = 0                                  -- how many of these seconds are left
local hasMovedOn = true                                 -- whether she has walked since she arrived: then she makes no room any more
local letInAs                                           -- the name by which the town knows her; nil until it has let her in
local firstPlace                                        -- where she stood when the game began

local function isFree(x, z)
    for _, body in pairs(inSight) do
        local isThere = (body.place.x - x) ^ 2 + (body.place.z - z) ^ 2 < metresApart ^ 2
        if isThere and math.abs(body.place.y - hero.y) < 2 then return false end
    end
    return true
end

-- Puts her beside whoever stands where she does, farther away with each try. Two who arrive together both do so.
local function stepAside()
    if isFree(hero.x, hero.z) then return end
    for try = 1, 24 do
        local angle, far = math.random() * 2 * math.pi, metresApart * (1 + try / 6)
        local dx, dz = ground.slide(hero.x, hero.y, hero.z, math.sin(angle) * far, math.cos(angle) * far)
        local x, z = hero.x + dx, hero.z + dz
        local isWalkable = isFree(x, z) and TqSpace.IsWalkable(Vector3(x, hero.y, z))         -- not on a crate
        local hasMoved = isWalkable and hero.stand(x, hero.y, z, hero.face)
        if hasMoved then return end
    end
end

local function settle(delta)
    if hasMovedOn or hero.titlePlace or coast.isAway() then return end
    hasMovedOn = hero.speed > 0.5
    if hasMovedOn or untilSettled <= 0 then return end
    stepAside()
    untilSettled = untilSettled - delta                 -- last, so that she steps aside even if a single frame takes all these seconds
end

-- Puts on her what the town has kept. If it has kept nothing, she gets what she chose in former versions of the game; in a shared town, anything.
local function recallLook()
    if world.Look == "" then
        looks.recallFormer()
        if world.IsShared then looks.chooseAny() end
    else
        looks.recall(world.Look)
    end
    hero.figure:dress(looks.mine())
end

-- The town has let her in: for the first time, again after a lost line, or by another name.
local function arrive()
    deeds.recall()                                      -- she may have played elsewhere
    if letInAs == world.Name then return end            -- after a lost line she stays where she is
    local hasWalked = not letInAs and not distance.isWithin(hero, firstPlace, 1)    -- she has set out before the town answered
    letInAs = world.Name
    hasMovedOn = false
    untilSettled = secondsToSettle
    day.recall()
    recallLook()
    if not world.IsKnown or hasWalked then return end
    hero.stayInTitle()
    coast.comeBack(world.X, world.Y, world.Z, world.Face)
end

-- ---- who comes and who goes ----

-- Tells "bay.hero" where others are. She walks round whoever lives here. Past other players, whose places say "givesWay", she can squeeze, on a narrow
-- pier too, but doesn't stay there.
local function keepApart()
    local others = {}
    for _, body in pairs(inSight) do others[#others + 1] = body.place end
    hero.passPeople(others)
end

-- Tells "bay.evening" where somebody is, so that she can help him. Of several who go by the same name it gets the first one in sight.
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
    placeMark(mark)
    if body.isPlayer then untilSettled = secondsToSettle end
    keepPlace(body.who)
    things.add(body)
    sight.add(body)
    keepApart()
end

-- Those who have gone out of sight, and whose bodies are still to be taken apart: "body", and how many steps of that are "done".
local leaving = {}

local function removeBody(neighbour)
    local body, lastPlace = inSight[neighbour], lastSeen(neighbour.Who, neighbour.Which)
    local mark = body.mark
    if lastPlace then lastPlace.x, lastPlace.y, lastPlace.z = body.place.x, body.place.y, body.place.z end
    if mark.body == body then                           -- else he has come again already, and has another body
        mark.body = nil
        if lastPlace then placeMark(mark) else mark.transform.sceneObject:destroy() end
    end
    things.remove(body)
    sight.remove(body)
    body:depart()
    inSight[neighbour] = nil
    leaving[#leaving + 1] = { body = body, done = 0 }
    keepPlace(body.who)
    keepApart()
end

-- How a body is taken apart. All of it in one frame would take so long that the player felt it.
local stepsApart <const> = {
    function(body) body.plate:close() end,
    function(body) body.figure:disembody() end,
    function(body) body.figure:close() end,
}

-- Takes the next step with the body of whoever went first.
local function takeApart()
    local first = leaving[1]
    first.done = first.done + 1
    if first.done == #stepsApart then table.remove(leaving, 1) end
    stepsApart[first.done](first.body)
end

-- Lets somebody come and go far below the ground, before the player sees anything: what happens for the first time takes several times as long.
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

local leap <const> = 20                                 -- metres: whoever has moved farther in a frame is at another place
local secondsToAnswer <const> = 0.5                     -- until the town has said who is at a place
local watchedX, watchedZ = 0, 0                         -- the place round which people are in sight
local secondsThere = 0                                  -- since that place last leapt

local function textOf(name) return Asset.load("people/" .. name, TextAsset).text end

function people.init()
    firstPlace = { x = hero.x, z = hero.z }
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
    for _ = 1, 4 do people.update(0) end                -- a town that runs in the game itself has then told of all who are in sight
    rehearse()
end

-- The place round which people are in sight: where she is. In the title, and while the camera shows the whole town, it is in the town, wherever she is.
local function placeWatched()
    if hero.titlePlace then return hero.titlePlace end
    if eye.isGazing() and hero.hasLeft(25) then return hero.start end                   -- 25 metres from there
    return hero
end

-- Lets time pass in the town, and tells it where she is.
local function updateTown(delta)
    local place = placeWatched()
    local hasLeapt = (place.x - watchedX) ^ 2 + (place.z - watchedZ) ^ 2 >= leap ^ 2
    secondsThere = hasLeapt and 0 or secondsThere + delta
    watchedX, watchedZ = place.x, place.z
    local onlyWatches = place ~= hero
    world:Update(delta, place.x, place.y, place.z, place.face or hero.face, hero.speed, onlyWatches)
end

function people.update(delta)
    for _ = 1, math.ceil(#leaving / 10) do takeApart() end              -- more of them at once if a crowd leaves, or some would stand about for seconds
    updateTown(delta)
    settle(delta)
end

function people.close()
    if world then world:Close() end
end

-- ---- what others ask ----

-- Whether the town has said who is in sight, and the bodies of all of them are seen.
function people.isWhole()
    for _, body in pairs(inSight) do
        if not body.figure.isReady then return false end
    end
    return secondsThere > secondsToAnswer
end

local function sortKey(body) return ("%s %3d %s"):format(body.who, body.neighbour.Which, body.neighbour.Name) end

-- She greets one of those in sight, by his number in the order of their names. False if nobody has this number.
function people.talk(number)
    local all = {}
    for _, body in pairs(inSight) do all[#all + 1] = body end
    table.sort(all, function(a, b) return sortKey(a) < sortKey(b) end)
    if all[number] then all[number]:greet() end
    return all[number] ~= nil
end

-- Whoever is in sight waves.
function people.cheer()
    for _, body in pairs(inSight) do body:wave() end
end

-- How many are in sight: of other players, or of those who live here.
function people.count(arePlayers)
    local count = 0
    for _, body in pairs(inSight) do
        if body.isPlayer == arePlayers then count = count + 1 end
    end
    return count
end

-- What proves to other services of the town's server who the player is.
function people.signature() return world.Signature end

-- By which name the town knows her; empty in a town of her own.
function people.name() return world.Name end

-- How the connection to the town is, in a word, and the milliseconds that a message takes there and back.
function people.line() return world.Line, world.Ping end

-- She wants to come in again, after she has lost the connection.
function people.comeBack() world:Return() end

return people
