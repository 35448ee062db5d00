-- A drop-down whose options can be locked:
--     local months = choice.new(above, nameOf, choose, isLocked)
--     months.show(12, 3)               so many options, and the number of the chosen one
-- These functions get the number of an option: nameOf(3) gives its name, choose(3) is called when the player has chosen it, and isLocked(3) says whether
-- she can't. Without isLocked she can choose all.
local sounds, rows = require "bay.sounds", require "bay.rows"

local choice = {}
local normal <const> = 0                                -- states of an option
local selected <const> = 1
local locked <const> = 3

function choice.new(above, nameOf, choose, isLocked)
    local parts = Asset.load("ui/choice", ObjectTemplate):instantiate(above):get(UIContainer)
    local drop = parts:GetDropDownNew(0)                -- counts its options from 0
    local list = parts:GetLoopList(0)
    local template = Asset.load("ui/option", ObjectTemplate)
    local self = { transform = parts.transform, number = 1, count = 0 }

    local function pick(number)
        sounds.click()
        drop:OnListCloseClick()
        self.show(self.count, number)
        choose(number)
    end

    local function make()
        local cellParts = template:instantiate():get(UIContainer)
        local cell = { parts = cellParts, object = cellParts.sceneObject }
        cellParts:GetButton(0).clicked:add(function() pick(cell.number) end)
        return cell
    end

    local function stateOf(number)
        if number == self.number then return selected end
        if isLocked and isLocked(number) then return locked end
        return normal
    end

    rows.serve(list, make, function(cell, number)
        cell.parts:GetTmpText(0).text = nameOf(number)
        drop:AddItemDropDownSwitchComponent(cell.parts.transform, number - 1)
        drop:SetDropDownState(number - 1, stateOf(number))
    end)

    function self.show(count, number)
        self.count, self.number = count, number
        drop:SetSelectName(nameOf(number))
        list:SetItemNum(count)
    end

    drop:Init()
    return self
end

return choice
