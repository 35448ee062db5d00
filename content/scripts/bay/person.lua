-- Somebody in sight: one who lives in the town, or another player. His figure glides to where the town has him. To "bay.things" and "bay.sight" he is
-- something that can be used and pointed at: she greets him, and he answers.
--     local tom = person.new(neighbour, world, inSight)          what the town tells of him, the town, and all who are in sight
local hero, partings, diary, figure = require "bay.hero", require "bay.partings", require "bay.diary", require "bay.figure"
local looks, sounds, plates, words = require "bay.looks", require "bay.sounds", require "bay.plates", require "bay.words"
local eye, moments, bearing, ground = require "bay.eye", require "bay.moments", require "bay.bearing", require "bay.ground"
local deeds, evening, tasks, folk = require "bay.deeds", require "bay.evening", require "bay.tasks", require "bay.folk"
local distance = require "bay.distance"

local person = {}
person.__index = person

local glideTime <const> = 0.2                           -- seconds that a figure glides to where the town says it is
-- Metres a second, from which on his legs do:
local walks <const> = 0.15
local runs <const> = 2.2
local secondsToWave <const> = 2.2
local secondsToBeginWave <const> = 1                    -- after a greeting, if he had to stop for it
local togetherWithin <const> = 2                        -- metres between friends who sit together
local degreesAside <const> = 45                         -- by which a mount turns away
local degreesOffWork <const> = 30                       -- from his work: farther off he would hammer, sweep or fish in the air
local upright <const> = { rod_wood = "rod-upright_wood", broom_wood = "broom-upright_wood" }          -- how tools are held during a talk
-- What shows over his head when somebody greets him.
local answers <const> = { keeper = "tea", friend = "note", child = "surprise", angler = "ask", lamplighter = "note" }

-- "Face" is where his figure looks, in degrees; none before the first frame. "ComesFirst": he has news for her.
function person.new(neighbour, world, inSight)
    local who = neighbour.Who
    local isPlayer = who == "hero"
    local which = isPlayer and 1 or neighbour.Which
    local look = isPlayer and looks.read(neighbour.Look) or looks.of(who, which)
    local shown, size = figure.make(look), look.size or 1
    shown.transform.position = { neighbour.X, neighbour.Y, neighbour.Z }
    local self = setmetatable({
        world = world, inSight = inSight, neighbour = neighbour, isPlayer = isPlayer,
        who = who,                                      -- as "people/town.txt" calls him; "hero" is another player
        figure = shown, id = shown.id, object = shown.object, look = look, size = size,
        height = looks.height(look), reach = 3.2,
        voice = (#who * 7 + who:byte(1) * 5) % 11 / 10, -- how high it is, from 0 to 1: always the same for those who are called the same
        mover = shown.object:add(AutoSmoothPosition),
        goal = {}, glides = 0,                          -- where his figure glides to, and for how many seconds
        lift = 0,                                       -- metres that he stands higher than the town knows: "person:tread"
        pausesFor = 0,                                  -- seconds until he goes on with his work
        workFace = look.right and look.rests and folk.of[who].faces[which],           -- where he looks at that, in degrees, if he has a tool for it
        wavesUntil = 0,                                 -- when it is too late for a wave that his steps have held up
        slope = 0, tilt = 0,                            -- degrees that the ground falls below his mount, and those that it has taken on
        turnsAway = 0, reined = 0,                      -- degrees that it turns while he speaks, and by how many it has
        -- "bay.things" notes what it finds out:
        isNear = false,                                 -- whether he would answer now
        isInView = false, seen = 0,                     -- whether the player sees him, and when nothing hid him last
    }, person)
    -- Where his figure is, for whoever goes there.
    self.place = { x = neighbour.X, y = neighbour.Y, z = neighbour.Z, room = shown:room(), givesWay = isPlayer, body = self }
    self.plate = plates.add(self.object, self.height, who, which)
    shown.plate = self.plate
    if isPlayer then self.plate:call(neighbour.Name) end
    self:followNeighbour()
    return self
end

function person:followNeighbour()
    self.onWaved = function() self:answer() end
    self.onDressed = function() self.figure:dress(looks.read(self.neighbour.Look)) end
    self.neighbour.Waved:add(self.onWaved)
    if self.isPlayer then self.neighbour.Dressed:add(self.onDressed) end
end

-- He goes out of sight.
function person:depart()
    self.neighbour.Waved:remove(self.onWaved)           -- listeners know their neighbour, who knows them: neither would ever leave the memory
    if self.isPlayer then self.neighbour.Dressed:remove(self.onDressed) end
    self.place.body = nil                               -- whoever still looks there finds nobody
    self.plate:hush()                                   -- and hears nothing more
end

-- ---- she greets him ----

function person:says() return "greet" end

-- She is on her way to him.
function person:askToWait() self.world:Approach(self.neighbour) end

-- While he speaks, that is a goodbye.
function person:use()
    if evening.owesLight() and eye.isListening then return eye.goOn() end
    if not partings.leave(self) then self:greet() end
end

-- Also what she does when she has come to him for that, whatever he still says.
function person:greet()
    hero.wave(self.place)
    self.world:Greet(self.neighbour)
    if self.isPlayer then return moments.listen(self.place, 3) end           -- another player may not answer
    self:speak(tasks.greet(self.who) or words.politely)
    diary.talked(self.who)
    deeds.add("greeted", 1)
end

-- To her alone: others see only that he answers. The camera finds his lantern, if this lights it.
function person:speak(says)
    partings.listen(self.plate)
    self.place.beside = self:findFriend()
    local seconds = plates.timeFor(says)
    moments.listen(self.place, seconds + 0.2, evening.lantern(self.who))
    self.plate:say(says, seconds)
    if upright[self.look.right] then self.figure:wear("right", upright[self.look.right]) end
    if self.look.mount then self:rein() end
end

-- Where somebody of the same name sits beside him: she meets both.
function person:findFriend()
    for _, other in pairs(self.inSight) do
        local isFriend = other.who == self.who and other ~= self and other.look.seat
        if isFriend and distance.isWithin(other.place, self.place, togetherWithin) then return other.place end
    end
end

-- His mount stops before its head is in her arms, and turns to the side that is nearer.
function person:rein()
    local ahead = math.deg(math.atan(hero.x - self.place.x, hero.z - self.place.z))
    self.turnsAway = bearing(ahead, self.face or ahead) < 0 and -degreesAside or degreesAside
end

-- Somebody has greeted him, or her: all who are near see the answer.
function person:answer()
    if self.isPlayer then self.plate:say(words.politely) else self.plate:feel(answers[self.who] or "heart") end
    sounds.greet(self.object, self.voice)
    self:wave()
end

-- Goes on with his work when he has waved, and spoken. Who rides, sits or has a tool in his hand only pauses: nobody waves a rod or a broom.
function person:wave()
    self.pausesFor = math.max(secondsToWave, self.plate.speech)
    if self.look.mount or self.look.rests == "Sitting" then return end
    if self.look.right then return self.figure:play("Idle") end
    self.figure:play("Wave", 1, true)
    self.wavesUntil = Time.game + secondsToBeginWave
end

-- ---- each frame ----

-- Gives whether he needs the next frame, too. Most stand about, and are asked nothing else.
function person:update(delta)
    local neighbour, hasPaused, known = self.neighbour, self.pausesFor > 0, self.lastChange
    self.comesFirst = evening.eager[self.who]
    self.plate.wish = evening.moods[self.who]
    self.pausesFor = math.max(0, self.pausesFor - delta)
    local isOff = self:isOffWork()
    self:holdTool(isOff)
    self.lastChange = neighbour.Changes
    if self.lastChange == known and not hasPaused and not self.isMoving then return self.isNear end
    local speed = neighbour.Speed
    self:moveLegs(speed, isOff)
    self:follow(speed)
    local glides, rides = self:glide(delta), self.look.mount and self:ride(delta)
    self.isMoving = glides or rides
    return self:turn() or self.isNear                   -- the town tells no oftener than that where the others are
end

-- Whoever works does so only while he faces it, and holds his tool upright otherwise.
function person:isOffWork() return self.workFace and math.abs(bearing(self.workFace, self.neighbour.Face)) > degreesOffWork end

function person:holdTool(isOff)
    local tool = self.look.right
    if tool and self.plate.speech <= 0 then self.figure:wear("right", isOff and upright[tool] or tool) end
end

function person:moveLegs(speed, isOff)
    local shown = self.figure
    if speed > runs then shown:play("Running0", speed / 4 / self.size)
    elseif speed > walks then shown:play("Walking", speed / 1.3 / self.size)
    elseif self.pausesFor == 0 then shown:play(not isOff and self.look.rests or "Idle", 1)
    elseif shown.state == "Walking" or shown.state == "Running0" then           -- greeted in the middle of a step
        if Time.game < self.wavesUntil then shown:play("Wave", 1, true)
        else shown:play("Idle", 1) end
    end
end

local halfMount <const> = 0.5                           -- metres from the middle of a mount to its feet, before and behind; and from one step to the next

-- How the ground falls below a mount from its tail to its head, in degrees, and how high its middle lies. Steps count as the slope that they make.
local function slopeBelow(x, y, z, face)
    local s, c = math.sin(math.rad(face)), math.cos(math.rad(face))
    local function meanHeight(way)
        local last, sum = y, 0
        for number = 1, 4 do
            local far = way * halfMount * (number - 0.5) / 4
            last = ground.below(x + s * far, last + ground.step, z + c * far, ground.step * 2) or last
            sum = sum + last
        end
        return sum / 4
    end
    local ahead, behind = meanHeight(1), meanHeight(-1)
    return math.deg(math.atan(behind - ahead, halfMount)), (ahead + behind) / 2
end

-- To where the town has him by now.
function person:follow(speed)
    local neighbour, goal = self.neighbour, self.goal
    local x, y, z = neighbour.X, neighbour.Y, neighbour.Z
    if x == goal.x and y == goal.townY and z == goal.z then return end
    if speed > walks or not self.isPlayer then self:tread(x, y, z) end
    goal.x, goal.y, goal.z, goal.townY = x, y + self.lift, z, y
    if self.look.mount then self.slope, goal.y = slopeBelow(x, goal.y, z, neighbour.Face) end
    self.mover:Set(x, goal.y, z, glideTime)
    self.glides = glideTime * 2                         -- the frame in which he arrives counts, too
end

-- The town knows slopes, and no steps: "lift" is how much higher he really stands. And it is heard on what he walks.
function person:tread(x, y, z)
    local floor, name = ground.below(x, y + ground.step, z, 2)
    self.lift = floor and math.abs(floor - y) < ground.step and floor - y or 0
    if floor then self.figure:tread(sounds.ground(name, floor)) end
end

-- "glide" and "ride" give whether there is more to come.
function person:glide(delta)
    if self.glides <= 0 then return false end
    self.glides = self.glides - delta
    local place = self.place
    local now = self.glides > 0 and self.figure.transform.position or self.goal           -- a frame may take longer than all of his way
    place.x, place.y, place.z = now.x, now.y, now.z
    return self.glides > 0
end

local function approach(value, wanted, part)
    return math.abs(wanted - value) < 0.1 and wanted or value + (wanted - value) * math.min(1, part)
end

function person:ride(delta)
    self.reined = approach(self.reined, self.plate.speech > 0 and self.turnsAway or 0, delta * 4)
    local tilt = approach(self.tilt, self.slope, delta * 8)
    if tilt ~= self.tilt and self.figure:lean(tilt) then self.tilt = tilt end
    return self.reined ~= 0 or self.tilt ~= self.slope
end

local angles <const> = { 0, 0, 0 }                      -- the same table each time: no frame makes a new one

-- Gives whether he isn't done with it.
function person:turn()
    local face = self.neighbour.Face + self.reined
    if math.abs(face - (self.face or math.huge)) <= 0.01 and self.tilt == self.slope then return false end
    self.face, angles[2] = face, face
    self.figure.transform.eulerAngles = angles
    return true
end

return person
