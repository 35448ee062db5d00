-- The inventory, a bag: what the player has found, bought and been given. Its things stand in content/ui/things.txt, its parts in content/ui/bag.object.json.
local ui, words, sounds, shells, keys = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.shells", require "bay.keys"
local windows, deeds, account = require "bay.windows", require "bay.deeds", require "bay.account"

local bag = {}

-- She tastes the thing with this key. "bay.evening" puts a function of its own here, which shows it.
function bag.onTaste(_) end

-- Whether somebody misses the thing with this key: then she doesn't taste it. "bay.evening", which knows, puts its own here, too.
function bag.isMissed(_) return false end

local kinds <const> = { "all", "sea", "food", "tools", "keepsakes", "shells" }  -- the tabs
local isFresh <const> = { Cup = true, Bun = true, Bread = true, Bottle = true }     -- food that one can eat or drink at once, by its picture
local cellSize <const> = 120                            -- units from one thing to the next
-- Whoever arrives gets some things, once. How often she got them is counted like a thing, "Packed". Her deed "packed" says whether the game did count:
-- older ones only noted that she had got them.
local packedUncounted <const> = 1
local packedCounted <const> = 2

-- All that there are in the game, also what she doesn't have. A thing has a "key", a "kind", a "picture" and a "colour", "names" and "texts" in all languages,
-- and "first": how many she arrives with. Shells of the lighthouse have their number in place of picture and first: "shell".
local things = {}
local window
local grid                                              -- shows the things of the chosen tab
local tabs = {}
-- Beside the grid: all about the chosen thing.
local chosenPicture
local chosenName
local chosenCount                                       -- how many she has
local chosenText
local tasteButton
local cells = {}                                        -- the cells of the grid that exist, by their slots
local chosenTab = 1                                     -- its number
local shown = {}                                        -- the things that the chosen tab has
local chosen                                            -- number of the chosen thing among those

-- ---- the things ----

-- All pictures by their names; those from the beach are drawn elsewhere.
local function loadPictures()
    local all = {}
    for _, bundle in ipairs(Bundle.all) do
        for _, file in ipairs { "ui/things", "people/finds" } do
            for _, picture in ipairs(bundle:loadAll(Sprite, file)) do all[picture.name] = picture end
        end
    end
    return all
end

-- The picture of a thing, and the colour to give it. "Bell#C8C8D8" may have been drawn in its colour, as "BellC8C8D8"; else it is a "Bell" that gets it.
local function pictureOf(key, drawn)
    local name, colour = key:match "^(%a+)(#?%x*)$"
    local inItsColour = drawn[(key:gsub("#", ""))]
    if inItsColour or colour == "" then return inItsColour, "#FFFFFF" end
    return drawn[name], colour
end

local function read()
    local lastKind, drawn = nil, loadPictures()
    for _, row in ipairs(Asset.rows "ui/things") do
        lastKind = row.kind or lastKind                 -- the kind stands above its things
        if row.thing then
            local picture, colour = pictureOf(row.thing, drawn)
            if picture then
                things[#things + 1] = {
                    key = row.thing, kind = lastKind, first = row.first, names = row.name, texts = row.text, picture = picture, colour = colour,
                }
            else
                Log.error(("ui/things.txt:%d: nobody has drawn \"%s\""):format(row.line, row.thing))
            end
        end
    end
end

local shellTexts <const> = 11                           -- so many there are in "ui/words.txt"

-- The collection of the lighthouse, on a page of its own.
local function readShells()
    for number = 1, shells.count do
        local names = {}
        for language, text in ipairs(words.translations "shellName") do names[language] = text:format(number) end
        things[#things + 1] = {
            key = "shell " .. number, kind = "shells", shell = number, colour = "#FFFFFF",
            names = names, texts = words.translations("shellText" .. number * 7 % shellTexts + 1),        -- 7: no two neighbours have the same
        }
    end
end

-- The thing with this key. One that doesn't stand in "ui/things.txt" has nothing but the key as its name.
function bag.thing(key)
    for _, thing in ipairs(things) do if thing.key == key then return thing end end
    return { key = key, colour = "#FFFFFF", names = { key, key }, texts = { "", "" } }
end

local function count(thing) return thing.shell and 1 or deeds.has(thing.key) end

function bag.count(key) return count(bag.thing(key)) end

local function say(text, key) account.say(text:format(bag.thing(key).names[words.number()])) end

-- One more of something, or so many; less than none takes them out. False where there is no room for more, and she is told so.
function bag.add(key, number)
    number = number or 1
    local isDone = deeds.give(key, number)
    if number > 0 and not isDone then say(words.noRoom, key) end
    return isDone
end

-- Whatever she picks up, wins or buys: she is told what it is. False where there is no room for it.
function bag.take(key)
    local isHers = bag.add(key)
    if isHers then say(words.got, key) end
    return isHers
end

-- Everything as on the first evening.
function bag.pack()
    for _, thing in ipairs(things) do
        if not thing.shell and thing.first ~= count(thing) then bag.add(thing.key, thing.first - count(thing)) end
    end
    bag.add("Packed", 1 - deeds.has "Packed")
    deeds.set("packed", packedCounted)
end

local function hasArrivedOnce() return deeds.get "packed" == packedUncounted or deeds.has "Packed" == 1 end

-- A newcomer gets what one arrives with, on top of what she has found by then. Whoever began on two machines, before the town had heard of either, has got it
-- twice, since numbers of things add up: she gives one back.
local function welcome()
    local missing = 1 - deeds.has "Packed"
    for _, thing in ipairs(things) do
        if not thing.shell and thing.first > 0 then
            bag.add(thing.key, math.max(missing * thing.first, -count(thing)))  -- gives back no more than she has
        end
    end
    bag.add("Packed", missing)
    deeds.set("packed", packedCounted)
end

-- What she had found before towns kept it comes along, once.
local function bringFormer()
    for _, thing in ipairs(things) do
        local number = Settings.getInt("bag." .. thing.key, 0)
        if number > 0 and bag.add(thing.key, number) then Settings.setInt("bag." .. thing.key, 0) end
    end
end

-- Everything in the bag, in a line.
function bag.tell()
    local all = {}
    for _, thing in ipairs(things) do
        if not thing.shell and count(thing) > 0 then all[#all + 1] = ("%d x %s"):format(count(thing), thing.names[words.number()]) end
    end
    return table.concat(all, ", ")
end

-- ---- what is seen ----

local function showPicture(image, thing)
    if thing.shell then return shells.show(image, thing.shell) end
    shells.hide(image)
    image.sprite, image.colour = thing.picture, thing.colour
end

-- Whether she can eat or drink it at once, and nobody misses it.
local function canTaste(thing)
    return thing.kind == "food" and isFresh[thing.key:match "^%a+"] == true and not bag.isMissed(thing.key)
end

-- Shows all about the chosen thing; nothing when there is none.
local function showChosen()
    local thing, language = shown[chosen], words.number()
    chosenPicture.sceneObject.active = thing ~= nil
    tasteButton.sceneObject.active = thing ~= nil and canTaste(thing)
    if thing then showPicture(chosenPicture, thing) end
    chosenName.text = thing and thing.names[language] or ""
    chosenCount.text = thing and words.owned:format(count(thing)) or ""
    chosenText.text = thing and thing.texts[language] or ""
end

-- Chooses the thing with this number, or the nearest one if there is none; nothing where the tab has no things.
local function choose(number)
    local before = chosen
    chosen = #shown > 0 and math.max(1, math.min(#shown, number)) or nil
    if before then grid:RefreshAt(before - 1) end
    if chosen then grid:RefreshAt(chosen - 1) end
    showChosen()
end

-- The grid calls the next three. It shows some of the things, its items, in slots, and counts both from 0.
local function fillCell(slot, item)
    local cell, number = cells[slot], item + 1
    local thing = shown[number]
    cell.number = number
    showPicture(cell.picture, thing)
    cell.count.text = count(thing) > 1 and tostring(count(thing)) or ""
    cell.frame.sceneObject.active = number == chosen
end

-- Only here the grid counts slots from 1.
local function makeCells(first, last)
    local template = Asset.load("ui/bag-cell", ObjectTemplate)
    for slot = first - 1, last - 1 do
        local cellParts = template:instantiate(grid.transform):get(UIContainer)
        local cell = {
            object = cellParts.sceneObject, picture = cellParts:GetImage(0), frame = cellParts:GetImage(1), count = cellParts:GetTmpText(0),
        }
        cellParts:GetButton(0).clicked:add(function()
            sounds.click()
            choose(cell.number)
        end)
        cells[slot] = cell
        grid:SetChild(slot, cellParts.transform)
    end
    grid:Active()
end

local function dropCells(first, last)
    for slot = first, last do
        shells.hide(cells[slot].picture)
        cells[slot].object:destroy()
        cells[slot] = nil
    end
end

-- The shells have a tab of their own once she has looked into their drawer.
local function countTabs() return deeds.get "shells" > 0 and #kinds or #kinds - 1 end

-- Fills the grid with what the chosen tab has now; nothing is chosen then. The first tab has all but the shells.
local function fill()
    chosenTab = math.min(chosenTab, countTabs())        -- somebody else may have signed in, who has no shells
    shown = {}
    chosen = nil
    for _, thing in ipairs(things) do
        local isOfKind = thing.kind == kinds[chosenTab]
        if chosenTab == 1 then isOfKind = not thing.shell end
        if isOfKind and count(thing) > 0 then shown[#shown + 1] = thing end
    end
    tabs[#kinds].button.sceneObject.active = countTabs() == #kinds
    for i, tab in ipairs(tabs) do ui.mark(tab.button, tab.label, i == chosenTab) end
    if grid.ItemCount == #shown then grid:Refresh() else grid.ItemCount = #shown end
end

local function show(number)
    chosenTab = (number - 1) % countTabs() + 1          -- behind the last tab comes the first
    grid:ResetScrollRectPosition()
    fill()
    choose(1)
end

-- Her deeds have changed: the town may have told only now that she is new, or things have come or gone while the bag is open.
local function refresh()
    if deeds.isKnown and not hasArrivedOnce() then
        welcome()
        bringFormer()
    end
    if not window.isOpen then return end
    local before, wanted = shown[chosen], chosen or 1   -- once the chosen thing is gone, what stands in its place is chosen
    fill()
    for number, thing in ipairs(shown) do if thing == before then wanted = number end end
    choose(wanted)
end

local function taste()
    local thing = shown[chosen]
    window.close()
    bag.add(thing.key, -1)
    bag.onTaste(thing.key)
    account.say(words.tasted:format(thing.names[words.number()]), 2)
end

local function build(inside)
    -- The parts are numbered by their kinds, as "ui/bag.object.json" lists them.
    local parts = Asset.load("ui/bag", ObjectTemplate):instantiate(inside):get(UIContainer)
    local tabsRect = parts:GetRectTransform(0)
    grid = parts:GetLoopGridLayout(0)
    chosenPicture = parts:GetImage(0)
    chosenName, chosenCount, chosenText = parts:GetTmpText(0), parts:GetTmpText(1), parts:GetTmpText(2)
    grid.CreateChildCallback, grid.DeleteChildCallback, grid.UpdateChildCallback = makeCells, dropCells, fillCell
    for i, name in ipairs(kinds) do
        local button = ui.button(tabsRect, name, (i - 1) * 144, 0, 136, function() show(i) end)
        button.transform.size = { 136, 48 }
        tabs[i] = { button = button, label = button.sceneObject:getBelow(Label) }
        tabs[i].label.fontSize = 20
    end
    tasteButton = ui.button(chosenText.transform.parent, "taste", 0, 0, 0, taste)
    ui.pin(tasteButton, 0, 0, 248, 48, { 0, 0 })
    words.follow(parts, function() if chosen then showChosen() end end)
end

-- ---- keys and pad ----

local function scrollToChosen(columns)
    local content, viewHeight = grid.transform, grid.transform.parent.size.y
    local top = (chosen - 1) // columns * cellSize      -- of the chosen one
    local bottom, scrolled = top + cellSize, content.anchoredPosition.y
    if top < scrolled then
        content.anchoredPosition = { 0, top }
    elseif bottom > scrolled + viewHeight then
        content.anchoredPosition = { 0, bottom - viewHeight }
    end
end

local function readArrows()
    local columns = math.max(1, math.floor(grid.transform.size.x / cellSize))
    local way = 0                                       -- so many things on from the chosen one
    if keys.went "Right" then way = 1
    elseif keys.went "Left" then way = -1
    elseif keys.went "Down" then way = columns
    elseif keys.went "Up" then way = -columns end
    if way == 0 then return end
    local number = chosen + way
    if way == columns and chosen < #shown then number = math.min(number, #shown) end            -- with none right below "Down" leads to the last one
    if number < 1 or number > #shown then return end
    choose(number)
    scrollToChosen(columns)
end

local function readKeys()
    if chosen then readArrows() end
    if keys.went "NextPage" then show(chosenTab + 1) end
    if keys.went "PageBefore" then show(chosenTab - 1) end
end

function bag.update()
    if keys.went "Bag" and windows.mayOpen() then window.toggle() end
    if not window.isOpen then return end
    shells.update()
end

function bag.init()
    read()
    readShells()
    -- The quests have room beside it.
    window = windows.new("bag", { width = 1080, height = 648, middleX = 0.666, middleY = 0.411, leastWidth = 1000, leastHeight = 420 }, build)
    window.onOpen, window.readKeys = function() show(chosenTab) end, readKeys
    bag.toggle, bag.open, bag.window = window.toggle, window.open, window
    deeds.follow(refresh)
end

-- The shells of the lighthouse are hers from now on.
function bag.takeShells()
    if deeds.get "shells" == 0 then account.say(words.shellsAreYours:format(shells.count)) end
    deeds.set("shells", 1)
    window.open()
    show(#kinds)
end

return bag
