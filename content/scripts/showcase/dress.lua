-- One figure with everything that it can wear and do.
local Panel, figure = require "showcase.panel", require "bay.figure"

local wardrobe <const> = {
    { "head", "head_fair", "head-broad_fair" },
    { "hair", "hair-fringe_brown", "hair-knot_black", "hair-tail_red", "hair-long_blond", "hair-fringe_grey" },
    { "hat", false, "straw-hat_red", "cap_navy", "scarf_yellow" },
    { "face", false, "beard_brown", "beard_grey" },
    { "top", "shirt_teal", "sailor-jacket_navy", "coat_rust", "vest_green", "coat_plum" },
    { "legs", "trousers_brown", "skirt_blue", "trousers_cream" },
    { "over", "neckerchief_red", "apron_white", false },
    { "back", "satchel_brown", "back-basket_straw", false },
    { "left", false, "hand-lantern_brass", "basket_bread" },
    { "right", false, "broom_wood", "rod_wood", "hammer_iron" },
}
local states <const> = { "Idle", "Walking", "Running0", "Wave", "Sitting", "Standby Sweeping", "Standby Fishing", "Standby Hammering" }
local tools <const> = { ["Standby Sweeping"] = "broom_wood", ["Standby Fishing"] = "rod_wood", ["Standby Hammering"] = "hammer_iron" }
local sides <const> = { "bottom", "bottom left", "left", "top left", "top", "top right", "right", "bottom right" }

local look, chosen = { skin = "fair" }, {}
for number, row in ipairs(wardrobe) do chosen[number], look[row[1]] = 2, row[2] or nil end
local dressed = figure.make(look)
local turn, side, time, rested = 188, 0, 0, 0

-- Beside it hangs what it could wear, on dummies: figures whose bodies are hidden.
local racks <const>, body <const> = {
    { x = -1.12, hat = "straw-hat_red", top = "coat_plum", over = "apron_white", legs = "skirt_sand" },
    { x = 1.12, hat = "cap_navy", top = "sailor-jacket_navy", legs = "trousers_cream", back = "back-basket_straw" },
}, 1 << RoleModelPartType.Body
for _, rack in ipairs(racks) do
    local clothes = figure.make(rack)
    clothes.transform.position, clothes.transform.eulerAngles = { rack.x, 0.06, 0.55 }, { 0, 180 + rack.x * 14, 0 }
    clothes:play("Idle", 0)
    clothes:whenReady(function(visual) visual:HidePart(body) end)
    rack.clothes = clothes
end

local clothes = Panel "What it wears"
local function name(value) return value and value:gsub("_", ", "):gsub("-", " ") or "none" end
local lines = {}
local function wear(number, choice)
    local row = wardrobe[number]
    chosen[number] = choice
    dressed:wear(row[1], row[choice] or nil)
    clothes:set(lines[number], name(row[choice]))
end
for number, row in ipairs(wardrobe) do
    lines[number] = clothes:line(row[1], nil, function()
        rested = -20
        wear(number, chosen[number] < #row and chosen[number] + 1 or 2)
    end)
    clothes:set(lines[number], name(row[2]))
end

local acts = Panel "What it does"
acts:move(1580, 32)
local playing = 1
local line = acts:line "plays"
acts:set(line, states[playing])
local function play(number)
    playing = number
    local state = states[number]
    dressed:wear("right", tools[state])
    dressed:wear("seat", state == "Sitting" and "stool_wood" or nil)
    dressed:play(state, 1)
    acts:set(line, state:gsub("Standby ", ""):gsub("0", ""))
end
acts:link("another state", function() rested = -20; play(playing % #states + 1) end)

local function switch(words, on, off)
    local isOn, mark = false, nil
    mark = acts:link(words, function()
        rested = -20
        isOn = not isOn
        mark(isOn)
        if dressed.visual then if isOn then on(dressed.visual) else off(dressed.visual) end end
    end)
end
switch("dissolves", function(v) v:OpenDissolve(4, "", 1, 0.6, 0.25) end, function(v) v:CloseDissolve() end)
switch("is frozen", function(v) v:SetBeFrozen(true) end, function(v) v:SetBeFrozen(false) end)
switch("is stone", function(v) v:SetStoneEffect(true, -1, "#C4BDB0", "#5C5A6B") end, function(v) v:SetStoneEffect(false) end)
switch("flashes", function(v) v:StartFlash(3) end, function(v) v:StopFlash() end)
switch("has light run over it", function(v) v:OpenStreamEffect("running-light.png", 1.4, 0.2, 0.35, "#FFB45A") end, function(v) v:CloseStreamEffect() end)
switch("is chosen", function(v) v:ApplyFresnel(1, FresnelFunctionType.NormalSelect) end, function(v) v:CancleFresnel() end)
switch("is outlined", function(v) v:OpenOutLine(1, 0.7, 0.3, 1, 0.7, 0.3, 1, 1, 1, 1) end, function(v) v:CloseOutLine() end)
switch("fades", function(v) v:HidePart(-1, 40) end, function(v) v:HidePart(0, 40) end)
switch("leaves ghosts", function(v) v:OpenGhost(0.18, 0.7, "#FFB45AC0") end, function(v) v:CloseGhost() end)
switch("stands like a sprite", function(v) v:Set2DSimulation(true) end, function(v) v:Set2DSimulation(false) end)
switch("rides", function() dressed:wear("mount", "donkey_grey") end, function() dressed:wear("mount", nil) end)
local faces = acts:line "side"

-- Left alone, it shows something else every few seconds.
local function rest(delta)
    rested = rested + delta
    if rested < 6 then return end
    rested = 0
    play(playing % #states + 1)
    for number, row in ipairs(wardrobe) do
        if row[1] ~= "right" and row[1] ~= "left" and math.random() < 0.5 then wear(number, math.random(2, #row)) end
    end
end

function Update(delta)
    time = time + delta
    if Input.isDown(Key.mouseLeft) then turn = turn - Input.mouseMovement.x * 0.4 end
    if Input.wheel.y ~= 0 then
        rested = -20
        side = (side + (Input.wheel.y > 0 and 1 or 7)) % 8
        turn = 180 + side * 45
    end
    dressed.transform.eulerAngles = { 0, turn + math.sin(time * 0.4) * 8, 0 }
    acts:set(faces, sides[math.floor((turn - 180 + 22.5) / 45) % 8 + 1])
    rest(delta)
end

function Close()
    dressed:close()
    for _, rack in ipairs(racks) do rack.clothes:close() end
end
