-- A flight along the coast. Whoever presses a key takes the controls.
local Panel = require "showcase.panel"
require "showcase.harbour"

local eye = Scene.findObject("Eye").transform
local panel = Panel("Ground", "patches", "chosen by")
local time, speed, x, z, height, turn, isSteered = 0, 60, -420, -420, 60, 25, false
local shown = ""

local function showLayer(what)
    shown = shown ~= what and what or ""
    ShowTerrain(shown)
end

local isAtlasShown = false
local function showAtlas()
    isAtlasShown = not isAtlasShown
    ShowAtlas(isAtlasShown)
    panel.canvas.sceneObject.active = not isAtlasShown      -- they lie at the same place
end

-- The ground in one texture up to the horizon: less work for each pixel, and fewer details in between.
local looksFar = false
local function lookFar()
    looksFar = not looksFar
    if looksFar then WS_WorldStreamProxy.SetupHorizonViewTerrainParams(3) else WS_WorldStreamProxy.SetupQuarterViewTerrainParams(3) end
end

local marks <const> = {}
for number, one in ipairs { { "Levels of detail", "levels" }, { "Patches", "patches" }, { "Nodes", "nodes" }, { "Baked ground", "baked" } } do
    marks[one[2]] = panel:link(("%s (%d)"):format(one[1], number), function() showLayer(one[2]) end)
end
panel:link("Jobs or graphics card (5)", SwitchChooser)
marks.boxes = panel:link("Boxes of the card (6)", function() showLayer "boxes" end)
panel:link("Pictures of the layers (7)", showAtlas)
local markFar <const> = panel:link("View to the horizon (8)", lookFar)

local isWet = false
local function wet()
    isWet = not isWet
    WetLayers(isWet)
end
local markWet <const> = panel:link("Wet rock and paths (9)", wet)
local hills <const> = panel:line("height of the hills")
panel:set(hills, "100 %")
panel:slider(0.5, function(value)
    StretchTerrain(0.2 + value * 1.6)
    panel:set(hills, ("%.0f %%"):format(20 + value * 160))
end)

local function axis(less, more) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

function Update(dt)
    time = time + dt
    if Input.wentDown(Key.digit1) then showLayer "levels" end
    if Input.wentDown(Key.digit2) then showLayer "patches" end
    if Input.wentDown(Key.digit3) then showLayer "nodes" end
    if Input.wentDown(Key.digit4) then showLayer "baked" end
    if Input.wentDown(Key.digit5) then SwitchChooser() end
    if Input.wentDown(Key.digit6) then showLayer "boxes" end
    if Input.wentDown(Key.digit7) then showAtlas() end
    if Input.wentDown(Key.digit8) then lookFar() end
    if Input.wentDown(Key.digit9) then wet() end
    for what, mark in pairs(marks) do mark(what == shown) end
    markFar(looksFar)
    markWet(isWet)

    local faster, right, up = axis(Key.s, Key.w), axis(Key.a, Key.d), axis(Key.q, Key.e)
    isSteered = isSteered or faster ~= 0 or right ~= 0 or up ~= 0
    speed = math.max(0, math.min(400, speed + faster * 120 * dt))
    turn = turn + (isSteered and right * 50 or math.sin(time * 0.13) * 6) * dt
    height = height + up * (20 + math.abs(height) * 0.6) * dt
    local angle = math.rad(turn)
    x, z = x + math.sin(angle) * speed * dt, z + math.cos(angle) * speed * dt
    height = math.max(height, GroundAt(x, z) + 2, 2)
    eye.position = { x, height, z }
    eye.eulerAngles = { 6, turn, isSteered and -right * 6 or 0 }
    local byCard = IsChosenByCard()
    panel:show(byCard and "only it knows" or CountPatches(), byCard and "graphics card" or "jobs")
end

function Close() if looksFar then lookFar() end end
