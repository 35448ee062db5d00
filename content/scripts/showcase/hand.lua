-- What pointers do to elements: clicks of every kind, things that are pulled from here to there, a note that closes when one taps beside it, tips, a ring.
local ui, parts = require "bay.ui", require "showcase.parts"
local text, panel, image, named = parts.text, parts.panel, parts.image, parts.named

-- Each event lights its name.
local function clicks(page)
    local plate, names, time = panel(page, "Clicks", 0, 0, 580, 418), {}, 0
    local bell = parts.button(plate, named.Bell, 56, 120, 200).sceneObject:add(ClickEvent)
    bell.m_ClickChangeScale, bell.m_HoverChangeScale, bell.m_HoverChangeScaleValue = true, true, 1.08
    for number, event in ipairs {
        { "OnClickEnter", "comes" }, { "OnClickDown", "pressed" }, { "OnClickPress", "held" },
        { "OnBeginDrag", "pulled" }, { "OnClickUp", "let go" }, { "OnFixClick", "short tap" }, { "OnClick", "click" },
        { "OnDoubleClick", "double click" }, { "OnRightClick", "right button" }, { "OnClickExit", "gone" }
    } do
        local name = { label = text(plate, event[2], 20, 320, 76 + (number - 1) * 32, 230, ui.quiet), glow = 0 }
        names[number] = name
        bell[event[1]]:add(function() name.glow = 1 end)
    end
    parts.update(page, function(delta)
        time = time + delta
        if time > 3 then time = 0; for _, kind in ipairs { "Down", "Up", "Click" } do bell:OnEvent(ClickEventType[kind], nil) end end
        for _, name in ipairs(names) do
            name.glow = math.max(0, name.glow - delta * 1.5)
            name.label.colour = name.glow > 0.2 and ui.accent or ui.quiet
        end
    end)
end

-- One is pulled, one comes with a click and goes with the next, one has to be held first. Whoever is over a place when it is let go stays there.
local function drops(page)
    local plate, over, turn, wait = panel(page, "Pull it over", 606, 0, 580, 418), nil, 0, 1
    local places, things = {}, { { "Lantern", UIDragButton, "pull" }, { "Bread", UIClickPickButton, "click" }, { "Rope", PressDragButton, "hold" } }
    for number, name in ipairs { "For the boat", "For the shop" } do
        local place = ui.plate(plate, 316, 76 + (number - 1) * 164, 236, 150, ui.slate)
        text(place.transform, name, 18, 0, 12, 236, ui.quiet, TextAlign.centre)
        places[number] = ui.pin(SceneObject("Thing", place.transform):add(Image), 74, 48, 88, 88)
        places[number].pointerTarget, places[number].colour = false, "#00000000"
        local drop = place.sceneObject:add(UIDragTrigger)
        drop.onPointerEnter = function() over, place.colour = places[number], "#4A5878" end
        drop.onPointerExit = function()
            place.colour = ui.slate
            if over == places[number] then over = nil end
        end
    end
    Scene.findObject "Canvas":add(UIDragRoot)            -- what is on its way floats over this one
    local function put(place, picture) place.sprite, place.colour = picture, "#FFFFFF" end
    for number, thing in ipairs(things) do
        local y = 76 + (number - 1) * 108
        text(plate, thing[3], 20, 148, y + 32, 150, ui.quiet)
        local one = image(plate, named[thing[1]], 36, y, 92)
        local button = one.sceneObject:add(thing[2])
        if thing[2] == PressDragButton then button.m_DragObj = one.sceneObject else button.m_kDragObj = one.sceneObject end
        button.onDragBegin = function() wait = math.huge end
        button.onDragEnd = function() if over then put(over, one.sprite) end end
    end
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        wait, turn = 2.5, turn + 1
        put(places[turn % 2 + 1], named[things[turn % 3 + 1][1]])
    end)
end

-- Its canvas lies in front; a press anywhere else is a click on the cross as well.
local function note(page)
    local plate, wait = panel(page, "Tap beside it", 1212, 0, 580, 418), 0
    local sheet = ui.plate(plate, 110, 150, 360, 190, "#F4E3C8")
    local canvas = sheet.sceneObject:add(Canvas)
    canvas.ownOrder, canvas.sortingOrder = true, 5
    text(sheet.transform, "The ferry leaves at six.", 24, 28, 56, 310, ui.night).transform.size = { 310, 90 }
    local cross = ui.pin(SceneObject("Close", sheet.transform):add(Image), 308, 12, 40, 40)
    cross.sprite, cross.colour = Asset.load("UI/Round", Sprite), "#C8563C"
    text(cross.transform, "×", 26, 0, 1, 40, ui.paper, TextAlign.centre)
    local sounds = sheet.sceneObject:add(UIBGMController)     -- what is heard with it
    sounds.openSoundName = "Play_Open"
    cross.sceneObject:add(ExtendButton).clicked:add(function() sheet.sceneObject.active, wait = false, 0 end)
    local open = ui.pin(Asset.load("UI/Button", ObjectTemplate):instantiate(plate):get(Button), 28, 76, 200, 48)
    open.sceneObject:getBelow(Label).text = "Read it"
    open.sceneObject:add(CDButtoner).cooldownTime = 1    -- it rests after each click
    open.clicked:add(function()
        sheet.sceneObject.active, wait = true, 0
        if sounds.isPlayOpenSound and GameSound.IsReady then AudioManager.PostEvent(sounds.openSoundName) end
    end)
    parts.update(page, function(delta)
        wait = wait + delta
        if wait > 3 then sheet.sceneObject.active, wait = not sheet.sceneObject.active, 0 end
    end)
end

local function showTips(page)
    local plate, tips, time = panel(page, "Tips", 0, 442, 580, 418), {}, 0
    local things <const> = {
        { "Snail", "It was here first" },
        { "Key", "Nobody knows the door" },
        { "Candle", "Half an hour of light" },
    }
    for number, thing in ipairs(things) do
        local one = image(plate, named[thing[1]], 40 + (number - 1) * 180, 210, 140)
        local tip = ui.plate(one.transform, -20, -110, 180, 92, "#F4E3C8")
        tip.pointerTarget = false
        local says = text(tip.transform, thing[2], 18, 10, 10, 160, ui.night, TextAlign.centre)
        says.transform.size = { 160, 76 }
        tips[number] = one.sceneObject:add(MouseSuspensionTip)
        tips[number].m_view, tips[number].mIsShowTips, tip.sceneObject.active = tip.sceneObject, true, false
    end
    -- Over this panel the cursor is a cup.
    local cursors = ui.pin(Asset.load("showcase/cup-cursor", ObjectTemplate):instantiate(plate):get(UIRect), 412, 12, 140, 64)
    cursors.sceneObject:getBelow(UI_CursorNode):SetAttachCursor()
    cursors.sceneObject:get(UI_CursorAttach):SetAttachCursor()
    local hover = plate.sceneObject:add(ClickEvent)
    hover.highlightedTint, hover.pressedTint = "#FFFFFF", "#FFFFFF"
    hover.OnClickEnter:add(function() LC_CursorManager.Instance:SetCursorAttach(true) end)
    hover.OnClickExit:add(function() LC_CursorManager.Instance:SetCursorAttach(false) end)
    local at, pointer = 0, PointerEvent()
    parts.update(page, function(delta)
        time = time + delta
        if time < 1.6 then return end
        if at > 0 then tips[at]:OnPointerExit(pointer) end
        at, time = at % #tips + 1, 0
        tips[at]:OnPointerEnter(pointer)
    end)
end

-- What shows nothing is met in a part of a ring; the arc in front turns by hand and with the wheel.
local function ring(page)
    local plate = panel(page, "Rings", 606, 442, 580, 418)
    local disc = ui.pin(SceneObject("Wheel", plate):add(Image), 30, 96, 280, 280)
    disc.colour, disc.material, disc.pointerTarget = "#3A4563", Asset.load("ui/wheel", Material):copy(), false      -- of its own, as it has other parts
    local light, says = disc.sceneObject:add(UIWheelHighlight), text(plate, "", 22, 330, 90, 220, ui.accent, TextAlign.centre)
    light:SetSegmentCount(4)
    for number, name in ipairs { "North-east", "North-west", "South-west", "South-east" } do
        local sector = ui.pin(SceneObject("Sector", disc.transform):add(UISectorRaycastGraphic), 0, 0, 280, 280, { 0.5, 0.5 })
        sector.innerRadius, sector.outerRadius, sector.startAngle = 50, 140, (number - 1) * 90
        local click = sector.sceneObject:add(ClickEventExpansion)
        click.OnClickEnter:add(function() light.RotationAngle, says.text = (number - 0.5) * 90, name end)
        if number == 1 then click:OnEvent(ClickEventType.Enter, nil) end
    end
    local arc = ui.pin(SceneObject("Arc", plate):add(Image), 346, 150, 190, 190)
    arc.sprite, arc.colour = Asset.load("UI/Round", Sprite), ui.slate
    arc.transform.pivot, arc.transform.anchoredPosition = { 0.5, 0.5 }, { 441, -245 }       -- the middle of the circle
    local circle = arc.sceneObject:add(ArcLayout)
    circle.m_fRadius, circle.m_bEquallySpaced = 62, true
    for _, name in ipairs { "Fish", "Bun", "Cup", "Fruit", "Mushroom" } do
        local one = ui.pin(SceneObject(name, arc.transform):add(Image), 0, 0, 52, 52, { 0.5, 0.5 })
        one.sprite, one.pointerTarget = named[name], false
    end
    parts.update(page, function(delta)
        circle.m_fRotation = circle.m_fRotation + delta * 12
        circle:OnSizeChanged()
    end)
end

-- Its two states stand in the template: solid, and see-through.
local function glass(page)
    local plate, wait, state = panel(page, "See-through", 1212, 442, 580, 418), 2, 0
    local pane = Asset.load("showcase/glass-pane", ObjectTemplate):instantiate(plate):get(UIContainer)
    ui.pin(pane, 28, 76, 524, 314)
    local function turn() state, wait = 1 - state, 2.5; pane:GetGraphicSwitchGroup(0):GraphicSwitch(state) end
    pane:GetButton(0).clicked:add(turn)
    parts.update(page, function(delta)
        wait = wait - delta
        if wait < 0 then turn() end
    end)
end

return { clicks, drops, note, showTips, ring, glass }
