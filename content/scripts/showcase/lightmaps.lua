-- Before a village in the evening, and from there over the coast, while the sun goes its way and the lamps come on.
local Panel = require "showcase.panel"
require "showcase.harbour"
local flight, eye = Scene.findObject("World"):get(WorldFlight), Scene.findObject("Eye").transform
local sun, air = Scene.findObject("Sun"):get(Light), SceneEnvironment.current
local panel = Panel("Stored light", "set", "sun")

-- Height and side of the sun in degrees, its light and that of the sky.
local way <const> = {
    { 16, -56, 1.5, 0.95 }, { 32, -36, 1.8, 1 }, { 46, 0, 1.9, 1 }, { 32, 28, 1.8, 1 }, { 14, 38, 1.7, 0.95 }, { 5, 46, 0.8, 0.6 }, { 1.5, 50, 0.12, 0.34 }
}
local at, speed, x, z, turn, isSteered, shows, set = 6.7, 12, 0, 0, 0, false, false, "dusk"

-- Each with the sun that belongs to it: the lamps are nothing beside a high one.
local function light(name)
    set, at = name, name == "day" and 4.9 or 6.7
    SC_MultiLightmap.SetLightMap(name)
end
light "dusk"

local marks <const> = {
    day = panel:link("Day (1)", function() light "day" end),
    dusk = panel:link("Dusk (2)", function() light "dusk" end)
}
local markPages <const> = panel:link("Pages (3)", function() shows = not shows end)

-- The sea has no stored light: its colours by day, and when the sun has gone.
local water <const>, seas <const> = Asset.load("materials/water", Material), {
    _Near = { Colour(0.25, 0.65, 0.64, 1), Colour(0.12, 0.27, 0.34, 1) }, _Far = { Colour(0.17, 0.37, 0.54, 1), Colour(0.1, 0.18, 0.3, 1) },
    _Sky = { Colour(0.72, 0.72, 0.78, 1), Colour(0.36, 0.33, 0.45, 1) }, _Foam = { Colour(0.92, 0.96, 0.95, 1), Colour(0.42, 0.43, 0.5, 1) }
}

-- The probes of a village and of the wood behind it, as white balls.
local balls, cove <const>, round = Scene.findObject("Balls"):get(ProbeBalls), { -428, 3, 18 }, 0
local function switchBalls()
    balls.IsShown = not balls.IsShown
    balls.Place = cove
end
local markProbes <const> = panel:link("Probes (4)", switchBalls)

local function axis(less, more) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

function Update(delta)
    if Input.wentDown(Key.digit1) then light "day" end
    if Input.wentDown(Key.digit2) then light "dusk" end
    if Input.wentDown(Key.digit3) then shows = not shows end
    if Input.wentDown(Key.digit4) then switchBalls() end
    for name, mark in pairs(marks) do mark(name == set) end
    markPages(shows)
    markProbes(balls.IsShown)

    at = math.max(1, math.min(#way - 0.001, at + axis(Key.left, Key.right) * delta * 0.6))
    local from, to, part = way[at // 1], way[at // 1 + 1], at % 1
    local function now(i) return from[i] + (to[i] - from[i]) * part end
    sun.transform.eulerAngles, sun.intensity, air.ambientIntensity = { now(1), now(2), 0 }, now(3), now(4)

    for name, colours in pairs(seas) do water:setColour(name, Colour.lerp(colours[1], colours[2], (0.95 - now(4)) / 0.55)) end

    panel:show(set, math.floor(now(1) + 0.5) .. "° high")
    local faster, right = axis(Key.s, Key.w), axis(Key.a, Key.d)
    isSteered = isSteered or faster ~= 0 or right ~= 0
    if balls.IsShown or not isSteered then
        round = round + delta * 0.15
        turn = 24 + 16 * math.sin(round)
        local a = math.rad(turn)
        eye.position, eye.eulerAngles = { cove[1] - math.sin(a) * 44, 25, cove[3] - math.cos(a) * 44 }, { 28, turn, 0 }
        flight.Place = cove
        x, z = eye.position.x, eye.position.z
        if shows then flight:DrawLight() end
        return
    end

    speed = math.max(0, math.min(300, speed + faster * 100 * delta))
    turn = turn + right * 45 * delta
    x, z = x + math.sin(math.rad(turn)) * speed * delta, z + math.cos(math.rad(turn)) * speed * delta
    eye.position, eye.eulerAngles = { x, math.min(84, eye.position.y + 20 * delta), z }, { 20, turn, 0 }
    flight.Place = { x, 60, z }
    if shows then flight:DrawLight() end
end
