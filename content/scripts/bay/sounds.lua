-- What the player and the town are heard by. The events stand in content/sounds, the zones of the coast in content/coast.scene.json.
local gulls = require "bay.gulls"

local sounds = {}
local click <const> = Sound.idOf("Play_Click")
local close <const> = Sound.idOf("Play_Close")
local splash <const> = Sound.idOf("Play_Splash")
local stone <const> = Sound.idOf("Stone")
local grass <const> = Sound.idOf("Grass")
local wood <const> = Sound.idOf("Wood")
local sand <const> = Sound.idOf("Sand")
local water <const> = Sound.idOf("Water")
local planks <const> = { Pier = true, ["Pier end"] = true, ["Tea house"] = true, Barrel = true, Crate = true, Bridge = true }
local coast <const> = "PooledColliderObject"            -- the name of whatever the ground of the coast consists of
local waterline <const> = 0.15                          -- heights in metres: below this one feet are in the water,
local endOfSand <const> = 2.2                           -- up to this one the coast is a beach,
local startOfTerraces <const> = 4.6                     -- and above this one the ground of the town is green
local untilGull = 6                                     -- seconds until a gull cries

-- The player hears what is round her figure; left and right are those of the picture.
function sounds.listen(player) AudioManager.SetListenerTarget(player.sceneObject) end

function sounds.update(delta)
    untilGull = untilGull - delta
    if untilGull > 0 then return end
    AudioManager.PostEvent("Play_Gull", gulls.any().transform)
    untilGull = 9 + math.random() * 25
end

-- What a footstep sounds like, by the name of what is underfoot and its height: the coast and the terraces are green and the shore
-- is sand, piers, boats and the floor of the tea house are of wood, all else is paved.
function sounds.ground(on, height)
    if height < waterline then return water end
    if on == coast then return height < endOfSand and sand or grass end
    if on == "Ground" and height > startOfTerraces then return grass end
    return planks[on] and wood or stone
end

function sounds.splash(transform) AudioManager.PostEvent(splash, transform) end

function sounds.bell(transform) AudioManager.PostEvent("Play_Bell", transform) end

-- Everybody has a voice; 0 is the lowest.
function sounds.greet(object, voice)
    AudioManager.SetRTPCValue("Voice", voice, object)
    AudioManager.PostEvent("Play_Greeting", object.transform)
end

function sounds.click() AudioManager.PostEvent2D(click) end

function sounds.close() AudioManager.PostEvent2D(close) end

return sounds
