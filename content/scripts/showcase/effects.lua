-- Each kind of effect at its place. Whoever touches nothing sees them come one after another.
local Panel = require "showcase.panel"

local from, to = Scene.findObject("From").transform, Scene.findObject("To").transform
local none <const>, top <const> = Vector3(0, 0, 0), Vector3(0, 2, 0)
local people = Asset.load("people/hero", ObjectTemplate):instantiate()
people.transform.position = { 0, 0, 0 }
people.transform.eulerAngles = { 0, 180, 0 }
local speed, colour, time, wait, next = 1, nil, 0, 0.5, 1
Scene.findObject("Look", true).active = true           -- some effects change the whole picture by it
local budget = RD_GfxLodManager.Instance
local manager = RD_GfxManager.Instance

-- Ends by itself.
local function once(seconds)
    return function(gfx) manager:RegisterGfx(gfx, true, seconds, speed) end
end

local effects = {
    { "Fire", "cookfire", -2.9, 0.44, 0.4 },
    { "Shield", "shield", 0, 0, 0 },
    { "Beam", "beam", 0, 0, 0, function(gfx) gfx:SetLineData(from, top, to, top, none, true) end },
    { "Arc", "beam", 0, 0, 0, function(gfx)
        gfx:SetLineData(from, top, to, top, none, true)
        gfx:SetArcLineData(0.5, 0.45)
    end },
    { "Mark", "mark", 2.5, 0, -0.6 },
    { "Fan", "mark", 2.6, 0, -3.4, function(gfx) gfx:SetFanRing(1, 0.3, 80) end },
    { "Strike of a boss", "strike", -0.6, 0, -3, function(gfx)
        gfx.transform.localScale = { 1.4, 1, 1.4 }
        RD_Utils.SetBossIndicatorData(gfx, Vector3(1.4, 1, 1.4), true)
        manager:RegisterGfx(gfx, false, 4, 1)
    end },
    { "Smoke", "chimney", 5.6, 0.3, 1.9 },
    { "Signs that lie on steps", "rune", 4.6, 0.1, -1.5 },
    { "Fireflies", "fireflies", 1, 1.6, 4 },
    { "Baked steam", "steam", -1.2, 0.8, -1.4 },
    { "Mist on the ground", "mist", -0.5, 0, 4.5 },
    { "Butterflies", "butterflies", 1.2, 1.5, -2.6 },
    { "Bravo", "bravo", 0.2, 3.1, 0 },
    { "Veil, which ends in a blow", "veil", 2.4, 0, 2 },
    { "Lightning", "storm", 6.5, 0, 16, once(1.2), true },
    { "Dizzy, in grey", "dizzy", 0, 1.98, 0, once(3), true },
}

local function dress(gfx)
    gfx:SetSimulateSpeed(speed)
    if colour then gfx:ChangeColor(colour) end
end

local function blow(x, y, z)
    RD_Utils.AllocGfx("blow.prefab", function(gfx)
        if not gfx then return end
        gfx.transform.position = { x, y, z }
        manager:RegisterGfx(gfx, true, 0, speed)
        if colour then gfx:ChangeColor(colour) end
    end, 3)
end

local function switch(effect)
    if effect.handle then
        RD_Utils.DeallocGfxHandle(effect.handle)
        effect.handle, effect.gfx = nil, nil
        return
    end
    effect.handle = RD_Utils.AllocGfx(effect[2] .. ".prefab", function(gfx)
        if not gfx then return end
        gfx.transform.position = { effect[3], effect[4], effect[5] }
        dress(gfx)
        if effect[6] then effect[6](gfx) end
        if effect[7] then effect.handle = nil else effect.gfx = gfx end
    end, 3)
end

local function redress()
    for _, effect in ipairs(effects) do if effect.gfx then dress(effect.gfx) end end
end

local panel = Panel("Effects", "alive", "hidden")
for _, effect in ipairs(effects) do effect.mark = panel:link(effect[1], function() next = nil; switch(effect) end) end
panel:link("A blow", function() blow(2.5, 1.2, -0.6) end)
panel:link("A hundred blows", function()
    for _ = 1, 100 do blow(math.random() * 8 - 3.5, 0.6 + math.random() * 2, math.random() * 4) end
end)
local size = 1
panel:link("Smoke in smaller pictures", function()
    size = size % 4 + 1
    RD_Utils.SetOspLevel(size)
end)
panel:line "speed"
panel:slider(0.5, function(value) speed = value * 2; redress() end)
panel:line "colour"
panel:slider(0, function(value)
    local function part(shift) return 0.5 + 0.5 * math.cos(6.28 * (value - shift)) end
    colour = value > 0.02 and Colour(part(0), part(0.33), part(0.67), 1) or nil
    if colour then redress() end
end)

function Update(delta)
    budget:Start()
    time, wait = time + delta, wait - delta
    to.position = { 4.4 + 0.8 * math.sin(time * 0.8), 0, 3.6 }
    if next and wait < 0 then
        wait = 0.5
        if effects[next] then switch(effects[next]) else blow(2.5, 1.2, -0.6) end
        if next == 4 then switch(effects[3]) end        -- the arc takes the place of the beam
        next = next + 1
    end
    local hidden = 0
    for _, effect in ipairs(effects) do
        effect.mark(effect.handle ~= nil)
        if effect.gfx and effect.gfx.gfxIsHidden then hidden = hidden + 1 end
    end
    panel:show(manager:GetGfxCount(), hidden, ("%.1f"):format(speed), colour and "one for all" or "their own")
end
