-- The film on the wall of the tea house. It plays while somebody is near enough to see it, and is heard the better the nearer one comes.
local hero, things, sight, cinema = require "bay.hero", require "bay.things", require "bay.sight", require "bay.cinema"
local distance = require "bay.distance"

local films = { isResting = false }                     -- whether somebody else has the channel
local channel <const> = 0                               -- the main one
local seenWithin <const> = 26                           -- metres
local seenLonger <const> = 3                            -- metres that she may go farther away before the film stops
local metresToSilence <const> = 12                      -- from where the film is loudest to where nobody hears it
local clothSize <const> = { 3.4, 1.9125, 0.1 }          -- metres
local cloth
local isPlaying = false
local loudness                                          -- from 0 to 1, as the sound was told last; nil: tell it anew

local function play()
    isPlaying = true
    local function whenBegun() loudness = nil end       -- only now the sound takes it
    VideoManager.Instance:PlayByChannel(channel, "boat.avi", "", whenBegun, nil, true, true)
end

local function stop()
    isPlaying = false
    VideoManager.Instance:StopByChannel(channel)
end

function films.init()
    local house = Scene.findObject "Tea house"
    cloth = Asset.load("films/wall", ObjectTemplate):instantiate(house.transform)
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(channel, cloth.transform)
    local place = house.transform:toWorld { 0, 0.83, -2.4 }
    local thing = { place = { x = place.x, y = place.y, z = place.z }, height = 1.7, reach = 1.7, says = function() return "film" end, use = cinema.open }
    things.add(thing)
    sight.addThing(thing, house, { 0, 2.06, -0.4 }, clothSize)
end

-- Somebody else needs the channel for a while.
function films.rest()
    if isPlaying then stop() end
    films.isResting = true
end

function films.goOn()
    films.isResting = false
    loudness = nil
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(channel, cloth.transform)
end

function films.update()
    if films.isResting then return end
    local away = distance.between(cloth.transform.position, hero)
    local farthest = isPlaying and seenWithin + seenLonger or seenWithin
    local isSeen = away < farthest and not cinema.isOpen
    if isSeen and not isPlaying then play() elseif isPlaying and not isSeen then stop() end
    local wanted = math.max(0, math.min(1, 1.2 - away / metresToSilence))          -- 1 as far as 2.4 metres from the cloth
    wanted = math.floor(wanted * 20) / 20               -- in steps, so that the sound is seldom told
    if wanted ~= loudness then
        loudness = wanted
        AudioManager.SetRTPCValue("Near_Film", loudness)
    end
end

function films.close() if isPlaying then stop() end end

return films
