-- Moments in which the camera isn't behind her: it looks at her and whoever speaks with her, at what she has found, at a lantern that is lit,
-- at the whole town.
--     moments.listen(place, seconds, light, isNew)     to somebody who speaks for so long; light: his lantern, if it is near; isNew: it is to be lit now
--     hero.wave(moments.showFind(seconds), seconds)    at her, who holds up what she has found; gives where she has to look
--     moments.show(light, across)                      at a lantern out of the picture that is lit now
--     moments.gaze(seconds, done)                      at the whole town, from the water; then calls done()
-- Each leads the camera from then on ("eye.lead") until it is over, she runs on, or the player ends it ("eye.goOn").
local eye, hero, view, sightline, fades = require "bay.eye", require "bay.hero", require "bay.view", require "bay.sightline", require "bay.fades"
local day, bearing, distance, looks = require "bay.day", require "bay.bearing", require "bay.distance", require "bay.looks"
local lensAt <const> = view.lensAt
local headHeight <const> = view.headHeight

local moments = {}
local secondsToCome <const> = 0.9                       -- until the camera is there
local secondsToGoBack <const> = 0.8                     -- until it is behind her again
local secondsOfTown <const> = 2.4                       -- for which no click ends the look at the whole town
local secondsOfFind <const> = 1.2                       -- for which running doesn't end the moment with what she has found; a click does
local secondsOfThanks <const> = 2.5                     -- before a lantern out of the picture is looked at
local secondsUntilLit <const> = 0.3                     -- from the first look at that lantern until it is lit
local secondsLit <const> = 2                            -- for which that lantern is seen to burn
local leastSecondsOfWords <const> = 0.6                 -- that must be left after such a look, or the camera doesn't come back to who speaks
local secondsOfFlare <const> = 0.7                      -- for which a lantern burns before anything ends the moment
local driftASecond <const> = 1.5                        -- degrees that the camera comes round, so that the picture lives
local secondsBetweenLooks <const> = 0.1                 -- at what is in the camera's way
local chestHeight <const> = 1.3                         -- metres over a place at which "view" looks for whoever stands there
local awayFromPerson <const> = 3.1                      -- metres from which somebody is seen from the feet on
-- Metres: room for the camera and a free view are looked for so much higher than the camera is in the end. Up there low walls are less in the way.
local searchedHigher <const> = 0.2
-- Of the way to a lantern: so far the point moves towards it, and the camera away from it, to have all in the picture.
local partToLight <const>, partFarther <const> = 0.35, 0.55
local degreesPastCamera <const> = 25                    -- between the camera and where she looks with what she holds up

-- ---- those that lead the camera ----

-- What a moment has:
--     middle, yaw, pitch, away                 the point in the middle of the picture, and from where the camera looks at it: degrees and metres
--     since, seconds                           seconds since it began, and for how many it lasts
--     secondsHeld                              for how many of them the player can't make her run
--     drift, secondsOfDrift                    degrees a second that the camera comes round, and for how long
--     places, untilClear                       of those who have to be seen, and seconds until what hides them fades
--     partner                                  whoever speaks with her, or the place of what she holds up
--     ahead                                    where she looks, if she holds something up
--     light, litAfter                          the place of a lantern in the picture, and after how many seconds it may be lit
--     isFar                                    she is no part of the picture
--     talk                                     the talk that this look has interrupted: the camera comes back to it if its partner still speaks
local moment = {}
moment.__index = moment

function moment:isHeld() return self.since < self.secondsHeld end

function moment:leave() eye.comeBack(0) end

local latest                                            -- the moment that the camera was given last; it still leads while "hero.partner" or "eye.light" is set

-- Lets a moment lead the camera, which comes to it in so many seconds.
local function giveCamera(self, seconds)
    latest = self
    local middle, places = self.middle, self.places
    sightline.keepSeen(places[1], places[2], lensAt(middle, self.yaw, self.pitch, self.away), places.beside)
    eye.lead(self, seconds, { x = middle.x, y = middle.y, z = middle.z, yaw = self.yaw, pitch = self.pitch, away = self.away })
end

-- For how many seconds the words of a talk will still be read.
local function secondsOfWords(talk)
    local body = talk and talk.partner and talk.partner.body
    return body and body.plate:alive() and body.plate.speech or 0
end

-- To her; or to a talk that a lantern has interrupted.
local function goBack(self)
    local seconds = secondsOfWords(self.talk)
    if seconds < leastSecondsOfWords or hero.speed > 0.5 then return eye.comeBack(self.isFar and 0 or secondsToGoBack) end
    self.talk.seconds = self.talk.since + seconds + 0.2
    giveCamera(self.talk, 0)
end

-- A click ends a moment at once; but while a lantern is lit, only as soon as the player has seen it burn.
function moment:goOn()
    self.talk = nil                                     -- the player wants to go on
    local isOfFind = self.ahead ~= nil                  -- she is held then, too, but there is no lantern
    if self:isHeld() and not isOfFind then self.seconds = self.secondsHeld else goBack(self) end
    return true
end

-- Moves a place to a metre from her, some degrees beside the way to the camera. There she looks with what she holds up: else her arm would be before her face.
local function putPastCamera(place)
    local angle = math.rad(eye.shown.yaw + degreesPastCamera)
    place.x, place.z = hero.x - math.sin(angle), hero.z - math.cos(angle)
    return place
end

function moment:lead(delta)
    self.since, self.untilClear = self.since + delta, self.untilClear - delta
    local runsOn = self.since > 0.4 and hero.speed > 0.5 and not self:isHeld()          -- she may have come running
    if self.since > self.seconds or runsOn then return goBack(self) end
    if self.ahead then putPastCamera(self.ahead) end
    local middle, yaw = self.middle, self.yaw + math.min(self.since, self.secondsOfDrift) * self.drift
    if self.untilClear <= 0 then
        self.untilClear = secondsBetweenLooks
        fades.clear(lensAt(middle, yaw, self.pitch, self.away), self.places)
    end
    return middle.x, middle.y, middle.z, yaw, self.pitch, self.away
end

-- The look at the whole town. Seconds: how many are left. Since: how long it lasts already. Done: what is called at the end.
local town = { isTown = true, isFar = true }
town.__index = town

function town:isHeld() return true end
function town:leave() self.seconds = 0 end

function town:goOn()
    if self.seconds <= 0 then return false end
    -- Before that, and while the picture is still dark, nobody has seen the town: the click was meant for something else.
    local isSeen = self.since > secondsOfTown and self.seconds < math.huge
    if isSeen then self.seconds = 0 end
    return true
end

-- Gives no place: the picture of the title shows the town ("eye.isGazing"), and the camera behind her stays there meanwhile.
function town:lead(delta)
    self.seconds, self.since = self.seconds - delta, self.since + delta
    if self.seconds > 0 then return end
    eye.lead(nil)
    self.done()
end

-- ---- how they begin ----

-- Which way the camera comes round, in degrees a second: to a side where no more things come between it and the places than at first, or not at all.
-- What fades in the middle of a talk is seen more than he who speaks.
local function chooseDrift(middle, away, yaw, pitch, seconds, places)
    local function countBetween(turn)
        local count, lens = 0, lensAt(middle, yaw + turn, pitch, away)
        for _, place in ipairs(places) do count = count + #view.between(lens, place) end
        return count
    end
    local least = countBetween(0)
    for _, drift in ipairs { driftASecond, -driftASecond } do
        if countBetween(drift * seconds / 2) <= least and countBetween(drift * seconds) <= least then return drift end
    end
    return 0
end

-- Looks at a point for a while, and gives whether it does: not while another camera is on.
--     point            the middle of the picture is lower than this by "searchedHigher"
--     away             metres from the point to the camera
--     yaws             the directions in which the camera may look, in degrees, the best first
--     places           of those who have to be seen
--     seconds          how long it lasts
--     light, isNew     the place of a lantern that belongs in the picture, if there is one, and whether it is lit now
--     isFar            she is no part of the picture: it is shown at once, the camera doesn't fly there
-- Another moment may lead already: whoever speaks next is looked at next.
local function beginMoment(wanted)
    if not eye.isFollowing() then return false end
    local places, light, isNew, isFar = wanted.places, wanted.light, wanted.isNew, wanted.isFar
    local yaw, pitch, isLightSeen = view.choose(wanted.point, wanted.away, wanted.yaws, places, light, isNew)
    local away = view.roomBehind(wanted.point, yaw, pitch, wanted.away)
    local middle = Vector3(wanted.point.x, wanted.point.y - searchedHigher, wanted.point.z)
    local hasLight = isFar or isLightSeen
    local seconds = wanted.seconds
    if isNew and not hasLight then seconds = secondsOfThanks end         -- "moments.show" follows, with the lantern alone
    local isLitHere = isNew and hasLight
    local litAfter = isFar and secondsUntilLit or secondsToCome
    local begun = setmetatable({
        middle = middle, away = away, yaw = yaw, pitch = pitch,
        places = places, partner = places[1] == hero and places[2] or nil,
        since = 0, seconds = seconds,
        secondsHeld = isLitHere and litAfter + secondsOfFlare or 0,
        drift = chooseDrift(middle, away, yaw, pitch, seconds, places), secondsOfDrift = seconds,
        light = hasLight and light or nil, litAfter = litAfter,
        untilClear = 0, isFar = isFar,
    }, moment)
    giveCamera(begun, isFar and 0 or secondsToCome)
    return true
end

-- The point that is looked at in a talk, and from how many metres away: between both of them, but over a parapet that stands there.
-- One of them may ride or stand some steps higher: both are in the picture from their feet on, with room for words.
local function frameTalk(place, between)
    local lowest = math.min(hero.y, place.y)
    local highest = math.max(hero.y + looks.grown, place.y + place.body.height)
    local extra = highest - lowest - looks.grown        -- metres that the picture has to be higher than for one grown person
    local top = lowest + extra * 0.8 + headHeight + searchedHigher       -- the highest that the point may be, over a parapet
    local drop = extra * 0.3                            -- metres from there down to the point without one: in the middle of the picture
    local overParapet = 0.5                             -- metres that the point is at least above one
    local parapet = Physics.hit(Ray(Vector3(between.x, top, between.z), Vector3(0, -1, 0)), drop + overParapet, UT_Layer.MASK_GROUND)
    if parapet then drop = math.max(0, parapet.distance - overParapet) end
    return Vector3(between.x, top - drop, between.z), awayFromPerson + distance.between(hero, place) / 2 + extra
end

-- The camera looks over that shoulder which is nearer to where it was, if both of them are seen from there. His lantern belongs in the picture when
-- it is lit meanwhile, and so does whoever sits beside him: "place.beside".
function moments.listen(place, seconds, light, isNew)
    if hero.partner == place and not isNew then         -- he goes on
        latest.seconds = latest.since + seconds
        return
    end
    local towardsHim = math.deg(math.atan(place.x - hero.x, place.z - hero.z))
    local side = bearing(towardsHim, eye.yaw) < 0 and -1 or 1            -- to which the camera looks past him now: -1 is left
    local yaws = {}
    for number, turn in ipairs { 66, -66, 88, -88, 45, -45, 112, -112 } do yaws[number] = towardsHim + side * turn end
    local between = Vector3((hero.x + place.x) / 2, (hero.y + place.y) / 2, (hero.z + place.z) / 2)
    local point, away = frameTalk(place, between)
    local places = { hero, place, between, beside = place.beside, others = hero.others }
    if light and isNew then
        -- From farther away, and with the point moved towards the lantern, all three may fit. The lantern counts as 0.8 metres above the point.
        local towardsLight = Vector3(light.x - between.x, 0.8, light.z - between.z)
        local widerPoint, widerAway = point + towardsLight * partToLight, away + towardsLight:length() * partFarther
        local _, _, hasLight, isClear = view.choose(widerPoint, widerAway, yaws, places, light, isNew)
        if hasLight and isClear then point, away = widerPoint, widerAway end
    end
    beginMoment { point = point, away = away, yaws = yaws, places = places, seconds = seconds, light = light, isNew = isNew }
end

-- She turns to the camera, which comes round by up to 100 degrees to look the way that the light falls: so shadows fall behind her.
function moments.showFind(seconds)
    local turnToLight = math.max(-100, math.min(100, bearing(eye.yaw, day.lightYaw)))
    local yaws = {}
    for number, turn in ipairs { 0, 25, -25, 50, -50, 75, -75, 100, -100, 125, -125, 150, -150, 180 } do yaws[number] = eye.yaw + turnToLight + turn end
    local find = { x = hero.x, y = hero.y + 0.45, z = hero.z }           -- what she holds up is so many metres above her chest
    local hasBegun = beginMoment {
        point = Vector3(hero.x, hero.y + 1.35, hero.z), away = awayFromPerson,   -- from her boots to what she holds up
        yaws = yaws, places = { hero, find }, seconds = seconds,
    }
    local ahead = putPastCamera {}
    if hasBegun then
        latest.ahead = ahead
        latest.secondsHeld = secondsOfFind              -- who runs comes to rest
    end
    return ahead
end

-- Across: the direction, in degrees, in which one sees the lantern's arm reach to the side; along the arm it would seem to stick to its post.
function moments.show(light, across)
    local towardsLight = math.deg(math.atan(light.x - hero.x, light.z - hero.z))
    local isFromBeyond = math.cos(math.rad(across - towardsLight)) < 0   -- the camera would look back at her from behind the lantern
    if isFromBeyond then across = across + 180 end
    local yaws = {}
    for number, turn in ipairs { 0, 25, -25, 45, -45, 180, 155, -155, 135, -135 } do yaws[number] = across + turn end
    local below = { x = light.x, y = light.y - chestHeight, z = light.z }          -- somebody there would have his chest at the light
    local talk = latest and latest.since > latest.seconds and latest or nil       -- not one that the player has ended
    local hasBegun = beginMoment {
        point = light, away = 5.2, yaws = yaws, places = { below }, seconds = secondsUntilLit + secondsLit,
        light = light, isNew = true, isFar = true,
    }
    if hasBegun then latest.talk = talk end
end

-- Whether the camera shows a lantern by now, so that it can be lit.
function moments.awaitsLight() return eye.light ~= nil and latest.since > latest.litAfter end

-- Lasts for so many seconds, or until a click. The player can't make her run meanwhile.
function moments.gaze(seconds, done)
    sightline.keepSeen(hero)
    eye.lead(setmetatable({ seconds = seconds, since = 0, done = done }, town))
end

return moments
