-- The sounds of her figure and of the town. What each event sounds like stands in content/sounds, and what is heard where in content/coast.scene.json.
local gulls = require "bay.gulls"

local sounds = {}
local click <const> = Sound.idOf("Play_Click")
local close <const> = Sound.idOf("Play_Close")
local knock <const> = Sound.idOf("Play_Knock")
local splash <const> = Sound.idOf("Play_Splash")
local stone <const> = Sound.idOf("Stone")
local grass <const> = Sound.idOf("Grass")
local wood <const> = Sound.idOf("Wood")
local sand <const> = Sound.idOf("Sand")
local water <const> = Sound.idOf("Water")
local planks <const> = {
    Pier = true, ["Pier end"] = true, ["Tea house"] = true, Barrel = true, Crate = true, Bridge = true,
    ["Boat 1"] = true, ["Boat 2"] = true, ["Boat 3"] = true, Ferry = true, ["Sailing boat"] = true, ["Sailing boat 2"] = true,
}
local coast <const> = "PooledColliderObject"            -- the name of all ground of the coast
-- Heights in metres:
local waterline <const> = 0.15                          -- below it feet are in the water,
local endOfSand <const> = 2.2                           -- up to here the coast is a beach,
local startOfTerraces <const> = 4.6                     -- and above this the ground of the town is green
local untilGull = 6                                     -- seconds until a gull cries

-- The player hears what is round her figure; left and right are those of the picture.
function sounds.listen(player) AudioManager.SetListenerTarget(player.sceneObject) end

function sounds.update(delta)
    untilGull = untilGull - delta
    if untilGull > 0 then return end
    AudioManager.PostEvent("Play_Gull", gulls.any().transform)
    untilGull = 9 + math.random() * 25
end

-- What a footstep sounds like, by the name of what is underfoot and its height: the shore is sand, farther up the coast and the terraces are green, some
-- things are made of planks, and all else is paved.
function sounds.ground(on, height)
    if height < waterline then return water end
    if on == coast then return height < endOfSand and sand or grass end
    if on == "Ground" and height > startOfTerraces then return grass end
    return planks[on] and wood or stone
end

function sounds.splash(transform) AudioManager.PostEvent(splash, transform) end

function sounds.bell(transform) AudioManager.PostEvent("Play_Bell", transform) end

-- Somebody greets, with a voice of his own: from 0, the lowest, to 1.
function sounds.greet(object, voice)
    AudioManager.SetRTPCValue("Voice", voice, object)
    AudioManager.PostEvent("Play_Greeting", object.transform)
end

function sounds.click() AudioManager.PostEvent2D(click) end

function sounds.close() AudioManager.PostEvent2D(close) end

function sounds.knock() AudioManager.PostEvent2D(knock) end

return sounds
