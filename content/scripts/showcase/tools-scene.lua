-- A watchman: what he sees is drawn on the ground, and the room that things take round them. Beside him are the figures; the board of commands opens
-- the rest. Left alone, it runs one now and then.
local commands, ui = require "tools.commands", require "bay.ui"

local watchman = Asset.load("people/sailor", ObjectTemplate):instantiate()
local shapes, blocks = UT_DebugShapeDrawer, GMDebugShape.Instance
local turns <const> = { "ShowCLVersion", "GetPCCanvasWidth", "GetWindowCanvasWidth", "SetSnow" }
local x <const>, z <const>, sight <const>, half <const> = -2.6, 0.2, 5.6, 23
local time, nextTurn, turn, isClosed = 0, 2, 0, false

shapes.m_kCamera = Camera.main
watchman.transform.position = { x, 0, z }
commands.fill()
GMCallback.OpenProfilerPanel()
local _ = GMManager.Instance                            -- it keeps the figures up to date

blocks:AddBox(0.3, 0.64, -0.2, 24, 1.2, 1.1, 1.2)
blocks:AddCylinder(2, 0.68, 0.9, 0.52, 1.2)

local canvas, names = ui.canvas("Names", 1), {}
for words, place in pairs {
    Box = { 0.3, 1.2, -0.2 }, Cylinder = { 2, 1.3, 0.9 }, ["What he sees"] = { 1.9, 0.05, -0.9 }, ["Where he looks"] = { -1.2, 1.5, 0 }
} do
    local sign = ui.sign(canvas.transform, 22, 300)
    sign.set(words)
    names[sign] = place
end

-- Without a server and a world many figures are nothing: those aren't shown, and the others are larger.
local function chooseFigures()
    local panel = GMProfilerPanel.Instance.m_Go
    if not panel then return end
    local ground, shown = panel.transform:find "ImgBg", 0
    local rows = ground:find "Scroll View/Viewport/Content"
    for i = 0, rows.childCount - 1 do
        local row = rows:child(i)
        local tells = row:find("TextValue").sceneObject:get(Label).text:find "[1-9]" ~= nil
        row.sceneObject.active = tells
        if tells then shown = shown + 1 end
    end
    ground.size, ground.localScale = { 520, 92 + 36 * shown }, { 1.3, 1.3, 1 }
end

function Update(delta)
    if not isClosed and GMPanel.Instance.m_Go then      -- the board comes open
        isClosed = true
        GMPanel.Instance:SwitchPanel()
    end
    chooseFigures()
    for sign, place in pairs(names) do sign.stand(table.unpack(place)) end
    time = time + delta
    local angle = math.rad(90 + 5 * math.sin(time * 0.8))
    local ahead = Vector3(math.sin(angle), 0, math.cos(angle))
    watchman.transform.forward = ahead

    shapes.ClearAll()
    shapes.DrawSector({ x, 0.06, z }, sight, -half, half, 24, "#FFB45A60", ahead, true)
    shapes.DrawSector({ x, 0.07, z }, sight, -half, half, 24, "#FFB45A", ahead, false, 0.06)
    shapes.DrawLine({ x + 0.2, 1.6, z }, { 0.3, 0.9, -0.2 }, "#E2604A", 0.04)
    blocks:RefreshBox(0, 0.3, 0.64, -0.2, 24, 1.2, 1.1, 1.2)
    blocks:RefreshCylinder(0, 2, 0.68, 0.9, 0.52, 1.2)

    if time < nextTurn then return end
    nextTurn, turn = time + 3, turn % #turns + 1
    commands.run(turns[turn], false)
end

function Close()
    shapes.ClearAll()
    blocks:ClearBox()
    blocks:ClearCylinder()
    for _, panel in ipairs { ConsolePanel.Instance, GMProfilerPanel.Instance } do panel:Hide() end
    local board = GMPanel.Instance.m_Go                 -- its buttons call scripts that end now
    if board then board:destroyNow() end
end
