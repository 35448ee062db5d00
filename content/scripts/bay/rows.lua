-- A long list of rows, of which only those exist that are seen:
--     local list = rows.new(above, fill, press)            fill(row, number) writes what a row shows, press(number) is what its button does
--     list.open(count)                  so many rows, from the top
--     list.show(count)                  so many rows; it stays scrolled where it is, if there still are rows
--     list.refresh()                    fills all rows again
--     list.list                         the engine's own list below it
-- A row has a "picture", a "name", a "text", and a "button". On the button stand a label, "says", and a "coin", which is hidden at first.
-- For a list of the engine with rows of another kind:
--     rows.serve(list, make, fill)      make() gives a new row, a table with its "object"; fill(row, number) as above
local sounds = require "bay.sounds"

local rows = {}
-- The layout of "ui/row.object.json", in units. Name and text lie between the picture on the left and the button on the right.
local leftOfText <const> = 104                          -- the picture, and what is free round it
local besideText <const> = leftOfText + 160             -- that, and the button with what is free round it
local leastName <const> = 32                            -- height of a name on one line
local leastRow <const> = 88                             -- height of a row that has room for its picture
local aroundText <const> = 24                           -- free height above the name and below the text, together

function rows.serve(list, make, fill)
    local made = {}                                     -- rows by their slots, which count from 1
    local free = {}                                     -- slots that show nothing
    local shown = {}                                    -- the slot of each item that is seen; the list counts items from 0
    local former = {}                                   -- the slot that showed each item last

    -- An item that is filled again keeps its row: else a click would be lost that has begun on it.
    local function takeFree(item)
        for number, slot in ipairs(free) do
            if slot == former[item] then return table.remove(free, number) end
        end
        return table.remove(free)
    end

    -- An item comes into view: the list wants to know which of its children shows it, counted from 0.
    list.renderFunc = function(item)
        local slot = takeFree(item)
        if not slot then
            slot = #made + 1
            made[slot] = make()
            list:AddChild()
            list:SetChild(slot - 1, made[slot].object)
        end
        local row = made[slot]
        shown[item] = slot
        row.number = item + 1
        row.object.active = true
        fill(row, row.number)
        return slot - 1
    end
    -- An item goes out of view, or is about to be filled again.
    list.recoverFunc = function(item)
        free[#free + 1] = shown[item]
        former[item], shown[item] = shown[item], nil
    end
    -- The list itself doesn't hide rows that show nothing any more.
    list.afterContentUpdateFunc = function() for _, slot in ipairs(free) do made[slot].object.active = false end end
end

function rows.new(above, fill, press)
    local list = Asset.load("ui/rows", ObjectTemplate):instantiate(above):get(UIContainer):GetLoopList(0)
    local template, view = Asset.load("ui/row", ObjectTemplate), list.sceneObject:get(ScrollView)
    local self, rowCount = {}, 0

    local function make()
        local parts = template:instantiate():get(UIContainer)
        local row = {
            object = parts.sceneObject, rect = parts:GetRectTransform(0), button = parts:GetButton(0),
            picture = parts:GetImage(0), plate = parts:GetImage(1), coin = parts:GetImage(2),
            name = parts:GetTmpText(0), text = parts:GetTmpText(1), says = parts:GetTmpText(2),
        }
        row.button.clicked:add(function()
            sounds.click()
            press(row.number)
        end)
        return row
    end

    -- Each row is as high as its name and its text need; both together stand in the middle of that height.
    rows.serve(list, make, function(row, number)
        fill(row, number)
        local width = row.rect.size.x
        local textWidth = width - besideText
        local nameHeight = math.max(leastName, row.name:measure(row.name.text, textWidth).y)
        local textHeight = row.text.text ~= "" and row.text:measure(row.text.text, textWidth).y or 0
        local height = math.max(leastRow, aroundText + nameHeight + textHeight)
        local top = (height - nameHeight - textHeight) / 2
        row.name.transform.size, row.name.transform.anchoredPosition = { textWidth, nameHeight }, { leftOfText, -top }
        row.text.transform.anchoredPosition = { leftOfText, -top - nameHeight }
        row.rect.size = { width, height }
    end)

    -- So many rows from now on; all are filled again.
    function self.show(count)
        rowCount = count
        list:RefreshPrefabSize()
        list:SetItemNum(count)
    end

    -- So many rows, seen from the top.
    function self.open(count)
        view.position = { 0, 1 }
        self.show(count)
    end

    function self.refresh() self.show(rowCount) end

    self.list = list
    return self
end

return rows
