-- Moments in which the camera isn't behind her: it looks at her and whoever speaks with her, at what she has found, at a lantern that is lit,
-- at the whole town.
--     moments.listen(place, seconds, light, isNew)     to somebody who speaks for so long; light: his lantern, if it is near; isNew: it is lit now
--     hero.wave(moments.meet(seconds), seconds)        at her, who holds up what she has found; gives where she has to look
--     moments.show(light, across)                      at a lantern out of the picture that is lit now
--     moments.gaze(seconds, done)                      at the whole town, from the water; then calls done()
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
local secondsUntilLit <const> = 0.3                     -- from then until it is lit
local secondsLit <const> = 2                            -- for which it is then seen to burn
local secondsOfFlare <const> = 0.7                      -- in which nothing ends a moment with a lantern that is lit
local driftASecond <const> = 1.5                        -- degrees that the camera comes round, so that such a picture lives
local secondsBetweenLooks <const> = 0.1                 -- at what is in its way
local chestHeight <const> = 1.3                         -- metres
-- Metres: room for the camera and a free view are looked for so much higher than it then is. Up there low walls and crates are less in the way.
local searchedHigher <const> = 0.2
local degreesPastCamera <const> = 25

-- ---- those that lead the camera ----

-- Since: seconds since it began. Seconds: how long it lasts. SecondsHeld: for how long nobody leads her meanwhile. Drift: degrees a second that the
-- camera comes round. Ahead: where she looks, if she holds something up. IsFar: it looks at something of which she is no part.
local moment = {}
moment.__index = moment

function moment:isHeld() return self.since < self.secondsHeld end

function moment:leave() eye.comeBack(0) end

local function turnAway(self) eye.comeBack(self.isFar and 0 or 0.8) end

-- A click ends it at once; but while a lantern is lit, only as soon as that has been seen.
function moment:goOn()
    if self:isHeld() and not self.ahead then self.seconds = self.secondsHeld else turnAway(self) end
    return true
end

-- With what she holds up she looks a little past the camera, also while it comes round her: else her arm would be before her face.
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

-- While she sees the whole town. Seconds: how many are left. EndsBelow: a click ends it only when fewer than that are left; before, nobody has seen
-- the town, and the click was meant for something else.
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

-- Which way the camera comes round, in degrees a second: to the side where nothing comes between, or not at all. What fades in the middle of a talk
-- is seen more than he who speaks.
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

local latest                                            -- the moment that began last; it still leads while she has a partner, or "eye.light" is there

-- Looks at a point for a while, and gives whether it does: not while another camera is on.
--     middle           the point; the middle of the picture is lower by "searchedHigher"
--     away             metres from there to the camera
--     yaws             the directions in which the camera may look, in degrees, the best first
--     places           of those who have to be seen
--     seconds          how long it lasts
--     light, isNew     the place of a lantern that belongs in the picture, if there is one, and whether it is lit now
--     isFar            she is no part of it: it is shown at once, the camera doesn't fly there
-- Another moment may lead already: whoever speaks next is looked at next.
local function beginMoment(wanted)
    if not eye.isFollowing() then return false end
    local places, light, isNew, isFar = wanted.places, wanted.light, wanted.isNew, wanted.isFar
    local yaw, pitch, isLightSeen = view.choose(wanted.middle, wanted.away, wanted.yaws, places, light, isNew)
    local away = view.roomBehind(wanted.middle, yaw, pitch, wanted.away)
    local middle = Vector3(wanted.middle.x, wanted.middle.y - searchedHigher, wanted.middle.z)
    local hasLight = isFar or isLightSeen
    local seconds = wanted.seconds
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
    -- Over: metres that the higher head is above that of somebody grown on the lower ground.
    local over = math.max(hero.y + looks.grown, place.y + place.body.height) - lowest - looks.grown
    local high, drop = lowest + over * 0.8 + headHeight + searchedHigher, over * 0.3   -- drop: how much lower the point is without a parapet under it
    local parapet = Physics.hit(Ray(Vector3(middle.x, high, middle.z), Vector3(0, -1, 0)), drop + 0.5, UT_Layer.MASK_GROUND)
    if parapet then drop = math.max(0, parapet.distance - 0.5) end
    return Vector3(middle.x, high - drop, middle.z), 3.1 + distance.between(hero, place) / 2 + over
end

-- The camera looks over that shoulder which is nearer to where it was, if both of them are seen from there. His lantern belongs in the picture when
-- it is lit meanwhile, and so does whoever sits beside him: "place.beside".
function moments.listen(place, seconds, light, isNew)
    if hero.partner == place and not isNew then         -- he goes on
        latest.seconds = latest.since + seconds
        return
    end
    local ahead = math.deg(math.atan(place.x - hero.x, place.z - hero.z))
    local side = bearing(ahead, eye.yaw) < 0 and -1 or 1
    local yaws, middle = {}, Vector3((hero.x + place.x) / 2, (hero.y + place.y) / 2, (hero.z + place.z) / 2)
    for number, turn in ipairs { 66, -66, 88, -88, 45, -45, 112, -112 } do yaws[number] = ahead + side * turn end
    local from, away = frameTalk(place, middle)
    local places = { hero, place, middle, beside = place.beside, others = hero.others }
    if light and isNew then
        local off = Vector3(light.x - middle.x, 0.8, light.z - middle.z)
        local wider, farther = from + off * 0.35, away + off:length() * 0.55
        local _, _, hasLight, isClean = view.choose(wider, farther, yaws, places, light, isNew)
        if hasLight and isClean then from, away = wider, farther end
    end
    beginMoment { middle = from, away = away, yaws = yaws, places = places, seconds = seconds, light = light, isNew = isNew }
end

-- She turns to the camera: with the light, so that shadows fall behind her, but not from beyond her.
function moments.meet(seconds)
    local yaws, most = {}, 100                          -- most: degrees that the camera comes round towards the light
    local toLight = math.max(-most, math.min(most, bearing(eye.yaw, day.light)))
    for number, turn in ipairs { 0, 25, -25, 50, -50, 75, -75, 100, -100, 125, -125, 150, -150, 180 } do yaws[number] = eye.yaw + toLight + turn end
    local hand = { x = hero.x, y = hero.y + 0.45, z = hero.z }                   -- so much higher than a chest
    local hasBegun = beginMoment {
        middle = Vector3(hero.x, hero.y + 1.35, hero.z), away = 3.1,             -- from her boots to what she holds up
        yaws = yaws, places = { hero, hand }, seconds = seconds,
    }
    local ahead = lookPastCamera {}
    if hasBegun then latest.ahead, latest.secondsHeld = ahead, secondsOfFind end           -- who runs comes to rest
    return ahead
end

-- Across: the direction, in degrees, in which one sees the lantern's arm reach to the side; along the arm it would seem to stick to its post.
function moments.show(light, across)
    local yaws, ahead = {}, math.deg(math.atan(light.x - hero.x, light.z - hero.z))
    if math.cos(math.rad(across - ahead)) < 0 then across = across + 180 end
    for number, turn in ipairs { 0, 25, -25, 45, -45, 180, 155, -155, 135, -135 } do yaws[number] = across + turn end
    local below = { x = light.x, y = light.y - chestHeight, z = light.z }
    beginMoment {
        middle = light, away = 5.2, yaws = yaws, places = { below }, seconds = secondsUntilLit + secondsLit,
        light = light, isNew = true, isFar = true,
    }
end

-- Whether it has come to where a light is seen that is to be lit.
function moments.awaitsLight() return eye.light ~= nil and latest.since > latest.litAfter end

-- For so many seconds, or until a click, while nobody leads her.
function moments.gaze(seconds, done)
    figure.keepSeen(hero)
    eye.lead(setmetatable({ seconds = seconds, endsBelow = seconds - secondsOfTown, done = done }, town))
end

return moments
