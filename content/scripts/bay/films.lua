-- The film on the wall of the tea house. It plays while somebody is near enough to see it, and is heard the better the nearer one comes.
local hero, things, sight, cinema = require "bay.hero", require "bay.things", require "bay.sight", require "bay.cinema"

local films = {}
local main <const>, wide <const>, high <const>, sees <const>, hears <const> = 0, 3.4, 1.9125, 26, 12      -- its channel; metres
local cloth, plays, loud = nil, false, -1

local function play(on)
    plays = on
    if on then VideoManager.Instance:PlayByChannel(main, "boat.avi", "", function() loud = -1 end, nil, true, true)     -- by then there is somebody who listens
    else VideoManager.Instance:StopByChannel(main) end
end

function films.init()
    local house = Scene.findObject("Tea house").transform
    cloth = Asset.load("films/wall", ObjectTemplate):instantiate(house)
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(main, cloth.transform)
    local place = house:toWorld { 0, 0.83, -2.4 }
    local thing = { place = { x = place.x, y = place.y, z = place.z }, height = 1.7, reach = 1.7, says = function() return "film" end, use = cinema.open }
    things.add(thing)
    sight.addThing(thing, Scene.findObject "Tea house", { 0, 2.06, -0.4 }, { wide, high, 0.1 })
end

-- Somebody else needs the channel for a while.
function films.rest()
    if plays then play(false) end
    films.isResting = true
end

function films.goOn()
    films.isResting, loud = false, -1
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(main, cloth.transform)
end

function films.update()
    if films.isResting then return end
    local at = cloth.transform.position
    local away = math.sqrt((at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2)
    local near = away < (plays and sees + 3 or sees) and not cinema.isOpen
    if near ~= plays then play(near) end
    local now = math.floor(math.max(0, math.min(1, 1.2 - away / hears)) * 20) / 20
    if now ~= loud then
        loud = now
        AudioManager.SetRTPCValue("Near_Film", loud)
    end
end

function films.close() if plays then play(false) end end

return films
