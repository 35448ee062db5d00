-- What is seen while one plays: the coins, what she is looking for, how many lanterns burn, and the bar that opens the windows.
-- Its tabs can be pulled out onto the screen and back.
local ui, words, sounds, windows, arrange = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.windows", require "bay.arrange"
local bag, tasks, shop, almanac = require "bay.bag", require "bay.tasks", require "bay.shop", require "bay.almanac"
local deeds, evening, keys = require "bay.deeds", require "bay.evening", require "bay.keys"
local coast, hero = require "bay.coast", require "bay.hero"

local hud = {}
local canvas
local coins                                             -- the label with their number
local menuButton

-- The bar with tabs, which open windows.
local opens <const> = { bag = bag, tasks = tasks, shop = shop, almanac = almanac }
local bar
local row                                               -- the container of the tabs in the bar
local looseCanvas                                       -- for the tabs that lie on the screen
local tabs = {}                                         -- by their names; "out" is the place of one that lies on the screen
local unmade = {}                                       -- names of tabs that are still to be made, in their order

-- The note of what she is looking for: a text, and below it a dot for each lantern that is to burn, or thing that is wanted. Beside the text stands how
-- many there are already.
local note
local noteText
local noteCount
local rowOfDots
local dots <const> = {}
local dark <const> = "#F4EFE62E"                        -- the colour of a dot for what is still missing
local wasHere                                           -- what evening.isHere was when the note was written …
local placeOfNote                                       -- … and where she was
-- In units:
local noteWidth <const> = 320
local leftOfText <const> = 16
local plain <const> = {                                 -- without a count and dots
    widestText = 288,
    leastHeight = 60,                                   -- of the note
    aroundText = 28,                                    -- free height above and below the text, together
    up = 0,                                             -- how far the text is above the middle
}
local counted <const> = { widestText = 276, leastHeight = 88, aroundText = 40, up = 11 }        -- the text and its count share the width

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

local function fillBar()
    row.m_kTargetCanvas, row.generateFunc = looseCanvas, makeTab
    local places = recall()
    row:SetChildCount(#unmade)                          -- calls makeTab() for each
    for name, place in pairs(places) do
        tabs[name].out = place
        tabs[name].control:SetPosOutOfContainer(place[1], place[2])
    end
    row:RefreshLayoutImmediate()
end

local function showDots(has, all)
    for number = #dots + 1, all do
        local dot = ui.pin(SceneObject("Dot", rowOfDots):add(Image), number * 22 - 22, 0, 12, 12)
        dot.sprite, dot.pointerTarget = Asset.load("UI/Round", Sprite), false
        dots[number] = dot
    end
    for number, dot in ipairs(dots) do dot.sceneObject.active, dot.colour = number <= all, number <= has and ui.accent or dark end
end

-- Returns how wide a text is to be, and how tall it is then: as narrow as it can be without another line, so that no line has only a word or two.
local function fit(label, widest)
    local wide, tall = widest, label:measure(label.text, widest).y
    while wide > widest / 2 and label:measure(label.text, wide - 8).y <= tall do wide = wide - 8 end
    return wide, tall
end

-- What she is looking for, and how much of it she has; without it the note says only how the evening is.
local function writeNote()
    local goal, has, all = evening.goal()
    if not goal and tasks.isAsked() then goal, has, all = tasks.next() end  -- the evening has ended
    local layout, countWidth = plain, 0
    if goal then
        noteCount.text = ("%d / %d"):format(has, all)
        layout, countWidth = counted, noteCount:measure(noteCount.text, 72).x
        showDots(has, all)
    else
        noteCount.text = ""
        showDots(0, 0)
    end
    local others = #evening.wants() - 1                 -- the note tells one of them
    local more = others > 0 and ("\n<color=%s>%s%s</color>"):format(ui.quiet, keys.sign "Quests", words.othersWait:format(others)) or ""
    noteText.text = (goal or evening.rest()) .. more
    local wide, tall = fit(noteText, layout.widestText - countWidth)
    note.sizeDelta = { noteWidth, math.max(layout.leastHeight, layout.aroundText + tall) }
    -- The text is stretched over the note: it is told how far its middle is from that of the note, and how much wider and higher it is.
    local wider = wide - noteWidth
    noteText.transform.anchoredPosition, noteText.transform.sizeDelta = { wider / 2 + leftOfText, layout.up }, { wider, -30 }
end

local function refresh()
    wasHere, placeOfNote = evening.isHere, coast.nearest(hero)
    coins.text = tostring(bag.count "Coin")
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

local function openOnClick(part, window)
    HUD_Helper.HUDKeepFree(part)
    part.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function()
        if arrange.isOpen then return end
        sounds.click()
        window.toggle()
    end)
end

function hud.init()
    canvas, looseCanvas = ui.canvas("Hud", 8, ui.phone), ui.canvas("Loose tabs", 9, ui.phone)
    UILayoutManager.Instance:SetOverridesFromJson(Settings.getText "arrangement")
    -- The numbers are those of the lists in "ui/hud".
    local parts = Asset.load("ui/hud", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    coins, noteText, noteCount = parts:GetTmpText(0), parts:GetTmpText(1), parts:GetTmpText(2)
    bar, rowOfDots, row = parts:GetRectTransform(0), parts:GetRectTransform(1), parts:GetDynamicContainer(0)
    parts:GetImage(0).sprite = bag.thing "Coin".picture
    note = parts.transform:find "Quest"
    openOnClick(parts.transform:find "Purse", bag)
    openOnClick(note, tasks)
    HUD_Helper.HUDKeepFree(bar)
    fillBar()
    makeMenuButton()
    deeds.follow(refresh)
    keys.follow(parts, refresh)
    hud.update()
end

-- All hides below whatever covers the whole screen, and the bar is only there when there is a pointer to use it with.
function hud.update()
    if evening.isHere ~= wasHere or coast.nearest(hero) ~= placeOfNote then refresh() end
    local isSeen = arrange.isOpen or not windows.hidesSigns()
    local hasPointer = arrange.isOpen or windows.isOpen
    canvas.sceneObject.active, looseCanvas.sceneObject.active = isSeen, isSeen and hasPointer
    bar.sceneObject.active = hasPointer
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
