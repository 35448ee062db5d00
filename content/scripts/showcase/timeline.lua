-- Plays the arrival in the town. After a while, or when somebody has skipped it, it begins anew.
local arrival = require "bay.arrival"
local isThere, rest = false, 0

Scene.load("town", SceneMode.add).completed:add(function()
    Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode:LiveVirtualCamera(3)
    for _, tree in ipairs(Scene.findAll(SceneModelBinding)) do     -- those on the hills, which belong to the coast
        if tree.transform.position.z > 70 then tree.sceneObject.active = false end
    end
    isThere = true
end)

function Update(delta)
    arrival.update(delta)
    if not isThere or arrival.isPlaying then return end
    rest = rest - delta
    if rest > 0 then return end
    rest = 1.5
    arrival.play()
end

function Close() arrival.skip() end
