-- The coast from above: what is there goes with the lantern that flies over it.
local Panel = require "showcase.panel"
require "showcase.harbour"
local flight, eye, lantern = Scene.findObject("World"):get(WorldFlight), Scene.findObject("Eye").transform, Scene.findObject("Lantern").transform

-- A round over the coast, in metres, at 50 metres a second.
local way <const>, speed <const> = { { 0, 60 }, { 118, 322 }, { -60, 372 }, { -318, 508 }, { -428, 120 }, { -262, 40 } }, 50
local x, z, to, rounds, shows, told = 0, 0, 1, 0, true, 0
local panel = Panel("Streaming", "Sectors there", "On their way", "Memory")
panel:link("Boxes on and off", function() shows = not shows end)

local function axis(less, more) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

local function fly(step)
    local dx, dz = way[to][1] - x, way[to][2] - z
    local left = math.sqrt(dx * dx + dz * dz)
    if left > step then return dx / left, dz / left end
    to = to % #way + 1
    if to == 2 then
        if rounds > 0 then flight:Tell() end            -- the first round only warms up
        rounds = rounds + 1
        flight:Begin()
    end
    return 0, 0
end

function Update(delta)
    if not flight.IsThere then return end
    local right, ahead = axis(Key.left, Key.right), axis(Key.down, Key.up)
    if right == 0 and ahead == 0 then right, ahead = fly(speed * delta) end
    x, z = x + right * speed * delta, z + ahead * speed * delta
    flight.Place = { x, 0, z }
    lantern.position = { x, 90, z }
    eye.position = { x, 250, z - 190 }
    if shows then flight:DrawSectors() end
    told = told - delta
    if told > 0 then return end                         -- nobody reads faster, and new words would take their time just when something comes
    told = 0.25
    panel:show(flight.Loaded, flight.Loading, flight.Memory // 10 * 10 .. " MB")
end
