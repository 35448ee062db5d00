-- Eases side by side, each with a ball that draws its curve; and a card whose parts come in one after another.
local ui, pages = require "bay.ui", require "bay.pages"

local canvas = Scene.findObject("Page").transform
local page = ui.pin(SceneObject("Eases", canvas):add(UIRect), 0, 0, 1920, 1080).transform
local names <const> = {
    "InSine", "OutSine", "InOutSine", "InQuad", "OutQuad", "InOutQuad", "InCubic", "OutCubic", "InOutCubic",
    "InQuart", "OutQuart", "InOutQuart", "InQuint", "OutQuint", "InOutQuint", "InExpo", "OutExpo", "InOutExpo",
    "InCirc", "OutCirc", "InOutCirc", "InElastic", "OutElastic", "InOutElastic",
    "Curve in", "Curve out", "Curve in, out", "InBounce", "OutBounce", "InOutBounce",
}
-- The eases InBack and so on go as the cubic ones here. What is to swing past its ends has a curve: time, value, and its slopes there.
local swings <const> = {
    ["Curve in"] = Curve({ 0, 0, 0, 0 }, { 0.42, -0.1, 0, 0 }, { 1, 1, 4.7, 4.7 }),
    ["Curve out"] = Curve({ 0, 0, 4.7, 4.7 }, { 0.58, 1.1, 0, 0 }, { 1, 1, 0, 0 }),
    ["Curve in, out"] = Curve({ 0, 0, 0, 0 }, { 0.24, -0.1, 0, 0 }, { 0.5, 0.5, 5.6, 5.6 }, { 0.76, 1.1, 0, 0 }, { 1, 1, 0, 0 }),
}
local wide <const>, high <const>, colours <const> = 158, 166, { "#FF8A6A", "#FFB45A", "#5FD0C8" }
local round <const>, balls, steps = Asset.load("UI/Round", Sprite), {}, 0

local function makeDot(above, colour, size, x, y)
    local dot = ui.pin(SceneObject("Ball", above):add(Image), x, y, size, size, { 0.5, 0.5 })
    dot.sprite, dot.colour, dot.pointerTarget = round, colour, false
    return dot.transform
end

-- To the right each goes evenly, and up by its ease; so it draws the curve, and its way stays there.
local plate = ui.plate(page, 64, 104, 1000, 872, "#1C2333")
for number, name in ipairs(names) do
    local colour = colours[(number - 1) % 3 + 1]
    local cell = ui.plate(plate.transform, 28 + (number - 1) % 6 * wide, 24 + (number - 1) // 6 * high, wide - 10, high - 10, "#232C42").transform
    ui.label(cell, 16, 0, high - 38, wide - 10, ui.quiet, TextAlign.centre).text = name
    local ball = makeDot(cell, colour, 18, -50, 24)
    local mover, at = ball.sceneObject:add(UIAnimatorMovement), ball.localPosition
    mover.InitialPosition, mover.TargetPosition = at, { at.x + 100, at.y + 64, at.z }
    mover.LoopMode, mover.AnimationLength, mover.LoopInterval = ELoopMode.PINGPONG, 1.6, 0.6
    if swings[name] then
        local up = CurveWrapper()
        up.Curve = swings[name]
        mover.InterpolateMode, mover.curves = EInterpolateMode.Curve, { CurveWrapper(), up, CurveWrapper() }
    else
        mover.InterpolateMode, mover.EaseTypes = EInterpolateMode.IndependentEase, { EaseType.Linear, EaseType[name] }
    end
    mover:Play(true)
    balls[number] = { ball = ball, cell = cell, colour = colour .. "70" }
end

local function draw(delta)
    local before = steps
    steps = steps + delta / 1.6 * 26
    if before > 27 or before // 1 == steps // 1 then return end
    for _, one in ipairs(balls) do
        local at = one.ball.anchoredPosition
        makeDot(one.cell, one.colour, 6, at.x, -at.y).siblingIndex = 1
    end
end

local card = Asset.load("ui/motions-card", ObjectTemplate):instantiate(page):get(UIContainer)
ui.pin(card, 1144, 104, 680, 664)
card.transform.pivot, card.transform.anchoredPosition = { 0.5, 0.5 }, { 1484, -436 }
local opening, whole <const> = card:GetUIAnimationCommonTrigger(0), 1.7

local function close() card.sceneObject.active = false end
local function open() close(); card.sceneObject.active = true end

-- Any moment of the opening, forwards and back.
local hint, held = ui.label(page, 20, 1144, 824, 680, ui.quiet, TextAlign.centre), false
hint.text = "Any moment of it"
local slider = Asset.load("UI/Slider", ObjectTemplate):instantiate(page):get(Slider)
ui.pin(slider, 1224, 868, 520, 40)
slider.value = 1
local glass = ui.pin(Asset.load("showcase/tide-glass", ObjectTemplate):instantiate(page):get(OnHookSlider), 1752, 852, 72, 72)
glass:SetOnHookSliderValue(1)
slider.changed:add(function(value)
    glass:SetOnHookSliderValue(value)
    if not held then opening:FinishAll(CommonTriggerType.OnEnable) end
    held = true
    opening:SimulateAll(CommonTriggerType.OnEnable, value * whole)
end)

-- The second page needs no script: what moves there stands in its template.
local parts = Asset.load("showcase/motion-parts", ObjectTemplate):instantiate(canvas)
ui.pin(parts:get(UIRect), 64, 116, 1792, 860)

-- On the third page one trigger plays all, again and again. Its event comes here, with the number that the template gives it.
local together = Asset.load("showcase/motion-together", ObjectTemplate):instantiate(canvas):get(UIContainer)
ui.pin(together, 64, 116, 1792, 860)
local heard, again = 0, 0
local usual = UIAnimationExternalDependency.GetEffectQualityLevel       -- a weak machine would show no effect
UIAnimationExternalDependency.GetEffectQualityLevel = function() return EffectQualityLevel.High end
function Close() UIAnimationExternalDependency.GetEffectQualityLevel = usual end
LC_Event = {}
function LC_Event:_DispatchEvent(number)
    heard = heard + 1
    together:GetTmpText(0).text = ("Number %d, heard: %d"):format(number, heard)
end

local row = ui.pin(SceneObject("Pages", canvas):add(UIRect), 1364, 40, 492, 48)
local function named(name) return function(label) label.text = name end end
pages.new(row, { named "Eases", named "Parts", named "Together" }, function(number)
    page.sceneObject.active, parts.active, together.sceneObject.active, again = number == 1, number == 2, number == 3, 0
end).choose(1)

-- It is left alone, closed, and opened again before it is through.
local acts <const>, wait, turn = { { open, 2.6 }, { close, 0.4 }, { open, 0.12 }, { open, 0.3 }, { close, 0.2 }, { open, 3 }, { close, 0.4 } }, 3.58, 1

function Update(delta)
    draw(delta)
    again = again - delta
    if again <= 0 and together.sceneObject.active then
        again = 4
        together:GetUIAnimationCommonTrigger(0):PlayAll(CommonTriggerType.Custom1)
    end
    if Input.wentDown(Key.space) then held = true; open() end
    wait = wait - delta
    if held or wait > 0 then return end
    turn = turn % #acts + 1
    acts[turn][1]()
    wait = acts[turn][2]
end
