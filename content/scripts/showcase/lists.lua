-- Lists far longer than the screen: letters of all lengths, a grid, pages, and news that pass. They move by themselves until somebody takes the mouse.
local ui, rows = require "bay.ui", require "bay.rows"

local page = Scene.findObject("Page"):get(UIContainer)
local random, pictures = math.random, {}
for _, bundle in ipairs(Bundle.all) do
    for _, picture in ipairs(bundle:loadAll(Sprite, "ui/things")) do pictures[#pictures + 1] = picture end
end
table.sort(pictures, function(a, b) return a.name < b.name end)

-- ---- ten thousand letters

local names <const> = { "Anna", "Bo", "Chen", "Dara", "Emil", "Fang", "Grete", "Hai", "Ida", "Jun", "Kaya", "Lin" }
local says <const> = {
    "Morning.", "Did you hear the bell last night?", "听到了，风很大。", "Ha!", "Whose cat?", "Nobody's. Everybody's.",
    "Twice. Once at two, once at half past, and then nothing until the fog was gone and one could see the boats again. I have kept the lamp lit all the same, because one never knows who is still out there.",
    "The green one is back. 绿色的那条船回来了，船上多了一只猫，谁也不知道它是从哪里来的。",
    "Bring rope when you come, the long one, and tell Emil that his lamp is ready. He may pay in fish, but not in herrings again; the whole street has asked me not to say this, so I write it."
}
local letters, list = {}, nil
for i = 1, 10000 do letters[i] = i end

list = rows.new(page:GetRectTransform(0), function(row, number)
    local letter = letters[number]
    row.picture.sprite, row.name.text = pictures[letter % #pictures + 1], ("%d   %s"):format(letter, names[letter * 7 % #names + 1])
    row.text.text, row.says.text = says[(letter * 7 + letter // 9) % #says + 1], "Throw away"
end, function(number)
    table.remove(letters, number)
    list.show(#letters)
end)
list.show(#letters)
local entry = list.list.sceneObject:get(UIContainer):GetUIAnimationCommonTrigger(0)

-- ---- five thousand things

local grid, cells, count <const> = page:GetLoopGridLayout(0), {}, 5000
grid.CreateChildCallback = function(first, last)
    for slot = first - 1, last - 1 do
        cells[slot] = Asset.load("ui/bag-cell", ObjectTemplate):instantiate(grid.transform):get(UIContainer)
        cells[slot]:GetImage(1).sceneObject.active = false
        local picture, number = cells[slot]:GetImage(0).transform, cells[slot]:GetTmpText(0)
        picture.size, picture.anchoredPosition = { 66, 66 }, { 0, 9 }              -- the number has a place below
        number.fontSize, number.colour, number.align = 15, ui.quiet, TextAlign.centre
        grid:SetChild(slot, cells[slot].transform)
    end
    grid:Active()
end
grid.DeleteChildCallback = function(first, last) for slot = first, last do cells[slot].sceneObject:destroy(); cells[slot] = nil end end
grid.UpdateChildCallback = function(slot, item)
    cells[slot]:GetImage(0).sprite, cells[slot]:GetTmpText(0).text = pictures[item * 5 % #pictures + 1], tostring(item + 1)
end
grid.ItemCount = count

-- ---- pages

local pager, sheets, most <const> = page:GetUIScrollSnap(0), {}, 12
pager.renderFunc = function(number)
    if not sheets[number] then
        local sheet = ui.plate(nil, 0, 0, 688, 264, "#00000000")
        local picture = ui.pin(SceneObject("Picture", sheet.transform):add(Image), 0, 0, 176, 176, { 0.5, 0.5 })
        picture.sprite, picture.pointerTarget = pictures[number * 3 % #pictures + 1], false
        sheets[number] = sheet.sceneObject
        pager:AddChild(sheet.sceneObject, number + 1)
        pager:Refresh(number)
    end
    return number
end
pager.recoverFunc = function(number)
    sheets[number]:destroy()
    sheets[number] = nil
end
local function tellPage(number) page:GetTmpText(1).text = ("Page %d of %d"):format(number + 1, most) end
pager:SetChangeEndEvent(tellPage)
pager:SetItemNum(most)
tellPage(0)
page:GetButton(0).clicked:add(function() pager:PreviousScreen() end)
page:GetButton(1).clicked:add(function() pager:NextScreen() end)

-- ---- news

local news, free, made, told = page:GetUIAutoScroll(0), {}, {}, 0
news.generateFunc = function()
    local slot = table.remove(free)
    if not slot then
        made[#made + 1] = ui.label(news.transform, 22, 0, 0, 10, ui.accent)
        slot = #made
        news:AddChild()
    end
    told = told + 1
    made[slot].text = says[told % 6 + 1]
    made[slot].transform.size = { made[slot]:measure(made[slot].text, 10000).x + 2, 32 }
    news:SetChild(slot - 1, made[slot].sceneObject)
end
news.returnFunc = function(slot)
    free[#free + 1] = slot + 1
    news:AddOneData()
end
for _ = 1, 5 do news:AddOneData() end
news:SetMoveSpeed(2000)                                 -- some are there from the start

-- ---- what moves by itself

local wait, turn, isTaken, untilSlow = 3, 0, false, 0.65

function Update(delta)
    if Input.wentDown(Key.space) then entry:PlayAll(CommonTriggerType.Custom1) end
    page:GetTmpText(0).text = ("%d / %d"):format(#letters == 0 and 0 or list.list:GetFirstItemIndex() + 1, #letters)
    isTaken = isTaken or Input.mouseMovement.x ~= 0 or Input.wheel.y ~= 0
    if untilSlow > 0 then
        untilSlow = untilSlow - delta
        if untilSlow <= 0 then news:SetMoveSpeed(90) end
    end
    wait = wait - delta
    if isTaken or wait > 0 then return end
    wait, turn = 4, turn + 1
    if turn % 3 == 2 then entry:PlayAll(CommonTriggerType.Custom1)
    elseif #letters > 0 then list.list:ScrollToView(random(#letters) - 1, 0) end
    grid:ScrollTo(random(count) - 1)
    if pager.CurrentPage == most - 1 then pager:GoToScreen(0) else pager:NextScreen() end
end
