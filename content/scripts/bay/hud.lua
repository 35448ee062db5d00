-- What is seen while one plays: the coins, what she is looking for, how many lanterns burn, and the bar that opens the windows.
-- Its tabs can be pulled out onto the screen and back.
local ui, words, sounds, windows, arrange = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.windows", require "bay.arrange"
local bag, tasks, shop, almanac = require "bay.bag", require "bay.tasks", require "bay.shop", require "bay.almanac"
local deeds, evening, keys = require "bay.deeds", require "bay.evening", require "bay.keys"
local coast, hero = require "bay.coast", require "bay.hero"

local hud = {}
local opens <const> = { bag = bag, tasks = tasks, shop = shop, almanac = almanac }
local canvas, loose, parts, row, menu = nil, nil, nil, nil, nil
local dots <const>, dark <const> = {}, "#F4EFE62E"      -- one for each lantern that is to burn, or thing that is wanted
local isHere, where                                     -- whether she has come near to that, and the place that the note was written for
local tabs, wanted = {}, {}                             -- by name; and the names in the order in which they are made

-- "tasks shop bag:7200:1500": those with numbers lie on the screen.
local function keep()
    local names = {}
    for _, child in ipairs(row:GetAllComponents()) do
        local name = child.sceneObject.name
        local out = tabs[name].out
        names[#names + 1] = name .. (out and (":%d:%d"):format(out[1], out[2]) or "")
    end
    Settings.setText("bar", table.concat(names, " "))
end

local function recall()
    local out, known = {}, {}
    for name, x, y in Settings.getText("bar", "bag tasks shop almanac"):gmatch "(%a+):?(%d*):?(%d*)" do
        if opens[name] and not known[name] then
            wanted[#wanted + 1], known[name] = name, true
            if x ~= "" and y ~= "" then out[name] = { tonumber(x), tonumber(y) } end
        end
    end
    for name in pairs(opens) do if not known[name] then wanted[#wanted + 1] = name end end
    return out
end

local function make()
    local name = table.remove(wanted, 1)
    local tabParts = Asset.load("ui/tab", ObjectTemplate):instantiate(row.transform):get(UIContainer)
    local tab, rect = tabParts:GetDragTab(0), tabParts:GetRectTransform(0)
    local function press() sounds.click(); opens[name].toggle() end
    tabParts.sceneObject.name, tabs[name] = name, { tab = tab, label = tabParts:GetTmpText(0) }
    tab.onPointerClick, tab.onPointerDoubleClick = press, press
    tab.onSizeLimitCallback = function(width, height) rect.size = { width, height } end
    tab.onDragEndOut = function(x, y) tabs[name].out = { x, y }; keep() end
    tab.onDragEndIn = function() tabs[name].out = nil; keep() end
    words.follow(tabParts:GetTmpText(0), name)
    row:SetChild(row:GetComponentCount(), tabParts.sceneObject)
end

local function count(has, all)
    for number = #dots + 1, all do
        local dot = ui.pin(SceneObject("Dot", parts:GetRectTransform(1)):add(Image), number * 22 - 22, 0, 12, 12)
        dot.sprite, dot.pointerTarget, dots[number] = Asset.load("UI/Round", Sprite), false, dot
    end
    for number, dot in ipairs(dots) do dot.sceneObject.active, dot.colour = number <= all, number <= has and ui.accent or dark end
end

-- So wide that there are as few lines as can be, and none of them has only a word or two; and how tall they are.
local function fit(label, widest)
    local wide, tall = widest, label:measure(label.text, widest).y
    while wide > widest / 2 and label:measure(label.text, wide - 8).y <= tall do wide = wide - 8 end
    return wide, tall
end

local function refresh()
    isHere, where = evening.isHere, coast.nearest(hero)
    parts:GetTmpText(0).text = tostring(bag.count "Coin")
    local name, has, all = evening.goal()
    if not name and tasks.isAsked() then name, has, all = tasks.next() end         -- the evening has ended
    local others = #evening.wants() - 1                 -- the note tells one of them
    local more = others > 0 and ("\n<color=%s>%s%s</color>"):format(ui.quiet, keys.sign "Quests", words.othersWait:format(others)) or ""
    local text, steps = parts:GetTmpText(1), parts:GetTmpText(2)
    text.text, steps.text = (name or evening.rest()) .. more, name and ("%d / %d"):format(has, all) or ""
    count(has or 0, name and all or 0)
    local wide, tall = fit(text, name and 276 - steps:measure(steps.text, 72).x or 288)         -- a gap beside the steps
    parts.transform:find "Quest".sizeDelta = { 320, math.max(name and 88 or 60, (name and 40 or 28) + tall) }
    text.transform.anchoredPosition, text.transform.sizeDelta = { wide / 2 - 144, name and 11 or 0 }, { wide - 320, -30 }
end

function hud.init()
    canvas, loose = ui.canvas("Hud", 8, ui.phone), ui.canvas("Loose tabs", 9, ui.phone)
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
    row = parts:GetDynamicContainer(0)
    row.m_kTargetCanvas, row.generateFunc = loose, make
    local out = recall()
    row:SetChildCount(#wanted)
    for name, place in pairs(out) do
        tabs[name].out = place
        tabs[name].tab:SetPosOutOfContainer(place[1], place[2])
    end
    row:RefreshLayoutImmediate()
    menu = ui.button(canvas.transform, "pause", 164, 24, 112, function()
        windows.close()
        keys.openMenu()
    end)
    ui.pin(menu, 164, 24, 112, 48)
    menu.sceneObject:getBelow(Label).fontSize = 20
    HUD_Helper.HUDKeepFree(menu.transform)
    deeds.follow(refresh)
    keys.follow(parts, refresh)
    hud.update()
end

-- The bar is there when there is a pointer to use it with.
function hud.update()
    if evening.isHere ~= isHere or coast.nearest(hero) ~= where then refresh() end
    local isSeen, hasPointer = arrange.isOpen or not windows.isWhole(), windows.isOpen or arrange.isOpen
    canvas.sceneObject.active, loose.sceneObject.active = isSeen, isSeen and hasPointer
    parts:GetRectTransform(0).sceneObject.active = hasPointer
    for name, one in pairs(tabs) do
        local isOpen = windows.shows(name)
        if one.isOpen ~= isOpen then
            one.isOpen = isOpen
            ui.mark(one.tab, one.label, isOpen, "#3A4563")
        end
    end
    menu.sceneObject.active = keys.isPointing and not Input.usesPad and not LC_OnHookHelper.IsMobile()         -- a mouse has no other way there
end

return hud
