-- How a talk ends, and what the key for using things means after it. She listens to one at a time, and while he speaks the key says goodbye.
-- A press that comes just too late, when he has fallen silent, would greet him again. So the key does nothing then, until she does anything else.
--     partings.listen(tom.plate)        he speaks to her now; whoever spoke before falls silent
--     partings.leave(tom)               takes leave of him; false if there was no talk to end
--     partings.isLate(tom)              whether the key, which would greet him now, may still be meant for a talk that has ended
-- What they get is a thing of "bay.things". Whoever can speak has a "plate".
local hero, eye, distance = require "bay.hero", require "bay.eye", require "bay.distance"

local partings = {}
local hearsWithin <const> = 7                           -- metres: whoever goes farther hears no more of a talk
-- What counts as doing anything else after a talk:
local metresGone <const> = 0.5
local degreesTurned <const> = 20                        -- of the view, by the player's hand

local speaker                                           -- the plate of whoever has spoken to her last
local canLeave = false                                  -- the key says goodbye now
-- How the last talk has ended; nil once she has done anything else. It has
--     x, z      where she stood
--     yaw       where the view looked in the last frame
--     turned    how many degrees she has turned it since
--     isHis     whether he fell silent, and she didn't say goodbye
local parting

local function isSpeaking() return speaker ~= nil and speaker:alive() and speaker.speech > 0 end

-- Whether he has spoken to her last.
function partings.hasSpoken(thing) return thing.plate ~= nil and thing.plate == speaker end

-- Whether he speaks to her now.
function partings.isSpeaking(thing) return partings.hasSpoken(thing) and isSpeaking() end

-- With news, such as what he misses, he begins another talk at once.
local function isPartner(thing) return partings.hasSpoken(thing) and not thing.comesFirst end

function partings.listen(plate)
    if speaker ~= plate and isSpeaking() then speaker:hush() end
    speaker, parting = plate, nil
end

local function beginParting(isHis)
    canLeave = false
    parting = { x = hero.x, z = hero.z, yaw = eye.yaw, turned = 0, isHis = isHis }
end

-- She has heard enough.
function partings.endTalk()
    local speaks = isSpeaking()
    if speaks then speaker:hush() end
    if speaks or parting then beginParting(false) end
    return eye.goOn()
end

-- There is a talk to end until the camera is back from it.
function partings.leave(thing)
    local isInTalk = isPartner(thing) and (isSpeaking() or not eye.isHers())
    if isInTalk then partings.endTalk() end
    return isInTalk
end

-- Thing: what the key would be for at this moment, if there is anything.
function partings.isLate(thing) return parting ~= nil and (parting.isHis or thing ~= nil and isPartner(thing)) end

-- From now on the key is for what the hint says next.
function partings.forget() parting = nil end

-- It ends as soon as she has gone on, or looks elsewhere.
local function checkParting()
    local turnsView = eye.untouched == 0
    if turnsView then parting.turned = parting.turned + math.abs(eye.yaw - parting.yaw) end
    parting.yaw = eye.yaw
    if parting.turned > degreesTurned or not distance.isWithin(parting, hero, metresGone) then parting = nil end
end

-- In each frame, before the key is given a meaning.
function partings.update()
    if isSpeaking() and not distance.isWithin(speaker.head.position, hero, hearsWithin) then speaker:hush() end
    if canLeave and not isSpeaking() then beginParting(true)
    elseif parting then checkParting() end
end

-- Decides whether the key says goodbye from now on. Shown: the thing that it would be for otherwise, if there is any.
function partings.offer(isPlaying, shown)
    local isWithHim = eye.isListening or shown ~= nil and isPartner(shown)
    canLeave = isPlaying and isSpeaking() and isWithHim and not eye.isElsewhere()
end

function partings.canLeave() return canLeave end

return partings
