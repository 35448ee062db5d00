-- A row of tabs, of which one is chosen:
--     local tabs = pages.new(above, { "days", "sky" }, function(number) … end)      names out of bay.words, or functions that name a label
--     tabs.choose(2)   tabs.turn(-1)   tabs.lock(3)
local words, sounds = require "bay.words", require "bay.sounds"

local pages = {}
local fromTabToTab <const> = 168                        -- units

function pages.new(above, names, show)
    local group = above.sceneObject:get(UI_TabGroup) or above.sceneObject:add(UI_TabGroup)
    local template = Asset.load("ui/page-tab", ObjectTemplate)
    local self = { number = 1 }                         -- of the chosen tab
    local tabs = {}

    function self.choose(number)
        self.number = number
        group:SetTabSelect(number)
        show(number)
    end

    -- To the next tab that isn't locked: 1 goes to the right, -1 to the left.
    function self.turn(way)
        local number = self.number
        repeat number = (number - 1 + way) % #tabs + 1 until tabs[number].m_TabState ~= TabState.TS_INVALID
        self.choose(number)
    end

    function self.lock(number)
        tabs[number]:SetTabSelect(TabState.TS_INVALID)
        tabs[number].sceneObject:get(Button).interactable = false
    end

    function self.rect(number) return tabs[number].transform end

    for number, name in ipairs(names) do
        local parts = template:instantiate(above):get(UIContainer)
        parts.transform.anchoredPosition = { (number - 1) * fromTabToTab, 0 }
        words.follow(parts:GetTmpText(0), name)
        tabs[number] = parts.sceneObject:get(UI_Tab)
        tabs[number].m_ullIdentifyID = number
        parts:GetButton(0).clicked:add(function()
            sounds.click()
            self.choose(number)
        end)
    end
    return self
end

return pages
