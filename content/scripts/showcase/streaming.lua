-- The coast from above: what is there goes with the lantern that flies over it.
local Panel = require "showcase.panel"
require "showcase.harbour"
local flight, eye, lantern = Scene.findObject("World"):get(WorldFlight), Scene.findObject("Eye").transform, Scene.findObject("Lantern").transform

-- A round over the coast, in metres, at 50 metres a second.
local way <const>, speed <const> = { { 64, 201 }, { 118, 322 }, { -60, 372 }, { -318, 508 }, { -428, 120 }, { -262, 40 }, { 0, 60 } }, 50
local x, z, to, rounds, shows, told = 39, 146, 1, 0, true, 0
local height = 40                                       -- of the lantern and the rings round it
local panel = Panel("Streaming", "Sectors there", "On their way", "Memory")

-- Each ring says at its far edge how large things are that are there only inside it.
local rings <const> = { { "Things up to 1.2 m", "#FFE08A" }, { "Things up to 3.6 m", "#FF9E5E" }, { "Things up to 9 m", "#F4EFE6" } }
for _, ring in ipairs(rings) do
    ring.plate = SceneObject("Ring", panel.canvas.transform):add(Image)
    ring.plate.sprite, ring.plate.kind = Asset.load("UI/Plate", Sprite), ImageKind.sliced
    ring.plate.colour, ring.plate.transform.pivot, ring.plate.transform.size = "#1C2333E6", { 0.5, 1 }, { 230, 38 }
    local name = SceneObject("Name", ring.plate.transform):add(Label)
    name.text, name.colour, name.fontSize, name.align, name.transform.size = ring[1], ring[2], 24, TextAlign.centre | TextAlign.middle, { 230, 38 }
end
panel:link("Rings on and off", function()
    shows = not shows
    for _, ring in ipairs(rings) do ring.plate.sceneObject.active = shows end
end)

local function drawRings()
    for number, ring in ipairs(rings) do
        flight:DrawRing(number - 1, ring[2])
        local at = Camera.main:worldToScreen { x, height, z + flight:RangeOf(number - 1) }
        ring.plate.transform.position = { at.x, at.y - 6, 0 }
    end
end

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
    height = 40 + 55 * math.exp(-((x - 91) ^ 2 + (z - 318) ^ 2) / 5000)      -- over the hill of the mill, too
    flight.Place = { x, height, z }
    lantern.position = { x, height, z }
    eye.position = { x, height + 46, z - 76 }
    if shows then drawRings() end
    told = told - delta
    if told > 0 then return end                         -- nobody reads faster, and new words would take their time just when something comes
    told = 0.25
    panel:show(flight.Loaded, flight.Loading, flight.Memory // 10 * 10 .. " MB")
end
