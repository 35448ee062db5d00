-- How a talk ends, and what the key for using things does around that. She listens to one person at a time, and while he speaks the key says goodbye.
-- A press that comes just too late, when he has fallen silent, would greet him again. So in the moment after a talk the first press does nothing, unless she
-- has gone on or looks elsewhere by then. That moment is called a parting.
--     partings.listen(tom)              he speaks to her now; whoever spoke before falls silent
--     partings.leave(tom)               she says goodbye to him; false if there was no talk to end
--     partings.isLate(tom)              whether a press of the key, which would greet him now, may still be meant for the last talk
-- Tom is a thing of "bay.things"; other things can be passed, too. Only people have a "plate", with their name and their words.
local hero, eye, sightline, distance = require "bay.hero", require "bay.eye", require "bay.sightline", require "bay.distance"

local partings = {}
local secondsOfOnePress <const> = 0.8                   -- after a talk has begun: whoever presses twice in that time means one greeting
local hearsWithin <const> = 7                           -- metres: whoever goes farther hears no more of a talk
-- What ends a parting:
local longestParting <const> = 5                        -- seconds: whoever has read slowly still means the last talk,
local longestAfterGoodbye <const> = 1.2                 -- but nobody who has said goodbye already,
local metresGone <const> = 0.5                          -- or she has gone on farther than this,
local degreesTurned <const> = 20                        -- or the player has turned the view further than this

local speaker                                           -- the plate of whoever has spoken to her last
local placeOfSpeaker                                    -- where he stands
local beganAt = 0                                       -- "Time.game" when he began
local canLeave = false                                  -- whether the key says goodbye now: "partings.offer" finds it out in each frame
-- The parting that goes on now, or nil. It has
--     began       "Time.game" when the talk ended
--     x, z        where she stood then
--     turned      what "eye.turnedInAll" was then
--     fellSilent  whether he fell silent by himself; false if she said goodbye
local parting

local function isAnybodySpeaking() return speaker ~= nil and speaker:alive() and speaker.speech > 0 end

-- Whether he is the one who has spoken to her last.
function partings.hasSpoken(thing) return thing.plate ~= nil and thing.plate == speaker end

-- Whether he speaks to her now.
function partings.isSpeaking(thing) return partings.hasSpoken(thing) and isAnybodySpeaking() end

-- Whether somebody else speaks to her now.
function partings.isOtherSpeaking(thing) return isAnybodySpeaking() and not partings.hasSpoken(thing) end

-- Whether her talk is with him, or the last one was. Not if he has news for her, such as what he misses: then the key begins another talk at once.
local function isPartner(thing) return partings.hasSpoken(thing) and not thing.comesFirst end

function partings.listen(thing)
    if speaker ~= thing.plate and isAnybodySpeaking() then speaker:hush() end
    speaker, placeOfSpeaker, parting = thing.plate, thing.place, nil
    beganAt = Time.game
end

local function beginParting(fellSilent)
    canLeave = false
    parting = { began = Time.game, x = hero.x, z = hero.z, turned = eye.turnedInAll, fellSilent = fellSilent }
end

-- She has heard enough. Returns what "eye.goOn" does: whether the camera had anything to come back from.
function partings.endTalk()
    local wasSpeaking = isAnybodySpeaking()
    if wasSpeaking then speaker:hush() end
    if wasSpeaking or parting then beginParting(false) end
    return eye.goOn()
end

-- Whether a press of the key, or a click, may still belong to the one that has begun the talk.
function partings.isOnePress() return Time.game - beganAt < secondsOfOnePress end

-- The key was pressed in a talk, or a click was meant for its partner.
function partings.press() if not partings.isOnePress() then partings.endTalk() end end

-- A talk can be ended until the camera is back from it, also when he has fallen silent already.
function partings.leave(thing)
    local isInTalk = isPartner(thing) and (isAnybodySpeaking() or not eye.isHers())
    if isInTalk then partings.press() end
    return isInTalk
end

-- Thing: what a press would be for otherwise; nil if there is nothing. After a goodbye a press is late only if it would greet the same one again.
function partings.isLate(thing)
    if not parting then return false end
    return parting.fellSilent or (thing ~= nil and isPartner(thing))
end

-- A late press has come, and done nothing. The next one does what the hint says.
function partings.forget() parting = nil end

-- Ends the parting after a moment, or as soon as she has gone on, or looks elsewhere. That the view comes round by itself after a talk doesn't count.
local function checkParting()
    local looksElsewhere = eye.turnedInAll - parting.turned > degreesTurned
    local longest = parting.fellSilent and longestParting or longestAfterGoodbye
    if Time.game - parting.began > longest or looksElsewhere or not distance.isWithin(parting, hero, metresGone) then parting = nil end
end

-- To be called in each frame, before "partings.offer".
function partings.update()
    if isAnybodySpeaking() and not distance.isWithin(speaker.head.position, hero, hearsWithin) then speaker:hush() end
    local hasFallenSilent = canLeave and not isAnybodySpeaking()        -- "canLeave" is still that of the last frame
    if hasFallenSilent then beginParting(true)
    elseif parting then checkParting() end
    sightline.keepSpeakerSeen(isAnybodySpeaking() and placeOfSpeaker or nil)
end

-- Finds out whether the key says goodbye in this frame. IsPlaying: whether the player leads her. Thing: what the key would be for otherwise, or nil.
function partings.offer(isPlaying, thing)
    local isWithHim = eye.looksOn or (thing ~= nil and isPartner(thing))
    canLeave = isPlaying and isAnybodySpeaking() and isWithHim and not eye.isElsewhere()
end

function partings.canLeave() return canLeave end

return partings
