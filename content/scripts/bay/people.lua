-- Who else is in sight. The town is a world of its own, which knows who is where, also when nobody looks, and what the player has done;
-- "people/town.txt" says who lives there, and "bay.evening" what becomes of it. Here they get their bodies.
local hero, things, sight = require "bay.hero", require "bay.things", require "bay.sight"
local diary, figure, looks = require "bay.diary", require "bay.figure", require "bay.looks"
local sounds, plates, words = require "bay.sounds", require "bay.plates", require "bay.words"
local eye, moments, bearing = require "bay.eye", require "bay.moments", require "bay.bearing"
local map, coast, ground, day = require "bay.map", require "bay.coast", require "bay.ground", require "bay.day"
local deeds, evening, tasks, folk = require "bay.deeds", require "bay.evening", require "bay.tasks", require "bay.folk"

local people = {}
local world, arrived                                    -- by which name the town has let her in
local settles <const> = 3                               -- seconds in which she finds out that somebody stands where she has arrived,
local settling = false                                  -- from then on and from each guest who comes into sight, until she has taken a step
local bodies, talker = {}, nil                          -- and the plate of whoever has spoken to her last
local seenX, seenZ, since = 0, 0, 0                     -- from where she sees them, and for how many seconds she has been there
local leaving = {}                                      -- bodies of those who have gone
local marks = {}                                        -- on the maps, by who it is: whoever lives here has one, wherever he is
local attends = {}                                      -- where those stand who are at the feast while she is there
local moods <const> = { keeper = "tea", friend = "note", child = "surprise", angler = "ask", lamplighter = "note" }
local told <const> = 0.2                                -- seconds that a body glides to where the town says it is
local apart <const>, hears <const>, together <const>, beside <const> = 0.7, 7, 2, 45         -- metres; degrees
local leap <const>, answers <const> = 20, 0.5           -- metres that nobody walks in a frame; seconds until the town has said who is there
local long <const> = 0.5                                -- metres from the middle of a mount to its feet, before and behind; and from one step to the next
local upright <const> = { rod_wood = "rod-upright_wood", broom_wood = "broom-upright_wood" }          -- while they speak
local off <const> = 30                                  -- degrees that somebody turns from his work before he would hammer, sweep or fish in the air

-- How the ground falls below a mount from its tail to its head, in degrees, and how high its middle lies. Steps count as the slope that they make.
local function lean(x, y, z, face)
    local s, c = math.sin(math.rad(face)), math.cos(math.rad(face))
    local function mean(way)
        local last, sum = y, 0
        for number = 1, 4 do
            local far = way * long * (number - 0.5) / 4
            local floor = ground.below(x + s * far, last + ground.step, z + c * far, ground.step * 2)
            last = floor or last
            sum = sum + last
        end
        return sum / 4
    end
    local ahead, behind = mean(1), mean(-1)
    return math.deg(math.atan(behind - ahead, long)), (ahead + behind) / 2
end

-- She listens to one at a time.
function people.listen(plate)
    if talker and talker ~= plate and talker:alive() then talker:hush() end
    talker = plate
    things.listen(plate)
end

-- Whoever goes by the same name and sits beside him: she meets both.
local function friend(body, who)
    for neighbour, other in pairs(bodies) do
        local at, from = other.place, body.place
        if neighbour.Who == who and other ~= body and other.look.seat and (at.x - from.x) ^ 2 + (at.z - from.z) ^ 2 < together ^ 2 then return at end
    end
end

local function body(neighbour)
    local who = neighbour.Who
    local isPlayer = who == "hero"
    local voice, which = (#who * 7 + who:byte(1) * 5) % 11 / 10, isPlayer and 1 or neighbour.Which
    local look = isPlayer and looks.read(neighbour.Look) or looks.of(who, which)
    local one = figure.make(look)
    local object, size = one.object, look.size or 1
    object.transform.position = { neighbour.X, neighbour.Y, neighbour.Z }
    local mover, x, y, z, lift, level, walks, turn = object:add(AutoSmoothPosition), nil, nil, nil, 0, nil, 0, { 0, nil, 0 }
    local isTurning, changes = true, nil
    local wide, reined, slope, tilt = 0, 0, 0, 0        -- degrees that his mount stays turned away while he speaks, and now; of the ground, and of the mount
    local body = {
        object = object, figure = one, look = look, place = { x = neighbour.X, y = neighbour.Y, z = neighbour.Z, room = one:room() },
        height = 1.95 * size + (look.mount and 0.6 or 0), reach = 3.2, busy = 0,
    }
    body.plate, body.place.body = plates.add(object, body.height, who, which), body
    one.plate = body.plate
    local function change() one:dress(looks.read(neighbour.Look)) end
    if isPlayer then
        body.plate:call(neighbour.Name)
        neighbour.Dressed:add(change)
    end
    function body:says() return "greet" end
    -- She is on her way to him.
    function body:wait() world:Approach(neighbour) end
    -- Nothing until it is there: what he works with reaches as far as her.
    local function hold(name)
        if one.look.right == name then return end
        one:wear("right", nil)
        one:wear("right", name)
    end
    function body:use()
        if evening.owesLight() and eye.isListening then return eye.goOn() end
        if things.leave(self) then return end
        hero.wave(self.place)
        world:Greet(neighbour)
        if isPlayer then return moments.listen(self.place, 3) end            -- another player, who says something or doesn't
        local says = tasks.greet(who) or words.hero
        people.listen(self.plate)
        self.place.beside = friend(self, who)
        local seconds = 4 + #says * 0.05                -- bytes: a Chinese character says more than a letter; a slow picture shows them late
        moments.listen(self.place, seconds + 0.2, evening.lantern(who))
        self.plate:say(says, seconds)
        if upright[look.right] then hold(upright[look.right]) end
        if look.mount then
            local ahead = math.deg(math.atan(hero.x - self.place.x, hero.z - self.place.z))
            wide = bearing(ahead, turn[2] or ahead) < 0 and -beside or beside           -- it stops before its head is in her arms
        end
        diary.talked(who)
        deeds.add("greeted", 1)
    end
    local function answer()
        if isPlayer then body.plate:say(words.hero) else body.plate:feel(moods[who] or "heart") end
        body.busy = math.max(2.2, body.plate.speech)    -- goes on with his work when he has spoken
        sounds.greet(object, voice)
        if look.mount or look.rests == "Sitting" then return end
        if look.right then one:play("Idle") else one:play("Wave", 1, true) end         -- nobody waves a rod or a broom
    end
    neighbour.Waved:add(answer)

    -- Listeners know their neighbour, who knows them: neither would ever leave the memory.
    function body:forget()
        neighbour.Waved:remove(answer)
        if isPlayer then neighbour.Dressed:remove(change) end
    end
    local home = look.right and look.rests and folk.of[who].homes[which]             -- whoever works does so only while he faces it
    function body:update(delta)
        self.weight = evening.eager[who] and 0.02 or nil         -- also before the door that she stands at
        local isTurned = home and math.abs(bearing(home.face, neighbour.Face)) > off
        if look.right and self.plate.speech <= 0 then hold(isTurned and upright[look.right] or look.right) end
        local wasBusy = self.busy > 0
        self.busy = math.max(0, self.busy - delta)
        self.plate.wish = evening.moods[who]
        local known = changes
        changes = neighbour.Changes                     -- most stand about, and are asked nothing else
        if changes == known and walks <= 0 and not wasBusy and reined == 0 and tilt == slope then return self.isNear end
        local speed = neighbour.Speed
        if speed > 2.2 then one:play("Running0", speed / 4 / size)
        elseif speed > 0.15 then one:play("Walking", speed / 1.3 / size)
        elseif self.busy == 0 then one:play(not isTurned and look.rests or "Idle", 1)
        elseif one.state == "Walking" or one.state == "Running0" then one:play("Idle", 1) end         -- greeted in the middle of a step
        local place = self.place
        if x ~= neighbour.X or y ~= neighbour.Y or z ~= neighbour.Z then
            x, y, z = neighbour.X, neighbour.Y, neighbour.Z
            if speed > 0.15 then                        -- the town knows slopes, and no steps
                local floor, on = ground.below(x, y + ground.step, z, 2)
                lift = floor and math.abs(floor - y) < ground.step and floor - y or 0
                if floor then one:tread(sounds.ground(on, floor)) end
            end
            local floor = y + lift
            if look.mount then slope, floor = lean(x, floor, z, neighbour.Face) end
            mover:Set(x, floor, z, told)
            level, walks = floor, told * 2
        end
        if walks > 0 then
            walks = walks - delta
            local now = walks > 0 and object.transform.position or { x = x, y = level, z = z }       -- a frame may take longer than all of his way
            place.x, place.y, place.z = now.x, now.y, now.z
        end
        if look.mount then
            local wanted = self.plate.speech > 0 and wide or 0
            reined = math.abs(wanted - reined) < 0.1 and wanted or reined + (wanted - reined) * math.min(1, delta * 4)
            local now = math.abs(slope - tilt) < 0.1 and slope or tilt + (slope - tilt) * math.min(1, delta * 8)
            if now ~= tilt and one:lean(now) then tilt = now end
        end
        local face = neighbour.Face + reined
        isTurning = math.abs(face - (turn[2] or math.huge)) > 0.01 or tilt ~= slope
        if isTurning then
            turn[2] = face
            object.transform.eulerAngles = turn
        end
        return self.isNear or isTurning                 -- the town tells no oftener than that where the others are
    end
    return body
end

-- What becomes of such a body: one thing in each frame, or somebody who looks on would feel it.
local partings <const> = { function(body) body.plate:close() end, function(body) body.figure:disembody() end, function(body) body.figure:close() end }

local function part()
    local body = leaving[#leaving]
    body.parting = (body.parting or 0) + 1
    if body.parting == #partings then table.remove(leaving) end
    partings[body.parting](body)
end

-- She walks round whoever lives there. Past other players she can squeeze, on a narrow pier too, but doesn't stay in their place.
local function keepApart()
    hero.others = {}
    for neighbour, body in pairs(bodies) do
        hero.others[#hero.others + 1], body.place.givesWay = body.place, neighbour.Who == "hero"
    end
end

-- Who arrives stands beside whoever is there. Two who arrive together both make room.
local function stepAside()
    local function isFree(x, z)
        for _, body in pairs(bodies) do
            if (body.place.x - x) ^ 2 + (body.place.z - z) ^ 2 < apart ^ 2 and math.abs(body.place.y - hero.y) < 2 then return false end
        end
        return true
    end
    if isFree(hero.x, hero.z) then return end
    for try = 1, 24 do
        local angle, far = math.random() * 2 * math.pi, apart * (1 + try / 6)
        local dx, dz = ground.slide(hero.x, hero.y, hero.z, math.sin(angle) * far, math.cos(angle) * far)
        local x, z = hero.x + dx, hero.z + dz
        if isFree(x, z) and TqSpace.IsWalkable(Vector3(x, hero.y, z)) and hero.stand(x, hero.y, z, hero.face) then return end         -- not on a crate
    end
end

-- What the town keeps of her. What she had before it did comes along once.
local function recall()
    if world.Look == "" then looks.former() else looks.recall(world.Look) end
    if world.Look == "" and world.IsShared then looks.draw() end
    hero.figure:dress(looks.mine())
end

-- Of several of a kind the first one counts, by whose name they go.
local function place(who)
    local first
    for neighbour, body in pairs(bodies) do
        if neighbour.Who == who and (not first or body.plate.which < first.plate.which) then first = body end
    end
    evening.places[who] = first and first.place
end

-- Out of sight he is at the feast, or else where he lives or was seen last: she goes on to there, and sees him again on the way.
local function placeOf(mark)
    if mark.body then return mark.body.place end
    local home = folk.of[mark.who]
    return attends[mark.who .. mark.which] or home and home.homes[mark.which]
end

local function newMark(who, which)
    local mark = { who = who, which = which, transform = SceneObject("Mark of " .. who).transform }
    mark.dot = map.follow(mark.transform, function() return placeOf(mark) end)
    map.call(mark.dot, function() return mark.body and mark.body.plate:name() or plates.nameOf(who, which) end)
    return mark
end

-- It hangs on his body while he has one.
local function put(mark)
    mark.transform:setParent(mark.body and mark.body.object.transform)
    local at = placeOf(mark)
    mark.transform.position = { at.x, at.y, at.z }
end

-- Somebody whom she knows stands there at the feast; without a place he is in town again.
function people.attend(who, which, place)
    attends[who .. which] = place
    if marks[who .. which] then put(marks[who .. which]) end
end

local function come(neighbour)
    local one = body(neighbour)
    bodies[neighbour], one.mark = one, marks[neighbour.Who .. neighbour.Which] or newMark(neighbour.Who, neighbour.Which)
    one.mark.body = one
    put(one.mark)
    if settling and neighbour.Who == "hero" then settling = settles end
    place(neighbour.Who)
    things.add(bodies[neighbour])
    sight.add(bodies[neighbour])
    keepApart()
end

local function leave(neighbour)
    local home, at, mark = folk.of[neighbour.Who] and folk.of[neighbour.Who].homes[neighbour.Which], bodies[neighbour].place, bodies[neighbour].mark
    if home then home.x, home.y, home.z = at.x, at.y, at.z end
    if mark.body == bodies[neighbour] then              -- else he has come again already
        mark.body = nil
        if home then put(mark) else mark.transform.sceneObject:destroy() end
    end
    things.remove(bodies[neighbour])
    sight.remove(bodies[neighbour])
    bodies[neighbour]:forget()
    bodies[neighbour].place.body = nil                  -- whoever still looks there finds nobody
    bodies[neighbour].plate:hush()                      -- and hears nothing more
    leaving[#leaving + 1] = bodies[neighbour]
    bodies[neighbour] = nil
    place(neighbour.Who)
    keepApart()
end

-- Somebody comes and goes, far below, before anybody looks: whatever happens for the first time takes several times as long.
local function rehearse()
    local silent = { add = function() end, remove = function() end }
    local passer = { Who = "hero", Name = "", Look = "", X = hero.x, Y = hero.y - 50, Z = hero.z, Which = 1, Waved = silent, Dressed = silent }
    come(passer)
    bodies[passer].figure:whenReady(function() if bodies[passer] then leave(passer) end end)
end

function people.init()
    local function text(of) return Asset.load("people/" .. of, TextAsset).text end
    world = TownWorld(text "town", text "weather", text "doors")
    deeds.keep(world)
    day.follow(world)
    looks.onChange = function(text) world.Look = text end
    things.onDoor = function(number, isOpen) world:Swing(number, isOpen) end
    world.DoorsChanged:add(function() things.recall(function(number) return world:IsOpen(number) end) end)
    deeds.follow(function()
        for _, mark in pairs(marks) do map.draw(mark.dot, evening.dot(mark.who)) end
    end)
    world.Came:add(come)
    world.Left:add(leave)
    world.Arrived:add(function()
        deeds.recall()                                  -- she may have played elsewhere
        if arrived == world.Name then return end        -- after a lost line the town hears where she is, and what she has done meanwhile
        local isAshore = not arrived and hero.hasLeft(1)                     -- before the town has answered: she stays where she is by now
        arrived, settling = world.Name, settles
        day.recall()
        recall()
        if world.IsKnown and not isAshore then coast.comeBack(world.X, world.Y, world.Z, world.Face) end
    end)
    world.Mended:add(function(number) HotFixManager.ReqHotFixFile(number) end)
    for _, one in ipairs(folk.all) do
        for which in ipairs(one.homes) do
            local mark = newMark(one.who, which)
            marks[one.who .. which] = mark
            map.draw(mark.dot, evening.dot(one.who))
            put(mark)
        end
    end
    for _ = 1, 4 do people.update(0) end                -- until all are there, before anybody looks
    rehearse()
end

-- Whoever has gone on hears no more of it.
local function heed()
    if not talker then return end
    local at = talker:alive() and talker.speech > 0 and talker.head.position
    if at and (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 < hears ^ 2 then return end
    if at then talker:hush() end
    talker = nil
end

function people.update(delta)
    heed()
    for _ = 1, math.ceil(#leaving / 10) do part() end   -- of a crowd that leaves at once, nobody stands about for seconds
    local at = eye.isGazing() and hero.hasLeft(25) and hero.start or hero           -- who sees the town from the water sees who is there
    since = (at.x - seenX) ^ 2 + (at.z - seenZ) ^ 2 < leap ^ 2 and since + delta or 0
    seenX, seenZ = at.x, at.z
    world:Update(delta, at.x, at.y, at.z, hero.face, hero.speed)
    if not settling or coast.isAway() then return end
    if hero.speed > 0.5 then settling = false return end
    if settling > 0 then stepAside() end                -- also in a frame that is longer than all of this
    settling = settling - delta
end

-- Whether all whom she would see where she is now can be seen.
function people.isWhole()
    for _, body in pairs(bodies) do if not body.figure.isReady then return false end end
    return since > answers
end

-- Somebody in sight begins to talk: they have numbers by their names. False when nobody has this one.
function people.talk(number)
    local all = {}
    for neighbour, body in pairs(bodies) do all[#all + 1] = { neighbour.Who, body } end
    table.sort(all, function(a, b) return a[1] < b[1] end)
    if all[number] then all[number][2]:use() end
    return all[number] ~= nil
end

-- Whoever is in sight waves.
function people.cheer()
    for _, body in pairs(bodies) do if not body.look.mount and body.look.rests ~= "Sitting" then body.busy = 2.2; body.figure:play("Wave", 1, true) end end
end

-- What shows other services of the town's server who the player is.
function people.signature() return world.Signature end
function people.name() return world.Name end

-- How things stand with the town, in a word, and the milliseconds there and back; and what she does to come in again.
function people.line() return world.Line, world.Ping end
function people.comeBack() world:Return() end

-- Guests, or those who live here.
function people.count(areGuests)
    local count = 0
    for neighbour in pairs(bodies) do
        if (neighbour.Who == "hero") == areGuests then count = count + 1 end
    end
    return count
end

function people.close()
    if world then world:Close() end
end

return people
