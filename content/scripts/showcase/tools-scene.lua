-- A watchman: what he sees is drawn on the ground, and where he goes. Beside him are the figures; the board of commands opens the rest. Left alone, it runs one now and then.
local commands = require "tools.commands"

local watchman = Asset.load("people/keeper", ObjectTemplate):instantiate()
local shapes, blocks = UT_DebugShapeDrawer, GMDebugShape.Instance
local way <const>, sight <const> = 3.6, 4.6
local turns <const> = { "ShowCLVersion", "GetPCCanvasWidth", "GetWindowCanvasWidth", "SetSnow" }
local time, nextTurn, turn, isClosed = 0, 2, 0, false

shapes.m_kCamera = Camera.main
commands.fill()
GMCallback.OpenProfilerPanel()
local _ = GMManager.Instance                            -- it keeps the figures up to date

for i = 0, 3 do
    local at = math.rad(i * 90 + 45)
    blocks:AddLine(math.cos(at) * 7, 1.4, math.sin(at) * 7)
end
blocks:AddFan(-4.8, 0.05, -7, 1.5, 0, 120)
blocks:AddBox(-9, 0.66, -2, 20, 1.2, 1.2, 1.2)
blocks:AddCylinder(-6, 0.9, -3, 0.6, 1.6)

local canvas, names = SceneObject("Names"):add(Canvas), {}
for words, place in pairs { Box = { -9, 1.75, -2 }, Cylinder = { -5.9, 2.25, -3 }, Fan = { -4.2, 0, -7 } } do
    local name = SceneObject("Name", canvas.transform):add(Label)
    name.text, name.colour, name.fontSize, name.align = words, "#1C2333", 16, TextAlign.centre | TextAlign.middle
    name.transform.size = { 220, 24 }
    names[name.transform] = place
end

function Update(delta)
    if not isClosed and GMPanel.Instance.m_Go then      -- the board comes open
        isClosed = true
        GMPanel.Instance:SwitchPanel()
    end
    for name, place in pairs(names) do                  -- the window may change
        local at = Camera.main:worldToScreen(place)
        name.position = { at.x, at.y, 0 }
    end
    time = time + delta
    local angle = time * 0.5 - 2.1
    local x, z = math.sin(angle) * way, math.cos(angle) * way
    local ahead = Vector3(math.cos(angle), 0, -math.sin(angle))
    watchman.transform.position = { x, 0, z }
    watchman.transform.forward = ahead

    shapes.ClearAll()
    shapes.DrawPolygon({ 0, 0.04, 0 }, way, 48, "#F4EFE6A0", ahead, false, 0.08)
    shapes.DrawSector({ x, 0.06, z }, sight, -35, 35, 16, "#FFB45A60", ahead, true)
    shapes.DrawSector({ x, 0.07, z }, sight, -35, 35, 16, "#FFB45A", ahead, false, 0.06)
    shapes.DrawRect({ x, 0.08, z }, { 0.8, 0.8 }, "#E2604A", ahead, 0.06)
    shapes.DrawLine({ x, 1.6, z }, { x + ahead.x * sight, 1.6, z + ahead.z * sight }, "#E2604A", 0.05)
    blocks:RefreshBox(0, -9, 0.66, -2, time * 30, 1.2, 1.2, 1.2)
    local tall = 1.6 + math.sin(time) * 0.4
    blocks:RefreshCylinder(0, -6, tall / 2 + 0.05, -3, 0.6, tall)

    if time < nextTurn then return end
    nextTurn, turn = time + 3, turn % #turns + 1
    commands.run(turns[turn], false)
end

function Close()
    shapes.ClearAll()
    blocks:ClearLine()
    blocks:ClearFan()
    blocks:ClearBox()
    blocks:ClearCylinder()
    for _, panel in ipairs { ConsolePanel.Instance, GMProfilerPanel.Instance } do panel:Hide() end
    local board = GMPanel.Instance.m_Go                 -- its buttons call scripts that end now
    if board then board:destroyNow() end
end
