-- Moments in which the camera isn't behind her: it looks at her and whoever speaks with her, at what she has found, at a lantern that is lit,
-- at the whole town.
--     moments.listen(place, seconds, light, isNew)     to somebody who speaks for so long; light: his lantern, if it is near by, and whether it is lit now
--     hero.wave(moments.meet(seconds), seconds)        at her, who holds up what she has found; gives where she has to look
--     moments.show(light, across)                      at a lantern out of the picture that is lit now
--     moments.gaze(seconds, done)                      at the whole town, from the water; then calls
-- Each leads the camera from then on ("eye.lead") until it is over, she runs on, or the player ends it ("eye.goOn").
local eye, hero, view, figure, fades = require "bay.eye", require "bay.hero", require "bay.view", require "bay.figure", require "bay.fades"
local day, bearing, distance, looks = require "bay.day", require "bay.bearing", require "bay.distance", require "bay.looks"
local placeOf <const> = view.placeOf
local headHeight <const> = view.headHeight

local moments = {}
local secondsToCome <const> = 0.9                       -- until the camera is there
local secondsOfTown <const> = 2.4                       -- that nothing ends it while the town is seen to be lit,
local secondsOfFind <const> = 1.2                       -- or while she shows what she has found
local secondsOfThanks <const> = 2.5                     -- before a lantern out of the picture is looked at
local secondsUntilLit <const> = 0.3                     -- after that
local secondsLit <const> = 2                            -- for which one sees it then
local secondsOfFlare <const> = 0.7                      -- in which nothing ends a moment with a lantern that is lit
local driftASecond <const> = 1.5                        -- degrees that the camera comes round, so that such a picture lives
local secondsBetweenLooks <const> = 0.1                 -- at what is in its way
local chestHeight <const> = 1.3                         -- metres
local degreesPastCamera <const> = 25

-- ---- those that lead the camera ----

local moment = {}
moment.__index = moment

function moment:isHeld() return self.since < self.secondsHeld end

function moment:leave() eye.comeBack(0) end

local function turnAway(self) eye.comeBack(self.isFar and 0 or 0.8) end

function moment:goOn()
    if self:isHeld() and not self.ahead then self.seconds = self.secondsHeld else turnAway(self) end
    return true
end

-- So much past the camera she looks with what she holds up, also while it comes round her: else her arm would be before her face.
local function lookPastCamera(place)
    local angle = math.rad(eye.shown.yaw + degreesPastCamera)
    place.x, place.z = hero.x - math.sin(angle), hero.z - math.cos(angle)
    return place
end

function moment:lead(delta)
    self.since, self.untilClear = self.since + delta, self.untilClear - delta
    local runsOn = self.since > 0.4 and hero.speed > 0.5 and not self:isHeld()          -- she may have come running
    if self.since > self.seconds or runsOn then return turnAway(self) end
    if self.ahead then lookPastCamera(self.ahead) end
    local middle, yaw = self.middle, self.yaw + math.min(self.since, self.secondsOfDrift) * self.drift
    if self.untilClear <= 0 then
        self.untilClear = secondsBetweenLooks
        fades.clear(placeOf(middle, yaw, self.pitch, self.away), self.places)
    end
    return middle.x, middle.y, middle.z, yaw, self.pitch, self.away
end

-- While she sees the whole town. Before that has been seen, as in the dark before it, a click isn't meant for it.
local town = { isTown = true, isFar = true }
town.__index = town

function town:isHeld() return true end
function town:leave() self.seconds = 0 end

function town:goOn()
    if self.seconds <= 0 then return false end
    if self.seconds < self.endsBelow then self.seconds = 0 end
    return true
end

function town:lead(delta)
    self.seconds = self.seconds - delta
    if self.seconds > 0 then return end
    eye.lead(nil)
    self.done()
end

-- ---- how they begin ----

-- To the side where nothing comes between: what fades in the middle of a talk is seen more than he who speaks. Gives degrees in a second.
local function chooseDrift(middle, away, yaw, pitch, seconds, places)
    local function countBetween(turn)
        local count, lens = 0, placeOf(middle, yaw + turn, pitch, away)
        for _, place in ipairs(places) do count = count + #view.between(lens, place) end
        return count
    end
    local least = countBetween(0)
    for _, drift in ipairs { driftASecond, -driftASecond } do
        if countBetween(drift * seconds / 2) <= least and countBetween(drift * seconds) <= least then return drift end
    end
    return 0
end

local latest                                            -- moment, which leads as long as she has a partner, or there is a light

-- Whoever speaks next is looked at next. Of what is far off she is no part: the camera doesn't fly there.
local function beginMoment(middle, away, seconds, turns, places, isFar, light, isNew)
    if not eye.isFollowing() then return false end
    local yaw, pitch, hasLight = view.choose(middle, away, turns, places, light, isNew)
    away = view.roomBehind(middle, yaw, pitch, away)
    middle = Vector3(middle.x, middle.y - 0.2, middle.z)
    hasLight = isFar or hasLight
    if isNew and not hasLight then seconds = secondsOfThanks end         -- then the lantern is shown on its own
    local litAfter = isFar and secondsUntilLit or secondsToCome
    latest = setmetatable({
        middle = middle, away = away, yaw = yaw, pitch = pitch,
        places = places, partner = places[1] == hero and places[2] or nil,
        since = 0, seconds = seconds,
        secondsHeld = isNew and hasLight and litAfter + secondsOfFlare or 0,
        drift = chooseDrift(middle, away, yaw, pitch, seconds, places), secondsOfDrift = seconds,
        light = hasLight and light or nil, litAfter = litAfter,
        untilClear = 0, isFar = isFar,
    }, moment)
    figure.keepSeen(places[1], places[2], placeOf(middle, yaw, pitch, away), places.beside)
    eye.lead(latest, isFar and 0 or secondsToCome, { x = middle.x, y = middle.y, z = middle.z, yaw = yaw, pitch = pitch, away = away })
    return true
end

-- The point that is looked at in a talk, and from how far away: in the middle of both, but over a parapet that stands between them.
-- One of them may ride or stand some steps higher: both are in the picture from their feet on, with room for words.
local function frameTalk(place, middle)
    local lowest = math.min(hero.y, place.y)
    local over = math.max(hero.y + looks.grown, place.y + place.body.height) - lowest - looks.grown
    local high, drop = lowest + over * 0.8 + headHeight + 0.2, over * 0.3
    local parapet = Physics.hit(Ray(Vector3(middle.x, high, middle.z), Vector3(0, -1, 0)), drop + 0.5, UT_Layer.MASK_GROUND)
    if parapet then drop = math.max(0, parapet.distance - 0.5) end
    return Vector3(middle.x, high - drop, middle.z), 3.1 + distance.between(hero, place) / 2 + over
end

-- Over the shoulder that is nearer to where it was, if both are seen from there. His lantern belongs in the picture when it is lit meanwhile, as does whoever
-- sits beside him: place.beside.
function moments.listen(place, seconds, light, isNew)
    if hero.partner == place and not isNew then         -- he goes on
        latest.seconds = latest.since + seconds
        return
    end
    local ahead = math.deg(math.atan(place.x - hero.x, place.z - hero.z))
    local side = bearing(ahead, eye.yaw) < 0 and -1 or 1
    local turns, middle = {}, Vector3((hero.x + place.x) / 2, (hero.y + place.y) / 2, (hero.z + place.z) / 2)
    for number, turn in ipairs { 66, -66, 88, -88, 45, -45, 112, -112 } do turns[number] = ahead + side * turn end
    local from, away = frameTalk(place, middle)
    local places = { hero, place, middle, beside = place.beside, others = hero.others }
    if light and isNew then
        local off = Vector3(light.x - middle.x, 0.8, light.z - middle.z)
        local wider, farther = from + off * 0.35, away + off:length() * 0.55
        local _, _, hasLight, isClean = view.choose(wider, farther, turns, places, light, isNew)
        if hasLight and isClean then from, away = wider, farther end
    end
    beginMoment(from, away, seconds, turns, places, false, light, isNew)
end

-- She turns to the camera: with the light, so that shadows fall behind her, but not from beyond her.
function moments.meet(seconds)
    local turns, most = {}, 100
    local toLight = math.max(-most, math.min(most, bearing(eye.yaw, day.light)))
    for number, turn in ipairs { 0, 25, -25, 50, -50, 75, -75, 100, -100, 125, -125, 150, -150, 180 } do turns[number] = eye.yaw + toLight + turn end
    local hand = { x = hero.x, y = hero.y + 0.45, z = hero.z }                   -- so much higher than a chest
    local hasBegun = beginMoment(Vector3(hero.x, hero.y + 1.35, hero.z), 3.1, seconds, turns, { hero, hand })    -- from her boots to what she holds up
    local ahead = lookPastCamera {}
    if hasBegun then latest.ahead, latest.secondsHeld = ahead, secondsOfFind end           -- who runs comes to rest
    return ahead
end

-- Across: the view in which its arm reaches to the side; along the arm it would stick to its post.
function moments.show(light, across)
    local turns, ahead = {}, math.deg(math.atan(light.x - hero.x, light.z - hero.z))
    if math.cos(math.rad(across - ahead)) < 0 then across = across + 180 end
    for number, turn in ipairs { 0, 25, -25, 45, -45, 180, 155, -155, 135, -135 } do turns[number] = across + turn end
    local below = { x = light.x, y = light.y - chestHeight, z = light.z }
    beginMoment(light, 5.2, secondsUntilLit + secondsLit, turns, { below }, true, light, true)
end

-- Whether it has come to where a light is seen that is to be lit.
function moments.awaitsLight() return eye.light ~= nil and latest.since > latest.litAfter end

-- For so many seconds, or until a click, while nobody leads her.
function moments.gaze(seconds, done)
    figure.keepSeen(hero)
    eye.lead(setmetatable({ seconds = seconds, endsBelow = seconds - secondsOfTown, done = done }, town))
end

return moments
