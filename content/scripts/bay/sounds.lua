-- All that is heard in the bay. The events stand in content/sounds/Bay.bank.json.
local gulls = require "bay.gulls"

local sounds = {}
local step <const>, click <const>, bell <const>, splash <const>, ground <const> = Sound.idOf("Play_Step"), Sound.idOf("Play_Click"), Sound.idOf("Play_Bell"), Sound.idOf("Play_Splash"), Sound.idOf("Ground")
local stone <const>, grass <const>, wood <const> = Sound.idOf("Stone"), Sound.idOf("Grass"), Sound.idOf("Wood")
local planks <const> = { Pier = true, ["Pier end"] = true, ["Tea house"] = true, Barrel = true, Crate = true }
local tune <const> = Sound.idOf("Near_Tune")            -- asked for in every frame
local musicEvery <const> = 120                          -- seconds; it lasts 50, and then the sea is heard
local teaHouse
local untilMusic, untilGull = math.huge, 6

-- From 0 to 1.
function sounds.setVolume(value) Sound.setParameter(Sound.idOf("Volume"), value * 100) end

function sounds.init()
    Sound.open()
    Sound.addFolder(Folders.shipped .. "/sounds")
    Camera.main.sceneObject:add(SoundListener)
    sounds.setVolume(Settings.getFloat("sound", 0.8))
    Sound.loadBank("Bay.bnk").completed:add(function()
        Sound.post(Sound.idOf("Play_Sea"))
        untilMusic = 0
        teaHouse = Scene.findObject("Tea house")
        if teaHouse then Sound.post(Sound.idOf("Play_Tavern"), teaHouse) end
    end)
end

function sounds.update(delta)
    local ears = Camera.main.transform.position
    untilMusic = untilMusic - delta
    if untilMusic < 0 then
        untilMusic = musicEvery
        Sound.post(Sound.idOf("Play_Music"))
    end
    if teaHouse then
        local away = Vector3.distance(teaHouse.transform.position, ears)
        Sound.setParameter(tune, math.max(0, math.min(1, (24 - away) / 12)))
    end
    untilGull = untilGull - delta
    if untilGull < 0 then
        Sound.post(Sound.idOf("Play_Gull"), gulls.any())
        untilGull = 9 + math.random() * 25
    end
end

-- The coast and the terraces are green, piers, boats and the floor of the tea house are of wood, all else is paved.
function sounds.step(transform, on, height)
    local kind = (on == "PooledColliderObject" or on == "Ground" and height > 4.6) and grass or planks[on] and wood or stone
    Sound.choose(ground, kind, transform.sceneObject)
    Sound.post(step, transform.sceneObject)
end

function sounds.splash(transform) Sound.post(splash, transform.sceneObject) end

function sounds.bell(transform) Sound.post(bell, transform.sceneObject) end

function sounds.click() Sound.post(click) end

return sounds
