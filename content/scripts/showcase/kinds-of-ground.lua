-- Looks slowly from one side of the cove to the other.
require "showcase.harbour"
local eye, time = Scene.findObject("Eye").transform, 0

function Update(delta)
    time = time + delta
    eye.eulerAngles = { 17, 328 + 14 * math.sin(time * 0.15), 0 }
end
