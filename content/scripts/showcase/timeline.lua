-- Plays the arrival in the town. After a while, or when somebody has skipped it, it begins anew.
local arrival, town = require "bay.arrival", require "showcase.town"
local isThere, rest = false, 0

town(function()
    Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode:LiveVirtualCamera(3)
    isThere = true
end)

function Update(delta)
    arrival.update(delta)
    if not isThere or arrival.isOpen then return end
    rest = rest - delta
    if rest > 0 then return end
    rest = 1.5
    arrival.play()
end

function Close() arrival.leave() end
