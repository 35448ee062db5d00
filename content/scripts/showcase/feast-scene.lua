-- Over the water to the feast, and along it: those close by have bodies, all others are pictures.
local Panel, feast = require "showcase.panel", require "bay.feast"

local eye, panel = Scene.findObject("Eye").transform, Panel("Feast", "people")
local time = 30                                     -- it begins close before the feast
RD_Utils.Init()
feast.init()

function Update(delta)
    time = time + delta
    local way = (1 - math.cos(math.min(time, 40) / 40 * math.pi)) / 2
    local x, z = feast.x - 44 + 20 * way, feast.z + 13 + 38 * (1 - way)
    eye.position = { x, 4.6 + 3 * (1 - way), z }
    eye.eulerAngles = { 9 - 2 * way, 160 - 14 * way, 0 }
    feast.update(delta, x, z)
    panel:show(feast.people())
end

function Close() feast.close() end
