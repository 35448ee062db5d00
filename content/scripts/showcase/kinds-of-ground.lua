-- Looks slowly from the hill of the mill to the fields, and back.
require "showcase.harbour"
local eye, time = Scene.findObject("Eye").transform, 0

function Update(delta)
    time = time + delta
    eye.eulerAngles = { 15, 12 + 14 * math.sin(time * 0.15), 0 }
end
