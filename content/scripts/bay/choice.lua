-- A drop-down whose options can be locked:
--     local months = choice.new(above, function(number) return names[number] end, function(number) … end, function(number) return number > 6 end)
--     months.show(12, 3)               so many options, and the chosen one
local sounds = require "bay.sounds"

local choice = {}
local normal <const>, selected <const>, locked <const> = 0, 1, 3

function choice.new(above, nameOf, choose, isLocked)
    local parts = Asset.load("ui/choice", ObjectTemplate):instantiate(above):get(UIContainer)
    local drop, list, template = parts:GetDropDownNew(0), parts:GetLoopList(0), Asset.load("ui/option", ObjectTemplate)
    local self, free, shown, cells = { transform = parts.transform, number = 1, count = 0 }, {}, {}, {}

    local function pick(number)
        sounds.click()
        drop:OnListCloseClick()
        self.show(self.count, number)
        choose(number)
    end

    local function make()
        local one = template:instantiate():get(UIContainer)
        local cell = { parts = one }
        one:GetButton(0).clicked:add(function() pick(cell.number) end)
        cells[#cells + 1] = cell
        list:AddChild()
        list:SetChild(#cells - 1, one.sceneObject)
        return #cells
    end

    list.renderFunc = function(item)
        local slot = table.remove(free) or make()
        local cell = cells[slot]
        cell.number, shown[item] = item + 1, slot
        cell.parts:GetTmpText(0).text = nameOf(item + 1)
        drop:AddItemDropDownSwitchComponent(cell.parts.transform, item)
        drop:SetDropDownState(item, item + 1 == self.number and selected or isLocked and isLocked(item + 1) and locked or normal)
        return slot - 1
    end
    list.recoverFunc = function(item) free[#free + 1], shown[item] = shown[item], nil end

    function self.show(count, number)
        self.count, self.number = count, number
        drop:SetSelectName(nameOf(number))
        list:SetItemNum(count)
    end

    drop:Init()
    return self
end

return choice
