-- All eases side by side, each with a ball that goes there and back; and a card whose parts come in one after another.
local ui, pages = require "bay.ui", require "bay.pages"

local canvas = Scene.findObject("Page").transform
local page = ui.place(SceneObject("Eases", canvas):add(UIRect), 0, 0, 1920, 1080).transform
local names <const> = {
    "Linear", "InSine", "OutSine", "InOutSine", "InQuad", "OutQuad", "InOutQuad", "InCubic", "OutCubic", "InOutCubic",
    "InQuart", "OutQuart", "InOutQuart", "InQuint", "OutQuint", "InOutQuint", "InExpo", "OutExpo", "InOutExpo",
    "InCirc", "OutCirc", "InOutCirc", "InElastic", "OutElastic", "InOutElastic",
    "InBack", "OutBack", "InOutBack", "InBounce", "OutBounce", "InOutBounce",
}
local from <const>, way <const> = 340, 440             -- with room for what swings over both ends
local high <const>, colours <const> = 26, { "#FFB45A", "#3FA7A3", "#C8563C" }

local plate = ui.plate(page, 64, 104, 1000, 872, "#1C2333")
for number, name in ipairs(names) do
    local y, colour = 26 + (number - 1) * high + (number + 1) // 3 * 3, colours[number % 3 + 1]
    ui.label(plate.transform, 17, 32, y, 200, ui.quiet).text = name
    ui.plate(plate.transform, from, y + 11, way + 18, 2, "#2A3349").pointerTarget = false
    local ball = ui.place(SceneObject("Ball", plate.transform):add(Image), from, y + 3, 18, 18)
    ball.sprite, ball.colour, ball.pointerTarget = Asset.load("UI/Round", Sprite), colour, false
    local mover, at = ball.sceneObject:add(UIAnimatorMovement), ball.transform.localPosition
    mover.InitialPosition, mover.TargetPosition = at, { at.x + way, at.y, at.z }
    mover.EaseTypes, mover.LoopMode, mover.AnimationLength, mover.LoopInterval = { EaseType[name] }, ELoopMode.PINGPONG, 1.6, 0.6
    mover:Play(true)
end

local card = Asset.load("ui/motions-card", ObjectTemplate):instantiate(page):get(UIContainer)
ui.place(card, 1144, 104, 680, 664)
card.transform.pivot, card.transform.anchoredPosition = { 0.5, 0.5 }, { 1484, -436 }
local opening, whole <const> = card:GetUIAnimationCommonTrigger(0), 1.7

local function close() card.sceneObject.active = false end
local function open() close(); card.sceneObject.active = true end

-- Any moment of the opening, forwards and back.
local hint, held = ui.label(page, 20, 1144, 824, 680, ui.quiet, TextAlign.centre), false
hint.text = "Any moment of it 任意时刻"
local slider = Asset.load("UI/Slider", ObjectTemplate):instantiate(page):get(Slider)
ui.place(slider, 1224, 868, 520, 40)
slider.value = 1
local glass = ui.place(Asset.load("showcase/tide-glass", ObjectTemplate):instantiate(page):get(OnHookSlider), 1752, 852, 72, 72)
glass:SetOnHookSliderValue(1)
slider.changed:add(function(value)
    glass:SetOnHookSliderValue(value)
    if not held then opening:FinishAll(CommonTriggerType.OnEnable) end
    held = true
    opening:SimulateAll(CommonTriggerType.OnEnable, value * whole)
end)

-- The second page needs no script: what moves there stands in its template.
local parts = Asset.load("showcase/motion-parts", ObjectTemplate):instantiate(canvas)
ui.place(parts:get(UIRect), 64, 116, 1792, 860)

-- On the third page one trigger plays all, again and again. Its event comes here, with the number that the template gives it.
local together = Asset.load("showcase/motion-together", ObjectTemplate):instantiate(canvas):get(UIContainer)
ui.place(together, 64, 116, 1792, 860)
local heard, again = 0, 0
local usual = UIAnimationExternalDependency.GetEffectQualityLevel       -- a weak machine would show no effect
UIAnimationExternalDependency.GetEffectQualityLevel = function() return EffectQualityLevel.High end
function Close() UIAnimationExternalDependency.GetEffectQualityLevel = usual end
LC_Event = {}
function LC_Event:_DispatchEvent(number)
    heard = heard + 1
    together:GetTmpText(0).text = ("Number %d, heard: %d"):format(number, heard)
end

local row = ui.place(SceneObject("Pages", canvas):add(UIRect), 1364, 40, 492, 48)
local function named(name) return function(label) label.text = name end end
pages.new(row, { named "Eases 缓动", named "Parts 部件", named "Together 一起" }, function(number)
    page.sceneObject.active, parts.active, together.sceneObject.active, again = number == 1, number == 2, number == 3, 0
end).choose(1)

-- It is left alone, closed, and opened again before it is through.
local acts <const>, wait, turn = { { open, 2.6 }, { close, 0.4 }, { open, 0.12 }, { open, 0.3 }, { close, 0.2 }, { open, 3 }, { close, 0.4 } }, 2.6, 1

function Update(delta)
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
