-- A row of cards with figures of their own. After a while two glide over their neighbours: each cuts its figure, and the upper one hides what lies below.
local figure, model, ui = require "bay.figure", require "bay.model", require "bay.ui"

local before = RenderPipeline.current
RenderPipeline.current = Asset.load("showcase/models", RenderPipeline)

local wide <const>, high <const>, top <const>, rest <const> = 340, 640, 190, 8

-- Its place in the row counts from 1.
local function card(canvas, place, colour, look, state)
    local x = 58 + (place - 1) * (wide + 26)
    local plate = ui.plate(canvas.transform, x, top, wide, high, colour)
    local one, frame = figure.make(look), model.frame(plate.transform, 8, 16, wide - 16, high - 32)
    frame:show(one)
    one:play(state, 1)
    return { plate = plate, frame = frame, one = one, x = x }
end

local under = card(ui.canvas("Below", 1), 3, "#2A3349", {
    skin = "fair", head = "head_fair", hair = "hair-long_red",
    top = "shirt_green", legs = "trousers_brown", over = "neckerchief_yellow", left = "basket_bread",
}, "Idle")
local over = card(ui.canvas("Above", 2), 4, "#3A2E48", {
    skin = "tan", head = "head-broad_tan", hair = "hair-fringe_grey", hat = "cap_navy", face = "beard_grey",
    top = "shirt_cream", legs = "trousers_slate", right = "hammer_iron",
}, "Standby Hammering")
local time, turn = 0, 0
under.frame:turn(-160)

local hint = ui.plate(under.plate.transform, wide / 2 - 142, high + 14, 284, 40)
ui.label(hint.transform, 20, 0, 6, 284, ui.paper, TextAlign.centre).text = "Drag to turn"
local stage = UIModelRenderManager.Instance

-- Two on one canvas: each picture cuts its own figure, and the later one covers the earlier.
local pair = ui.canvas("A pair", 1)
stage:RegisterStencilSortCanvas(pair)
local left = card(pair, 1, "#2F4A4A", { skin = "rosy", head = "head_rosy", hair = "hair-tail_red", top = "shirt_teal", legs = "skirt_blue" }, "Wave")
left.frame:turn(25)                                     -- so that his arm has room
local right = card(pair, 2, "#4A3A2F", {
    skin = "dark", head = "head_dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream",
}, "Idle")

-- Only his card covers figures that lie below, however far his broom reaches.
local sweeper = card(ui.canvas("A sweeper", 1), 5, "#39445F", {
    skin = "brown", head = "head_brown", hat = "straw-hat_red", top = "vest_green", legs = "trousers_brown", right = "broom_wood",
}, "Standby Sweeping")
stage:SetModelStencilRegion(sweeper.one.transform, sweeper.plate.rect)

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
    local glide = 130 * (1 - math.cos(math.max(0, time - rest) * 0.5))
    for _, one in ipairs { over, right } do ui.pin(one.plate, one.x - glide, top, wide, high) end
    local isOver = over.plate.rect:contains(Input.mousePosition)
    local one = isOver and over or under
    one.frame:refocus()
    if Input.isDown(Key.mouseLeft) then one.frame:turn(-Input.mouseMovement.x * 0.5) else under.frame:turn(delta * 40) end
end

function Close()
    stage:SetModelStencilRegion(sweeper.one.transform, nil)
    stage:UnregisterStencilSortCanvas(pair)
    for _, one in ipairs { under, over, left, right, sweeper } do one.frame:hide(); one.one:close() end
    RenderPipeline.current = before
end
