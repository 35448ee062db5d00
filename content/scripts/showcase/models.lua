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

local under = panel(1, 420, 160, "#2A3349", {
    skin = "fair", head = "head_fair", hair = "hair-long_red",
    top = "shirt_green", legs = "trousers_brown", over = "neckerchief_yellow", left = "basket_bread",
}, "Idle")
local over = panel(2, 980, 220, "#3A2E48", {
    skin = "tan", head = "head-broad_tan", hair = "hair-fringe_grey", hat = "cap_navy", face = "beard_grey",
    top = "shirt_cream", legs = "trousers_slate", right = "hammer_iron",
}, "Standby Hammering")
local time, turn = 0, 0

-- What a card shows, below it: in the middle, or so far from its left edge.
local function tell(card, words, x)
    local size = card.transform.size
    local plate = ui.plate(card.transform, x or size.x / 2 - 142, size.y + 12, 284, 40)
    ui.label(plate.transform, 20, 0, 6, 284, ui.paper, TextAlign.centre).text = words
end
tell(under.plate, "Behind 在后面", 0)
tell(over.plate, "In front 在前面")
local stage = UIModelRenderManager.Instance

-- Two on one canvas: each picture cuts its own figure, and the later one covers the earlier.
local pair = ui.canvas("A pair", 1)
stage:RegisterStencilSortCanvas(pair)
local function beside(x, y, colour, look)
    local plate = ui.plate(pair.transform, x, y, 220, 340, colour)
    local one, frame = figure.make(look), model.frame(plate.transform, 8, 8, 204, 324)
    frame:show(one)
    one:play("Wave", 1)
    return { plate = plate, frame = frame, one = one }
end
local left = beside(1480, 160, "#2F4A4A", { skin = "rosy", head = "head_rosy", hair = "hair-tail_red", top = "shirt_teal", legs = "skirt_blue" })
local right = beside(1620, 300, "#4A3A2F", {
    skin = "dark", head = "head_dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream",
})

tell(right.plate, "On one canvas 同一画布")

-- His card is too narrow for him and his broom, so his frame reaches out on both sides. Only the card covers figures that lie below.
local card = ui.plate(ui.canvas("A narrow card", 1).transform, 150, 300, 120, 420, "#39445F")
local sweeper = figure.make {
    skin = "brown", head = "head_brown", hat = "straw-hat_red", top = "vest_green", legs = "trousers_brown", right = "broom_wood",
}
local wide = model.frame(card.transform, -110, 16, 340, 388)
wide:show(sweeper)
tell(card, "Wider than its card 伸出卡片")
sweeper:play("Standby Sweeping", 1)
stage:SetModelStencilRegion(sweeper.transform, card.rect)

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
    local x = over.x - 300 + 260 * math.cos(time * 0.5 - 1.2)
    ui.place(over.plate, x, over.y, 460, 720)
    local isOver = over.plate.rect:contains(Input.mousePosition)
    local one = isOver and over or under
    one.frame:look()
    if Input.isDown(Key.mouseLeft) then one.frame:turn(-Input.mouseMovement.x * 0.5) else under.frame:turn(delta * 12) end
end

function Close()
    stage:SetModelStencilRegion(sweeper.transform, nil)
    stage:UnregisterStencilSortCanvas(pair)
    for _, one in ipairs { under, over, left, right, { frame = wide, one = sweeper } } do one.frame:hide(); one.one:close() end
    RenderPipeline.current = before
end
