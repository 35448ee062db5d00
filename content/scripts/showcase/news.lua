-- What comes and goes in panels, and how the rest makes room: notices, texts that are too long, rows, a bubble that grows, a small window, fingers.
local ui, parts = require "bay.ui", require "showcase.parts"
local text, panel, image, named, drawn = parts.text, parts.panel, parts.image, parts.named, parts.drawn

-- The oldest one leaves, and the others close up.
local function notices(page)
    local plate, wait, count = panel(page, "Notices", 0, 0, 580, 418), 0, 0
    local says <const> = { "Rope was found", "The tide turns", "Rosa waves to you", "Two buns are left", "The bell rings" }
    local stack = ui.pin(SceneObject("Notices", plate):add(UIRect), 28, 80, 524, 310).sceneObject:add(UIAnimationLayout)
    stack.spacing, stack.playTime, stack.isPlayingDisappearAnim = 10, 0.25, false
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        count, wait = count + 1, 1.3
        local notice = ui.plate(stack.transform, 0, 0, 524, 64, ui.slate)
        image(notice.transform, drawn[count * 5 % #drawn + 1], 12, 8, 48)
        text(notice.transform, says[count % #says + 1], 22, 76, 16, 430)
        if stack.transform.childCount > 4 then
            local oldest = stack.transform:child(0)
            stack:Play(function() if oldest:alive() then oldest.sceneObject:destroy() end end)
        end
    end)
end

local function texts(page)
    local plate, wait = panel(page, "Texts that are too long", 606, 0, 580, 418), 6
    local all = ui.pin(Asset.load("showcase/sliding-texts", ObjectTemplate):instantiate(plate):get(UIContainer), 28, 80, 524, 310)
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        wait = 6
        for number = 0, 1 do                            -- shown again, they begin again
            local one = all:GetRectTransform(number).sceneObject
            one.active = false
            one.active = true
        end
    end)
end

-- The row finds room for whoever is there; the bubble grows to the right once it is longer than its middle can hold.
local function rows(page)
    local plate, time, turn = panel(page, "Making room", 1212, 0, 580, 418), 0, 0
    local row = ui.pin(SceneObject("Row", plate):add(Image), 28, 80, 524, 120).sceneObject
    row:get(Image).colour = ui.slate
    local line = row:add(UIAxisLayout)
    line.Spacing, line.ChildAlignment = 12, Align.middleCentre
    for number = 1, 5 do image(row.transform, drawn[number * 4], 0, 0, 84) end
    local bubble = ui.plate(plate, 0, 0, 120, 64, "#F4E3C8")
    bubble.transform.pivot, bubble.transform.anchoredPosition = { 0.5, 0.5 }, { 200, -290 }
    local grows = bubble.sceneObject:add(UIPivotController)
    grows.maxSize = 240
    local says, whole = text(bubble.transform, "", 22, 16, 16, 500, ui.night), "The boat is in, and nobody has seen the cat."
    says.wrap = false
    parts.update(page, function(delta)
        time = time + delta
        local letters = math.floor(time * 14) % (#whole + 20)
        says.text = whole:sub(1, letters)
        bubble.transform.size = { math.max(60, says:measure(says.text, 1000).x + 34), 64 }
        if math.floor(time / 1.2) == turn then return end
        turn = math.floor(time / 1.2)
        local one = row.transform:child(turn % 5).sceneObject
        one.active = not one.active
        line:Layout(false)
    end)
end

local function window(page)
    local plate = panel(page, "A window in a panel", 0, 442, 580, 418)
    ui.pin(Asset.load("showcase/small-window", ObjectTemplate):instantiate(plate):get(UIRect), 28, 80, 524, 310)
end

-- What fingers do, and a mouse that drags: with its way. The slider says when it is held.
local function fingers(page)
    local plate = panel(page, "Fingers and the wheel", 606, 442, 580, 418)
    local sheet = ui.plate(plate, 28, 80, 524, 190, ui.slate)
    local says, steps, dot = text(sheet.transform, "Pull, tap, turn the wheel", 22, 0, 78, 524, ui.quiet, TextAlign.centre), 0, nil
    dot = ui.pin(image(sheet.transform, Asset.load("UI/Round", Sprite), 0, 0, 40), 0, 0, 40, 40, { 0.5, 0.5 })
    dot.colour, dot.pointerTarget, dot.transform.anchoredPosition = ui.accent, false, { 0, -56 }
    local drag, wheel, touch = sheet.sceneObject:add(UI_Comm_Drag), sheet.sceneObject:add(ScrollWheelEvent), sheet.sceneObject:add(UI_TouchEvent)
    drag.m_kLuaOnDrag = function(event)
        dot.transform.anchoredPosition = sheet.transform:fromScreen(event.position) - Vector2(262, -95)
        says.text = ("%d pixels"):format(drag.m_kdragDelta.x + drag.m_kdragDelta.y)
    end
    drag.m_kLuaOnPointerClick = function() says.text = "A tap" end
    wheel.m_kLuaOnScroll = function(by) steps = steps + by; says.text = ("%+d steps"):format(steps) end
    touch.m_onTwoFingerPress = function(one, other) says.text = ("Two fingers: %d"):format(math.abs(one.m_NowPosX - other.m_NowPosX)) end
    local plain = ui.pin(Asset.load("UI/Slider", ObjectTemplate):instantiate(plate):get(Slider), 28, 310, 320, 40)
    local slider, state = plain.sceneObject:add(ExtendSlider), text(plate, "let go", 20, 370, 316, 180, ui.quiet)
    slider.bar, slider.handle, slider.targetGraphic = plain.bar, plain.handle, plain.targetGraphic
    plain:destroyNow()
    slider.value = 0.4
    slider.onPointerDown = function() state.text, state.colour = "held", ui.accent end
    slider.onPointerUp = function() state.text, state.colour = "let go", ui.quiet end
end

-- Where there is no glass, two fingers are played; what lies below grows and shrinks with them. A pull to the left has a way to go, too.
local function pinch(page)
    local plate, wait, size = panel(page, "Two fingers, and a long pull", 1212, 442, 580, 418), 0, 1
    local sheet = ui.plate(plate, 28, 80, 524, 190, ui.slate)
    sheet.sceneObject:add(RectMask)
    local shell = ui.pin(image(sheet.transform, named.Snail, 0, 0, 110), 0, 0, 110, 110, { 0.5, 0.5 })
    local glass = ui.pin(SceneObject("Glass", sheet.transform):add(CP_UIPinch), 0, 0, 524, 190)
    glass.OnPinch = function(_, _, apart)
        size = math.max(0.5, math.min(1.6, size + apart * 0.01))
        shell.transform.localScale = { size, size, 1 }
    end
    local hands = glass.sceneObject:add(UI_PinchInputSimulator)
    hands.enableScaleSimulation, hands.scaleSpeed, hands.showGraphics = true, 60, false
    local dots = {}
    for number = 1, 2 do
        dots[number] = image(sheet.transform, Asset.load("UI/Round", Sprite), 0, 0, 32)
        dots[number].colour, dots[number].pointerTarget = "#FFFFFF60", false
    end
    local bar, done = ui.plate(plate, 28, 296, 524, 52, ui.slate), nil
    done = ui.plate(bar.transform, 0, 0, 0, 52, "#C8563C")
    done.pointerTarget = false
    text(bar.transform, "Pull me to the left", 20, 0, 12, 524, ui.paper, TextAlign.centre)
    local pull = bar.sceneObject:add(PetRecruitDragger)
    pull._dragAction = function(share) done.transform.size = { 524 * share, 52 } end
    pull._finishAction = function() pull:Reset(0.3, 360, "") end
    parts.update(page, function(delta)
        local middle = shell.transform.position
        if not hands.enableSimulation then
            hands.touch1Position, hands.touch2Position = { middle.x - 40, middle.y }, { middle.x + 40, middle.y }
            hands:StartSimulation()
        end
        wait = wait + delta
        if wait > 1.2 then wait, hands.scaleDirection = 0, not hands.scaleDirection end
        dots[1].transform.position, dots[2].transform.position = { hands.touch1Position.x, middle.y, 0 }, { hands.touch2Position.x, middle.y, 0 }
    end)
end

return { notices, texts, rows, window, fingers, pinch }
