-- All that is heard in the bay. The events stand in content/sounds/Bay.bank.json.
local sounds = {}
local step <const>, click <const>, bell <const>, ground <const> = Sound.idOf("Play_Step"), Sound.idOf("Play_Click"), Sound.idOf("Play_Bell"), Sound.idOf("Ground")
local stone <const>, grass <const>, wood <const> = Sound.idOf("Stone"), Sound.idOf("Grass"), Sound.idOf("Wood")

-- From 0 to 1.
function sounds.setVolume(value) Sound.setParameter(Sound.idOf("Volume"), value * 100) end

function sounds.init()
    Sound.open()
    Sound.addFolder(Folders.shipped .. "/sounds")
    Camera.main.sceneObject:add(SoundListener)
    sounds.setVolume(Settings.getFloat("sound", 0.8))
    Sound.loadBank("Bay.bnk").completed:add(function()
        Sound.post(Sound.idOf("Play_Sea"))
        Sound.post(Sound.idOf("Play_Music"))
        local house = Scene.findObject("Tea house")
        if house then Sound.post(Sound.idOf("Play_Tavern"), house) end
    end)
end

-- The quay is paved, the terraces above it are green, piers and boats are of wood.
function sounds.step(transform, on, height)
    local kind = on ~= "Ground" and wood or height > 4.6 and grass or stone
    Sound.choose(ground, kind, transform.sceneObject)
    Sound.post(step, transform.sceneObject)
end

function sounds.bell(transform) Sound.post(bell, transform.sceneObject) end

function sounds.click() Sound.post(click) end

return sounds
