-- Somebody in sight: one who lives in the town, or another player. His figure glides to where the town has him. To "bay.things" and "bay.sight" he is
-- something that can be used and pointed at: she greets him, and he answers.
--     local tom = person.new(neighbour, world, inSight)
-- Neighbour: what the town tells of him. World: the town. InSight: the "bay.person" of each who is in sight.
local hero, partings, diary, figure = require "bay.hero", require "bay.partings", require "bay.diary", require "bay.figure"
local looks, sounds, plates, words = require "bay.looks", require "bay.sounds", require "bay.plates", require "bay.words"
local eye, moments, bearing, ground = require "bay.eye", require "bay.moments", require "bay.bearing", require "bay.ground"
local deeds, evening, tasks, folk = require "bay.deeds", require "bay.evening", require "bay.tasks", require "bay.folk"
local distance = require "bay.distance"

local person = {}
person.__index = person

local glideTime <const> = 0.2                           -- seconds that a figure glides to where the town says it is
local walksFrom <const> = 0.15                          -- metres a second: whoever is slower is seen to stand
local runsFrom <const> = 2.2                            -- metres a second as well
-- Metres a second at which the steps of an animation fit the ground:
local speedOfWalking <const> = 1.3
local speedOfRunning <const> = 4
local secondsToWave <const> = 2.2
local secondsToBeginWave <const> = 1                    -- after a greeting; whoever comes to a stand later doesn't wave any more
local secondsToPress <const> = 5                        -- for which he stays once the key greets him: the player has to read the hint first
local togetherWithin <const> = 2                        -- metres between friends who sit together
local degreesAside <const> = 45                         -- by which a mount turns away
local degreesOffWork <const> = 30                       -- from his work: farther off he would hammer, sweep or fish in the air
-- What he has in his hand during a talk, by what he works with: the same tool, held upright.
local upright <const> = { rod_wood = "rod-upright_wood", broom_wood = "broom-upright_wood" }
-- What shows over his head when somebody greets him.
local answers <const> = { keeper = "tea", friend = "note", child = "surprise", angler = "ask", lamplighter = "note" }

function person.new(neighbour, world, inSight)
    local who = neighbour.Who
    local isPlayer = who == "hero"
    local which = isPlayer and 1 or neighbour.Which     -- of several of a kind
    local look = isPlayer and looks.read(neighbour.Look) or looks.of(who, which)
    local ownFigure, size = figure.make(look), look.size or 1
    ownFigure.transform.position = { neighbour.X, neighbour.Y, neighbour.Z }
    local self = setmetatable({
        world = world, inSight = inSight, neighbour = neighbour, isPlayer = isPlayer,
        who = who,                                      -- as "people/town.txt" calls him; "hero" is another player
        figure = ownFigure, id = ownFigure.id, object = ownFigure.object, look = look, size = size,
        height = looks.height(look),                    -- metres up to what hovers over his head
        reach = 3.2,                                    -- metres from which she can greet him
        voice = (#who * 7 + who:byte(1) * 5) % 11 / 10, -- how high it is, from 0 to 1: always the same for those who are called the same
        face = nil,                                     -- where his figure looks, in degrees; none before the first frame
        mover = ownFigure.object:add(AutoSmoothPosition),
        -- Where his figure glides to. "townY" is the height that the town has told; y is where he really stands.
        goal = {},
        secondsOfGlide = 0,                             -- that are left
        lift = 0,                                       -- metres that he stands higher than the town knows: "person:tread"
        isPausing = false,                              -- whether he has interrupted his work, for a wave and for what he says
        secondsOfPause = 0,                             -- that are left of it even if he says nothing any more
        workFace = look.right and look.rests and folk.of[who].faces[which],           -- where he looks at his work, in degrees, if he has a tool
        wavesUntil = 0,                                 -- the time until which he may still begin to wave
        -- In degrees, if he rides:
        slope = 0,                                      -- how much the ground falls below his mount, from its tail to its head
        tilt = 0,                                       -- how much the mount is tilted by now
        turnsAway = 0,                                  -- how far the mount is to turn away from her while he speaks
        turned = 0,                                     -- how far it has turned by now
        comesFirst = false,                             -- whether he has news for her: then the key is for him before others
        secondsNear = 0,                                -- for which the key has greeted him: "isNear"
        -- "bay.things" sets these:
        isNear = false,                                 -- whether he would answer now
        isInView = false,                               -- whether the player sees him
        seen = 0,                                       -- the time at which nothing hid him last
    }, person)
    -- Where his figure is, for whoever goes there. "bay.hero" reads how much room he needs, and whether he gives way to her; "bay.sightline" whether he rides.
    self.place = { x = neighbour.X, y = neighbour.Y, z = neighbour.Z, room = ownFigure:room(), rides = look.mount ~= nil, givesWay = isPlayer, body = self }
    self.plate = plates.add(self.object, self.height, who, which)
    ownFigure.plate = self.plate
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
    self.neighbour.Waved:remove(self.onWaved)           -- else neighbour and listener, which know each other, would stay in memory for ever
    if self.isPlayer then self.neighbour.Dressed:remove(self.onDressed) end
    self.place.body = nil                               -- whoever still looks there finds nobody
    self.plate:hush()
end

-- ---- she greets him ----

-- What the key would do, as the hint says it: a name in "bay.words".
function person:says() return "greet" end

-- Called while she is on her way to him: the town lets him wait for her.
function person:askToWait() self.world:Approach(self.neighbour) end

-- The key was pressed, or he was clicked. While he speaks she says goodbye, else hello.
function person:use()
    -- While his lantern is still to be lit, a press only shortens what the camera shows; the one that began the talk doesn't count again.
    if evening.owesLight() and eye.looksOn then return partings.isOnePress() or eye.goOn() end
    if not partings.leave(self) then self:greet() end
end

-- Also called when she has come to him to greet him, even if he still speaks.
function person:greet()
    hero.wave(self.place)
    self.world:Greet(self.neighbour)
    if self.isPlayer then return moments.listen(self.place, 3) end           -- seconds: another player may not answer
    self:speak(tasks.greet(self.who, false, self.plate.which) or words.politely)
    diary.talked(self.who)
    deeds.add("greeted", 1)
end

-- Says something to her alone: others see only that he answers. If his lantern is to be lit by these words, the camera shows it.
function person:speak(text)
    partings.listen(self)
    self.place.beside = self:findFriend()
    local seconds = plates.timeFor(text)
    moments.listen(self.place, seconds + 0.2, evening.lantern(self.who))
    self.plate:say(text, seconds)
    if upright[self.look.right] then self.figure:wear("right", upright[self.look.right]) end
    if self.look.mount then self:turnMount() end
end

-- The place of a friend who sits beside him, if there is one: she meets both. Friends are called the same.
function person:findFriend()
    for _, other in pairs(self.inSight) do
        local isFriend = other.who == self.who and other ~= self and other.look.seat
        if isFriend and distance.isWithin(other.place, self.place, togetherWithin) then return other.place end
    end
end

-- His mount is to turn its head away from her, to the side to which it looks already.
function person:turnMount()
    local toHer = math.deg(math.atan(hero.x - self.place.x, hero.z - self.place.z))
    self.turnsAway = bearing(toHer, self.face or toHer) < 0 and -degreesAside or degreesAside
end

-- Somebody has greeted him, perhaps another player: all who are near see that he answers.
function person:answer()
    if self.isPlayer then self.plate:say(words.politely) else self.plate:feel(answers[self.who] or "heart") end
    sounds.greet(self.object, self.voice)
    self:wave()
end

-- Interrupts his work for a wave, and for what he says. Whoever rides, sits or has a tool in his hand doesn't wave, and only pauses.
function person:wave()
    self.isPausing, self.secondsOfPause = true, secondsToWave
    if self.look.mount or self.look.rests == "Sitting" then return end
    if self.look.right then return self.figure:play("Idle") end
    self.figure:play("Wave", 1, true)
    self.wavesUntil = Time.game + secondsToBeginWave
end

-- ---- each frame ----

-- Returns whether he has to be updated in the next frame, too; others are only in one of several frames. Most people stand about, and cost little.
function person:update(delta)
    local neighbour = self.neighbour
    local wasPausing = self.isPausing
    self.comesFirst = evening.eager[self.who]
    self.plate.wish = evening.moods[self.who]
    self:awaitKey(delta)
    self.secondsOfPause = self.secondsOfPause - delta
    self.isPausing = wasPausing and (self.secondsOfPause > 0 or self.plate.speech > 0)
    local isOff = self:isOffWork()
    self:holdTool(isOff)
    local changes = neighbour.Changes                   -- another number whenever he has moved or turned
    local hasChanged = changes ~= self.lastChanges
    self.lastChanges = changes
    if not hasChanged and not wasPausing and not self.isMoving then return self.isNear end
    local speed = neighbour.Speed
    self:moveLegs(speed, isOff)
    self:follow(speed)
    local isGliding = self:glide(delta)
    local isMountMoving = self.look.mount and self:moveMount(delta)
    self.isMoving = isGliding or isMountMoving
    return self:turn() or self.isNear
end

-- The town lets him wait for little more than a second at a time, so he is asked to once a second.
function person:awaitKey(delta)
    local before = self.secondsNear
    self.secondsNear = self.isNear and before + delta or 0
    local isNextSecond = self.secondsNear // 1 > before // 1
    if isNextSecond and self.secondsNear < secondsToPress then self:askToWait() end
end

-- Whether he has turned away from his work: then he doesn't do it, and holds his tool upright.
function person:isOffWork() return self.workFace and math.abs(bearing(self.workFace, self.neighbour.Face)) > degreesOffWork end

function person:holdTool(isOff)
    local tool = self.look.right
    if tool and self.plate.speech <= 0 then self.figure:wear("right", isOff and upright[tool] or tool) end
end

function person:moveLegs(speed, isOff)
    local ownFigure = self.figure
    if speed > runsFrom then ownFigure:play("Running0", speed / speedOfRunning / self.size)
    elseif speed > walksFrom then ownFigure:play("Walking", speed / speedOfWalking / self.size)
    elseif not self.isPausing then ownFigure:play(not isOff and self.look.rests or "Idle", 1)
    elseif ownFigure.state == "Walking" or ownFigure.state == "Running0" then   -- he was greeted in the middle of a step, and stands now
        if Time.game < self.wavesUntil then ownFigure:play("Wave", 1, true)
        else ownFigure:play("Idle", 1) end
    end
end

local halfMount <const> = 0.5                           -- metres from the middle of a mount to its head or tail
local spots <const> = 4                                 -- where the height of the ground is measured, below each half

-- How many degrees the ground falls below a mount from its tail to its head, and the mean height of the ground there. Stairs count as a slope.
local function slopeBelow(x, y, z, face)
    local sine, cosine = math.sin(math.rad(face)), math.cos(math.rad(face))
    -- Of the ground below one half. Side: 1 for the half with the head, -1 for that with the tail.
    local function meanHeight(side)
        local height, sum = y, 0
        for number = 1, spots do
            local along = side * halfMount * (number - 0.5) / spots
            height = ground.below(x + sine * along, height + ground.step, z + cosine * along, ground.step * 2) or height
            sum = sum + height
        end
        return sum / spots
    end
    local ahead, behind = meanHeight(1), meanHeight(-1)
    return math.deg(math.atan(behind - ahead, halfMount)), (ahead + behind) / 2          -- the middles of both halves are "halfMount" apart
end

-- Sets out for where the town has him by now.
function person:follow(speed)
    local neighbour, goal = self.neighbour, self.goal
    local x, y, z = neighbour.X, neighbour.Y, neighbour.Z
    if x == goal.x and y == goal.townY and z == goal.z then return end
    -- Another player's game tells how high she is, also in a jump. Only while she climbs stairs it tells the height of the next step already: so the
    -- ground is measured while she moves.
    local isPlayerAtRest = self.isPlayer and speed <= walksFrom
    if isPlayerAtRest then self.lift = 0 else self:tread(x, y, z) end
    goal.x, goal.y, goal.z = x, y + self.lift, z
    goal.townY = y
    if self.look.mount then self.slope, goal.y = slopeBelow(x, goal.y, z, neighbour.Face) end
    self.mover:Set(x, goal.y, z, glideTime)
    self.secondsOfGlide = glideTime * 2                 -- longer than the way takes, so that the frame in which he arrives counts, too
end

-- Finds the ground below him. The town knows slopes and no stairs, so he may stand a little higher or lower than it says. His footsteps sound like
-- that ground.
function person:tread(x, y, z)
    local floor, name = ground.below(x, y + ground.step, z, 2)
    local isAtFeet = floor and math.abs(floor - y) < ground.step
    self.lift = isAtFeet and floor - y or 0
    if floor then self.figure:tread(sounds.ground(name, floor)) end
end

-- Notes where his figure is on its way. Returns whether it glides on.
function person:glide(delta)
    if self.secondsOfGlide <= 0 then return false end
    self.secondsOfGlide = self.secondsOfGlide - delta
    local isOnWay = self.secondsOfGlide > 0
    local place = self.place
    local now = isOnWay and self.figure.transform.position or self.goal
    place.x, place.y, place.z = now.x, now.y, now.z
    return isOnWay
end

-- The value that comes next on the way to the wanted one. Part: how much of the way it goes, from 0 to 1.
local function approach(value, wanted, part)
    if math.abs(wanted - value) < 0.1 then return wanted end
    return value + (wanted - value) * math.min(1, part)
end

-- His mount turns away from her while he speaks, and tilts with the ground. Returns whether it has to go on with that.
function person:moveMount(delta)
    self.turned = approach(self.turned, self.plate.speech > 0 and self.turnsAway or 0, delta * 4)
    local tilt = approach(self.tilt, self.slope, delta * 8)
    if tilt ~= self.tilt and self.figure:lean(tilt) then self.tilt = tilt end       -- it can't lean until mount and rider are loaded
    return self.turned ~= 0 or self.tilt ~= self.slope
end

local angles <const> = { 0, 0, 0 }                      -- the same table each time: no frame makes a new one

-- Turns his figure to where he looks by now. Returns whether it had to turn, or its mount still tilts: then there may be more to do in the next frame.
function person:turn()
    local face = self.neighbour.Face + self.turned
    if math.abs(face - (self.face or math.huge)) <= 0.01 and self.tilt == self.slope then return false end
    self.face, angles[2] = face, face
    self.figure.transform.eulerAngles = angles
    return true
end

return person
