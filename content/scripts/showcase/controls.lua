-- Each control in each of its states, and what else panels are made of: try everything. The tabs have the rest.
local ui, words, pages, choice, parts = require "bay.ui", require "bay.words", require "bay.pages", require "bay.choice", require "showcase.parts"
local text, panel, image, drawn = parts.text, parts.panel, parts.image, parts.drawn

-- ---- controls: as they are, under a pointer, held, and off

local function states(page)
    local plate, names = panel(page, "Controls", 0, 0, 1060, 860), { "Normal", "Under the pointer", "Pressed", "Off" }
    local kinds <const> = {
        { "Button", Button, 48 }, { "Toggle", Toggle, 48 }, { "Slider", Slider, 40 }, { "DropDown", DropDown, 48 },
        { "InputField", InputField, 48 }, { "ScrollBar", ScrollBar, 16 }, { "ProgressBar", Slider, 16 }
    }
    local held, pointer = {}, PointerEvent()
    pointer.pointerId, pointer.position = 30, { -1000, -1000 }
    for column, name in ipairs(names) do text(plate, name, 18, 28 + (column - 1) * 252, 76, 220, ui.quiet, TextAlign.centre) end
    for row, kind in ipairs(kinds) do
        for column = 1, 4 do
            local control = Asset.load("UI/" .. kind[1], ObjectTemplate):instantiate(plate):get(kind[2])
            ui.pin(control, 34 + (column - 1) * 252, 132 + (row - 1) * 100 - kind[3] / 2 + 24, 208, kind[3])
            local label = control.sceneObject:getBelow(Label)
            if kind[1] == "Button" or kind[1] == "Toggle" then label.text = column == 4 and "Not now" or "Lanterns" end
            if kind[1] == "Toggle" then control.isOn = column ~= 1 end
            if kind[1] == "InputField" then control.text = "Anna" end
            if column == 2 or column == 3 then held[#held + 1] = { control, column == 3, row % 4 == 3 or row == 6 } end
            if kind[2] == DropDown then
                for _, place in ipairs { "Quay", "Tea house", "Lighthouse" } do control.options:add(place) end
                control.value = 1
            end
            if kind[2] == Slider then control.value = column * 0.22 end
            if kind[1] == "ScrollBar" then
                control.direction = SlideDirection.leftToRight      -- first: the handle spans the way that it has by then
                control.handle:fill(0)
                control.handle.sizeDelta = { 0, -8 }
                control.handleSize = 0.3
                control.value = column * 0.25
            end
            control.interactable = column ~= 4
        end
    end
    -- As if a pointer were there, whenever the page comes: the real one can't be everywhere.
    local frame = 0
    parts.update(page, function()
        if Time.frame > frame + 1 then
            for _, one in ipairs(held) do
                local control, isPressed, slides = table.unpack(one)
                local value = slides and control.value
                control:onPointerEnter(pointer)
                if isPressed then control:onPointerDown(pointer) end
                if slides then control.value = value end
            end
        end
        frame = Time.frame
    end)
end

-- ---- what scripts lead

local function choices(page)
    local plate = panel(page, "Choices", 1084, 0, 708, 418)
    local names <const> = { "Quay", "Tea house", "Lighthouse", "Shrine", "Mill", "Woods", "Cove", "Island" }
    local says = text(plate, "", 20, 28, 340, 640, ui.accent)
    local place = ui.pin(SceneObject("Place", plate):add(UIRect), 28, 80, 320, 44)
    local function nameOf(number) return names[number] end
    local list = choice.new(place, nameOf, function(number) says.text = names[number] end, function(number) return number > 6 end)
    ui.pin(list, 0, 0, 320, 44)
    list.show(#names, 2)
    local row = ui.pin(SceneObject("Tabs", plate):add(UIRect), 28, 152, 640, 48)
    local tabs = pages.new(row, { "sea", "food", "tools" }, function(number) says.text = words[({ "sea", "food", "tools" })[number]] end)
    tabs.choose(1)
    tabs.lock(3)
    text(plate, "Red dots", 18, 28, 236, 200, ui.quiet)
    for number, look in ipairs { 0, 2, 3 } do
        local thing = image(plate, drawn[number * 3], 28 + (number - 1) * 120, 264, 64)
        local dot, group, looks = thing.sceneObject:add(UIRedDot), thing.sceneObject:add(UISwitchGroup), {}
        for kind, badge in ipairs { "", "", "7", "New" } do
            local mark = badge == "" and image(thing.transform, Asset.load("UI/Round", Sprite), 0, 0, 18)
                or ui.plate(thing.transform, 0, 0, #badge * 12 + 14, 26)
            mark.colour, mark.pointerTarget = "#E2604A", false
            ui.pin(mark, 10, -6, mark.transform.size.x, mark.transform.size.y, { 1, 1 })
            if badge ~= "" then text(mark.transform, badge, 16, 0, 2, mark.transform.size.x, ui.paper, TextAlign.centre) end
            looks[kind] = mark.sceneObject
        end
        group.ObjectList = looks
        dot:SetRedDotType(look)
        thing.sceneObject:add(Button).clicked:add(function() dot:SetRedDotType((dot:GetRedDotType() + 1) % 4) end)
    end
end

local function rests(page)
    local plate = panel(page, "A button that rests", 1084, 442, 342, 418)
    local face = image(plate, Asset.load("UI/Round", Sprite), 91, 96, 160)
    face.colour = "#4A5878"
    local button, rest = face.sceneObject:add(Button), face.sceneObject:add(UIButtonTool)
    rest.cooldownTime = 4
    image(face.transform, drawn[1], 32, 32, 96).pointerTarget = false
    local ring = image(face.transform, Asset.load("UI/Round", Sprite), 0, 0, 160)
    ring.material, ring.colour, ring.pointerTarget = Asset.load("ui/fill", Material), "#0E1424B0", false
    local fill = ring.sceneObject:add(CP_UIFillSoftController)
    fill:SetClockwise(false)
    local count, says = 0, text(plate, "", 20, 28, 300, 286, ui.accent, TextAlign.centre)
    button.clicked:add(function() count = count + 1; says.text = ("Rung: %d"):format(count, count) end)
    button.clicked:raise()
    parts.update(page, function() fill:SetProgress(rest.RestShare) end)
end

local function wheel(page)
    local plate = panel(page, "A wheel", 1450, 442, 342, 418)
    local disc = ui.pin(SceneObject("Wheel", plate):add(Image), 31, 92, 280, 280)
    disc.colour, disc.material = "#3A4563", Asset.load("ui/wheel", Material)
    local light = disc.sceneObject:add(UIWheelHighlight)
    light:SetHighlightSegments { 5 }
    for number = 1, 8 do
        local angle = math.rad((number - 0.5) * 45)
        local thing = image(disc.transform, drawn[number], 0, 0, 44)
        ui.pin(thing, 0, 0, 44, 44, { 0.5, 0.5 })
        thing.transform.anchoredPosition, thing.pointerTarget = { math.cos(angle) * 98, math.sin(angle) * 98 }, false
    end
    local time = 0
    parts.update(page, function(delta)
        time = time + delta
        local at = disc.transform:fromScreen(Input.mousePosition)
        light.RotationAngle = disc.transform:contains(Input.mousePosition) and math.deg(math.atan(at.y, at.x)) or time * 40
    end)
end

-- ---- pictures and texts

local function scratch(page)
    local plate = panel(page, "Scratch it off", 0, 0, 500, 418)
    local card = ui.plate(plate, 42, 84, 416, 256, "#F4EFE6")
    ui.pin(image(card.transform, drawn[9], 0, 0, 140), 0, 0, 140, 140, { 0.5, 0.5 })
    local cover = SceneObject("Cover", card.transform):add(RawImage)
    cover.texture = Asset.load("ui/ticket", Texture2D)
    ui.pin(cover, 8, 8, 400, 240)
    local eraser = cover.sceneObject:add(EraseHandler)
    eraser:RegisterImage(cover, nil, 0)
    local says, wait = text(plate, "", 20, 28, 356, 440, ui.accent, TextAlign.centre), nil
    eraser.onEraseEnd = function() says.text, wait = "A find!", 3 end
    parts.update(page, function(delta)
        wait = wait and wait - delta
        if wait and wait < 0 then wait, says.text = nil, ""; eraser:ResetAll() end
    end)
end

local function sticker(page)
    local plate = panel(page, "Stickers", 524, 0, 620, 418)
    local sheet = ui.plate(plate, 28, 76, 564, 314, "#2A3349")
    sheet.sceneObject:add(RectMask)
    for number, at in ipairs { { -170, 10, -12, 1 }, { 0, -30, 8, 1.5 }, { 180, 30, 20, 1.1 } } do
        local one = ui.pin(image(sheet.transform, drawn[number * 4], 0, 0, 110), 0, 0, 110, 110, { 0.5, 0.5 })
        local handle = image(one.transform, Asset.load("UI/Round", Sprite), 0, 0, 22)
        ui.pin(handle, 0, 0, 22, 22, { 1, 1 })
        handle.colour = ui.accent
        local drag, turn = one.sceneObject:add(UIPositionDrag), handle.sceneObject:add(UIRotationScaleDrag)
        turn:BindTarget(drag)
        turn:SetScaleRange(0.5, 2.5)
        drag:SetAllParams(table.unpack(at))
    end
end

local function writes(page)
    local plate = panel(page, "Texts", 1168, 0, 624, 418)
    local lines <const> = {
        "The boat leaves with the wind, and not before.",
        "风来了，船就走。",
        "Mind the <b>third</b> plank: the sea <color=#FFB45A>likes</color> it.",
    }
    local label = text(plate, "", 30, 28, 96, 568)
    label.transform.size = { 568, 130 }
    local writer, number = label.sceneObject:add(TypewriterController), 0
    local pause = 0
    local function say() number = number % #lines + 1; writer:Play(lines[number], 24, function() pause = 1.6 end) end
    say()
    parts.update(page, function(delta)
        if pause > 0 then pause = pause - delta; if pause <= 0 then say() end end
    end)
    local book = image(plate, drawn[1], 28, 256, 120)
    local flip = book.sceneObject:add(UISequence)
    flip.SpriteFrames, flip.Loop, flip.FPS = drawn, true, 3
    flip:Play()
    text(plate, "Pictures in turn", 18, 172, 300, 400, ui.quiet)
end

local function swipe(page)
    local plate = panel(page, "Swipe", 0, 442, 900, 418)
    local zone = ui.plate(plate, 28, 80, 844, 240, "#2A3349")
    local says, dots, at = text(plate, "Pull to the side", 20, 28, 344, 844, ui.accent, TextAlign.centre), {}, 0
    for number = -4, 4 do
        local dot = image(zone.transform, drawn[number + 5], 0, 0, 80)
        dots[number] = ui.pin(dot, number * 92, 0, 80, 80, { 0.5, 0.5 })
        dot.pointerTarget = false
    end
    local swipes = zone.sceneObject:add(UISwipeZone)
    swipes.swipeXMultiple, swipes.limitLeft, swipes.limitRight, swipes.leftLimit, swipes.rightLimit = 60, true, true, -240, 240
    swipes.onSwipeXMultiple:add(function(steps) at = steps; says.text = ("%+d"):format(steps) end)
    parts.update(page, function(delta)
        for number, dot in pairs(dots) do
            local size = dot.transform.localScale.x
            size = size + ((number == at and 1.35 or 0.8) - size) * math.min(1, delta * 14)
            dot.transform.localScale = { size, size, 1 }
        end
    end)
end

local function rows(page)
    local plate = panel(page, "Rows of any height", 924, 442, 868, 418)
    local view = ui.pin(Asset.load("UI/ScrollView", ObjectTemplate):instantiate(plate):get(ScrollView), 28, 80, 812, 310)
    local cell = ui.plate(view.content, 0, 0, 770, 64, "#2A3349")
    text(cell.transform, "", 20, 20, 18, 700)
    local template = cell.sceneObject:add(LuaCustomUIItem)
    template.item, cell.sceneObject.active = cell.transform, false
    local list = view.sceneObject:add(LuaDynamicScrollList)
    list.m_ItemTemplate, list.m_Spacing = template, 8
    list:SetCellByIndexCallback(function(row, one) one.sceneObject:getBelow(Label).text = ("%d   A thousand rows, a handful of cells"):format(row + 1) end)
    list:SetData(999)
end

local hand, news, scrolls = require "showcase.hand", require "showcase.news", require "showcase.scrolls"
parts.pages(Scene.findObject("Page").transform, {
    { "Controls", states, choices, rests, wheel },
    { "Parts", scratch, sticker, writes, swipe, rows },
    { "By hand", table.unpack(hand) },
    { "News", table.unpack(news) },
    { "Lists", table.unpack(scrolls) }
})

Update = parts.step
function Close() LC_CursorManager.Instance:SetCursorAttach(false) end
