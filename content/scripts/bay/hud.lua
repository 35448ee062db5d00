-- What is seen while one plays: the coins, what she is looking for, how many lanterns burn, and the bar that opens the windows.
-- Its tabs can be pulled out onto the screen and back.
local ui, words, sounds, windows, arrange = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.windows", require "bay.arrange"
local bag, tasks, shop, almanac = require "bay.bag", require "bay.tasks", require "bay.shop", require "bay.almanac"
local deeds, evening, keys = require "bay.deeds", require "bay.evening", require "bay.keys"
local coast, hero = require "bay.coast", require "bay.hero"

local hud = {}
local canvas
-- The parts of "ui/hud", by their numbers. Texts: 0 the coins, 1 the note, 2 the count in the note. Rects: 0 the bar, 1 what holds the dots.
local parts
local menuButton

-- The bar. Its tabs can lie on the screen: then "out" says where.
local opens <const> = { bag = bag, tasks = tasks, shop = shop, almanac = almanac }
local looseCanvas                                       -- for the tabs that lie on the screen
local row                                               -- the container of the tabs
local tabs = {}                                         -- by their names
local unmade = {}                                       -- names of tabs that are still to be made, in their order

-- The note of what she is looking for.
local dots <const> = {}                                 -- one for each lantern that is to burn, or thing that is wanted
local dark <const> = "#F4EFE62E"                        -- the colour of a dot for what is still missing
local wasHere                                           -- what evening.isHere was when the note was written …
local placeOfNote                                       -- … and where she was

-- Stores the bar, such as "tasks shop bag:7200:1500": its tabs in their order, and the places of those that lie on the screen.
local function keep()
    local names = {}
    for _, child in ipairs(row:GetAllComponents()) do
        local name = child.sceneObject.name
        local out = tabs[name].out
        names[#names + 1] = name .. (out and (":%d:%d"):format(out[1], out[2]) or "")
    end
    Settings.setText("bar", table.concat(names, " "))
end

-- Reads what keep() has stored: fills "unmade", and returns the places of the tabs that lie on the screen, by their names.
local function recall()
    local places, isKnown = {}, {}
    for name, x, y in Settings.getText("bar", "bag tasks shop almanac"):gmatch "(%a+):?(%d*):?(%d*)" do
        if opens[name] and not isKnown[name] then
            unmade[#unmade + 1], isKnown[name] = name, true
            if x ~= "" and y ~= "" then places[name] = { tonumber(x), tonumber(y) } end
        end
    end
    for name in pairs(opens) do if not isKnown[name] then unmade[#unmade + 1] = name end end
    return places
end

local function makeTab()
    local name = table.remove(unmade, 1)
    local tabParts = Asset.load("ui/tab", ObjectTemplate):instantiate(row.transform):get(UIContainer)
    local tab, rect, label = tabParts:GetDragTab(0), tabParts:GetRectTransform(0), tabParts:GetTmpText(0)
    tabParts.sceneObject.name, tabs[name] = name, { control = tab, label = label }
    local function press()
        sounds.click()
        opens[name].toggle()
    end
    local function putOut(place)
        tabs[name].out = place
        keep()
    end
    tab.onPointerClick, tab.onPointerDoubleClick = press, press
    tab.onSizeLimitCallback = function(width, height) rect.size = { width, height } end
    tab.onDragEndOut = function(x, y) putOut { x, y } end
    tab.onDragEndIn = function() putOut(nil) end
    words.follow(label, name)
    row:SetChild(row:GetComponentCount(), tabParts.sceneObject)
end

local function makeBar()
    row = parts:GetDynamicContainer(0)
    row.m_kTargetCanvas, row.generateFunc = looseCanvas, makeTab
    local places = recall()
    row:SetChildCount(#unmade)
    for name, place in pairs(places) do
        tabs[name].out = place
        tabs[name].control:SetPosOutOfContainer(place[1], place[2])
    end
    row:RefreshLayoutImmediate()
end

local function showDots(has, all)
    for number = #dots + 1, all do
        local dot = ui.pin(SceneObject("Dot", parts:GetRectTransform(1)):add(Image), number * 22 - 22, 0, 12, 12)
        dot.sprite, dot.pointerTarget = Asset.load("UI/Round", Sprite), false
        dots[number] = dot
    end
    for number, dot in ipairs(dots) do dot.sceneObject.active, dot.colour = number <= all, number <= has and ui.accent or dark end
end

-- Returns how wide a text is to be, so that it has few lines and none with only a word or two, and how tall it is then.
local function fit(label, widest)
    local wide, tall = widest, label:measure(label.text, widest).y
    while wide > widest / 2 and label:measure(label.text, wide - 8).y <= tall do wide = wide - 8 end
    return wide, tall
end

-- What she is looking for, and how much of it she has; without it the note says only how the evening is.
local function writeNote()
    local name, has, all = evening.goal()
    if not name and tasks.isAsked() then name, has, all = tasks.next() end  -- the evening has ended
    local others = #evening.wants() - 1                 -- the note tells one of them
    local more = others > 0 and ("\n<color=%s>%s%s</color>"):format(ui.quiet, keys.sign "Quests", words.othersWait:format(others)) or ""
    local text, count = parts:GetTmpText(1), parts:GetTmpText(2)
    local widest, least, margin, up = 288, 60, 28, 0    -- units: how wide the text can be, how high the note is, and how far the text is moved up
    if name then
        count.text = ("%d / %d"):format(has, all)
        widest, least, margin, up = 276 - count:measure(count.text, 72).x, 88, 40, 11   -- a gap beside the count
        showDots(has, all)
    else
        count.text = ""
        showDots(0, 0)
    end
    text.text = (name or evening.rest()) .. more
    local wide, tall = fit(text, widest)
    parts.transform:find "Quest".sizeDelta = { 320, math.max(least, margin + tall) }
    -- The text begins at the same place on the left, however wide it is.
    text.transform.anchoredPosition, text.transform.sizeDelta = { wide / 2 - 144, up }, { wide - 320, -30 }
end

local function refresh()
    wasHere, placeOfNote = evening.isHere, coast.nearest(hero)
    parts:GetTmpText(0).text = tostring(bag.count "Coin")
    writeNote()
end

local function makeMenuButton()
    menuButton = ui.button(canvas.transform, "pause", 164, 24, 112, function()
        windows.close()
        keys.openMenu()
    end)
    ui.pin(menuButton, 164, 24, 112, 48)
    menuButton.sceneObject:getBelow(Label).fontSize = 20
    HUD_Helper.HUDKeepFree(menuButton.transform)
end

function hud.init()
    canvas, looseCanvas = ui.canvas("Hud", 8, ui.phone), ui.canvas("Loose tabs", 9, ui.phone)
    UILayoutManager.Instance:SetOverridesFromJson(Settings.getText "arrangement")
    parts = Asset.load("ui/hud", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    parts:GetImage(0).sprite = bag.thing "Coin".picture
    for name, window in pairs { Purse = bag, Quest = tasks } do
        local part = parts.transform:find(name)
        HUD_Helper.HUDKeepFree(part)
        part.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function()
            if arrange.isOpen then return end
            sounds.click()
            window.toggle()
        end)
    end
    HUD_Helper.HUDKeepFree(parts:GetRectTransform(0))
    makeBar()
    makeMenuButton()
    deeds.follow(refresh)
    keys.follow(parts, refresh)
    hud.update()
end

-- The bar is there when there is a pointer to use it with.
function hud.update()
    if evening.isHere ~= wasHere or coast.nearest(hero) ~= placeOfNote then refresh() end
    local isSeen, hasPointer = arrange.isOpen or not windows.isWhole(), windows.isOpen or arrange.isOpen
    canvas.sceneObject.active, looseCanvas.sceneObject.active = isSeen, isSeen and hasPointer
    parts:GetRectTransform(0).sceneObject.active = hasPointer
    for name, tab in pairs(tabs) do
        local isOpen = windows.shows(name)
        if tab.isOpen ~= isOpen then
            tab.isOpen = isOpen
            ui.mark(tab.control, tab.label, isOpen, "#3A4563")
        end
    end
    menuButton.sceneObject.active = keys.isPointing and not Input.usesPad and not LC_OnHookHelper.IsMobile()    -- a mouse has no other way to the menu
end

return hud
