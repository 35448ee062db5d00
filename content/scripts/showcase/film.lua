-- An evening with a film. It plays on the cloth; the panel opens by itself for those who only watch, and C closes and opens it.
local cinema = require "bay.cinema"

for number, guest in ipairs { "fisher", "keeper", "sailor" } do
    local object = Asset.load("people/" .. guest, ObjectTemplate):instantiate(Scene.findObject("Place " .. number).transform)
    object:get(Animator).speed = 0.65 + 0.15 * number   -- not in step
end

local time, isReady = 0, false

local function playOnCloth()
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(0, Scene.findObject("Cloth").transform)
    VideoManager.Instance:PlayByChannel(0, "boat.avi", "", nil, nil, true, true)
end

cinema.onClose = playOnCloth

function Update(delta)
    if not GameSound.IsReady then return end
    if not isReady then isReady = true; playOnCloth() end
    time = time + delta
    if Input.wentDown(Key.c) then
        if cinema.isOpen then cinema.leave() else
            VideoManager.Instance:Stop()
            cinema.open()
        end
    end
end

function Close()
    cinema.onClose = nil                                -- the cloth is gone
    cinema.leave()
    VideoManager.Instance:Stop()
end
