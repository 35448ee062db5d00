-- Two panels with figures of their own. One glides over the other: each cuts its figure, and the upper one hides what lies below.
local figure, model, ui = require "bay.figure", require "bay.model", require "bay.ui"

local before = RenderPipeline.current
RenderPipeline.current = Asset.load("showcase/models", RenderPipeline)

local function panel(order, x, y, colour, look, state)
    local canvas = ui.canvas("Panel " .. order, order)
    local plate = ui.plate(canvas.transform, x, y, 460, 720, colour)
    local one = figure.make(look)
    local frame = model.frame(plate.transform, 16, 16, 428, 688)
    frame:show(one)
    one:play(state, 1)
    return { plate = plate, frame = frame, one = one, x = x, y = y }
end

local under = panel(1, 420, 160, "#2A3349", { skin = "fair", head = "head_fair", hair = "hair-long_red", top = "shirt_green", legs = "trousers_brown", over = "neckerchief_yellow", left = "basket_bread" }, "Idle")
local over = panel(2, 980, 220, "#3A2E48", { skin = "tan", head = "head-broad_tan", hair = "hair-fringe_grey", hat = "cap_navy", face = "beard_grey", top = "shirt_cream", legs = "trousers_slate", right = "hammer_iron" }, "Standby Hammering")
local time, turn = 0, 0
local stage = UIModelRenderManager.Instance

-- Nearer, and back again, softly.
local function move()
    turn = turn + 1
    if turn % 2 == 0 then return stage:ResumeModelCamera(1.5) end
    local eye = stage.m_kModelCamera.transform
    local at = eye.localPosition
    stage:SetCameraChange(Vector3(at.x, at.y, at.z + 0.5), eye.localRotation, 1.5, 0, Vector4(0.4, 0, 0.2, 1))
end

function Update(delta)
    time = time + delta
    if time // 3 > turn then move() end
    local x = over.x - 300 + 260 * math.cos(time * 0.5)
    ui.place(over.plate, x, over.y, 460, 720)
    local isOver = over.plate.rect:contains(Input.mousePosition)
    local one = isOver and over or under
    one.frame:look()
    if Input.isDown(Key.mouseLeft) then one.frame:turn(-Input.mouseMovement.x * 0.5) else under.frame:turn(delta * 12) end
end

function Close()
    for _, one in ipairs { under, over } do one.frame:hide(); one.one:close() end
    RenderPipeline.current = before
end
